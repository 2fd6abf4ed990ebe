import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, type SqlFragment, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';
import type { SpeakerNames, TranscriptEntry } from '#shared/transcript/entry.ts';
import {
  parseSpeakerNames,
  parseTranscriptComponentMetadata,
  type SpeakerSummaries,
} from '#shared/transcript/speaker-settings.ts';
import { tryParseTranscriptEntries } from '#shared/transcript/stored.ts';
import { componentTypeSql } from '../components/component-rows.ts';
import { getNoteDiarizationMode } from './transcript-entries.ts';
import {
  findSpeakersShownAs,
  setSpeakerColorInMetadata,
  setSpeakerNameInMetadata,
} from './transcript-metadata.ts';

/**
 * A note's transcript: a JSON list of entries in one component. Each write reads what is stored inside its own
 * transaction, so that it never undoes what others changed meanwhile.
 */

export type TranscriptWriteResult =
  { status: 'saved' } | { status: 'skipped'; reason: 'note_deleted' | 'empty_entries' };

/** Marks a transcript as whole, for the recording session that made it. */
export interface TranscriptCompletion {
  recordingSessionId: string;
  /** ISO time. */
  transcriptCompletedAt: string;
}

/** What a write of the entries changes in the record beside them; an undefined value is taken away. */
export interface TranscriptRecordChange extends Partial<TranscriptCompletion> {
  speakerNames?: undefined;
  speakerColors?: undefined;
  speakerSummaries?: undefined;
  /** ISO time at which the text was given its speakers, where it is older than they are. */
  speakersSplitAt?: string;
}

/** For entries whose speakers have other ids than those before: what was said of those would name the wrong ones. */
export const WITH_NEW_SPEAKERS = {
  speakerNames: undefined,
  speakerColors: undefined,
  speakerSummaries: undefined,
} satisfies TranscriptRecordChange;

interface StoredTranscript {
  id: string;
  content_text: string | null;
  metadata: string | null;
  created_at: string;
}

/** The note's transcript: the first in display order, as readers take it. */
export function transcriptOf(noteId: string): SqlFragment {
  return sql`id = (
    SELECT id FROM note_components
    WHERE note_id = ${noteId} AND ${componentTypeSql('transcript')} AND ${activeContentRowSql()}
    ORDER BY display_order, title, id LIMIT 1
  )`;
}

function readTranscript(store: DataStore, noteId: string): Promise<StoredTranscript | null> {
  return readFirst(
    store,
    sql`SELECT id, content_text, metadata, created_at FROM note_components WHERE ${transcriptOf(noteId)}`,
  );
}

export async function saveTranscriptComponent(
  noteId: string,
  component: Pick<StoredTranscript, 'id' | 'metadata'> | null,
  contentText: string,
  change?: TranscriptRecordChange,
  store: DataStore = getDataStore(),
): Promise<void> {
  const metadata = change
    ? JSON.stringify({ ...parseTranscriptComponentMetadata(component?.metadata), ...change })
    : null;
  if (component) {
    await write(
      store,
      sql`UPDATE note_components SET content_text = ${contentText} ${change ? sql`, metadata = ${metadata}` : sql``}
        WHERE id = ${component.id} AND deleted_at IS NULL`,
    );
    return;
  }
  await write(
    store,
    sql`INSERT INTO note_components (id, note_id, component_type, title, content_text, metadata, channel_id)
      VALUES (${createUuidV7()}, ${noteId}, 'transcript', 'Transcript', ${contentText}, ${metadata},
        (SELECT channel_id FROM lecture_notes WHERE id = ${noteId}))`,
  );
}

function writeInNote(
  noteId: string,
  work: (transaction: DataStore) => Promise<void>,
): Promise<TranscriptWriteResult> {
  return getDataStore().writeTransaction(async (transaction) => {
    const note = sql`SELECT id FROM lecture_notes WHERE id = ${noteId} AND ${activeContentRowSql()}`;
    if (!(await readFirst(transaction, note))) return { status: 'skipped', reason: 'note_deleted' };
    await work(transaction);
    return { status: 'saved' };
  });
}

/** Text that is no list of entries, as old imports left it, counts as one entry, so that no write loses it. */
function entriesOf(stored: StoredTranscript | null): TranscriptEntry[] {
  if (!stored?.content_text?.trim()) return [];
  const entries = tryParseTranscriptEntries(stored.content_text);
  if (entries) return entries;
  // SQLite's own times are UTC without saying so.
  const createdAt = Date.parse(stored.created_at.replace(/^(\S+) (\S+)$/, '$1T$2Z'));
  return [{ createdAt: createdAt || Date.now(), originalText: stored.content_text }];
}

/** Overwrites every entry: for writers that hold the note's work lock. */
export function replaceEntries(
  noteId: string,
  entries: readonly TranscriptEntry[],
  completion?: TranscriptCompletion,
): Promise<TranscriptWriteResult> {
  return writeInNote(noteId, async (transaction) => {
    const stored = await readTranscript(transaction, noteId);
    await saveTranscriptComponent(noteId, stored, JSON.stringify(entries), completion, transaction);
  });
}

/**
 * Nothing is written when `update` answers the very list that it got. `writeAlong` writes what belongs to it in the same
 * step, and answers what changes in the record beside the entries.
 */
export function updateEntries(
  noteId: string,
  update: (stored: readonly TranscriptEntry[]) => readonly TranscriptEntry[],
  writeAlong?: (transaction: DataStore) => Promise<TranscriptRecordChange | undefined>,
): Promise<TranscriptWriteResult> {
  return writeInNote(noteId, async (transaction) => {
    const stored = await readTranscript(transaction, noteId);
    const entries = entriesOf(stored);
    const updated = update(entries);
    const change = await writeAlong?.(transaction);
    if (updated === entries && !change) return;
    await saveTranscriptComponent(noteId, stored, JSON.stringify(updated), change, transaction);
  });
}

export async function appendEntries(
  noteId: string,
  entries: readonly TranscriptEntry[],
): Promise<TranscriptWriteResult> {
  if (entries.length === 0) return { status: 'skipped', reason: 'empty_entries' };
  return writeInNote(noteId, async (transaction) => {
    if (await appendToStoredList(transaction, noteId, entries)) return;
    const stored = await readTranscript(transaction, noteId);
    const contentText = JSON.stringify([...entriesOf(stored), ...entries]);
    await saveTranscriptComponent(noteId, stored, contentText, undefined, transaction);
  });
}

/**
 * A live recording adds a line every few seconds, to hours of text in the end. The database joins the texts itself:
 * bringing the old one here and back takes several times as long. False unless the note has a list with entries.
 */
async function appendToStoredList(
  transaction: DataStore,
  noteId: string,
  entries: readonly TranscriptEntry[],
): Promise<boolean> {
  const { rowsAffected } = await write(
    transaction,
    sql`UPDATE note_components
      SET content_text = substr(content_text, 1, length(content_text) - 1) || ${`,${JSON.stringify(entries).slice(1)}`}
      WHERE ${transcriptOf(noteId)} AND substr(content_text, -1) = ']'
        AND CASE WHEN json_valid(content_text) THEN json_type(content_text, '$[0]') = 'object' END`,
  );
  return rowsAffected > 0;
}

export async function getExistingEntries(noteId: string): Promise<TranscriptEntry[]> {
  return entriesOf(await readTranscript(getDataStore(), noteId));
}

export async function queryNoteDiarizationMode(noteId: string): Promise<NoteDiarizationMode> {
  try {
    return getNoteDiarizationMode(await getExistingEntries(noteId));
  } catch (error) {
    console.error('[TranscriptRepository] Failed to query note diarization mode:', error);
    return 'empty';
  }
}

// ── Metadata ──────────────────────────────────────────────────────────────────────────────────────────────────

export function updateTranscriptMetadata(
  noteId: string,
  update: (metadata: string | null) => string | null,
): Promise<void> {
  return getDataStore().writeTransaction(async (transaction) => {
    const stored = await readFirst<Pick<StoredTranscript, 'id' | 'metadata'>>(
      transaction,
      sql`SELECT id, metadata FROM note_components WHERE ${transcriptOf(noteId)}`,
    );
    if (!stored) return;
    const metadata = update(stored.metadata);
    await write(transaction, sql`UPDATE note_components SET metadata = ${metadata} WHERE id = ${stored.id}`);
  });
}

export async function getSpeakerNames(noteId: string): Promise<SpeakerNames | null> {
  // Asked for each new line of a recording, whose text may be hours long by then.
  const metadata = sql`SELECT metadata FROM note_components WHERE ${transcriptOf(noteId)}`;
  const stored = await readFirst<Pick<StoredTranscript, 'metadata'>>(getDataStore(), metadata);
  return parseSpeakerNames(stored?.metadata) ?? null;
}

export function setSpeakerDisplayName(noteId: string, speakerId: string, name: string): Promise<void> {
  return updateTranscriptMetadata(noteId, (metadata) => setSpeakerNameInMetadata(metadata, speakerId, name));
}

export function setSpeakerColorHue(noteId: string, speakerId: string, hue: number | null): Promise<void> {
  return updateTranscriptMetadata(noteId, (metadata) => setSpeakerColorInMetadata(metadata, speakerId, hue));
}

/** Takes the place of all that was written about the speakers before. */
export function setSpeakerSummaries(noteId: string, speakerSummaries: SpeakerSummaries): Promise<void> {
  return updateTranscriptMetadata(noteId, (metadata) =>
    JSON.stringify({ ...parseTranscriptComponentMetadata(metadata), speakerSummaries }),
  );
}

/** By recording session. */
export async function readTranscriptEngines(noteId: string): Promise<unknown> {
  const metadata = sql`SELECT metadata FROM note_components WHERE ${transcriptOf(noteId)}`;
  const stored = await readFirst<Pick<StoredTranscript, 'metadata'>>(getDataStore(), metadata);
  return parseTranscriptComponentMetadata(stored?.metadata).transcriptionEngines;
}

/** `wholeNote` forgets the engines of other sessions: all lines are from this one now. */
export function recordTranscriptionEngine(
  noteId: string,
  recordingSessionId: string,
  engine: string,
  { wholeNote = false } = {},
): Promise<void> {
  return updateTranscriptMetadata(noteId, (metadata) => {
    const { transcriptionEngines, ...rest } = parseTranscriptComponentMetadata(metadata);
    const others = !wholeNote && isPlainObject(transcriptionEngines) ? transcriptionEngines : {};
    return JSON.stringify({ ...rest, transcriptionEngines: { ...others, [recordingSessionId]: engine } });
  });
}

/** The note's speakers that are shown with this name in this colour, by their canonical ids. */
export async function getSpeakersShownAs(noteId: string, name: string, hue: number): Promise<string[]> {
  const metadata = sql`SELECT metadata FROM note_components WHERE ${transcriptOf(noteId)}`;
  const stored = await readFirst<Pick<StoredTranscript, 'metadata'>>(getDataStore(), metadata);
  return findSpeakersShownAs(stored?.metadata ?? null, name, hue);
}

/** Renames, in all notes, the speakers that are shown with this name in this colour; answers the notes changed. */
export async function renameSpeakersShownAs(
  fromName: string,
  hue: number,
  toName: string,
): Promise<string[]> {
  const transcripts = await readAll<{ note_id: string; metadata: string }>(
    getDataStore(),
    sql`SELECT note_id, metadata FROM note_components
      WHERE component_type = 'transcript' AND metadata IS NOT NULL AND ${activeContentRowSql()}`,
  );
  const changed = new Set<string>();
  for (const { note_id, metadata } of transcripts) {
    if (changed.has(note_id) || findSpeakersShownAs(metadata, fromName, hue).length === 0) continue;
    await updateTranscriptMetadata(note_id, (current) => {
      const speakers = findSpeakersShownAs(current, fromName, hue);
      if (speakers.length > 0) changed.add(note_id);
      return speakers.reduce<string | null>(
        (text, speaker) => setSpeakerNameInMetadata(text, speaker, toName),
        current,
      );
    });
  }
  return [...changed];
}
