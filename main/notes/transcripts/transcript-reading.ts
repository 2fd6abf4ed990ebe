import type { TranscriptAnswer } from '#bridge/contract/transcripts.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import {
  compareTranscriptTexts,
  headOfTranscript,
  type IndexedText,
  indexTranscriptText,
} from '#shared/transcript/text-changes.ts';
import { transcriptOf } from './transcript-store.ts';

interface SentText {
  readonly componentId: string;
  readonly revision: string;
  readonly text: string;
  /** Made when the next text is compared with this one. */
  indexed?: IndexedText | undefined;
}

/** Windows may be a line behind each other. One whose text is no longer here gets the whole of the next. */
const KEPT_TEXTS = 4;

/** Of a longer one the window first gets what it can show at once. */
const LONG_TEXT = 200_000;
const FIRST_ENTRIES = 200;

/** What windows were last told, the latest first. */
let sent: SentText[] = [];

/** A note's transcript for a window that has `held`: while it is recorded, only the new lines cross the bridge. */
export async function readTranscriptSince(
  noteId: string,
  held?: Pick<TranscriptAnswer, 'componentId' | 'revision'>,
): Promise<TranscriptAnswer | 'unchanged' | null> {
  const isHeld = (one: { componentId: string; revision: string }) =>
    one.componentId === held?.componentId && one.revision === held.revision;
  const latest = await readFirst<{ componentId: string; revision: string }>(
    getDataStore(),
    sql`SELECT id AS componentId, updated_hlc AS revision FROM note_components WHERE ${transcriptOf(noteId)}`,
  );
  if (!latest) return null;
  if (isHeld(latest)) return 'unchanged';

  const row = await readFirst<Omit<TranscriptAnswer, 'content'> & { text: string | null }>(
    getDataStore(),
    sql`SELECT id AS componentId, updated_hlc AS revision, metadata, content_text AS text FROM note_components
      WHERE id = ${latest.componentId}`,
  );
  if (!row) return null;
  const { componentId, revision, metadata } = row;
  const text = row.text ?? '';
  const before = sent.find(isHeld);
  if (before) before.indexed ??= indexTranscriptText(before.text);
  const compared = before?.indexed && compareTranscriptTexts(before.indexed, text);
  if (compared) {
    keep({ componentId, revision, text, indexed: compared.indexed });
    return { componentId, revision, metadata, content: compared.change };
  }
  // A window that shows all of it already must not lose its place.
  const indexed = !held && text.length > LONG_TEXT ? indexTranscriptText(text) : undefined;
  if (indexed && indexed.starts.length > FIRST_ENTRIES) {
    const head = headOfTranscript(indexed, FIRST_ENTRIES);
    const part = `${revision} part`;
    keep({ componentId, revision: part, text: head.text, indexed: head });
    return { componentId, revision: part, metadata, content: head.text, isPart: true };
  }
  keep({ componentId, revision, text });
  return { componentId, revision, metadata, content: text };
}

function keep(latest: SentText): void {
  const isOld = (one: SentText) => one.componentId === latest.componentId && one.revision === latest.revision;
  sent = [latest, ...sent.filter((one) => !isOld(one))].slice(0, KEPT_TEXTS);
}
