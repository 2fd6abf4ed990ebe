import { FIRST_NOTES_PATH, type FirstNotes, type SentFirstNotes } from '#bridge/contract/first-notes.ts';
import { timesTold } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { BridgeServer } from '#bridge/server/server.ts';
import { listTransferNoteIds } from '#main/accounts/stores/transfer-reservations.ts';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { rawSql, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { toColumns } from '#shared/columns.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { DatabaseService } from '../database-service.ts';
import { listTranscriptGapNoteIds } from '../transcripts/transcript-gaps.ts';
import { readNotes } from './note-rows.ts';

export function setupSidebarHandlers(): void {
  createDomainHandlers('sidebar', {
    getTree: () => readTree(DatabaseService.getInstance().lectureNotes.getAllLectureNotesSimple()),
    getLists: () => readTree(readListedNotes()),
    isUnchanged: (_caller, changes) => timesTold('desktopSync:storeChanged') === changes,
    async getNotes(_caller, noteIds) {
      const { noteComponents } = DatabaseService.getInstance();
      const [notes, noteIdsWithTranscript, noteIdsWithSlides, gaps] = await Promise.all([
        readListedNotes(sql`AND id IN ${valuesSql(noteIds)}`),
        noteComponents.getNoteIdsWithTranscript(noteIds),
        noteComponents.getNoteIdsWithSlides(noteIds),
        listTranscriptGapNoteIds(),
      ]);
      const transcriptGapNoteIds = gaps.filter((noteId) => noteIds.includes(noteId));
      return { notes, noteIdsWithTranscript, noteIdsWithSlides, transcriptGapNoteIds };
    },
  });
}

/**
 * Hands the main window's page the notes while its program still loads, and so in time for its first frame. The first time
 * they have been read once `mayBeBusy` is settled.
 */
export function serveFirstNotes(
  server: Pick<BridgeServer, 'serveFiles'>,
  mayBeBusy: Promise<void>,
  readNow: () => Promise<FirstNotes>,
): void {
  const read = async () => {
    const { lists, ...others } = await readNow();
    const sent: SentFirstNotes = { ...others, lists: { ...lists, notes: toColumns(lists.notes) } };
    return JSON.stringify(sent);
  };
  let prepared: Promise<string> | undefined = mayBeBusy.then(read);
  // Who asks for them is told.
  prepared.catch(() => {});
  server.serveFiles(FIRST_NOTES_PATH, async (_request, response) => {
    const answer = prepared ?? read();
    prepared = undefined;
    const notes = await answer;
    response.writeHead(200, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
    response.end(notes);
  });
}

/** Of the running account. */
export async function readFirstNotes(): Promise<FirstNotes> {
  const changes = timesTold('desktopSync:storeChanged');
  const accountId = getAccountOperationContext()?.accountId ?? null;
  return { accountId, lists: await readTree(readListedNotes()), changes };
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
