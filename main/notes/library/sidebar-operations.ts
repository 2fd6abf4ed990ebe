/*
 * Answers what windows ask about the sidebar's notes, folders, team spaces and per-note marks, and
 * serves the same tree as ready JSON for a page's first frame. Both ways go through `readTree`,
 * which takes a reading of the notes that is already under way and gathers the other lists around
 * it. The notes may be rows or one JSON string, and `LISTED_COLUMNS` sets the columns of both. The
 * count of 'desktopSync:storeChanged' travels with the first notes, and `isUnchanged` compares
 * such a count with the present one.
 */
import { FIRST_NOTES_PATH, type FirstNotes } from '#bridge/contract/first-notes.ts';
import { timesTold } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { BridgeServer } from '#bridge/server/server.ts';
import { listTransferNoteIds } from '#main/accounts/stores/transfer-reservations.ts';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { rawSql, readAll, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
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
      // The condition is added to the filter for active rows, so an id whose row is no longer
      // active yields no note. The gap list takes no ids and is narrowed to the asked ones below.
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
  read: () => Promise<string>,
): void {
  let prepared: Promise<string> | undefined = mayBeBusy.then(read);
  // Who asks for them is told.
  prepared.catch(() => {});
  server.serveFiles(FIRST_NOTES_PATH, async (_request, response) => {
    // The first request uses up the prepared answer. It is cleared before the wait, so a second
    // request arriving meanwhile reads afresh instead of getting the older notes.
    const answer = prepared ?? read();
    prepared = undefined;
    const notes = await answer;
    response.writeHead(200, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
    response.end(notes);
  });
}

/** Those of the running account, as the JSON of `FirstNotes`. */
export async function readFirstNotes(): Promise<string> {
  // Taken before the reading: if the count is 4 here and a change during the queries makes it 5,
  // `isUnchanged` with 4 answers false. Taken afterwards, it could hide that change.
  const changes = timesTold('desktopSync:storeChanged');
  const accountId = getAccountOperationContext()?.accountId ?? null;
  const { notes, ...lists } = await readTree(readNotesAsJson());
  const others: Omit<FirstNotes, 'notes'> = { accountId, lists, changes };
  // `notes` is JSON already, and stringifying it again would make it a quoted string. So the
  // others lose their opening brace and are joined on behind the comma.
  return `{"notes":${notes},${JSON.stringify(others).slice(1)}`;
}

/** What stands in for a value that `readNotes` mends. */
const MENDED_COLUMNS: Partial<Record<string, string>> = {
  created_at: 'CAST(created_at AS TEXT)',
  lecture_date: "iif(typeof(lecture_date) = 'text', lecture_date, substr(created_at, 1, 10))",
};

/** The database writes it: as rows of this process, thousands of notes take five times as long, while the page waits. */
async function readNotesAsJson(): Promise<string> {
  // Gives one array per column, not one object per note: two notes become
  // {"id":["a","b"],"title":["x","y"]}, and the same index in each array means the same note.
  const columns = LISTED_COLUMNS.map(
    (name) => `'${name}', json_group_array(${MENDED_COLUMNS[name] ?? name})`,
  );
  const [row] = await readAll<{ notes: string }>(
    getDataStore(),
    sql`SELECT json_object(${rawSql(columns.join())}) AS notes FROM lecture_notes WHERE ${activeContentRowSql()}`,
  );
  return row?.notes ?? '';
}

/**
 * The names go into the SQL as they stand. `satisfies` rejects a name that `ListedNote` lacks, but
 * doesn't notice a key of it that is absent here.
 */
const LISTED_COLUMNS = [
  'id',
  'folder_id',
  'channel_id',
  'title',
  'lecture_date',
  'status',
  'type',
  'is_favorite',
  'created_at',
] satisfies (keyof ListedNote)[];

/**
 * The condition lands behind a finished WHERE clause, so it must begin with AND. Left out, it
 * reads all active notes.
 */
export function readListedNotes(condition: SqlFragment = sql``): Promise<ListedNote[]> {
  return readNotes(
    getDataStore(),
    sql`SELECT ${rawSql(LISTED_COLUMNS.join())} FROM lecture_notes WHERE ${activeContentRowSql()} ${condition}`,
  );
}

async function readTree<Notes>(
  reading: Promise<Notes>,
): Promise<Omit<SidebarTree<ListedNote>, 'notes'> & { notes: Notes }> {
  const { folders, noteComponents, teamspaces } = DatabaseService.getInstance();
  // Without an account context there is no store to ask, and the list of transfer locks stays
  // empty.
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
