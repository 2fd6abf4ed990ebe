/*
 * Turns a file, or a range of it, into timed text by way of a job that runs elsewhere. The length
 * is planned into pieces, and each is encoded by ffmpeg, uploaded, polled until it is completed
 * and then deleted from the service. Pieces run one after another, so segments come out in time
 * order and progress is a plain sum. One abort signal, set by a timer that asks the caller, ends
 * the encoder or the upload under way. Failure before the first finished piece gives null, a later
 * one gives the text so far with an error, and cancellation is thrown.
 */
import { spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { endOfFFmpeg, getFFmpegPath } from '#main/audio/encoding/ffmpeg.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { isSonioxAvailable, resolveTranscriptionApiEnabled } from '#main/speech/transcription-mode.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import {
  type AudioRange,
  probeAudioDurationMs,
  rangeArguments,
  streamAudioFileToFloat32,
} from './audio-decoder.ts';
import {
  CANCEL_CHECK_MS,
  CUT_FRAME_MS,
  CUT_WINDOW_MS,
  MAX_PIECE_MS,
  MAX_POLL_FAILURES,
  OPUS_BIT_RATE,
  PIECE_AUDIO_FACTOR,
  PIECE_BASE_MS,
  POLL_INTERVAL_MS,
  STATUS_TIMEOUT_MS,
  UPLOAD_TIMEOUT_MS,
} from './constants.ts';

/**
 * Files written down by the cloud's high-accuracy service: the sound is cut at quiet moments and sent piece by piece;
 * the service takes its time and is asked again and again. It tells no speakers.
 */

export interface SonioxFileOptions {
  filePath: string;
  language: string;
  /** Keywords. */
  context?: string | undefined;
  /**
   * Without it the whole file is probed for its length. Segment times count from the start of the
   * file either way, not from the start of the range.
   */
  rangeMs?: AudioRange | undefined;
  /** Only text within it is wanted; `endMs` may be infinite. */
  keepMs?: { startMs: number; endMs: number } | undefined;
  isCancelled?: (() => boolean) | undefined;
  /** 0 to 1. */
  onProgress?: ((fraction: number) => void) | undefined;
}

export interface SonioxFileResult {
  segments: TranscriptSegment[];
  engine: string;
  /** A later piece failed; `segments` holds what came before. */
  error?: Error;
}

interface Piece {
  startMs: number;
  /** Null: to the end of a file that doesn't tell its length. */
  durationMs: number | null;
}

type PieceResult = Pick<SonioxFileResult, 'segments' | 'engine'>;

/**
 * This and the share below only steer the progress shown while waiting, not the deadline. An hour
 * of sound is expected to take 90 000 + 0.06 × 3 600 000 = 306 000 ms.
 */
const EXPECTED_BASE_MS = 90_000;
const EXPECTED_SHARE = 0.06;

export async function isSonioxFileTranscriptionEnabled(language: string): Promise<boolean> {
  return resolveTranscriptionApiEnabled() && (await isSonioxAvailable(language));
}

/** Null when the service doesn't take the file: then another engine shall. */
export async function transcribeFileWithSoniox(options: SonioxFileOptions): Promise<SonioxFileResult | null> {
  // An upload may take minutes, and whoever cancels doesn't wait for it.
  const abort = new AbortController();
  const cancelCheck = setInterval(() => {
    // The coded error becomes the signal's reason, so throwIfAborted throws that very error and
    // transcribePieces can tell it from a failure. Later ticks change nothing: a signal keeps its
    // first reason.
    if (options.isCancelled?.()) abort.abort(new CodedError('BACKGROUND_JOB_CANCELLED'));
  }, CANCEL_CHECK_MS);
  try {
    // The await is needed: without it the finally block would stop the timer while the work had
    // only begun, and nothing would abort an upload.
    return await transcribePieces(options, abort.signal);
  } finally {
    clearInterval(cancelCheck);
  }
}

async function transcribePieces(
  options: SonioxFileOptions,
  signal: AbortSignal,
): Promise<SonioxFileResult | null> {
  const { filePath, rangeMs, onProgress } = options;
  const result: SonioxFileResult = { segments: [], engine: 'soniox' };
  let done = 0;
  try {
    const pieces = await planPieces(
      filePath,
      rangeMs?.startMs ?? 0,
      rangeMs ? rangeMs.durationMs : await probeAudioDurationMs(filePath),
    );
    for (const piece of pieces) {
      // Finished pieces count as whole ones: with four pieces, the second one half done reports (1
      // + 0.5) / 4 = 0.375.
      const written = await transcribePiece(options, piece, signal, (fraction) =>
        onProgress?.((done + fraction) / pieces.length),
      );
      if (!written) {
        // With nothing written yet another engine can start from the beginning. After a finished
        // piece its text is kept, and the error tells that the rest is lacking.
        if (done === 0) return null;
        return { ...result, error: new Error('Soniox refused a later piece of the file') };
      }
      result.segments.push(...written.segments);
      result.engine = written.engine;
      done++;
    }
    return result;
  } catch (thrown) {
    const error = thrown as Error;
    // Has to come before the return below, or a cancelled file would look like a refused one and
    // be handed to another engine.
    if (hasCode(error, 'BACKGROUND_JOB_CANCELLED')) throw error;
    console.error(`[SonioxFile] Transcription failed: ${error.message}`);
    return done === 0 ? null : { ...result, error };
  }
}

/**
 * Pieces follow one another without gap or overlap, as every cut ends one and starts the next. The
 * cut is sought in the last CUT_WINDOW_MS before the limit; a rest of exactly MAX_PIECE_MS is no
 * longer cut.
 */
async function planPieces(filePath: string, baseMs: number, totalMs: number | null): Promise<Piece[]> {
  if (totalMs === null) return [{ startMs: baseMs, durationMs: null }];
  const pieces: Piece[] = [];
  const endMs = baseMs + totalMs;
  let startMs = baseMs;
  while (endMs - startMs > MAX_PIECE_MS) {
    const cutMs = await findQuietestMs(filePath, startMs + MAX_PIECE_MS - CUT_WINDOW_MS);
    pieces.push({ startMs, durationMs: cutMs - startMs });
    startMs = cutMs;
  }
  return [...pieces, { startMs, durationMs: endMs - startMs }];
}

/** The middle of the quietest moment in the window that starts there. */
async function findQuietestMs(filePath: string, windowStartMs: number): Promise<number> {
  // Has to be a whole number, since the modulo below looks for exact multiples. Frames of 50 ms at
  // 16 000 samples a second would give 800.
  const frameSamples = (CUT_FRAME_MS * SAMPLE_RATE) / 1000;
  const quietest = { frame: 0, energy: Number.POSITIVE_INFINITY };
  // Both counters live outside onChunk because a frame may begin in one chunk and end in the next.
  let samplesSeen = 0;
  let energy = 0;
  await streamAudioFileToFloat32({
    ownerId: `soniox-cut-${windowStartMs}`,
    filePath,
    rangeMs: { startMs: windowStartMs, durationMs: CUT_WINDOW_MS },
    onChunk(samples) {
      for (const sample of samples) {
        // The sum needn't be divided: only full frames are compared, and they all have the same
        // number of samples. What is left over at the end is ignored.
        energy += sample * sample;
        if (++samplesSeen % frameSamples !== 0) continue;
        if (energy < quietest.energy) {
          quietest.energy = energy;
          // The count stands at the end of the frame by now, hence the minus one: with 800 samples
          // a frame, 2400 samples seen means frame 2. At 50 ms a frame the cut then falls 125 ms
          // into the window.
          quietest.frame = samplesSeen / frameSamples - 1;
        }
        energy = 0;
      }
    },
  });
  return windowStartMs + (quietest.frame + 0.5) * CUT_FRAME_MS;
}

/** Null when the piece was refused. */
async function transcribePiece(
  options: SonioxFileOptions,
  piece: Piece,
  signal: AbortSignal,
  onProgress: (fraction: number) => void,
): Promise<PieceResult | null> {
  // Asks the callback as well as the signal, which lags behind it by up to one tick of the timer.
  const assertWanted = () => {
    signal.throwIfAborted();
    if (options.isCancelled?.()) throw new CodedError('BACKGROUND_JOB_CANCELLED');
  };
  assertWanted();
  let sound: Uint8Array<ArrayBuffer>;
  try {
    sound = await encodeOpus(options.filePath, piece, signal);
  } catch (error) {
    // An abort kills ffmpeg and so ends up here too. It must leave as a cancellation before the
    // null below reports a refusal.
    assertWanted();
    console.error(`[SonioxFile] Encoding failed: ${(error as Error).message}`);
    return null;
  }
  assertWanted();
  onProgress(0.1);
  const job = await startJob(options, sound, signal);
  if (!job) {
    // startJob answers null to an abort as well as to a refusal; this tells them apart.
    assertWanted();
    return null;
  }
  onProgress(0.3);

  const startedAt = Date.now();
  // An unknown length counts as zero, which leaves only the fixed parts of the estimate and of the
  // deadline.
  const audioMs = piece.durationMs ?? 0;
  const expectedMs = EXPECTED_BASE_MS + EXPECTED_SHARE * audioMs;
  const deadline = startedAt + PIECE_BASE_MS + PIECE_AUDIO_FACTOR * audioMs;
  let failures = 0;
  // Begins as soon as there is a job, so that the finally block deletes it after success, failure
  // and cancellation alike.
  try {
    for (;;) {
      await wait(POLL_INTERVAL_MS);
      assertWanted();
      const askedAt = Date.now();
      let answer: StatusAnswer;
      try {
        answer = await readStatus(job.id, piece, options.keepMs);
        failures = 0;
      } catch (error) {
        // Only failures in a row count, as an answer sets them back to zero. With a limit of 5,
        // four are passed over and the fifth ends the piece.
        if (++failures < MAX_POLL_FAILURES) continue;
        throw new Error(`Soniox status unavailable: ${(error as Error).message}`);
      }
      if (answer.status === 'error') throw new Error(`Soniox failed: ${answer.error || 'unknown error'}`);
      if (answer.status === 'completed') {
        onProgress(1);
        // The service counts from the start of the piece it was sent: 1200 ms in a piece that
        // starts at 3 000 000 becomes 3 001 200.
        return {
          segments: (answer.segments ?? []).map(({ start_ms, end_ms, text }) => ({
            start: start_ms + piece.startMs,
            end: end_ms + piece.startMs,
            text,
          })),
          engine: `soniox/${job.model || 'stt-async'}`,
        };
      }
      // The computer may have slept before it was asked, or before its answer came.
      if (askedAt > deadline) throw new Error('Soniox did not finish the file in time');
      // Creeps from 0.3 to 0.95 and stays there if the job takes longer than expected. For an hour
      // of sound, 153 000 of 306 000 ms give 0.3 + 0.65 × 0.5 = 0.625.
      onProgress(0.3 + 0.65 * Math.min(1, (Date.now() - startedAt) / expectedMs));
    }
  } finally {
    // The service needn't keep what somebody said.
    discardJob(job.id);
  }
}

/** No more than the service needs to hear speech well. */
async function encodeOpus(
  filePath: string,
  { startMs, durationMs }: Piece,
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  const encoder = spawn(
    getFFmpegPath(),
    [
      ...['-hide_banner', '-loglevel', 'error', '-nostdin', ...rangeArguments(startMs, durationMs)],
      ...['-i', filePath, '-vn', '-ac', '1', '-ar', String(SAMPLE_RATE)],
      ...['-c:a', 'libopus', '-b:a', OPUS_BIT_RATE, '-f', 'ogg', 'pipe:1'],
    ],
    { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true, signal },
  );
  // Both at once: unless its output is read while it runs, ffmpeg blocks on a full pipe and never
  // ends.
  const [sound, { code, said }] = await Promise.all([buffer(encoder.stdout), endOfFFmpeg(encoder)]);
  // Bytes may have come before the failure, but half a piece must not pass for a whole one.
  if (code !== 0) throw new Error(`ffmpeg exited ${code}: ${said}`);
  return new Uint8Array(sound);
}

const jobsAddress = (path = '') => new URL(`${serviceSetting('aiUrl')}/transcribe/async${path}`);

async function startJob(
  { language, context }: SonioxFileOptions,
  sound: Uint8Array<ArrayBuffer>,
  signal: AbortSignal,
): Promise<{ id: string; model?: string } | null> {
  try {
    const address = jobsAddress();
    address.search = String(new URLSearchParams({ language, diarization: '0', ...(context && { context }) }));
    const reply = await new AuthService().authenticatedFetch(
      address,
      { method: 'POST', headers: { 'Content-Type': 'audio/ogg' }, body: sound, signal },
      { timeoutMs: UPLOAD_TIMEOUT_MS, includesBody: true },
    );
    if (!reply.ok) {
      console.error(`[SonioxFile] Upload refused: HTTP ${reply.status}`);
      return null;
    }
    const job = (await reply.json()) as { provider?: string; id?: string; model?: string };
    // An answer from another provider, or one without an id, can't be polled here and counts as a
    // refusal.
    return job.provider === 'soniox' && job.id ? { ...job, id: job.id } : null;
  } catch (error) {
    if (!signal.aborted) console.error(`[SonioxFile] Upload failed: ${(error as Error).message}`);
    return null;
  }
}

interface StatusAnswer {
  status?: string;
  error?: string;
  segments?: { start_ms: number; end_ms: number; text: string }[];
}

async function readStatus(
  id: string,
  { startMs }: Piece,
  keepMs: SonioxFileOptions['keepMs'],
): Promise<StatusAnswer> {
  const address = jobsAddress(`/${encodeURIComponent(id)}`);
  if (keepMs) {
    // The service gets the window in the piece's own time, so the start may be negative: 10 000 in
    // a piece from 60 000 becomes -50 000.
    address.searchParams.set('keep_start_ms', String(keepMs.startMs - startMs));
    // The service knows "Infinity".
    address.searchParams.set('keep_end_ms', String(keepMs.endMs - startMs));
  }
  const reply = await new AuthService().authenticatedFetch(
    address,
    {},
    { timeoutMs: STATUS_TIMEOUT_MS, includesBody: true },
  );
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
  return reply.json();
}

/**
 * Isn't waited for: the text is returned at once, and a failed deletion only leaves a warning.
 */
function discardJob(id: string): void {
  new AuthService()
    .authenticatedFetch(
      jobsAddress(`/${encodeURIComponent(id)}`),
      { method: 'DELETE' },
      { timeoutMs: STATUS_TIMEOUT_MS },
    )
    .catch((error) => console.warn(`[SonioxFile] The service may keep a file: ${error.message}`));
}
