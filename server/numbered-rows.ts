/** Rows that come in the order of their numbers and mostly go in it too, which costs the same however many there are. */
export class NumberedRows<T extends { number: number }> {
  #rows: (T | undefined)[] = [];
  /** So many at the front are gone; they leave the array together. */
  #gone = 0;

  get length(): number {
    return this.#rows.length - this.#gone;
  }

  get first(): T | undefined {
    return this.#rows[this.#gone];
  }

  push(row: T): void {
    this.#rows.push(row);
  }

  remove({ number }: T): void {
    const at = this.#firstFrom(number);
    if (at > this.#gone) {
      this.#rows.splice(at, 1);
      return;
    }
    this.#rows[at] = undefined;
    this.#gone++;
    if (2 * this.#gone < this.#rows.length) return;
    this.#rows = this.all();
    this.#gone = 0;
  }

  all(): T[] {
    return this.#rows.slice(this.#gone) as T[];
  }

  /** The first wanted one from this number on. */
  next(number: number, isWanted: (row: T) => boolean): T | undefined {
    for (let at = this.#firstFrom(number); at < this.#rows.length; at++) {
      if (isWanted(this.#rows[at]!)) return this.#rows[at];
    }
    return undefined;
  }

  #firstFrom(number: number): number {
    let low = this.#gone;
    let high = this.#rows.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.#rows[middle]!.number < number) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}
