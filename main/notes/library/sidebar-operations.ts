import { createDomainHandlers } from '#bridge/server/registry.ts';
import { listTransferNoteIds } from '#main/accounts/transfer-reservations.ts';
import type { DataStore } from '#main/database/data-store.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import { DatabaseService } from '../database-service.ts';
import { listTranscriptGapNoteIds } from '../transcripts/transcript-gaps.ts';

export function setupSidebarHandlers(): void {
  createDomainHandlers('sidebar', {
    getTree: async () => (await takePreparedTree()) ?? readSidebarTree(),
  });
}

/** An account's notes, and how many rows had been written when they were read. */
let prepared: { store: DataStore; tree: SidebarTree; writtenRows: number } | null = null;

/** Reads the running account's notes before the first window asks for them: a large library takes a while. */
export async function prepareSidebarTree(): Promise<void> {
  const store = getAccountOperationContext()?.dataStore;
  if (!store) return;
  const writtenRows = await countWrittenRows(store);
  prepared = { store, tree: await readSidebarTree(), writtenRows };
}

/** Once: whoever asks again does so because something has changed. */
async function takePreparedTree(): Promise<SidebarTree | null> {
  const taken = prepared;
  if (!taken || taken.store !== getAccountOperationContext()?.dataStore) return null;
  prepared = null;
  return (await countWrittenRows(taken.store)) === taken.writtenRows ? taken.tree : null;
}

/** Since the database was opened. Nobody else writes to it: the whole program shares that connection. */
async function countWrittenRows(store: DataStore): Promise<number> {
  const row = await store.getOptional<{ count: number }>('SELECT total_changes() AS count');
  return row?.count ?? Number.NaN;
}

async function readSidebarTree(): Promise<SidebarTree> {
  const { folders, lectureNotes, noteComponents, teamspaces } = DatabaseService.getInstance();
  const store = getAccountOperationContext()?.dataStore;
  const [allFolders, notes, noteIdsWithTranscript, noteIdsWithSlides, spaces] = await Promise.all([
    folders.getAllFolders(),
    lectureNotes.getAllLectureNotesSimple(),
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
