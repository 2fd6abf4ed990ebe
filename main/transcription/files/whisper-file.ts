/*
 * Sends the spoken stretches of a file to a service that answers each request with its text, and
 * puts the answers together in file order. A few workers share one counter: each takes the next
 * stretch, decodes it, wraps it as WAV, sends it with retries and stores the text under the
 * stretch's index. One abort controller stops them all and keeps the first reason. Cancellation is
 * thrown; another error that stops the workers is returned with the finished text and the
 * stretches still missing.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import {
  resolveCloudTranscriptionProvider,
  resolveTranscriptionApiEnabled,
  transcriptionApiUrl,
} from '#main/speech/transcription-mode.ts';
import { joinChunks } from '#shared/audio-chunk.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';
import { cloudTranscriptionFailure } from '#shared/recording/cloud-transcription-reply.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { encodeWav } from '#shared/wave-file.ts';
import { type AudioRange, streamAudioFileToFloat32 } from './audio-decoder.ts';
import {
  ALLOWED_EMPTY_SHARE,
  CANCEL_CHECK_MS,
  REQUEST_ATTEMPTS,
  REQUEST_TIMEOUT_MS,
  RETRY_DELAY_MS,
  WHISPER_WORKERS,
} from './constants.ts';
import { findSpeechPieces, type SpeechPiece } from './speech-pieces.ts';

/** Files written down by the cloud's standard service: only speech is sent, several stretches at once. */

export interface WhisperFileOptions {
  /** Cancelling it ends the decoders. */
  ownerId: string;
  filePath: string;
  rangeMs?: AudioRange | undefined;
  language: string;
  /** Keywords. */
  prompt?: string | undefined;
  isCancelled: () => boolean;
  /** 0 to 1. */
  onProgress?: ((fraction: number) => void) | undefined;
  /** Everything up to the first stretch that isn't done yet. */
  onText?: ((segments: TranscriptSegment[]) => void) | undefined;
}

export interface WhisperFileResult {
  segments: TranscriptSegment[];
  /** What ended the work early; `segments` holds what was done by then. */
  error?: Error;
  /** Speech without its text, which the service may write down another time. */
  missing: SpeechPiece[];
}

/** The same request may succeed the next time. */
const RETRYABLE = [
  'CLOUD_TRANSCRIPTION_NETWORK_ERROR',
  'CLOUD_TRANSCRIPTION_SERVER_ERROR',
  'CLOUD_TRANSCRIPTION_INVALID_RESPONSE',
] as const;
/** The service stumbles over this stretch, not over the file. */
const PIECE_REJECTIONS = [
  'CLOUD_TRANSCRIPTION_SERVER_ERROR',
  'CLOUD_TRANSCRIPTION_INVALID_RESPONSE',
  'CLOUD_TRANSCRIPTION_REQUEST_REJECTED',
] as const;

/** A user's own subscription has no such service: the speech engine speaks to it as in a live recording. */
export function isWhisperFileTranscriptionEnabled(): boolean {
  return resolveTranscriptionApiEnabled() && resolveCloudTranscriptionProvider() === 'orvo';
}

export async function transcribeFileWithWhisper(options: WhisperFileOptions): Promise<WhisperFileResult> {
  const { ownerId, filePath, rangeMs, isCancelled, onProgress, onText } = options;
  const pieces = await findSpeechPieces(ownerId, filePath, rangeMs);
  // Undefined means not done, an empty list means done without text. The text reported so far and
  // the missing stretches both rest on this difference.
  const texts: (TranscriptSegment[] | undefined)[] = pieces.map(() => undefined);
  const abort = new AbortController();
  const stop = (error: Error) => abort.abort(error);
  const cancelCheck = setInterval(() => {
    if (isCancelled()) stop(new CodedError('BACKGROUND_JOB_CANCELLED'));
  }, CANCEL_CHECK_MS);

  // Stretches left empty after an error that may pass. One that the service rejected outright
  // isn't among them, and so isn't listed as missing.
  const failed = new Set<number>();
  let next = 0;
  let finished = 0;
  let rejected = 0;
  let reported = 0;
  const work = async () => {
    while (next < pieces.length && !abort.signal.aborted) {
      // Nothing is awaited between the check and this step, so no two workers get the same
      // stretch.
      const index = next++;
      try {
        texts[index] = await transcribePiece(options, pieces[index] as SpeechPiece, abort.signal);
      } catch (thrown) {
        // Once one worker has stopped the work, the requests of the others fail as well. Their
        // stretches stay undefined and don't count as rejected.
        if (abort.signal.aborted) return;
        const error = thrown as Error;
        // Such an error, a failed sign-in for instance, would meet the other stretches too, so it
        // ends the whole file.
        if (!hasCode(error, ...PIECE_REJECTIONS)) return stop(error);
        console.warn(`[WhisperFile] Piece left empty: ${error.message}`);
        texts[index] = [];
        if (hasCode(error, ...RETRYABLE)) failed.add(index);
        // With a share of 0.25 and 20 stretches, five may stay empty and the sixth ends the work.
        if (++rejected > ALLOWED_EMPTY_SHARE * pieces.length) return stop(error);
      }
      onProgress?.(++finished / pieces.length);
      // With 0, 1 and 3 done, the first undefined is 2 and two stretches are reported. Once 2
      // arrives, the count jumps to 4.
      const done = texts.indexOf(undefined);
      const leading = done === -1 ? texts.length : done;
      if (leading > reported) onText?.(texts.slice(0, leading).flatMap((segments) => segments ?? []));
      reported = Math.max(reported, leading);
    }
  };
  try {
    await Promise.all(Array.from({ length: Math.min(WHISPER_WORKERS, pieces.length) }, work));
  } finally {
    clearInterval(cancelCheck);
  }

  // Undefined unless somebody called stop, so the reason doubles as the error of the result.
  const error = abort.signal.reason as Error | undefined;
  // Asked once more, as the caller may have cancelled since the last tick of the timer.
  if (isCancelled() || hasCode(error, 'BACKGROUND_JOB_CANCELLED'))
    throw new CodedError('BACKGROUND_JOB_CANCELLED');
  const segments = texts.flatMap((piece) => piece ?? []);
  const missing = joinMissing(pieces, (index) => texts[index] === undefined || failed.has(index));
  return error ? { segments, error, missing } : { segments, missing };
}

/** Those that follow one another become one. */
function joinMissing(pieces: readonly SpeechPiece[], isMissing: (index: number) => boolean): SpeechPiece[] {
  const missing: SpeechPiece[] = [];
  for (const [index, { startMs, endMs }] of pieces.entries()) {
    const last = missing.at(-1);
    if (!isMissing(index)) continue;
    // If stretches 3 and 4 are missing, the result runs from the start of 3 to the end of 4, with
    // the pause between. The entries are new objects, so the pieces themselves stay as they are.
    if (last && isMissing(index - 1)) last.endMs = endMs;
    else missing.push({ startMs, endMs });
  }
  return missing;
}

async function transcribePiece(
  options: WhisperFileOptions,
  piece: SpeechPiece,
  signal: AbortSignal,
): Promise<TranscriptSegment[]> {
  // Decoded and packed once, outside the loop; every attempt sends the same form.
  const sound = await decodePiece(options, piece);
  const form = new FormData();
  form.append('audio', new Blob([encodeWav(sound)], { type: 'audio/wav' }), 'audio.wav');
  if (options.language && options.language !== 'auto') form.append('language', options.language);
  if (options.prompt) form.append('prompt', options.prompt);
  for (let attempt = 1; ; attempt++) {
    try {
      return await requestPiece(form, piece, signal);
    } catch (error) {
      // After an abort the request's own error no longer matters, and no further attempt may
      // start.
      signal.throwIfAborted();
      if (attempt >= REQUEST_ATTEMPTS || !hasCode(error, ...RETRYABLE)) throw error;
      // The delay grows by the attempt: with 1000 ms, one second after the first and two after the
      // second. An abort ends it early.
      await wait(RETRY_DELAY_MS * attempt, undefined, { signal });
    }
  }
}

async function decodePiece(
  { ownerId, filePath }: WhisperFileOptions,
  { startMs, endMs }: SpeechPiece,
): Promise<Float32Array> {
  const chunks: Float32Array[] = [];
  await streamAudioFileToFloat32({
    ownerId,
    filePath,
    rangeMs: { startMs, durationMs: endMs - startMs },
    onChunk: (samples) => void chunks.push(samples),
  });
  return joinChunks(chunks);
}

interface Answer {
  /**
   * In seconds from the start of the stretch, not in milliseconds as elsewhere here.
   */
  segments?: { start: number; end: number; text: string }[];
  text?: string;
}

async function requestPiece(
  form: FormData,
  { startMs, endMs }: SpeechPiece,
  signal: AbortSignal,
): Promise<TranscriptSegment[]> {
  const address = transcriptionApiUrl();
  let reply: Response;
  let body: string;
  try {
    const request = { method: 'POST', body: form, signal };
    const options = { timeoutMs: REQUEST_TIMEOUT_MS, includesBody: true };
    reply = await new AuthService().authenticatedFetch(address, request, options);
    // Read within the try, so that a connection lost halfway through the answer also counts as a
    // network error and is tried again.
    body = await reply.text();
  } catch (cause) {
    const isAuth = hasCode(cause, 'not_authenticated', 'session_expired');
    const code = isAuth ? 'CLOUD_TRANSCRIPTION_AUTH_FAILED' : 'CLOUD_TRANSCRIPTION_NETWORK_ERROR';
    throw new CodedError(code, undefined, { cause });
  }
  const failure = cloudTranscriptionFailure(reply);
  if (failure) throw new CodedError(failure);
  const { segments, text } = readAnswer(body);
  // Text without times is spread over the whole stretch: from 4000 to 9000 ms it gets 0 to 5
  // seconds, which the lines below turn back into 4000 and 9000.
  const spans = segments.length > 0 || !text ? segments : [{ start: 0, end: (endMs - startMs) / 1000, text }];
  return spans
    .map((span) => ({
      start: startMs + Math.round(span.start * 1000),
      end: startMs + Math.round(span.end * 1000),
      text: span.text.trim(),
    }))
    .filter((segment) => segment.text);
}

function readAnswer(body: string): Answer & Required<Pick<Answer, 'segments'>> {
  try {
    const answer = JSON.parse(body) as Answer;
    // The list may be empty but has to be there; an answer without it is invalid and may be asked
    // for again.
    if (Array.isArray(answer?.segments)) return { ...answer, segments: answer.segments };
  } catch {
    // Told below.
  }
  throw new CodedError('CLOUD_TRANSCRIPTION_INVALID_RESPONSE');
}
