import { open } from 'node:fs/promises';
import { runFFmpeg } from '../encoding/ffmpeg.ts';

/** Turns what was filmed into a video that carries the note's recording. */

export interface TranscodeRequest {
  /** The film: an MPEG transport stream whose times are those of the wall clock. */
  readonly inputPath: string;
  readonly outputPath: string;
  /** Where the film begins in the recording; negative when it began before it. */
  readonly audioOffsetMs: number;
}

export function transcodeVideoFile(
  { inputPath, outputPath, audioOffsetMs }: TranscodeRequest,
  audioPath: string | null,
  signal?: AbortSignal,
): Promise<void> {
  const seconds = (ms: number) => (ms / 1000).toFixed(3);
  // Seeking in a transport stream may miss its only whole picture, so the beginning is decoded and dropped.
  const beginning = `trim=start=${seconds(-audioOffsetMs)},setpts=PTS-STARTPTS`;
  const filmedEarlier = audioPath && audioOffsetMs < 0 ? ['-vf', beginning] : [];
  const audioInput = audioPath ? ['-ss', seconds(Math.max(0, audioOffsetMs)), '-i', audioPath] : [];
  return runFFmpeg(
    [
      ...['-hide_banner', '-loglevel', 'error'],
      // While a window can't be seen nothing is filmed: such a pause stays as long as it was.
      ...['-dts_delta_threshold', '1000000'],
      ...['-i', inputPath],
      ...audioInput,
      ...['-map', '0:v:0', ...(audioPath ? ['-map', '1:a:0', '-shortest'] : [])],
      ...filmedEarlier,
      ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '28', '-pix_fmt', 'yuv420p', '-r', '15'],
      ...(audioPath ? ['-c:a', 'aac', '-b:a', '96k'] : ['-an']),
      ...['-movflags', '+faststart', '-y', outputPath],
    ],
    { inBackground: true, failure: 'Video transcoding failed', ...(signal && { signal }) },
  );
}

const TICKS_PER_MS = 90;
/** Then the clock of a transport stream begins anew. */
const CLOCK_MS = 2 ** 33 / TICKS_PER_MS;
const FIRST_BYTES = 64 * 1024;

/** When the first picture was taken: a film begins a moment after it was asked for. */
export async function readFilmStart(filePath: string, askedForAtMs: number): Promise<number> {
  const file = await open(filePath);
  try {
    const { buffer } = await file.read(Buffer.alloc(FIRST_BYTES), 0, FIRST_BYTES, 0);
    // The start of a video packet, whose time lies nine bytes on.
    const packet = buffer.indexOf(Buffer.from([0, 0, 1, 0xe0]));
    if (packet < 0 || packet + 14 > buffer.length) return askedForAtMs;
    const [first = 0, ...rest] = buffer.subarray(packet + 9, packet + 14);
    const bits = [
      (first >> 1) & 0x07,
      rest[0],
      (rest[1] ?? 0) >> 1,
      rest[2],
      (rest[3] ?? 0) >> 1,
    ] as number[];
    const widths = [3, 8, 7, 8, 7];
    const ticks = bits.reduce((time, value, index) => time * 2 ** (widths[index] as number) + value, 0);
    const rounds = Math.round((askedForAtMs - ticks / TICKS_PER_MS) / CLOCK_MS);
    return ticks / TICKS_PER_MS + rounds * CLOCK_MS;
  } finally {
    await file.close();
  }
}
