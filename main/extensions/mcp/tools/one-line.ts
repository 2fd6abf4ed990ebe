/** A server's words as one short line: they stand among what models are told, where breaks and headings have a meaning. */
export function oneLine(text: string, maxLength: number): string {
  // Signs that nobody sees can carry words, too.
  const line = text.replace(/[\p{C}\p{Z}]+/gu, ' ').trim();
  return line.length > maxLength
    ? `${line
        .slice(0, maxLength - 1)
        .toWellFormed()
        .trimEnd()}…`
    : line;
}
