/*
 * Answers the sidebar's request for its whole tree in one object, so that a window needn't ask for
 * folders, notes and marks separately.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAccountOperationContext } from '#main/accounts/operation-context.ts';
import { listTransferNoteIds } from '#main/accounts/transfer-reservations.ts';
import { listTranscriptGapNoteIds } from '#main/transcription/transcript-gaps.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import { DatabaseService } from './database-service.ts';

export function setupSidebarHandlers(): void {
  createDomainHandlers('sidebar', { getTree: readSidebarTree });
}

async function readSidebarTree(): Promise<SidebarTree> {
  const { folders, lectureNotes, noteComponents, teamspaces } = DatabaseService.getInstance();
  const store = getAccountOperationContext()?.dataStore;
  // These reads don't depend on each other and are started together. If one of them fails, the
  // whole request fails; no partial tree is returned.
  const [allFolders, notes, noteIdsWithTranscript, noteIdsWithSlides, spaces] = await Promise.all([
    folders.getAllFolders(),
    lectureNotes.getAllLectureNotesSimple(),
    noteComponents.getNoteIdsWithTranscript(),
    noteComponents.getNoteIdsWithSlides(),
    teamspaces.listTeamspaces(),
  ]);
  // Outside of an account's context there is no store to ask for transfers, and the list of locked
  // notes is empty.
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
