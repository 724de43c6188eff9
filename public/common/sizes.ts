const UNITS = ["KB", "MB", "GB"];

/** A number of bytes, for people. */
export function sizeLabel(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const power = Math.min(Math.floor(Math.log2(bytes) / 10), UNITS.length);
  return `${(bytes / 1024 ** power).toFixed(power === 3 ? 2 : 1)} ${UNITS[power - 1]}`;
}
