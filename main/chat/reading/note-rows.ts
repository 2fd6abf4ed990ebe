import { unreservedNoteSql } from '#main/accounts/stores/transfer-reservations.ts';
import { readAll, type SqlFragment, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { LATEST_CHANGE_FIRST, readNotes } from '#main/notes/library/note-rows.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import { type ChatScope, chatAccessSql } from '../access/chat-access.ts';

/** The notes and folders that a chat may read. */

export type ChatNote = Pick<LectureNote, 'id' | 'folder_id' | 'title' | 'lecture_date' | 'updated_at'>;

/** The latest changed first; those on their way to another account are left out. */
export async function readChatNotes(
  scope: ChatScope,
  condition: SqlFragment = sql`TRUE`,
): Promise<ChatNote[]> {
  const store = getDataStore();
  return readNotes(
    store,
    sql`SELECT note.id, note.folder_id, note.title, note.lecture_date, note.updated_at FROM lecture_notes AS note
      WHERE ${chatAccessSql(scope, 'notes', 'note')} AND ${await unreservedNoteSql(store, 'note')} AND ${condition}
      ORDER BY ${LATEST_CHANGE_FIRST}`,
  );
}

const UUID_LENGTH = 36;
const TAIL = /[^-]*$/;

/** Models mistype the long ids, but mostly at their beginning, where all look alike: the last part tells them apart. */
export async function findChatNote(noteId: string, scope: ChatScope): Promise<ChatNote | null> {
  const [note] = await readChatNotes(scope, sql`note.id = ${noteId}`);
  if (note) return note;
  const tail = TAIL.exec(noteId)?.[0] ?? '';
  if (noteId.length !== UUID_LENGTH || tail === '') return null;
  const [similar, ...others] = await readChatNotes(scope, sql`substr(note.id, ${-tail.length}) = ${tail}`);
  return similar && others.length === 0 ? similar : null;
}

export interface ChatFolder {
  readonly id: string;
  readonly name: string;
  readonly parent_id: string | null;
}

/** By name. */
export function readChatFolders(scope: ChatScope): Promise<ChatFolder[]> {
  return readAll(
    getDataStore(),
    sql`SELECT folder.id, folder.name, folder.parent_id FROM folders AS folder
      WHERE ${chatAccessSql(scope, 'folders', 'folder')} ORDER BY folder.name COLLATE NOCASE`,
  );
}

/** "Biology/Week 1", by the folder's id; as far up as the chat can see. */
export class FolderPaths {
  readonly #folders: ReadonlyMap<string, ChatFolder>;

  constructor(folders: readonly ChatFolder[]) {
    this.#folders = new Map(folders.map((folder) => [folder.id, folder]));
  }

  static async read(scope: ChatScope): Promise<FolderPaths> {
    return new FolderPaths(await readChatFolders(scope));
  }

  /** Empty for no folder, and for one that the chat may not see. */
  of(folderId: string | null): string {
    const names: string[] = [];
    // Two devices may have put two folders into each other.
    const seen = new Set<string>();
    for (let folder = this.#folders.get(folderId ?? ''); folder && !seen.has(folder.id); ) {
      seen.add(folder.id);
      names.unshift(folder.name);
      folder = this.#folders.get(folder.parent_id ?? '');
    }
    return names.join('/');
  }

  ofNote(note: ChatNote): string {
    return [this.of(note.folder_id), noteTitleOrFallback(note.title)].filter(Boolean).join('/');
  }
}
