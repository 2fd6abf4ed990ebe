/**
 * The letter for which a key stands in shortcuts, in lower case. A Russian or Greek keyboard gives its own letters; the place
 * of the key tells the Latin one.
 */
export function latinKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isForeign = key.length === 1 && !/^[\x20-\x7e]$/.test(key);
  return (isForeign ? code.replace(/^(Key|Digit)/, '') : key).toLowerCase();
}
