import { constants, existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore, SqlRow } from '#main/database/store/data-store.ts';
import {
  hasTable,
  rawSql,
  readAll,
  readFirst,
  type SqlFragment,
  sql,
  valuesSql,
  write,
} from '#main/database/store/sql.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { copyToDisk } from '#platform/machine/disk.ts';
import { readableEditorMediaReferenceIds } from '#shared/notes/editor-media.ts';
import { isNoteEmptyForCleanup } from '#shared/notes/empty-note.ts';
import { type OverwrittenComponent, recordDeletedNoteContent } from '../components/content-history.ts';
import { DELETED_TOGETHER_SECONDS, TRASH_PURGE_INTERVAL_MS } from '../constants.ts';
import { findImageOriginal } from '../files/image-originals.ts';
import {
  getNoteTrashRoot,
  type NoteTrashEntry,
  purgeExpiredNoteTrash,
  readTrashEntry,
  type TrashedFile,
  type TrashedRows,
  trashEntryFile,
  trashEntryFolder,
} from './note-trash-entries.ts';

/** Copies notes into the trash, with all that hangs on them, before they go. */

interface Extent {
  readonly withChats?: boolean;
  /** Which of its components; all when absent. */
  readonly components?: SqlFragment;
}

/** By entry. Two copies of one note at once would take each other's files away. */
const captures = new Map<string, Promise<void>>();

/** The note whatever its state, with what lives or was deleted together with it. Null when there is no such row. */
export async function readNoteRows(
  store: DataStore,
  noteId: string,
  { withChats = true, components = sql`1` }: Extent = {},
): Promise<TrashedRows | null> {
  const lecture_notes = await readAll(store, sql`SELECT * FROM lecture_notes WHERE id = ${noteId}`);
  if (lecture_notes.length === 0) return null;

  const note = sql`(SELECT deleted_at FROM lecture_notes WHERE id = ${noteId})`;
  const wentTogether = sql`(${activeRowSql()}
    OR abs(julianday(deleted_at) - julianday(${note})) * 86400 <= ${DELETED_TOGETHER_SECONDS})`;
  const rowsOf = (table: string, condition: SqlFragment) =>
    readAll(store, sql`SELECT * FROM ${rawSql(table)} WHERE ${condition}`);

  const note_components = await rowsOf(
    'note_components',
    sql`note_id = ${noteId} AND ${wentTogether} AND ${components}`,
  );
  const chat_sessions = withChats
    ? await rowsOf('chat_sessions', sql`note_id = ${noteId} AND ${wentTogether}`)
    : [];
  const sessionIds = valuesSql(chat_sessions.map(({ id }) => String(id)));
  const chat_messages = await rowsOf('chat_messages', sql`session_id IN ${sessionIds} AND ${wentTogether}`);

  // An unreadable reference to one image must not cost the whole note its copy.
  const shownImages = [...note_components, ...chat_sessions, ...chat_messages]
    .flatMap((row) => Object.values(row))
    .flatMap(readableEditorMediaReferenceIds);
  const files = note_components.map(({ file_ref_id }) => file_ref_id).filter((id) => typeof id === 'string');
  return {
    lecture_notes,
    note_components,
    file_refs: await rowsOf('file_refs', sql`id IN ${valuesSql(new Set([...files, ...shownImages]))}`),
    chat_sessions,
    chat_messages,
    transcript_gaps: await rowsIfTable(store, 'transcript_gaps', noteId),
    note_transcription_context: await rowsIfTable(store, 'note_transcription_context', noteId),
  };
}

async function rowsIfTable(store: DataStore, table: string, noteId: string): Promise<SqlRow[]> {
  if (!(await hasTable(store, table))) return [];
  return readAll(store, sql`SELECT * FROM ${rawSql(table)} WHERE note_id = ${noteId}`);
}

/**
 * An empty note, or one that went into the trash before, needs no copy. Chats that outlive their note are left out. Files
 * that can't be copied, as on a full disk, cost the copy nothing but themselves.
 */
export async function captureNoteToTrash(
  store: DataStore,
  trashRoot: string,
  noteId: string,
  options: Extent & LastWords = {},
): Promise<void> {
  const entryFile = trashEntryFile(trashRoot, noteId);
  const earlier = captures.get(entryFile);
  const capture = (async () => {
    await earlier?.catch(() => {});
    await copyNote(store, trashRoot, noteId, options);
  })();
  captures.set(entryFile, capture);
  try {
    await capture;
  } finally {
    if (captures.get(entryFile) === capture) captures.delete(entryFile);
  }
}

async function copyNote(
  store: DataStore,
  trashRoot: string,
  noteId: string,
  { lastWords, ...extent }: Extent & LastWords,
): Promise<void> {
  const entryFile = trashEntryFile(trashRoot, noteId);
  const rows = await readNoteRows(store, noteId, extent);
  if (!rows) return;
  // The copy of a note that lives was left by a deletion that didn't finish; text was written since.
  const isDeleted = rows.lecture_notes[0]?.deleted_at !== null;
  if (isDeleted && existsSync(entryFile)) return;
  const last = rows.note_components.find(({ id }) => id === lastWords?.id);
  if (last && lastWords) last.content_text = lastWords.text;
  const components = rows.note_components as { component_type: string; content_text: string | null }[] &
    SqlRow[];
  if (rows.chat_sessions.length === 0 && isNoteEmptyForCleanup(components)) return;

  const sources = await findFiles(store, rows);
  await purgeNowAndThen(trashRoot);
  const folder = trashEntryFolder(trashRoot, noteId);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const writeEntry = (files: TrashedFile[]) => {
    const entry: NoteTrashEntry = { version: 1, deletedAt: new Date().toISOString(), rows, files };
    replaceFile(entryFile, JSON.stringify(entry, withTextForBigIntegers));
  };
  try {
    writeEntry(await copyFiles(sources, folder));
  } catch (error) {
    console.error('[NoteTrash] Keeping the text without its files:', error);
    await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { recursive: true, mode: 0o700 });
    writeEntry([]);
  }
}

interface LastWords {
  /** What one of its texts says now, when the store hasn't got that any more. */
  readonly lastWords?: { readonly id: string; readonly text: string };
}

/**
 * Somebody was writing while the text went, mostly with its note, here or by a colleague's hand. What was typed until the page
 * closed comes too late for the store, and mostly for the copy in the trash. A text without such a copy has its history.
 */
export async function keepLastWords(store: DataStore, id: string, text: string): Promise<void> {
  const part = await readFirst<OverwrittenComponent & { isNoteDeleted: number }>(
    store,
    sql`SELECT id, note_id, component_type, content_text, EXISTS (SELECT 1 FROM lecture_notes
        WHERE lecture_notes.id = note_id AND lecture_notes.deleted_at IS NOT NULL) AS isNoteDeleted
      FROM note_components WHERE id = ${id}`,
  );
  if (!part || part.content_text === text) return;
  const { note_id: noteId } = part;
  const trashRoot = getNoteTrashRoot();
  if (part.isNoteDeleted && trashRoot) {
    await captureNoteToTrash(store, trashRoot, noteId, { lastWords: { id, text } });
    const entry = await readTrashEntry(trashRoot, noteId);
    const copy = entry?.rows.note_components.find((component) => component.id === id);
    if (entry && copy) {
      if (copy.content_text === text) return;
      copy.content_text = text;
      replaceFile(trashEntryFile(trashRoot, noteId), JSON.stringify(entry));
      return;
    }
  }
  await recordDeletedNoteContent({ ...part, content_text: text });
}

/** Inodes; they name nothing once the note is restored. */
function withTextForBigIntegers(_key: string, value: unknown): unknown {
  return typeof value === 'bigint' ? value.toString() : value;
}

interface FileInUse {
  path: string;
  mimeType: string | null;
  component?: string;
  ref?: string;
}

async function findFiles(store: DataStore, rows: TrashedRows): Promise<FileInUse[]> {
  const idsOf = (list: SqlRow[]) => valuesSql(list.map(({ id }) => String(id)));
  const ofComponents = await readAll<FileInUse>(
    store,
    sql`SELECT file.file_path AS path, file.mime_type AS mimeType, component.id AS component
      FROM note_components AS component JOIN file_metadata AS file ON file.inode = component.file_inode
      WHERE component.id IN ${idsOf(rows.note_components)}`,
  );
  const ofReferences = await readAll<FileInUse>(
    store,
    sql`SELECT coalesce(file.file_path, link.local_cache_path) AS path,
        coalesce(file.mime_type, ref.mime_type) AS mimeType, ref.id AS ref
      FROM file_refs AS ref JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
        LEFT JOIN file_metadata AS file ON file.inode = link.file_inode
      WHERE ref.id IN ${idsOf(rows.file_refs)} AND path IS NOT NULL`,
  );
  return [...ofComponents, ...ofReferences];
}

async function copyFiles(sources: readonly FileInUse[], folder: string): Promise<TrashedFile[]> {
  const files = new Map<string, TrashedFile>();
  const missing = new Set<string>();
  for (const { path, mimeType, component, ref } of sources) {
    if (!existsSync(path)) continue;
    if (missing.has(path)) continue;
    let file = files.get(path);
    if (!file) {
      const stored = `${files.size}${extname(path)}`;
      if (!(await copyIfPossible(path, join(folder, stored)))) {
        missing.add(path);
        continue;
      }
      file = { stored, name: basename(path), mimeType, components: [], refs: [] };
      files.set(path, file);
    }
    if (component) file.components.push(component);
    if (!ref) continue;
    file.refs.push(ref);
    const original = file.original ? null : await findImageOriginal(path, ref);
    if (!original) continue;
    const stored = `original-${file.stored}${extname(original)}`;
    if (await copyIfPossible(original, join(folder, stored))) file.original = stored;
  }
  return [...files.values()];
}

async function copyIfPossible(source: string, target: string): Promise<boolean> {
  try {
    await copyToDisk(source, target, constants.COPYFILE_FICLONE);
    return true;
  } catch (error) {
    console.error('[NoteTrash] A file is missing in the copy of its note:', error);
    // What was written of it takes the room that the text needs.
    await rm(target, { force: true });
    return false;
  }
}

const purgedAt = new Map<string, number>();

/** Not with every note: deleting a folder copies hundreds. */
async function purgeNowAndThen(trashRoot: string): Promise<void> {
  const now = Date.now();
  if (now - (purgedAt.get(trashRoot) ?? 0) < TRASH_PURGE_INTERVAL_MS) return;
  purgedAt.set(trashRoot, now);
  await purgeExpiredNoteTrash(trashRoot);
}

/** The notes that another device deleted; sync marks them. One that fails keeps its mark for the next time. */
export async function captureSyncTombstonedNotes(store: DataStore, trashRoot: string): Promise<void> {
  const marks = await readAll<{ note_id: string }>(store, sql`SELECT note_id FROM note_trash_tombstones`);
  const failures: unknown[] = [];
  for (const { note_id } of marks) {
    try {
      await captureNoteToTrash(store, trashRoot, note_id);
      await write(store, sql`DELETE FROM note_trash_tombstones WHERE note_id = ${note_id}`);
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0)
    throw new AggregateError(failures, `${failures.length} deleted notes weren't copied`);
}

/** Notes that sync is about to remove from this device. Those of a team space stay in the cloud. */
export async function captureRemovedNotes(
  store: DataStore,
  trashRoot: string,
  noteIds: readonly string[],
): Promise<void> {
  const notes = await readAll<{ id: string }>(
    store,
    sql`SELECT id FROM lecture_notes WHERE id IN ${valuesSql(noteIds)} AND ${activeRowSql()} AND channel_id IS NULL`,
  );
  for (const { id } of notes) await captureNoteToTrash(store, trashRoot, id);
}

/**
 * Somebody moves a note out of a channel while others, who are offline, add something to it. That gets into the cloud, but
 * where the note was, and nobody sees it any more. Whoever wrote it finds it in the trash.
 */
export async function captureStrandedComponents(
  store: DataStore,
  trashRoot: string,
  accountId: string,
  removed: { readonly noteIds: readonly string[]; readonly componentIds: readonly string[] },
): Promise<void> {
  const components = sql`(channel_id IS NOT NULL AND ${activeRowSql()}
    AND (user_id IS NULL OR user_id = ${accountId}) AND id NOT IN ${valuesSql(removed.componentIds)})`;
  const notes = await readAll<{ note_id: string }>(
    store,
    sql`SELECT DISTINCT note_id FROM note_components WHERE note_id IN ${valuesSql(removed.noteIds)} AND ${components}`,
  );
  for (const { note_id } of notes) {
    await captureNoteToTrash(store, trashRoot, note_id, { withChats: false, components });
  }
}
