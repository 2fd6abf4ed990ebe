import { type FileHandle, open, stat, truncate } from 'node:fs/promises';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { runFFmpeg } from '../encoding/ffmpeg.ts';

/**
 * How recordings are written: a bare row of frames without any header, so that a later session goes on where the
 * last one ended, and whatever was written before a crash can be played.
 */

/** Of MP3 files. */
export const BITRATE_KBPS = 96;
const MP3_FRAME_BYTES = 432;
export const MP3_FRAME_SAMPLES = 576;
/** One frame and the 529 samples by which every decoder is late. */
export const MP3_LEAD_SAMPLES = MP3_FRAME_SAMPLES + 529;

/** Recordings from other devices may be AAC; a session goes on in the file's own format. */
export type RecordingContainer = { kind: 'mp3' } | AdtsContainer;

interface AdtsContainer {
  readonly kind: 'adts';
  readonly sampleRate: number;
  readonly channels: number;
}

export const ADTS_SAMPLE_RATES: readonly number[] = [
  96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000, 7350,
];
const ADTS_HEADER_BYTES = 7;
const ADTS_FRAME_SAMPLES = 1024;

export function adtsBitrateKbps(sampleRate: number): number {
  return sampleRate <= 16_000 ? 48 : 96;
}

const PCM_INPUT = ['-f', 's16le', '-ar', '16000', '-ac', '1', '-i', 'pipe:0'];

export function buildLiveMp3EncoderArgs(): string[] {
  return [
    ...PCM_INPUT,
    ...['-codec:a', 'libmp3lame', '-b:a', `${BITRATE_KBPS}k`, '-ac', '1', '-write_xing', '0'],
    ...['-id3v2_version', '0', '-flush_packets', '1', '-f', 'mp3', 'pipe:1'],
  ];
}

export function buildLiveAdtsEncoderArgs(sampleRate: number, channels = 1): string[] {
  return [
    ...PCM_INPUT,
    ...['-codec:a', 'aac', '-b:a', `${adtsBitrateKbps(sampleRate)}k`, '-ar', `${sampleRate}`],
    ...['-ac', `${channels}`, '-flush_packets', '1', '-f', 'adts', 'pipe:1'],
  ];
}

/**
 * Encoders begin with silence of their own. Players can't know that without a header, so what is said would stand that
 * much too late in the file.
 */
export function encoderLeadSamples(container: RecordingContainer): number {
  if (container.kind === 'mp3') return MP3_LEAD_SAMPLES;
  return Math.round((ADTS_FRAME_SAMPLES * SAMPLE_RATE) / container.sampleRate);
}

export function float32ToPcm16(chunk: AudioChunk): Buffer {
  const pcm = new Int16Array(chunk.length);
  for (let index = 0; index < chunk.length; index++) {
    pcm[index] = Math.round(Math.min(1, Math.max(-1, chunk[index] as number)) * 32_767);
  }
  return Buffer.from(pcm.buffer);
}

/** Null for anything that can't be continued as it is. */
export async function detectRecordingContainer(filePath: string): Promise<RecordingContainer | null> {
  const file = await open(filePath);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0);
    return bytesRead < 4 ? null : containerOf(buffer);
  } finally {
    await file.close();
  }
}

function containerOf(header: Buffer): RecordingContainer | null {
  if (header.toString('latin1', 0, 3) === 'ID3') return { kind: 'mp3' };
  const [first = 0, second = 0, third = 0, fourth = 0] = header;
  if (first !== 0xff || (second & 0xe0) !== 0xe0) return null;
  if ((second & 0x06) !== 0) return { kind: 'mp3' };
  if ((second & 0xf0) !== 0xf0) return null;
  const sampleRate = ADTS_SAMPLE_RATES[(third >> 2) & 0x0f];
  const channels = ((third & 0x01) << 2) | (fourth >> 6);
  return sampleRate && channels > 0 ? { kind: 'adts', sampleRate, channels } : null;
}

const ID3_HEADER_BYTES = 10;
/** A frame's header and side information; then comes the name of a table of contents, if there is one. */
const MP3_CONTENTS_OFFSET = 13;

/** Whether a session's frames can follow those of the file. Else players stop at the joint or don't find beyond it. */
export async function canBeContinued(filePath: string): Promise<boolean> {
  const file = await open(filePath);
  try {
    // Its recording was killed before the first frame.
    if ((await file.stat()).size === 0) return true;
    const { buffer: start } = await file.read(Buffer.alloc(ID3_HEADER_BYTES), 0, ID3_HEADER_BYTES, 0);
    const container = containerOf(start);
    if (container?.kind !== 'mp3') return container?.kind === 'adts';
    return (await findOwnMp3Frames(file)) !== null;
  } finally {
    await file.close();
  }
}

/** Where they begin; null in a file that the recorder could not go on with as it is. */
async function findOwnMp3Frames(file: FileHandle): Promise<number | null> {
  const { buffer: start } = await file.read(Buffer.alloc(ID3_HEADER_BYTES), 0, ID3_HEADER_BYTES, 0);
  const position = start.toString('latin1', 0, 3) === 'ID3' ? ID3_HEADER_BYTES + id3Length(start) : 0;
  const { buffer: frame } = await file.read(Buffer.alloc(32), 0, 32, position);
  const isOwn = isOwnMp3Frame(frame) && !/^(Xing|Info)/.test(frame.toString('latin1', MP3_CONTENTS_OFFSET));
  return isOwn ? position : null;
}

/** Seven bits of each byte. */
function id3Length(header: Buffer): number {
  return header.subarray(6, 10).reduce((length, byte) => length * 128 + (byte & 0x7f), 0);
}

/** 96 kbps, 16 kHz, mono. */
function isOwnMp3Frame(frame: Buffer): boolean {
  const [sync = 0, version = 0, rates = 0, channels = 0] = frame;
  return sync === 0xff && (version & 0xfe) === 0xf2 && (rates & 0xfc) === 0xa8 && (channels & 0xc0) === 0xc0;
}

/** Silence that encoders add at the end. */
const LONGEST_PADDING_SAMPLES = 4 * MP3_FRAME_SAMPLES;

/**
 * Writes a recording as the recorder itself would have written it, each sound in its old place, and no longer than it
 * was when its length is known. Nothing is heard before `silentUntilMs`.
 */
export async function convertToMp3(
  filePath: string,
  target: string,
  durationSamples: number | null,
  silentUntilMs = 0,
): Promise<void> {
  const silence = silentUntilMs > 0 ? `,volume=0:enable='lt(t,${silentUntilMs / 1000})'` : '';
  await runFFmpeg([
    ...['-v', 'error', '-y', '-i', filePath, '-map', '0:a:0'],
    ...[
      '-af',
      `aresample=${SAMPLE_RATE},atrim=start_sample=${MP3_LEAD_SAMPLES},asetpts=PTS-STARTPTS${silence}`,
    ],
    // Half the time for the same bit rate.
    ...['-codec:a', 'libmp3lame', '-compression_level', '9', '-b:a', `${BITRATE_KBPS}k`, '-ac', '1'],
    ...['-write_xing', '0', '-id3v2_version', '0', '-f', 'mp3', target],
  ]);
  if (durationSamples === null) return;
  const surplus = ((await stat(target)).size / MP3_FRAME_BYTES) * MP3_FRAME_SAMPLES - durationSamples;
  if (surplus <= 0 || surplus > LONGEST_PADDING_SAMPLES) return;
  await truncate(target, Math.round(durationSamples / MP3_FRAME_SAMPLES) * MP3_FRAME_BYTES);
}

export interface WrittenFrames {
  /** How long they play, in samples of the recorder. */
  readonly samples: number;
  /** Where the last whole frame ends in the file. */
  readonly end: number;
}

const SILENT_MP3_FRAME = Buffer.alloc(MP3_FRAME_BYTES);
SILENT_MP3_FRAME.set([0xff, 0xf3, 0xa8, 0xc0]);
const SILENT_FRAMES_AT_ONCE = 2000;

/** Begins a new MP3 file with as many silent frames as fit into so much time. */
export async function writeSilentFrames(file: FileHandle, samples: number): Promise<WrittenFrames> {
  const frames = Math.floor(samples / MP3_FRAME_SAMPLES);
  for (let rest = frames; rest > 0; rest -= SILENT_FRAMES_AT_ONCE) {
    const length = Math.min(rest, SILENT_FRAMES_AT_ONCE) * MP3_FRAME_BYTES;
    await file.appendFile(Buffer.alloc(length, SILENT_MP3_FRAME));
  }
  return { samples: frames * MP3_FRAME_SAMPLES, end: frames * MP3_FRAME_BYTES };
}

/** What encoders have written from `start` on. */
export async function measureFrames(
  file: FileHandle,
  start: number,
  container: RecordingContainer,
): Promise<WrittenFrames> {
  const { size } = await file.stat();
  if (container.kind === 'adts') return measureAdtsFrames(file, start, size, container);
  const frames = Math.max(0, Math.floor((size - start) / MP3_FRAME_BYTES));
  return { samples: frames * MP3_FRAME_SAMPLES, end: start + frames * MP3_FRAME_BYTES };
}

const BLOCK_BYTES = 1024 * 1024;

/** Their frames differ in length, and each says its own. */
async function measureAdtsFrames(
  file: FileHandle,
  start: number,
  size: number,
  { sampleRate }: AdtsContainer,
): Promise<WrittenFrames> {
  const block = Buffer.alloc(BLOCK_BYTES);
  let end = start;
  let frames = 0;
  while (end + ADTS_HEADER_BYTES <= size) {
    const { bytesRead } = await file.read(block, 0, BLOCK_BYTES, end);
    let position = 0;
    while (position + ADTS_HEADER_BYTES <= bytesRead) {
      const length =
        ((block.readUInt8(position + 3) & 0x03) << 11) |
        (block.readUInt8(position + 4) << 3) |
        (block.readUInt8(position + 5) >> 5);
      if (length < ADTS_HEADER_BYTES || end + position + length > size) break;
      position += length;
      frames += 1;
    }
    if (position === 0) break;
    end += position;
  }
  return { samples: Math.round((frames * ADTS_FRAME_SAMPLES * SAMPLE_RATE) / sampleRate), end };
}

const FRAME_MS = (MP3_FRAME_SAMPLES / SAMPLE_RATE) * 1000;

/** How long a file of so many bytes plays that a recorder has written. */
export function mp3DurationMs(bytes: number): number {
  return Math.floor(bytes / MP3_FRAME_BYTES) * FRAME_MS;
}

/**
 * Lets the sound that `source` has from `startMs` on follow that of `target`, never earlier than it stood in its own file.
 * Answers by how much it stands later now. Null, with nothing written, where one of the files isn't the recorder's own.
 */
export async function appendMp3Frames(
  target: string,
  source: string,
  startMs: number,
): Promise<number | null> {
  const [file, added] = [await open(target, 'a+'), await open(source)];
  try {
    const [start, addedStart] = [await findOwnMp3Frames(file), await findOwnMp3Frames(added)];
    if (start === null || addedStart === null) return null;
    const { samples, end } = await measureFrames(file, start, { kind: 'mp3' });
    await file.truncate(end);
    const frames = samples / MP3_FRAME_SAMPLES;
    const skipped = Math.floor(Math.round((startMs * SAMPLE_RATE) / 1000) / MP3_FRAME_SAMPLES);
    if (frames < skipped) await writeSilentFrames(file, (skipped - frames) * MP3_FRAME_SAMPLES);
    const from = addedStart + skipped * MP3_FRAME_BYTES;
    for await (const bytes of added.createReadStream({ start: from, autoClose: false })) {
      await file.appendFile(bytes as Buffer);
    }
    return Math.max(0, frames - skipped) * FRAME_MS;
  } finally {
    await Promise.all([file.close(), added.close()]);
  }
}
