import { createDomainHandlers } from '#bridge/server/registry.ts';
import { listTransferNoteIds } from '#main/accounts/transfer-reservations.ts';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/data-store.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { rawSql, type SqlFragment, sql, valuesSql } from '#main/database/sql.ts';
import { getDataStore } from '#main/database/swappable-data-store.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { DatabaseService } from '../database-service.ts';
import { listTranscriptGapNoteIds } from '../transcripts/transcript-gaps.ts';
import { readNotes } from './note-rows.ts';

export function setupSidebarHandlers(): void {
  createDomainHandlers('sidebar', {
    getTree: () => readTree(DatabaseService.getInstance().lectureNotes.getAllLectureNotesSimple()),
    getLists: async () => (await takePreparedLists()) ?? readTree(readListedNotes()),
    getNotes: (_caller, noteIds) => readListedNotes(sql`AND id IN ${valuesSql(noteIds)}`),
  });
}

/** An account's notes, and how many rows had been written when they were read. */
let prepared: { store: DataStore; lists: SidebarTree<ListedNote>; writtenRows: number } | null = null;

/** Reads the running account's notes before the first window asks for them: a large library takes a while. */
export async function prepareSidebarLists(): Promise<void> {
  const store = getAccountOperationContext()?.dataStore;
  if (!store) return;
  const writtenRows = await countWrittenRows(store);
  prepared = { store, lists: await readTree(readListedNotes()), writtenRows };
}

/** Once: whoever asks again does so because something has changed. */
async function takePreparedLists(): Promise<SidebarTree<ListedNote> | null> {
  const taken = prepared;
  if (!taken || taken.store !== getAccountOperationContext()?.dataStore) return null;
  prepared = null;
  return (await countWrittenRows(taken.store)) === taken.writtenRows ? taken.lists : null;
}

/** Since the database was opened. Nobody else writes to it: the whole program shares that connection. */
async function countWrittenRows(store: DataStore): Promise<number> {
  const row = await store.getOptional<{ count: number }>('SELECT total_changes() AS count');
  return row?.count ?? Number.NaN;
}

const LISTED_COLUMNS = rawSql(
  'id, folder_id, channel_id, title, lecture_date, status, type, is_favorite, created_at',
);

export function readListedNotes(condition: SqlFragment = sql``): Promise<ListedNote[]> {
  return readNotes(
    getDataStore(),
    sql`SELECT ${LISTED_COLUMNS} FROM lecture_notes WHERE ${activeContentRowSql()} ${condition}`,
  );
}

async function readTree<Note extends ListedNote>(reading: Promise<Note[]>): Promise<SidebarTree<Note>> {
  const { folders, noteComponents, teamspaces } = DatabaseService.getInstance();
  const store = getAccountOperationContext()?.dataStore;
  const [notes, allFolders, noteIdsWithTranscript, noteIdsWithSlides, spaces] = await Promise.all([
    reading,
    folders.getAllFolders(),
    noteComponents.getNoteIdsWithTranscript(),
    noteComponents.getNoteIdsWithSlides(),
    teamspaces.listTeamspaces(),
  ]);
  return {
    folders: allFolders,
    notes,
    noteIdsWithTranscript,
    noteIdsWithSlides,
    teamspaces: spaces,
    transferLockedNoteIds: store ? await listTransferNoteIds(store) : [],
    transcriptGapNoteIds: await listTranscriptGapNoteIds(),
  };
}
