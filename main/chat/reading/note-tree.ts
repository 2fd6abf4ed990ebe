/*
 * Builds one flat list of folders and notes from the rows a chat can read, walking depth first
 * from a starting folder. Rows are grouped by their parent once, and `visit` then fills `children`
 * and `omittedNotes`, which it shares with the function around it. The ids collected are checked
 * against the chat's access before the result is returned.
 */
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import {
  assertChatFoldersAccessible,
  assertChatNotesAccessible,
  type ChatScope,
} from '../access/chat-access.ts';
import { MAX_NOTES_PER_FOLDER, MAX_TREE_DEPTH } from '../constants.ts';
import { FolderPaths, readChatFolders, readChatNotes } from './note-rows.ts';

/** The folders and notes of a chat, as a model walks through them. */

export interface NoteTreeInput {
  /** Null or absent: the top. */
  folderId?: string | null | undefined;
  recursive?: boolean | undefined;
  maxDepth?: number | undefined;
}

export type NoteTreeEntry =
  | { type: 'folder'; id: string; name: string; path: string; noteCount: number }
  | { type: 'note'; id: string; title: string; path: string; updatedAt: string };

export interface NoteTree {
  folder: { id: string | null; name: string; path: string };
  /** Each folder is followed by what lies in it. */
  children: NoteTreeEntry[];
  /** Notes that aren't listed because there are too many. */
  omittedNotes?: number;
}

export async function listNoteTree(input: NoteTreeInput, scope: ChatScope): Promise<NoteTree> {
  const { recursive = false, maxDepth = 1 } = input;
  // Recursion alone goes no deeper, because `maxDepth` defaults to 1; a larger value is cut to
  // MAX_TREE_DEPTH.
  const depth = recursive ? Math.min(maxDepth, MAX_TREE_DEPTH) : 1;
  const scopeFolder = scope.sourceScope?.kind === 'folder' ? scope.sourceScope.folderId : null;
  // In a chat bound to a folder, null and absent both mean that folder, not the root.
  const folderId = input.folderId ?? scopeFolder;

  const folders = await readChatFolders(scope);
  const paths = new FolderPaths(folders);
  const folder = folders.find(({ id }) => id === folderId);
  // Without this, an unknown id would fall through to null below and list the root instead.
  if (folderId !== null && !folder) throw new Error(`Folder ${folderId} not found`);
  const foldersIn = Map.groupBy(folders, ({ parent_id }) => parent_id);
  const notesIn = Map.groupBy(await readChatNotes(scope), ({ folder_id }) => folder_id);

  const children: NoteTreeEntry[] = [];
  let omittedNotes = 0;
  const visit = (id: string | null, level: number): void => {
    // With a depth of 1, level 0 lists the start's direct children and the calls for level 1
    // return at once.
    if (level === depth) return;
    for (const child of foldersIn.get(id) ?? []) {
      // Counts the notes directly inside, including those that the depth or the limit keeps off
      // the list.
      const noteCount = notesIn.get(child.id)?.length ?? 0;
      children.push({ type: 'folder', id: child.id, name: child.name, path: paths.of(child.id), noteCount });
      visit(child.id, level + 1);
    }
    const notes = notesIn.get(id) ?? [];
    for (const note of notes.slice(0, MAX_NOTES_PER_FOLDER)) {
      const [title, path] = [noteTitleOrFallback(note.title), paths.ofNote(note)];
      children.push({ type: 'note', id: note.id, title, path, updatedAt: note.updated_at });
    }
    // With a limit of 100, a folder of 130 notes lists the first 100 and adds 30 here. Folders
    // that aren't visited add nothing.
    omittedNotes += Math.max(0, notes.length - MAX_NOTES_PER_FOLDER);
  };
  visit(folder?.id ?? null, 0);

  const idsOf = (type: NoteTreeEntry['type']) =>
    children.filter((child) => child.type === type).map(({ id }) => id);
  // Runs after the last read, so it covers exactly the ids about to be shown.
  await assertChatNotesAccessible(idsOf('note'), scope);
  await assertChatFoldersAccessible(idsOf('folder'), scope);
  return {
    folder: folder
      ? { id: folder.id, name: folder.name, path: paths.of(folder.id) }
      : { id: null, name: 'Root', path: '' },
    children,
    ...(omittedNotes > 0 && { omittedNotes }),
  };
}
