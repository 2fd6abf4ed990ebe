/**
 * The length of an audio file as the file itself tells it, 0 when it doesn't. The reader is loaded with the first
 * file, never at start.
 */
export async function readAudioDurationMs(filePath: string): Promise<number> {
  const { parseFile } = await import('music-metadata');
  // Some formats don't say their length at the beginning; `duration` then reads on to the end.
  const { format } = await parseFile(filePath, { duration: true, skipCovers: true });
  return Math.round((format.duration ?? 0) * 1000);
}
