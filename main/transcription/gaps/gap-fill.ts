/*
 * Writes the text for a gap in a recording's transcript and sorts the ways in which such work can
 * end. A run finds the sound, then plans, transcribes and saves piece after piece; each save moves
 * the start of what is left, and the next piece is planned from there. Long pieces also save their
 * beginning while the rest is still being heard. Only when the text is complete are speakers
 * looked for. Reads and writes of the note go through the pass's inAccount, and errors of the work
 * become an outcome.
 */
import type { GapFillEnding } from '#bridge/contract/transcription.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { findCanonicalRecordingFile } from '#main/audio/files/recording-file.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { readMergedKeywordPrompt } from '#main/notes/keywords/keyword-prompt.ts';
import {
  deleteTranscriptGap,
  type TranscriptGap,
  type TranscriptGapWait,
  updateTranscriptGap,
} from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { gpuChoice, lectureLanguage } from '#main/speech/transcription-mode.ts';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import { operationCancelled } from '#platform/speech/speech.ts';
import { hasCode } from '#shared/coded-error.ts';
import { classifyBackgroundTranscriptionError } from '#shared/recording/transcription-failure.ts';
import { findCloudTranscriptionErrorCode } from '#shared/recording/transcription-job-error.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { type RangeOptions, transcribeRecordingRange } from '../files/recording-range.ts';
import { isSonioxFileTranscriptionEnabled } from '../files/soniox-file.ts';
import { isWhisperFileTranscriptionEnabled } from '../files/whisper-file.ts';
import { listenForSpeakers, planSpeakerWindows } from '../saved/speakerless-lines.ts';
import { saveGapPiece, saveGapSpeakers } from './gap-saving.ts';
import { acceptGapSegments, GAP_DONE_TOLERANCE_MS, type GapPiece, planGapPiece } from './gap-text.ts';

/** What a device loses at most when it has to give way. */
const GAP_PIECE_MS = 5 * 60_000;
/** An upload of an hour still ends within minutes. */
const HIGH_ACCURACY_GAP_PIECE_MS = 60 * 60_000;
/** Between two saves, and between two messages to the windows. */
export const GAP_UPDATE_INTERVAL_MS = 2500;

export const ACCOUNT_CHANGED = 'gap_fill_account_changed';

/** Somebody else goes first. */
const YIELDS = [
  'operation_cancelled',
  'BACKGROUND_JOB_CANCELLED',
  ACCOUNT_CHANGED,
  'account_store_unavailable',
] as const;

/**
 * After yielded and busy the gap stays as it is, to be taken up again. Network, quota and auth are
 * written to the gap as what it waits for.
 */
export type GapFillOutcome = GapFillEnding | 'yielded' | 'busy' | 'network' | 'quota' | 'auth';

/** Who has asked: the end of a recording, or the user. */
export type GapFillTrigger = 'stop' | 'manual';

/** What a gap's work needs of the pass that it is part of. */
export interface GapPass {
  readonly trigger: GapFillTrigger;
  readonly onDevice: boolean;
  /** Fails once another account is on screen. */
  inAccount<T>(work: () => Promise<T>): Promise<T>;
  /** Somebody has asked for an end. */
  isYielding(): boolean;
  /** The same, or a recording runs: it comes first. */
  mustGiveWay(): boolean;
  /** Up to there, on the note's audio timeline. */
  onProgress(doneUntilMs: number): void;
}

interface SpeakerStep {
  outcome: 'labeled' | 'not_heard' | 'yielded' | 'failed';
  seconds: number;
  matched: number;
  added: number;
}

export const gapFillOwner = ({ id }: TranscriptGap) => `gap-fill-${id}`;

export function tellOfGaps(noteId: string, ending?: GapFillEnding): void {
  safeBroadcast('transcriptGaps:changed', { noteId, ...(ending && { ending }) });
}

/**
 * Writes only a changed reason, but tells the windows either way.
 */
export async function setGapWait(gap: TranscriptGap, wait: TranscriptGapWait): Promise<void> {
  if (gap.wait !== wait) await updateTranscriptGap(gap.id, { wait });
  tellOfGaps(gap.noteId);
}

/**
 * The services are asked in order of preference: an hour for high accuracy, no limit for the
 * standard service, five minutes on the device.
 */
export async function gapPieceMs(language: string): Promise<number> {
  if (await isSonioxFileTranscriptionEnabled(language)) return HIGH_ACCURACY_GAP_PIECE_MS;
  // Its text is saved as it comes.
  return isWhisperFileTranscriptionEnabled() ? Number.POSITIVE_INFINITY : GAP_PIECE_MS;
}

/**
 * The order matters: giving way is recognised by its code before any message is read, then come
 * the cloud's codes, then work that holds the note or the engine. Whatever remains unknown counts
 * as network.
 */
export function classifyFillError(error: unknown): Exclude<GapFillOutcome, GapFillEnding> {
  const message = (error as Error | undefined)?.message ?? '';
  if (hasCode(error, ...YIELDS)) return 'yielded';
  const cloudCode = findCloudTranscriptionErrorCode(message);
  if (cloudCode === 'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED') return 'quota';
  if (cloudCode === 'CLOUD_TRANSCRIPTION_AUTH_FAILED') return 'auth';
  if (cloudCode) return 'network';
  const code = classifyBackgroundTranscriptionError(message)?.code;
  const isTaken = hasCode(error, 'note_work_active', 'transfer_in_progress');
  return isTaken || code === 'PIPELINE_CONFLICT' || code === 'PIPELINE_RESTART_REQUIRED' ? 'busy' : 'network';
}

export function trackGapFill(
  gap: TranscriptGap,
  { trigger, onDevice }: Pick<GapPass, 'trigger' | 'onDevice'>,
  summary: {
    outcome: 'filled' | 'dropped' | 'failed';
    reason?: TranscriptGapWait;
    pieces?: number;
    speakers?: SpeakerStep | null;
  },
): void {
  const { outcome, reason, pieces = 0, speakers } = summary;
  trackDiagnosticEvent('stt_gap_fill_summary', {
    outcome,
    trigger,
    ...(reason && { reason }),
    ...(speakers && {
      speakers: speakers.outcome,
      speaker_s: speakers.seconds,
      speakers_matched: speakers.matched,
      speakers_new: speakers.added,
    }),
    transcription_mode: onDevice ? 'on_device' : 'cloud',
    gap_s: inSeconds(gap.endMs - gap.startMs),
    pieces,
    pending_s: Math.floor((Date.now() - gap.createdAt) / 1000),
  });
}

const inSeconds = (ms: number) => Number((ms / 1000).toFixed(1));

/** Writes down one gap, piece by piece. What is saved stays, whatever ends the work. */
export class GapFill {
  /**
   * Stays as it was handed over, for ids and for the length that is reported; only #current
   * shrinks.
   */
  readonly #gap: TranscriptGap;
  readonly #pass: GapPass;
  readonly #ownerId: string;
  /** What is left of it. */
  #current: TranscriptGap;
  /**
   * Counts saves, so one long piece with several early saves adds more than one.
   */
  #pieces = 0;

  constructor(gap: TranscriptGap, pass: GapPass) {
    this.#gap = gap;
    this.#current = gap;
    this.#pass = pass;
    this.#ownerId = gapFillOwner(gap);
  }

  async run(): Promise<GapFillOutcome> {
    try {
      const sound = await this.#pass.inAccount(() => this.#findSound());
      // Without its recording the gap can't be filled any more, so it is deleted rather than left
      // waiting.
      if (!sound) return await this.#drop();
      const { filePath, prompt } = sound;
      const language = this.#gap.language ?? lectureLanguage();
      const options = { language, gpuDevice: gpuChoice(), ...(prompt && { prompt }) };
      for (let isDone = false; !isDone; ) {
        if (this.#pass.mustGiveWay()) return 'yielded';
        // Asked anew for every piece, since the service that is available may change during a long
        // gap.
        const pieceMs = await this.#pass.inAccount(() => gapPieceMs(language));
        isDone = await this.#fillPiece(filePath, options, planGapPiece(this.#current, pieceMs));
      }
      // The text is saved by now, and a failure in this step comes back as a value, so the gap
      // still counts as filled.
      const speakers = await this.#giveSpeakers(filePath, options);
      trackGapFill(this.#gap, this.#pass, { outcome: 'filled', pieces: this.#pieces, speakers });
      return 'filled';
    } catch (error) {
      return this.#fail(error);
    }
  }

  /** Null when the note no longer has the recording that the gap is a part of. */
  async #findSound(): Promise<{ filePath: string; prompt: string | null } | null> {
    const { noteId, componentId } = this.#gap;
    const [recording] = await new NoteComponentsRepository().getNoteComponentsByType(noteId, 'recording');
    // The gap's times belong to one particular recording. If the note's first recording has
    // another id, they would point at the wrong sound.
    const filePath = recording?.id === componentId ? await findCanonicalRecordingFile(noteId) : null;
    return filePath ? { filePath, prompt: await readMergedKeywordPrompt(noteId) } : null;
  }

  async #drop(): Promise<GapFillOutcome> {
    await this.#pass.inAccount(() => deleteTranscriptGap(this.#gap.id));
    trackGapFill(this.#gap, this.#pass, { outcome: 'dropped' });
    return 'dropped';
  }

  /** True once nothing of the gap is left. */
  async #fillPiece(filePath: string, options: RangeOptions, piece: GapPiece): Promise<boolean> {
    const pass = this.#pass;
    // Taken before the work starts, because early saves move #current meanwhile while progress is
    // still a share of the whole piece.
    const { startMs, endMs } = this.#current;
    const leading = new LeadingText((segments) => this.#saveLeading(segments, piece));
    // Only the last piece is bounded by the gap's end. For the others the end stays open here, and
    // acceptGapSegments decides with the piece at hand.
    const keep = { startMs, endMs: piece.isLast ? endMs : Number.POSITIVE_INFINITY };
    const progress = {
      // A failed early save ends the transcription too, as its further text would have no saved
      // beginning to follow.
      isCancelled: () => pass.mustGiveWay() || leading.hasFailed,
      // A piece from 60 000 to 360 000 that is half done reports 210 000.
      onProgress: (share: number) => pass.onProgress(startMs + share * (piece.pieceEnd - startMs)),
      onText: (segments: TranscriptSegment[]) => leading.take(segments),
    };
    let heard: TranscriptSegment[];
    try {
      heard = await pass.inAccount(() =>
        transcribeRecordingRange(this.#ownerId, filePath, options, piece.range, keep, progress),
      );
    } finally {
      // Its own failure is what has ended the work.
      await leading.finish();
    }
    // Asks only whether an end was requested. If a recording has just begun, the piece already
    // heard is still saved, and the loop in run gives way before the next one.
    if (pass.isYielding()) throw operationCancelled();
    // Skips what was saved early, which requires that the result begins with the same segments, in
    // the same order, that onText delivered.
    const rest = acceptGapSegments(heard.slice(leading.savedSegments), this.#current, piece);
    // A rest within the tolerance isn't worth another piece and counts as done.
    const isDone = piece.isLast || endMs - rest.nextStartMs <= GAP_DONE_TOLERANCE_MS;
    await this.#save(rest.segments, isDone, rest.nextStartMs);
    return isDone;
  }

  /** Null when it isn't worth a save of its own. */
  #saveLeading(heard: readonly TranscriptSegment[], piece: GapPiece): Promise<void> | null {
    const { segments } = acceptGapSegments(heard, this.#current, piece);
    // Without segments this is minus infinity, so the length has to be checked as well. Text that
    // reaches the gap's end is left to the last save, which alone may close the gap.
    const reached = Math.max(...segments.map(({ end }) => end));
    const isWorthIt = segments.length > 0 && reached < this.#gap.endMs - GAP_DONE_TOLERANCE_MS;
    return isWorthIt ? this.#save(segments, false, reached) : null;
  }

  async #save(segments: TranscriptSegment[], isDone: boolean, nextStartMs: number): Promise<void> {
    // The store comes first: if it fails, the count and #current still describe what was really
    // saved, and the error reaches the caller.
    await this.#pass.inAccount(() => saveGapPiece(this.#current, segments, isDone, nextStartMs));
    this.#pieces++;
    this.#current = { ...this.#current, startMs: Math.round(nextStartMs), wait: null };
    this.#pass.onProgress(nextStartMs);
  }

  /** Lines in a note with speakers get theirs. Null where nobody has one. The text is there either way. */
  async #giveSpeakers(filePath: string, options: RangeOptions): Promise<SpeakerStep | null> {
    const pass = this.#pass;
    const startedAt = Date.now();
    // Measures the time when it is called, so each ending carries the seconds spent until then.
    const step = (outcome: SpeakerStep['outcome'], { matched = 0, added = 0 } = {}): SpeakerStep => ({
      ...{ outcome, matched, added },
      seconds: inSeconds(Date.now() - startedAt),
    });
    try {
      const { noteId } = this.#gap;
      const windows = await pass.inAccount(async () => planSpeakerWindows(await getExistingEntries(noteId)));
      if (windows.length === 0) return null;
      const passes = await pass.inAccount(() =>
        listenForSpeakers(this.#ownerId, filePath, windows, options, () => pass.mustGiveWay()),
      );
      // Whoever asked for an end while the sound was being listened to gets no more changes to the
      // note.
      if (pass.isYielding()) return step('yielded');
      const saved = await pass.inAccount(() => saveGapSpeakers(noteId, passes));
      return saved ? step('labeled', saved) : step('not_heard');
    } catch (error) {
      if (pass.isYielding() || classifyFillError(error) === 'yielded') return step('yielded');
      console.error('[TranscriptGapFill] Speakers failed:', error);
      return step('failed');
    }
  }

  async #fail(error: unknown): Promise<GapFillOutcome> {
    // Work that is stopped can fail with all sorts of errors, so the request to stop is asked
    // about before the error is read.
    const outcome = this.#pass.isYielding() ? 'yielded' : classifyFillError(error);
    if (outcome === 'yielded' || outcome === 'busy') return outcome;
    console.error('[TranscriptGapFill] Piece failed:', error);
    // The note may be out of reach by now, after a change of account for instance. That must not
    // replace the outcome that is about to be returned.
    await this.#pass.inAccount(() => setGapWait(this.#current, outcome)).catch(() => {});
    trackGapFill(this.#gap, this.#pass, { outcome: 'failed', reason: outcome, pieces: this.#pieces });
    return outcome;
  }
}

/** Saves the beginning of a long piece while the rest is still being written down. */
class LeadingText {
  readonly #save: (segments: readonly TranscriptSegment[]) => Promise<void> | null;
  savedSegments = 0;
  #saving: Promise<void> | null = null;
  /**
   * Starts at creation, so the first early save also waits for a full interval.
   */
  #savedAt = Date.now();
  #failure: { error: unknown } | null = null;

  constructor(save: (segments: readonly TranscriptSegment[]) => Promise<void> | null) {
    this.#save = save;
  }

  get hasFailed(): boolean {
    return this.#failure !== null;
  }

  /** `segments`: all from the beginning on. */
  take(segments: readonly TranscriptSegment[]): void {
    // One save at a time, because the next has to start where the last one ended. The interval
    // runs from the end of a save, so a slow store isn't flooded.
    if (this.#saving || this.#failure || Date.now() - this.#savedAt < GAP_UPDATE_INTERVAL_MS) return;
    // With 9 segments saved and 12 delivered, the last three are passed on. If the save is
    // declined, the count stays and they are offered again with the next text.
    const saving = this.#save(segments.slice(this.savedSegments));
    if (!saving) return;
    this.savedSegments = segments.length;
    // The error is kept rather than thrown, since nobody awaits this promise yet. hasFailed then
    // ends the transcription.
    this.#saving = saving
      .catch((error) => {
        this.#failure = { error };
      })
      .finally(() => {
        this.#saving = null;
        this.#savedAt = Date.now();
      });
  }

  /**
   * Has to be awaited before savedSegments is read or another save starts. Called from a finally
   * block, its throw replaces the cancellation that the failed save has brought about.
   */
  async finish(): Promise<void> {
    await this.#saving;
    if (this.#failure) throw this.#failure.error;
  }
}
