import { DatabaseService } from '../database-service.ts';

/** The notes of a folder and of all folders below it, its own first. */
export async function collectFolderNoteIds(folderId: string): Promise<string[]> {
  const share = await DatabaseService.getInstance().folders.collectFolderShareStructure(folderId);
  return share?.structure.nodes.flatMap(({ notes }) => notes.map(({ noteId }) => noteId)) ?? [];
}
