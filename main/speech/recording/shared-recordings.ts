import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { updateEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { segmentKey } from './live-segments.ts';

/**
 * Several people may record into one note at a time, each on a computer of their own. Each saves the whole transcript, and
 * of two saves the later one counts, though it lacks what another computer has just written. So each puts back what its own
 * recording had written.
 */
interface RecordedLines {
  readonly noteId: string;
  /** True also of lines that the recording has put in another way since. */
  hasWritten(segment: TranscriptSegment): boolean;
}

type Picks = (segment: TranscriptSegment) => boolean;

/** What others saved before they had a recording's last lines arrives after its end. */
const AFTER_THE_END_MS = 60_000;

/** With the account in whose notes they stand. */
const recordings = new Map<RecordedLines, string | null | undefined>();
const currentAccount = () => getAccountOperationContext()?.accountId;

/** Call the answer when the recording has ended. */
export function keepRecordedLines(lines: RecordedLines): () => void {
  recordings.set(lines, currentAccount());
  return () => void setTimeout(() => recordings.delete(lines), AFTER_THE_END_MS).unref();
}

/** After a download has put the transcript `after` in the place of `before`. Null where nothing was recorded on this computer. */
export async function restoreRecordedLines(
  noteId: string,
  before: string | null,
  after: string | null,
): Promise<'whole' | 'restored' | null> {
  const own = [...recordings.keys()].filter(
    (lines) => lines.noteId === noteId && recordings.get(lines) === currentAccount(),
  );
  if (own.length === 0) return null;
  const isOwn: Picks = (segment) => own.some((lines) => lines.hasWritten(segment));
  const [ours, theirs] = [parseTranscriptEntries(before), parseTranscriptEntries(after)];
  if (!hasLostLines(ours, theirs, isOwn)) return 'whole';
  await updateEntries(noteId, (stored) => withOwnLines(stored, ours, theirs, isOwn));
  await removeSecondTranscript(noteId, isOwn);
  return 'restored';
}

const segmentsOf = (entries: readonly TranscriptEntry[]) => entries.flatMap(({ segments = [] }) => segments);

const endOf = (entries: readonly TranscriptEntry[], isOwn: Picks) =>
  segmentsOf(entries).reduce((end, segment) => (isOwn(segment) ? Math.max(end, segment.end) : end), -1);

/**
 * Whoever has a recording's last line has had the others, too: what is missing of those was deleted. Only another recording
 * may have saved it while some of them were on their way back.
 */
function hasLostLines(
  ours: readonly TranscriptEntry[],
  theirs: readonly TranscriptEntry[],
  isOwn: Picks,
): boolean {
  if (endOf(ours, isOwn) > endOf(theirs, isOwn)) return true;
  const [known, came] = [ours, theirs].map((entries) => new Set(segmentsOf(entries).map(segmentKey)));
  const isRecordedThere = segmentsOf(theirs).some(
    (segment) => !isOwn(segment) && !known?.has(segmentKey(segment)),
  );
  return (
    isRecordedThere && segmentsOf(ours).some((segment) => isOwn(segment) && !came?.has(segmentKey(segment)))
  );
}

/** `stored` is what came, with what was written here since. */
function withOwnLines(
  stored: readonly TranscriptEntry[],
  ours: readonly TranscriptEntry[],
  theirs: readonly TranscriptEntry[],
  isOwn: Picks,
): TranscriptEntry[] {
  const known = new Set(segmentsOf([...ours, ...theirs]).map(segmentKey));
  const since = pick(stored, (segment) => isOwn(segment) && !known.has(segmentKey(segment)));
  const own = [...pick(ours, isOwn), ...since];
  const hasOwn = ({ segments = [] }: TranscriptEntry) => segments.some(isOwn);
  const place = stored.findIndex(hasOwn);
  const others = (entries: readonly TranscriptEntry[]) =>
    entries.flatMap((entry) => (hasOwn(entry) ? pick([entry], (segment) => !isOwn(segment)) : entry));
  return place < 0
    ? [...stored, ...own]
    : [...others(stored.slice(0, place)), ...own, ...others(stored.slice(place))];
}

function pick(entries: readonly TranscriptEntry[], isWanted: Picks): TranscriptEntry[] {
  return entries.flatMap((entry) => {
    const segments = entry.segments?.filter(isWanted) ?? [];
    return segments.length > 0 ? [{ ...entry, segments }] : [];
  });
}

/** Two recordings that began at the same moment have made one each. Only the first is ever shown. */
async function removeSecondTranscript(noteId: string, isOwn: Picks): Promise<void> {
  const { noteComponents } = DatabaseService.getInstance();
  const [, ...others] = await noteComponents.getNoteComponentsByType(noteId, 'transcript');
  for (const { id, content_text } of others) {
    if (segmentsOf(parseTranscriptEntries(content_text)).every(isOwn)) {
      await noteComponents.deleteNoteComponent(id);
    }
  }
}
