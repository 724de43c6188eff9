/** What the server answers instead: the caller shows the message. */
export class Refusal extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** A text out of a request; anything else counts as empty. */
export const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
