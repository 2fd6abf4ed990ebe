import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { buildDiarizedEntries, buildStandardEntry } from '#main/notes/transcripts/transcript-entries.ts';
import {
  deleteTranscriptGap,
  listTranscriptGaps,
  type TranscriptGap,
} from '#main/notes/transcripts/transcript-gaps.ts';
import { joinSpeakersInMetadata } from '#main/notes/transcripts/transcript-metadata.ts';
import {
  appendEntries,
  getSpeakerNames,
  type TranscriptWriteResult,
  updateEntries,
  updateTranscriptMetadata,
} from '#main/notes/transcripts/transcript-store.ts';
import type { RecordingMode } from '#shared/recording/recording-status.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { groupSegmentsByTurn, parseSpeakerIndex } from '#shared/transcript/speakers.ts';
import { applySpeakerOffset, applyTimestampOffset } from '../pipeline/segments.ts';
import { RECOVERY_STEP_TIMEOUT_MS } from './bounded-steps.ts';
import {
  addTranslations,
  findLiveSpeakers,
  mergeLiveEntries,
  numberOtherSpeakers,
  segmentKey,
} from './live-segments.ts';
import type { SegmentTranslator } from './recording-needs.ts';

/**
 * With speakers each save rewrites the transcript, which would take more and more of a long meeting: the first goes
 * at once, the next ones together.
 */
const DIARIZATION_SAVE_COALESCE_MS = 1_500;
/** Lines whose translation failed are tried again with the next ones, but not for ever. */
const TRANSLATED_AT_ONCE = 20;

export interface LiveTranscriptOptions {
  readonly noteId: string;
  readonly mode: RecordingMode;
  /** Epoch milliseconds. */
  readonly startedAt: number;
  /** Where the recording begins on the note's audio timeline. */
  readonly appendOffsetMs: number;
  /** Added to the numbers of speakers, so that they stay apart from those of earlier recordings. */
  readonly speakerOffset: number;
  readonly targetLanguage: string | null;
  readonly translate: SegmentTranslator;
  /** The recording has ended: from now on nothing is written. */
  readonly isOver: () => boolean;
  /** Whether somebody who writes into the note has heard the speakers' numbers. */
  readonly hasToldSpeakers: () => boolean;
  /** Hears what now stands in the note. */
  readonly onSaved: (segments: readonly TranscriptSegment[]) => void;
}

/** Writes what is recognised into the note while it is being said. */
export class LiveTranscript {
  readonly #options: LiveTranscriptOptions;
  readonly #hasSpeakers: boolean;
  /** All that the recogniser has settled, on the note's audio timeline. */
  #settled: TranscriptSegment[] = [];
  /** The same as it was last written, by key. */
  #written = new Map<string, TranscriptSegment>();
  readonly #translations = new Map<string, string>();
  #translating: Promise<void> | null = null;
  /** One write after the other, so that none overtakes an earlier one. */
  #writes: Promise<unknown> = Promise.resolve();
  #window: NodeJS.Timeout | undefined;
  #isWaiting = false;
  #transcribedUntilMs: number | null = null;
  #noteId: string;

  constructor(options: LiveTranscriptOptions) {
    this.#options = options;
    this.#noteId = options.noteId;
    this.#hasSpeakers = options.mode === 'diarization';
  }

  /** The latest end of a line that stands in the note; null before the first. */
  get transcribedUntilMs(): number | null {
    return this.#transcribedUntilMs;
  }

  get hasText(): boolean {
    return this.#written.size > 0;
  }

  get noteId(): string {
    return this.#noteId;
  }

  /** The note has gone. With the next save all that was said stands in this one, which may have the first lines already. */
  moveTo(noteId: string, { isWritten = false } = {}): void {
    this.#noteId = noteId;
    if (!isWritten) this.#written.clear();
    this.#isWaiting = true;
  }

  hasWritten(segment: TranscriptSegment): boolean {
    return this.#written.has(segmentKey(segment));
  }

  /** Without speakers only what is new, with them the whole recording so far. */
  take(segments: readonly TranscriptSegment[]): void {
    if (segments.length === 0) return;
    const placed = this.#place(segments);
    if (this.#hasSpeakers) this.#settled = placed;
    else this.#settled.push(...placed);
    this.#saveSoon();
  }

  /** Saves at once what waits. Completes when nothing is being written any more. */
  async flush(): Promise<void> {
    clearTimeout(this.#window);
    this.#window = undefined;
    if (this.#isWaiting) void this.#save();
    await this.#writes;
  }

  /**
   * Takes the recogniser's last word on the whole recording. `known` are those of its speakers whom the note has from
   * an earlier recording. False when it could not be saved; otherwise `speakers` tells under which number the note has
   * each speaker of the recogniser.
   */
  async finish(
    segments: readonly TranscriptSegment[],
    known: ReadonlyMap<string, string> = new Map(),
  ): Promise<false | { speakers: Map<string, string> }> {
    await this.flush();
    const speakers = this.#hasSpeakers ? await this.#numberSpeakers(segments, known) : new Map();
    this.#settled = applyTimestampOffset(segments, this.#options.appendOffsetMs).map((segment) => {
      const speaker = segment.speaker && speakers.get(segment.speaker);
      return speaker ? { ...segment, speaker } : segment;
    });
    const isSaved = await this.#save();
    // The lines themselves are saved; nobody waits long for their translation.
    if (this.#translating) await settleWithTimeout(this.#translating, RECOVERY_STEP_TIMEOUT_MS);
    await this.flush();
    return isSaved && { speakers };
  }

  /**
   * The recogniser numbers its speakers anew. Those whom the note knows get their old numbers; the others keep the one
   * that they had while it was recorded, where somebody may have written it down or named them by it.
   */
  async #numberSpeakers(
    segments: readonly TranscriptSegment[],
    known: ReadonlyMap<string, string>,
  ): Promise<Map<string, string>> {
    const { appendOffsetMs, speakerOffset, hasToldSpeakers } = this.#options;
    const noteId = this.#noteId;
    const live = findLiveSpeakers(applyTimestampOffset(segments, appendOffsetMs), this.#settled);
    const names = await getSpeakerNames(noteId);
    const again = new Map<string, string>();
    const joined = new Map<string, string>();
    for (const [speaker, earlier] of known) {
      const number = live.get(speaker) ?? '';
      const name = names?.[number];
      // Its lines may be gone, and its number taken again.
      if (parseSpeakerIndex(earlier) >= speakerOffset) continue;
      // The user has heard two people.
      if (name && names?.[earlier] && names[earlier] !== name) continue;
      again.set(speaker, earlier);
      if (number) joined.set(number, earlier);
    }
    if (names && joined.size > 0) {
      await updateTranscriptMetadata(noteId, (metadata) => joinSpeakersInMetadata(metadata, joined));
    }
    const kept = names || hasToldSpeakers() ? [...live].filter(([speaker]) => !again.has(speaker)) : [];
    return numberOtherSpeakers(segments, new Map([...again, ...kept]), speakerOffset);
  }

  /**
   * For lines that could not be saved by the end of the recording. They take the place of the gap that was left for them,
   * unless somebody has begun to write that down. Fails while they still can't be saved.
   */
  async saveRest(gap: Pick<TranscriptGap, 'id' | 'startMs'> | null): Promise<void> {
    const [written, transcribedUntilMs] = [new Map(this.#written), this.#transcribedUntilMs];
    try {
      await getDataStore().writeTransaction(async (transaction) => {
        const gaps = gap ? await listTranscriptGaps(this.#noteId, transaction) : [];
        if (gap && !gaps.some(({ id, startMs }) => id === gap.id && startMs === gap.startMs)) return;
        const saved = await this.#writeSettled();
        if (gap && saved.length > 0) await deleteTranscriptGap(gap.id, transaction);
      });
    } catch (error) {
      // A full disk may undo the step only at its end.
      this.#written = written;
      this.#transcribedUntilMs = transcribedUntilMs;
      throw error;
    }
  }

  /** Drops what waits; what is being written comes to its end. */
  close(): void {
    clearTimeout(this.#window);
    this.#window = undefined;
    this.#isWaiting = false;
  }

  #place(segments: readonly TranscriptSegment[]): TranscriptSegment[] {
    const { appendOffsetMs, speakerOffset } = this.#options;
    const placed = applyTimestampOffset(segments, appendOffsetMs);
    return this.#hasSpeakers ? applySpeakerOffset(placed, speakerOffset) : placed;
  }

  #saveSoon(): void {
    this.#isWaiting = true;
    if (!this.#window) void this.#save();
  }

  #save(): Promise<boolean> {
    this.#isWaiting = false;
    if (this.#hasSpeakers) {
      clearTimeout(this.#window);
      this.#window = setTimeout(() => {
        this.#window = undefined;
        if (this.#isWaiting) void this.#save();
      }, DIARIZATION_SAVE_COALESCE_MS);
    }
    const saving = this.#writes.then(() => this.#write());
    this.#writes = saving;
    return saving;
  }

  /** A failed write is made good by the next: each writes all that the note doesn't have yet. */
  async #write(): Promise<boolean> {
    if (this.#options.isOver()) return false;
    let saved: TranscriptSegment[];
    try {
      saved = await this.#writeSettled();
    } catch (error) {
      const kind = this.#hasSpeakers ? 'diarization' : 'live';
      console.error(`[Orchestrator] Failed to save ${kind} segment:`, error);
      return false;
    }
    if (saved.length === 0) return true;
    this.#tell(saved);
    this.#translateSoon();
    return true;
  }

  /** Answers what the note has now, where something was new. */
  async #writeSettled(): Promise<TranscriptSegment[]> {
    const segments = this.#hasSpeakers
      ? this.#settled.map((segment) => this.#withTranslation(segment))
      : this.#settled.filter((segment) => !this.#written.has(segmentKey(segment)));
    if (segments.length === 0) return [];
    const { status } = await (this.#hasSpeakers ? this.#writeTurns(segments) : this.#append(segments));
    // The note was deleted: there is nothing left to save.
    if (status !== 'saved') return [];
    for (const segment of segments) this.#written.set(segmentKey(segment), segment);
    this.#transcribedUntilMs = segments.reduce(
      (latest, { end }) => Math.max(latest, end),
      this.#transcribedUntilMs ?? 0,
    );
    return segments;
  }

  #tell(segments: readonly TranscriptSegment[]): void {
    try {
      this.#options.onSaved(segments);
    } catch (error) {
      console.error('[Orchestrator] Saved lines could not be passed on:', error);
    }
  }

  #append(segments: TranscriptSegment[]): Promise<TranscriptWriteResult> {
    const { targetLanguage } = this.#options;
    return appendEntries(this.#noteId, [buildStandardEntry(segments, targetLanguage ?? undefined)]);
  }

  #writeTurns(segments: readonly TranscriptSegment[]): Promise<TranscriptWriteResult> {
    const { targetLanguage, startedAt, appendOffsetMs } = this.#options;
    return updateEntries(this.#noteId, (stored) =>
      mergeLiveEntries(stored, segments, this.#written, (merged) =>
        buildDiarizedEntries(
          groupSegmentsByTurn(merged),
          targetLanguage ?? undefined,
          startedAt - appendOffsetMs,
        ),
      ),
    );
  }

  // ── Translation ─────────────────────────────────────────────────────────────────────────────────────────────

  #withTranslation(segment: TranscriptSegment): TranscriptSegment {
    const translatedText = this.#translations.get(segmentKey(segment));
    return translatedText ? { ...segment, translatedText } : segment;
  }

  /** Comes after the line itself: a slow answer must neither delay nor lose what was said. */
  #translateSoon(): void {
    if (!this.#options.targetLanguage || this.#translating) return;
    this.#translating = this.#translate(this.#options.targetLanguage).finally(() => {
      this.#translating = null;
    });
  }

  async #translate(targetLanguage: string): Promise<void> {
    const { translate, isOver } = this.#options;
    for (let tried = -1; tried < this.#settled.length && !isOver(); ) {
      tried = this.#settled.length;
      const untranslated = this.#settled
        .filter((segment) => segment.text.trim() && !this.#translations.has(segmentKey(segment)))
        .slice(-TRANSLATED_AT_ONCE);
      if (untranslated.length === 0) return;
      try {
        const translated = await translate(untranslated, targetLanguage, this.#noteId);
        const fresh = translated.flatMap((segment) =>
          segment.translatedText?.trim() ? [[segmentKey(segment), segment.translatedText] as const] : [],
        );
        for (const [key, text] of fresh) this.#translations.set(key, text);
        if (fresh.length > 0 && !isOver()) this.#saveTranslations(new Map(fresh));
      } catch (error) {
        console.error('[Orchestrator] Incremental translation failed, using cache only:', error);
      }
    }
  }

  #saveTranslations(translations: ReadonlyMap<string, string>): void {
    if (this.#hasSpeakers) {
      this.#saveSoon();
      return;
    }
    this.#writes = this.#writes.then(async () => {
      if (this.#options.isOver()) return;
      try {
        await updateEntries(this.#noteId, (stored) => addTranslations(stored, translations, this.#written));
        this.#tell([]);
      } catch (error) {
        console.error('[Orchestrator] Failed to save live translation:', error);
      }
    });
  }
}
