/** Offsets in a file, both inclusive. */
export interface ByteRange {
  readonly start: number;
  readonly end: number;
}

/** What a `Range` header asks of a file. Null for several ranges at once and for what the file doesn't have. */
export function parseByteRange(value: string, fileSize: number): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/i.exec(value.trim()) ?? [];
  if (fileSize === 0 || first === undefined || last === undefined || first + last === '') return null;
  if (first === '') {
    const length = Number(last);
    if (!Number.isSafeInteger(length) || length === 0) return null;
    return { start: Math.max(fileSize - length, 0), end: fileSize - 1 };
  }
  const start = Number(first);
  const end = last === '' ? fileSize - 1 : Number(last);
  if (!Number.isSafeInteger(start) || !Number.isSafeInteger(end)) return null;
  return start < fileSize && start <= end ? { start, end: Math.min(end, fileSize - 1) } : null;
}
