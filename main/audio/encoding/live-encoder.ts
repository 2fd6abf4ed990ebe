import { existsSync } from 'node:fs';
import { type FileHandle, open, rm, stat, truncate } from 'node:fs/promises';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import {
  buildLiveAdtsEncoderArgs,
  buildLiveMp3EncoderArgs,
  detectRecordingContainer,
  encoderLeadSamples,
  float32ToPcm16,
  measureFrames,
  type RecordingContainer,
  type WrittenFrames,
  writeSilentFrames,
} from '../files/recording-format.ts';
import { newRecordingPath } from '../files/recording-names.ts';
import {
  ENCODER_RETRY_MS,
  ENCODER_SETTLED_MS,
  ENCODER_STOP_TIMEOUT_MS,
  RECENT_SOUND_SECONDS,
} from './constants.ts';
import { type EncoderEnd, EncoderProcess } from './encoder-process.ts';
import { RecentSound } from './recent-sound.ts';
import { syncWhileOpen } from './sync-while-open.ts';

export interface RecorderStartConfig {
  readonly noteId: string;
  /** The note's recording so far. */
  readonly existingFilePath?: string;
  /** Its length in samples of the recorder. */
  readonly existingDurationSamples?: number;
  /** A new file begins with so much silence. */
  readonly silentSamples?: number;
}

export interface RecorderStartResult {
  readonly filePath: string;
  readonly fileName: string;
  readonly isAppending: boolean;
}

export interface RecordingFileResult {
  readonly filePath: string;
  readonly fileName: string;
  /** Seconds, with what the file held before. */
  readonly duration: number;
  readonly fileSize: number;
  readonly isAppended: boolean;
  /** The file may not hold everything that was recorded. */
  readonly isPartial?: true;
}

/** What one recording does to its file; kept after the stop until the file is committed, so that it can be undone. */
interface Session extends RecorderStartResult {
  readonly noteId: string;
  /** Null for a new file. */
  readonly previousFileSize: number | null;
  /** What the file held before, and where this recording's sound begins in it. */
  readonly previous: WrittenFrames;
  readonly container: RecordingContainer;
  readonly file: FileHandle;
  readonly recent: RecentSound;
  samples: number;
  encoder: EncoderProcess | null;
  /** Settles when the encoder after a dead one runs. */
  recovery: Promise<void>;
  /** Some sound was gone before it could be written; silence stands in its place. */
  hasLostSound: boolean;
  /** Encoders, one after the other, that wrote nothing. */
  vainEncoders: number;
  isFailing: boolean;
}

/** Where the note's file begins. */
interface TimelineAnchor {
  readonly noteId: string;
  /** By the clock of `performance`, which stands still while the machine sleeps, as the recording does. */
  fileStartMs: number;
  /** How far the wall clock was ahead of that clock, and since when. */
  readonly leads: { readonly sinceEpochMs: number; readonly ms: number }[];
}

/** The wall clock is only that much ahead at once when the machine has slept, or when somebody has set it. */
const CLOCK_JUMP_MS = 1000;

/** While a recording starts, or its file is still being converted, sound waits and then arrives all at once. */
const ANCHOR_SETTLES_SAMPLES = 120 * SAMPLE_RATE;

/**
 * Writes the sound of a live recording into its file, packet by packet. Whatever ends an encoder, the next one goes on
 * at once where the file ends, so that a sound's place in the file stays its place in time.
 */
export class AudioRecordingService {
  #phase: 'idle' | 'starting' | 'recording' | 'stopping' = 'idle';
  /** Each start, stop and abort takes a new one: whoever finds another after a wait has been overtaken. */
  #operation = 0;
  #session: Session | null = null;
  #finishing: Promise<RecordingFileResult | null> | null = null;
  #aborting: Promise<void> | null = null;
  #anchor: TimelineAnchor | null = null;
  readonly #failureListeners = new Set<(error: Error | null) => void>();
  readonly #idleListeners = new Set<() => void>();

  async start(config: RecorderStartConfig): Promise<RecorderStartResult> {
    if (this.#phase !== 'idle') throw new Error('Audio recorder already active');
    const operation = ++this.#operation;
    this.#phase = 'starting';
    this.#session = null;
    // That of an earlier recording is wrong for this one.
    this.#anchor = null;
    const assertCurrent = () => {
      if (operation !== this.#operation) throw new Error('Audio recorder start cancelled');
    };
    let session: Session | null = null;
    try {
      session = await openSession(config);
      assertCurrent();
      this.#session = session;
      const encoder = this.#startEncoder(session, session.previous.end);
      if (!session.isAppending) beginInSilence(session, encoder, config.silentSamples ?? 0);
      this.#phase = 'recording';
      console.log(`Recording started ${session.isAppending ? '(appending)' : '(new file)'}`);
      const { filePath, fileName, isAppending } = session;
      return { filePath, fileName, isAppending };
    } catch (error) {
      await session?.file.close().catch(() => {});
      if (session && !session.isAppending) await rm(session.filePath, { force: true });
      if (operation === this.#operation) {
        this.#session = null;
        this.#rest();
      }
      throw error;
    }
  }

  /** Completes when the encoder has taken the chunk. One chunk at a time. */
  async addChunk(chunk: AudioChunk): Promise<void> {
    const session = this.#session;
    if (this.#phase !== 'recording' || !session) return;
    const pcm = float32ToPcm16(chunk);
    const isFirst = session.samples === 0;
    session.samples += chunk.length;
    session.recent.add(pcm);
    this.#moveAnchor(session, isFirst);

    // Without an encoder the next one gets what came meanwhile.
    const encoder = session.encoder;
    if (!encoder || (await encoder.write(pcm, ENCODER_STOP_TIMEOUT_MS))) return;
    console.error(`FFmpeg took no sound for ${ENCODER_STOP_TIMEOUT_MS}ms`);
    if (await encoder.kill(ENCODER_STOP_TIMEOUT_MS)) return;
    this.#reportFailure(session, new Error('FFmpeg hangs and can’t be ended'));
  }

  /** Null when there is nothing to report. */
  async stop(): Promise<RecordingFileResult | null> {
    const session = this.#session;
    if (this.#phase !== 'recording' || !session) {
      if (this.#phase === 'stopping') console.log('Recording is already stopping');
      return null;
    }
    const operation = ++this.#operation;
    this.#phase = 'stopping';
    this.#finishing = this.#finish(session, () => operation === this.#operation).catch((error) => {
      console.error('Failed to inspect output file:', error);
      return null;
    });
    const result = await this.#finishing;
    if (operation !== this.#operation) return null;
    this.#rest();
    return result;
  }

  /** Ends the recording and undoes it, also one that was stopped but not committed. */
  abort(): Promise<void> {
    if (!this.#aborting && this.#phase === 'idle' && !this.#session) return Promise.resolve();
    this.#aborting ??= this.#abort().finally(() => {
      this.#aborting = null;
    });
    return this.#aborting;
  }

  /** The file stays as the last stop left it. */
  commitRecording(): void {
    if (this.#phase === 'idle') this.#session = null;
  }

  isActive(): boolean {
    return this.#phase !== 'idle';
  }

  /** Seconds of this recording. */
  getCurrentDuration(): number {
    return this.isActive() && this.#session ? this.#session.samples / SAMPLE_RATE : 0;
  }

  /** Seconds in the file. */
  getTotalDuration(): number {
    const before = this.isActive() && this.#session ? this.#session.previous.samples / SAMPLE_RATE : 0;
    return before + this.getCurrentDuration();
  }

  /**
   * The wall-clock time at which the note's file would have begun, seen from a moment of the recording; kept until the
   * next recording.
   */
  getTimelineAnchorMs(noteId: string, momentMs = Date.now()): number | null {
    if (this.#anchor?.noteId !== noteId) return null;
    const { fileStartMs, leads } = this.#anchor;
    const lead = leads.findLast(({ sinceEpochMs }) => sinceEpochMs <= momentMs) ?? leads[0];
    return lead ? fileStartMs + lead.ms : null;
  }

  /** What the file held before, while the note is being recorded. */
  getPriorDurationMs(noteId: string): number | null {
    if (this.#phase !== 'recording' || this.#session?.noteId !== noteId) return null;
    return (this.#session.previous.samples / SAMPLE_RATE) * 1000;
  }

  /** Hears during the recording that its sound can't be written; and null once all of it is in the file after all. */
  onPersistenceFailed(listener: (error: Error | null) => void): () => void {
    this.#failureListeners.add(listener);
    return () => this.#failureListeners.delete(listener);
  }

  /** Hears that no recording is active any more. */
  onIdle(listener: () => void): () => void {
    this.#idleListeners.add(listener);
    return () => this.#idleListeners.delete(listener);
  }

  #rest(): void {
    this.#phase = 'idle';
    for (const listener of this.#idleListeners) listener();
  }

  #moveAnchor({ noteId, previous, samples }: Session, isFirst: boolean): void {
    const now = performance.now();
    const fileStartMs = now - ((previous.samples + samples) / SAMPLE_RATE) * 1000;
    if (isFirst || !this.#anchor) this.#anchor = { noteId, fileStartMs, leads: [] };
    const anchor = this.#anchor;
    // No sound comes before it was made, so the earliest beginning that a chunk allows is the true one.
    if (samples <= ANCHOR_SETTLES_SAMPLES) anchor.fileStartMs = Math.min(anchor.fileStartMs, fileStartMs);

    const sinceEpochMs = Date.now();
    const ms = sinceEpochMs - now;
    const known = anchor.leads.at(-1);
    if (!known || Math.abs(ms - known.ms) > CLOCK_JUMP_MS) anchor.leads.push({ sinceEpochMs, ms });
  }

  #isRecording(session: Session): boolean {
    return this.#phase === 'recording' && this.#session === session;
  }

  #startEncoder(session: Session, start: number): EncoderProcess {
    const { container, file } = session;
    const args =
      container.kind === 'adts'
        ? buildLiveAdtsEncoderArgs(container.sampleRate, container.channels)
        : buildLiveMp3EncoderArgs();
    const encoder = new EncoderProcess(args, file, encoderLeadSamples(container));
    session.encoder = encoder;
    const settling = setTimeout(() => this.#reportSuccess(session), ENCODER_SETTLED_MS).unref();
    void encoder.exited.then((end) => {
      clearTimeout(settling);
      if (session.encoder === encoder) session.encoder = null;
      if (!this.#isRecording(session)) return;
      console.error('FFmpeg died unexpectedly during recording:', end.reason);
      session.recovery = this.#recover(session, start, end);
    });
    return encoder;
  }

  /** Another encoder takes over from one that began at `start`. While none can write, it is tried again and again. */
  async #recover(session: Session, start: number, { reason, gaveUp }: EncoderEnd): Promise<void> {
    try {
      const written = await cutToWholeFrames(session);
      session.vainEncoders = written.end > start ? 0 : session.vainEncoders + 1;
      const isVain = session.vainEncoders > 1;
      if (gaveUp || isVain) this.#reportFailure(session, new Error(reason));
      if (isVain) await wait(ENCODER_RETRY_MS);
      if (this.#isRecording(session)) this.#goOn(session, written);
    } catch (error) {
      this.#reportFailure(session, error as Error);
      await wait(ENCODER_RETRY_MS);
      if (this.#isRecording(session)) await this.#recover(session, start, { reason, gaveUp });
    }
  }

  /** Starts an encoder where the file ends, with the sound that isn't in it yet. */
  #goOn(session: Session, written: WrittenFrames): EncoderProcess {
    const encoder = this.#startEncoder(session, written.end);
    const { pcm, silentSamples } = session.recent.last(Math.max(0, session.samples - written.samples));
    if (silentSamples > 0) session.hasLostSound = true;
    encoder.prefill(pcm);
    return encoder;
  }

  #reportFailure(session: Session, error: Error): void {
    console.error('The recording can’t be written:', error);
    if (session.isFailing) return;
    session.isFailing = true;
    for (const listener of this.#failureListeners) listener(error);
  }

  #reportSuccess(session: Session): void {
    if (!session.isFailing || !this.#isRecording(session)) return;
    session.isFailing = false;
    if (session.hasLostSound) return;
    console.log('The recording can be written again');
    for (const listener of this.#failureListeners) listener(null);
  }

  async #finish(session: Session, isCurrent: () => boolean): Promise<RecordingFileResult | null> {
    try {
      await session.recovery;
      await session.encoder?.finish(ENCODER_STOP_TIMEOUT_MS);
      let written = await cutToWholeFrames(session);
      if (written.samples < session.samples && isCurrent()) {
        await this.#goOn(session, written).finish(ENCODER_STOP_TIMEOUT_MS);
        written = await cutToWholeFrames(session);
      }
      await session.file.sync().catch((error) => {
        console.error('The end of the recording may not be on the disk:', error);
        session.hasLostSound = true;
      });
      return await this.#resultOf(session, written);
    } finally {
      await session.file.close();
    }
  }

  async #resultOf(session: Session, written: WrittenFrames): Promise<RecordingFileResult | null> {
    const { filePath, fileName, isAppending, previous, samples, container } = session;
    if (!existsSync(filePath)) {
      console.error('Output file not found');
      return null;
    }
    const { size: fileSize } = await stat(filePath);
    // Encoders swallow the first moment, which is no loss where there was nothing else.
    const isMoment = samples <= encoderLeadSamples(container);
    const isPartial = session.hasLostSound || (written.samples < samples && !isMoment);
    const duration = (previous.samples + Math.min(samples, written.samples)) / SAMPLE_RATE;
    console.log(
      `Recording complete: ${duration.toFixed(2)}s total (session: ${(samples / SAMPLE_RATE).toFixed(2)}s), ${(fileSize / 1024).toFixed(2)} KB`,
    );
    return {
      filePath,
      fileName,
      duration,
      fileSize,
      isAppended: isAppending,
      ...(isPartial && { isPartial }),
    };
  }

  async #abort(): Promise<void> {
    const operation = ++this.#operation;
    const session = this.#session;
    this.#phase = 'stopping';
    console.log('Aborting recording...');
    const failures: unknown[] = [];
    const attempt = async (work: () => Promise<unknown>) => {
      try {
        await work();
      } catch (error) {
        console.error('Error during abort teardown:', error);
        failures.push(error);
      }
    };
    if (session) {
      await attempt(async () => {
        if ((await session.encoder?.kill(ENCODER_STOP_TIMEOUT_MS)) === false)
          throw new Error('FFmpeg can’t be ended');
      });
      await session.recovery;
      await this.#finishing;
      await attempt(() => session.file.close());
      await attempt(() => undo(session));
    }
    if (operation === this.#operation) {
      this.#session = null;
      this.#rest();
    }
    if (failures.length === 1) throw failures[0];
    if (failures.length > 1) throw new AggregateError(failures, 'Audio recording abort teardown failed');
  }
}

async function openSession(config: RecorderStartConfig): Promise<Session> {
  const { noteId, existingFilePath, existingDurationSamples = 0, silentSamples = 0 } = config;
  const isAppending = existingFilePath !== undefined && existsSync(existingFilePath);
  const filePath = isAppending ? existingFilePath : newRecordingPath(noteId);
  console.log(isAppending ? 'Appending to existing file:' : 'Creating new recording:', filePath);
  const previousFileSize = isAppending ? (await stat(filePath)).size : null;
  const container = isAppending ? await containerToContinue(filePath) : MP3;
  const file = await open(filePath, 'a+');
  syncWhileOpen(file);
  try {
    return {
      noteId,
      filePath,
      fileName: basename(filePath),
      isAppending,
      previousFileSize,
      previous:
        previousFileSize === null
          ? await writeSilentFrames(file, silentSamples)
          : { samples: existingDurationSamples, end: previousFileSize },
      container,
      file,
      recent: new RecentSound(RECENT_SOUND_SECONDS),
      samples: 0,
      encoder: null,
      recovery: Promise.resolve(),
      hasLostSound: false,
      vainEncoders: 0,
      isFailing: false,
    };
  } catch (error) {
    await file.close();
    if (!isAppending) await rm(filePath, { force: true });
    throw error;
  }
}

/** The last of the silence is shorter than a frame. */
function beginInSilence(session: Session, encoder: EncoderProcess, silentSamples: number): void {
  const rest = silentSamples - session.previous.samples;
  if (rest <= 0) return;
  const pcm = float32ToPcm16(new Float32Array(rest));
  session.samples = rest;
  session.recent.add(pcm);
  encoder.prefill([pcm]);
}

const MP3: RecordingContainer = { kind: 'mp3' };

async function containerToContinue(filePath: string): Promise<RecordingContainer> {
  try {
    const container = await detectRecordingContainer(filePath);
    if (container) return container;
    console.warn('Unrecognised recording container, appending MP3:', filePath);
  } catch (error) {
    console.warn('Could not read recording container:', error);
  }
  return MP3;
}

/** An encoder that was killed may have left half a frame, after which a player would stumble. */
async function cutToWholeFrames({ file, previous, container }: Session): Promise<WrittenFrames> {
  const written = await measureFrames(file, previous.end, container);
  await file.truncate(written.end);
  return written;
}

async function undo({ filePath, previousFileSize }: Session): Promise<void> {
  if (!existsSync(filePath)) return;
  if (previousFileSize === null) {
    await rm(filePath);
    console.log('Deleted partial file');
  } else {
    await truncate(filePath, previousFileSize);
    console.log('Rolled back appended partial audio');
  }
}

let shared: AudioRecordingService | null = null;

/** The core has one recorder. */
export function getAudioRecordingService(): AudioRecordingService {
  shared ??= new AudioRecordingService();
  return shared;
}
