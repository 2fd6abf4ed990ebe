import { DatabaseService } from '../database-service.ts';

export interface FolderContents {
  readonly noteIds: string[];
  readonly folderIds: string[];
}

/** Takes the public pages of what was deleted off the web. Nobody waits for the cloud. */
export type EndShares = (deleted: FolderContents) => void;

/** The folder and all folders below it, with their notes, its own first. */
export async function collectFolderContents(folderId: string): Promise<FolderContents> {
  const share = await DatabaseService.getInstance().folders.collectFolderShareStructure(folderId);
  const nodes = share?.structure.nodes ?? [];
  return {
    noteIds: nodes.flatMap(({ notes }) => notes.map(({ noteId }) => noteId)),
    folderIds: nodes.map((node) => node.folderId),
  };
}
