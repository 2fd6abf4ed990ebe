/*
 * Turns a trash entry back into a living note, and clears away entries whose note already lives. A
 * restoration gives the entry new ids, copies its files into storage, then records files and rows
 * in one transaction; original images follow, and the entry is deleted last. Until the transaction
 * commits, a failure removes the copies and leaves the entry for another try. A marker in the
 * entry's folder names the new note, so that the cleanup can recognise a restoration that was cut
 * off after its commit.
 */
import { constants, existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { activeRowSql } from '#main/database/access-filters.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import type { DataStore, SqlRow } from '#main/database/store/data-store.ts';
import { insertSql, readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { copyToDisk } from '#platform/machine/disk.ts';
import { CodedError } from '#shared/coded-error.ts';
import { carriesFile } from '../components/component-files.ts';
import { type FileFacts, FileMetadataRepository, readFileFacts } from '../files/file-metadata-repository.ts';
import { copyImageOriginal } from '../files/image-originals.ts';
import { fittingName, markUnrecorded } from '../files/stored-files.ts';
import { assertSpaceWritable } from '../spaces/space-access.ts';
import {
  deleteTrashEntry,
  getNoteTrashRoot,
  type NoteTrashEntry,
  readTrashEntry,
  type TrashedFile,
  type TrashedRows,
  type TrashedTable,
  trashEntryFolder,
  trashEntryIds,
} from './note-trash-entries.ts';
import { giveNewIds } from './note-trash-ids.ts';

/**
 * Where the note ended up, which may differ from where it was: channel and folder are null when
 * the old ones could not be used.
 */
export interface RestoredNote {
  noteId: string;
  channelId: string | null;
  folderId: string | null;
}

/**
 * A file copied into storage but, until the transaction commits, not yet recorded in the database.
 */
interface RestoredFile {
  trashed: TrashedFile;
  facts: FileFacts;
  /** By their new ids. */
  components: string[];
  refs: string[];
  /**
   * Ends the mark set on the path before copying. It has to be called on success and on failure
   * alike.
   */
  unmark: () => Promise<void>;
}

/**
 * Keyed by the type of the component that uses the file or, failing that, by the kind of its
 * reference. Other values go to 'files'.
 */
const STORAGE_OF_TYPE: Readonly<Record<string, string>> = {
  slides: 'slides',
  recording: 'recordings',
  video: 'videos',
};

/**
 * Folders of entries that are now being restored in this process. The cleanup passes over them as
 * well.
 */
const beingRestored = new Set<string>();

/** The id of the new note; after a crash it tells whether the entry has become one. */
const RESTORED_AS = 'restored-as';

/** Puts a deleted note back, as a new note with all that it held. The entry goes only when everything is in place. */
export async function restoreNoteFromTrash(trashRoot: string, id: string): Promise<RestoredNote> {
  const entry = await readTrashEntry(trashRoot, id);
  const folder = entry && trashEntryFolder(trashRoot, id);
  // No await stands between this check and the add below, so two calls for the same entry can't
  // both get through.
  if (!folder || beingRestored.has(folder)) throw new CodedError('note_trash_entry_missing');

  beingRestored.add(folder);
  try {
    const { rows, rename } = giveNewIds(entry);
    const files: RestoredFile[] = [];
    let note: RestoredNote;
    try {
      for (const file of entry.files) files.push(await restoreFile(folder, file, entry, rename));
      // Written before the commit: a crash after the commit then leaves a marker that points to a
      // living row, while one before it leaves a marker that matches no row, and the entry stays
      // restorable. A later try overwrites it with its own new id.
      replaceFile(join(folder, RESTORED_AS), String(rows.lecture_notes[0]?.id));
      // All at once: a file that nothing uses yet is forgotten by the next deletion.
      note = await getDataStore().writeTransaction(async (transaction) => {
        for (const { facts } of files) await new FileMetadataRepository(transaction).saveFile(facts);
        return insertRows(transaction, rows, files);
      });
    } catch (error) {
      // Holds only the files that were finished; restoreFile removes its own copy when it fails
      // midway.
      for (const { facts } of files) await rm(facts.file_path, { force: true });
      throw error;
    } finally {
      for (const { unmark } of files) await unmark();
    }
    // The note is committed by now, so a failure here is only logged and doesn't undo it.
    await restoreOriginals(folder, files);
    await deleteTrashEntry(trashRoot, id);
    return note;
  } finally {
    beingRestored.delete(folder);
  }
}

/**
 * What a crash left of a deletion or of a restoration: the note lives, and its entry would bring it a second time. Notes
 * that are being deleted now are left to whoever deletes them.
 */
export async function removeEntriesOfLivingNotes(trashRoot = getNoteTrashRoot()): Promise<void> {
  if (!trashRoot) return;
  for (const id of await trashEntryIds(trashRoot)) {
    const folder = trashEntryFolder(trashRoot, id);
    if (beingRestored.has(folder)) continue;
    const restoredAs = await readFile(join(folder, RESTORED_AS), 'utf8').catch(() => '');
    let release: () => void;
    try {
      // Throws while other work holds the note; the entry then waits for the next sweep.
      release = acquireNoteWork(getAccountOperationContext()?.accountId, [id], 'move');
    } catch {
      continue;
    }
    try {
      // The old id counts only while its row is active, since a deleted note normally keeps its
      // deleted row. The new id counts in any state: even if that note was deleted again, this
      // entry has already been used.
      const living = await readFirst(
        getDataStore(),
        sql`SELECT 1 FROM lecture_notes WHERE (id = ${id} AND ${activeRowSql()}) OR id = ${restoredAs}`,
      );
      if (living) await deleteTrashEntry(trashRoot, id);
    } finally {
      release();
    }
  }
}

// ── Files ─────────────────────────────────────────────────────────────────────────────────────────────────────

async function restoreFile(
  folder: string,
  trashed: TrashedFile,
  entry: NoteTrashEntry,
  rename: (text: string) => string,
): Promise<RestoredFile> {
  const { rows } = entry;
  // The first component decides, then the first reference. These are still the old ids, so they
  // are looked up in the entry's own rows and not in the renamed ones.
  const owner =
    rows.note_components.find(({ id }) => id === trashed.components[0])?.component_type ??
    rows.file_refs.find(({ id }) => id === trashed.refs[0])?.kind;
  const storage = getStoragePath(STORAGE_OF_TYPE[String(owner)] ?? 'files');
  await mkdir(storage, { recursive: true });

  const source = join(folder, basename(trashed.stored));
  // Ids inside the file name are renamed too. For "talk.mp4", base is "talk.mp4", name "talk" and
  // ext ".mp4"; if the base is taken, the copy's name is built from a new UUID, "-talk" and
  // ".mp4".
  const { base, name, ext } = parse(rename(basename(trashed.name)));
  const isTaken = existsSync(join(storage, base));
  const path = join(storage, isTaken ? fittingName(`${createUuidV7()}-${name}`, ext) : base);
  const unmark = await markUnrecorded(path);
  try {
    // EXCL makes the copy fail if the path was taken since the check above, instead of
    // overwriting. FICLONE shares the blocks where the file system can, and copies otherwise.
    await copyToDisk(source, path, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    const facts = await readFacts(path, trashed.mimeType);
    const [components, refs] = [trashed.components.map(rename), trashed.refs.map(rename)];
    return { trashed, facts, components, refs, unmark };
  } catch (error) {
    const isTakenNow = (error as NodeJS.ErrnoException).code === 'EEXIST';
    // On EEXIST the file at this path belongs to someone else and must stay. The next round sees
    // it as taken and picks a name with a UUID.
    if (!isTakenNow) await rm(path, { force: true });
    await unmark();
    // By another note that is restored at the same time.
    if (isTakenNow) return restoreFile(folder, trashed, entry, rename);
    throw error;
  }
}

async function readFacts(path: string, mimeType: string | null): Promise<FileFacts> {
  try {
    const facts = await readFileFacts(path, mimeType);
    await new FileMetadataRepository().releasePath(facts);
    return facts;
  } catch (error) {
    throw new CodedError('note_trash_file_register_failed', undefined, { cause: error });
  }
}

async function restoreOriginals(folder: string, files: readonly RestoredFile[]): Promise<void> {
  for (const { trashed, facts, refs } of files) {
    const [ref] = refs;
    if (!trashed.original || !ref) continue;
    await copyImageOriginal(join(folder, basename(trashed.original)), facts.file_path, ref).catch((error) =>
      console.error(`[NoteTrash] Could not restore the original image (fileRef=${ref}):`, error),
    );
  }
}

// ── Rows ──────────────────────────────────────────────────────────────────────────────────────────────────────

async function insertRows(
  transaction: DataStore,
  rows: TrashedRows,
  files: readonly RestoredFile[],
): Promise<RestoredNote> {
  const accountId = getAccountOperationContext()?.accountId ?? null;
  const [trashedNote] = rows.lecture_notes;
  const note = await placeNote(transaction, trashedNote as SqlRow, accountId);
  const channel_id = note.channel_id ?? null;

  const insertAll = async (table: TrashedTable, list: readonly SqlRow[]) => {
    const columns = await columnsOf(transaction, table);
    for (const row of list) await insertRow(transaction, table, row, columns);
  };

  // By new reference id. References without a file in the entry are missing here, and their rows
  // are not inserted below.
  const fileOfRef = new Map(files.flatMap((file) => file.refs.map((ref) => [ref, file.facts])));
  const refs = rows.file_refs.filter(({ id }) => fileOfRef.has(String(id)));
  await insertAll(
    'file_refs',
    refs.map((ref) => {
      // Hash and size come from the copy on disk, and the key from the new id, so none of the old
      // row's values for them survive.
      const { hash_sha256, file_size } = fileOfRef.get(String(ref.id)) as FileFacts;
      const r2_key = buildLocalSyncBlobR2Key(String(ref.id));
      return {
        ...ref,
        user_id: accountId,
        channel_id,
        r2_key,
        content_hash: hash_sha256,
        size_bytes: file_size,
      };
    }),
  );
  for (const [file_ref_id, { inode }] of fileOfRef) {
    await write(transaction, insertSql('file_ref_local_files', { file_ref_id, file_inode: inode }));
  }
  await insertAll('lecture_notes', [note]);

  const inodeOfComponent = new Map(
    files.flatMap((file) => file.components.map((component) => [component, file.facts.inode])),
  );
  const components = rows.note_components.map((component) => ({
    ...component,
    user_id: null,
    channel_id,
    file_inode: inodeOfComponent.get(String(component.id)) ?? null,
    file_ref_id: fileOfRef.has(String(component.file_ref_id)) ? (component.file_ref_id as string) : null,
  })) as SqlRow[];
  // A component that carries a file is left out when it has neither an inode nor a reference left;
  // it would show a file that isn't there.
  await insertAll(
    'note_components',
    components.filter((row) => !carriesFile(String(row.component_type)) || row.file_inode || row.file_ref_id),
  );

  // What others asked about a shared note is theirs.
  const isOwn = ({ user_id }: SqlRow) => user_id === null || user_id === accountId;
  const sessions = rows.chat_sessions.filter(isOwn);
  // A session without a channel stays without one; the others move to the note's new channel. Its
  // keys also decide which messages come back, so none is inserted without its session.
  const channelOfSession = new Map(
    sessions.map((session) => [session.id, session.channel_id === null ? null : channel_id]),
  );
  const inSpace = (row: SqlRow, session: unknown) => ({
    ...row,
    channel_id: channelOfSession.get(session as string) ?? null,
  });
  await insertAll(
    'chat_sessions',
    sessions.map((session) => inSpace(session, session.id)),
  );
  await insertAll(
    'chat_messages',
    rows.chat_messages
      .filter((row) => channelOfSession.has(row.session_id) && (row.channel_id === null || isOwn(row)))
      .map((message) => inSpace(message, message.session_id)),
  );
  await insertAll('transcript_gaps', rows.transcript_gaps);
  await insertAll('note_transcription_context', rows.note_transcription_context);

  return {
    noteId: String(note.id),
    channelId: channel_id as string | null,
    folderId: note.folder_id as string | null,
  };
}

/** In its old place as far as that exists and the account may still write there. */
async function placeNote(transaction: DataStore, note: SqlRow, accountId: string | null): Promise<SqlRow> {
  // The order matters: the folder must lie in the channel that was settled on. If the old channel
  // is no longer writable, channel_id is null, and a folder of that channel no longer matches, so
  // the note loses both. SQL's IS also compares null with null, which = would not.
  const oldChannel = note.channel_id as string | null;
  const mayWrite = await assertSpaceWritable(transaction, oldChannel, accountId).then(
    () => true,
    () => false,
  );
  const channel_id = mayWrite ? oldChannel : null;
  const folder = await readFirst(
    transaction,
    sql`SELECT 1 FROM folders WHERE id = ${note.folder_id ?? null} AND ${activeRowSql()} AND channel_id IS ${channel_id}`,
  );
  const placed = { ...note, user_id: null, channel_id, folder_id: folder ? (note.folder_id ?? null) : null };

  // Another active note may have taken the calendar event meanwhile; it keeps the event, and this
  // note comes back without one.
  const eventId = note.calendar_event_id;
  const isTaken =
    eventId &&
    (await readFirst(
      transaction,
      sql`SELECT 1 FROM lecture_notes WHERE calendar_event_id = ${eventId} AND ${activeRowSql()}`,
    ));
  if (!isTaken) return placed;
  return { ...placed, calendar_event_id: null, calendar_event_start: null, calendar_event_end: null };
}

/** Of the deletion, or of the old row's place among the revisions; a new row gets its own. */
const NOT_RESTORED = ['deleted_at', 'updated_at', 'updated_hlc'];

/** Those that exist today: the entry may be from before an update. Empty when the table is missing. */
async function columnsOf(transaction: DataStore, table: TrashedTable): Promise<Set<string>> {
  const columns = await readAll<{ name: string }>(
    transaction,
    sql`SELECT name FROM pragma_table_info(${table})`,
  );
  return new Set(columns.map(({ name }) => name).filter((name) => !NOT_RESTORED.includes(name)));
}

async function insertRow(
  transaction: DataStore,
  table: TrashedTable,
  row: SqlRow,
  columns: ReadonlySet<string>,
): Promise<void> {
  // Drops columns that the table no longer has. With a missing table the set is empty, no value is
  // left and nothing is written.
  const values = Object.fromEntries(Object.entries(row).filter(([column]) => columns.has(column)));
  if (Object.keys(values).length > 0) await write(transaction, insertSql(table, values));
}
