/*
 * Takes the saved lines of one recording and hands the new ones to two receivers. Blank lines are
 * dropped, then each receiver is checked against its own set of keys, so one can lag behind the
 * other without loss. Automations are told synchronously; the notetaker is fed in the background,
 * with a few earlier lines as context.
 */
import { getSpeakerNames } from '#main/notes/transcripts/transcript-store.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { formatTranscriptSegmentsForLLM } from '#shared/transcript/for-models.ts';
import { segmentKey } from './live-segments.ts';
import type { RecordingNeeds } from './recording-needs.ts';

const MEETING_NOTES_CONTEXT_SEGMENT_LIMIT = 2;
const RECENT_SEGMENTS = 10;

type Needs = Pick<
  RecordingNeeds,
  'isMeetingNotesAutoFillEnabled' | 'onTranscriptSegmentSaved' | 'appendLiveTranscript'
>;

/**
 * Passes saved lines on while a note is recorded: to the AI notetaker and to automations. Each line goes once, whether
 * the recogniser tells only what is new or repeats the whole recording.
 */
export class TranscriptFeeds {
  readonly #needs: Needs;
  readonly #noteId: string;
  readonly #recordingId: string;
  readonly #sentToAutomations = new Set<string>();
  readonly #sentToNotetaker = new Set<string>();
  #recent: TranscriptSegment[] = [];

  constructor(needs: Needs, noteId: string, recordingId: string) {
    this.#needs = needs;
    this.#noteId = noteId;
    this.#recordingId = recordingId;
  }

  /** It may have written the speakers' numbers into the note. */
  get hasFedNotetaker(): boolean {
    return this.#sentToNotetaker.size > 0;
  }

  pass(segments: readonly TranscriptSegment[]): void {
    const spoken = segments.filter(({ text }) => text.trim());
    this.#feedAutomations(spoken);
    // Not awaited, so a slow or failing notetaker doesn't hold up the recording. Lines of a failed
    // update stay marked as sent and aren't tried again.
    this.#feedNotetaker(spoken).catch((error) => {
      console.error('[Orchestrator] Meeting notes update failed:', error);
    });
  }

  #feedAutomations(spoken: readonly TranscriptSegment[]): void {
    const fresh = spoken.filter((segment) => !this.#sentToAutomations.has(segmentKey(segment)));
    if (fresh.length === 0) return;
    for (const segment of fresh) this.#sentToAutomations.add(segmentKey(segment));
    const lines = fresh.map(({ text, speaker }) => ({ text: text.trim(), speaker }));
    this.#needs.appendLiveTranscript(this.#noteId, this.#recordingId, lines);
  }

  async #feedNotetaker(spoken: readonly TranscriptSegment[]): Promise<void> {
    // Asked on each pass. While it is off nothing is marked, so lines repeated after it is turned
    // on still count as new.
    if (!this.#needs.isMeetingNotesAutoFillEnabled(this.#noteId)) return;
    const isFresh = (segment: TranscriptSegment) => !this.#sentToNotetaker.has(segmentKey(segment));
    const first = spoken.findIndex(isFresh);
    if (first < 0) return;
    const fresh = spoken.filter(isFresh);
    // A batch that repeats the recording brings its own context: with a, b and c sent and d new, b
    // and c are taken. A batch of d alone has to use the remembered lines.
    const before = first > 0 ? spoken.slice(0, first) : this.#recent;
    const context = before.slice(-MEETING_NOTES_CONTEXT_SEGMENT_LIMIT);
    // Marked before the first await, so that a pass arriving meanwhile doesn't send the same lines
    // again.
    for (const segment of fresh) this.#sentToNotetaker.add(segmentKey(segment));
    // Comes after the context was taken, or new lines would be their own context.
    this.#recent = [...this.#recent, ...fresh].slice(-RECENT_SEGMENTS);

    const names = (await getSpeakerNames(this.#noteId)) ?? undefined;
    const latest = formatTranscriptSegmentsForLLM(fresh, names);
    if (!latest) return;
    await this.#needs.onTranscriptSegmentSaved(this.#noteId, {
      context: formatTranscriptSegmentsForLLM(context, names),
      latest,
    });
  }
}
