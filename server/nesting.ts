const [QUOTE, BACKSLASH] = Buffer.from('"\\');
const [OBJECT, OBJECT_END, LIST, LIST_END, COMMA] = Buffer.from("{}[],");

/**
 * Nothing that people keep is nested so deep. JSON is read at any depth, which can take a minute, but written only down
 * to where the stack ends, so that one such value would stand in the way of everything written with it.
 */
const DEEPEST = 1000;
/** A phone's store of five million characters holds fewer. Each costs time, however short it is. */
const MOST_VALUES = 1_000_000;

/** Whether a JSON text is nested deeper, or parted into more values, than any sound one; told before it is parsed. */
export function isTangled(json: Uint8Array): boolean {
  let depth = 0;
  let values = 1;
  let inText = false;
  for (let at = 0; at < json.length; at++) {
    const byte = json[at];
    if (byte === QUOTE) inText = !inText;
    else if (inText) at += Number(byte === BACKSLASH);
    else if (byte === OBJECT || byte === LIST) depth++;
    else if (byte === OBJECT_END || byte === LIST_END) depth--;
    else if (byte === COMMA) values++;
    if (depth > DEEPEST || values > MOST_VALUES) return true;
  }
  return false;
}
