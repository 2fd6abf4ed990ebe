import { activeRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import type { Folder } from '#shared/notes/folder.ts';
import { type FolderKeywords, mergeKeywordPrompt } from '#shared/notes/keywords.ts';
import { resolveWorkspaceSummarySettings } from '#shared/notes/team-summary-settings.ts';
import { DatabaseService } from '../database-service.ts';
import { contextStore } from './context-store.ts';

/** Words that are likely in a note: its own, those of the folders it lies in, and those of its workspace. */

/** The folder and all above it, the nearest first. */
export async function readFolderChain(folderId: string | null | undefined): Promise<Folder[]> {
  const { folders } = DatabaseService.getInstance();
  const chain: Folder[] = [];
  const visited = new Set<string>();
  for (let id = folderId; id && !visited.has(id); ) {
    visited.add(id);
    const folder = await folders.getFolderById(id);
    if (!folder) break;
    chain.push(folder);
    id = folder.parent_id;
  }
  return chain;
}

function keywordsOf(chain: readonly Folder[]): FolderKeywords[] {
  return chain
    .flatMap(({ name, keywords }) => (keywords?.trim() ? [{ folderName: name, keywords }] : []))
    .reverse();
}

/** What a note has from its folders, the top one first. */
export async function readInheritedFolderKeywords(noteId: string): Promise<FolderKeywords[]> {
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  return keywordsOf(await readFolderChain(note?.folder_id));
}

/** What a folder has from those above it. */
export async function readAncestorFolderKeywords(folderId: string): Promise<FolderKeywords[]> {
  return keywordsOf((await readFolderChain(folderId)).slice(1));
}

async function readTeamKeywords(channelId: string): Promise<string | undefined> {
  const space = await DatabaseService.getInstance().teamspaces.getTeamspaceById(channelId);
  if (!space) return undefined;
  const account = getAccountOperationContext();
  const workspace =
    account?.accountId && space.workspace_id
      ? await readFirst<{ summary_settings: string | null }>(
          account.dataStore,
          sql`SELECT summary_settings FROM workspaces WHERE id = ${space.workspace_id} AND ${activeRowSql()}
            AND id IN (SELECT workspace_id FROM workspace_members
              WHERE user_id = ${account.accountId} AND status = 'active')`,
        )
      : null;
  return resolveWorkspaceSummarySettings(space.summary_settings, workspace?.summary_settings).keywords;
}

/** For speech recognition and for summaries, which go on without it: never fails. */
export async function readMergedKeywordPrompt(noteId: string): Promise<string | null> {
  try {
    const own = await contextStore.getContext(noteId);
    const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
    const folders = await readFolderChain(note?.folder_id);
    const team = note?.channel_id ? await readTeamKeywords(note.channel_id) : undefined;
    return mergeKeywordPrompt([own, ...folders.map(({ keywords }) => keywords), team]);
  } catch (error) {
    console.error('[TeamKeywords] Failed to read keyword prompt:', error);
    return null;
  }
}
