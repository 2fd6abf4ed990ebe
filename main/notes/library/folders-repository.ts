/*
 * Keeps folders as rows that name their parent and carry a stored path, and reads, places and
 * deletes them as a tree. Folder reads see only rows that pass the active-row condition. Creating
 * and placing happen in a write transaction, where a second repository built on that transaction
 * makes both checks and writes. Two generators walk the tree, one up and one down, and remember
 * the ids they met so that a ring of parents ends. Paths derive from the parents, so placing a
 * folder also rewrites those below it. Deletion works from the inside out and isn't one
 * transaction.
 */
import type { NewFolder } from '#bridge/contract/folders.ts';
import { activeContentRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { insertSql, readAll, readFirst, type SqlFragment, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { assertUpdatableColumns, assignmentsSql } from '#main/database/store/updatable-columns.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import type { Folder, FolderShareStructure, FolderTreeNode } from '#shared/notes/folder.ts';
import { nameOrderOf } from '#shared/notes/name-order.ts';
import type { FileDisposalOptions } from '../files/file-disposal.ts';
import { assertContentScopeUpdate, resolveContentChannel } from '../spaces/space-access.ts';
import { LectureNotesRepository } from './lecture-notes-repository.ts';

/**
 * Both the type of an update and the check at run time come from this list. Path is left out
 * because it follows from parent and name.
 */
const UPDATABLE_COLUMNS = ['name', 'parent_id', 'color_hue', 'keywords'] as const;
export type FolderUpdates = Partial<Pick<Folder, (typeof UPDATABLE_COLUMNS)[number]>>;

const NAME_TAKEN = 'A folder with this name already exists in this location.';

/** Folders of the running account: a tree for each space, with names that differ among siblings. */
export class FoldersRepository {
  readonly store: DataStore;
  readonly notes: LectureNotesRepository;

  /**
   * A transaction can stand in for the store; the notes repository then works on it too.
   */
  constructor(store: DataStore = getDataStore()) {
    this.store = store;
    this.notes = new LectureNotesRepository(store);
  }

  // ── Reading ─────────────────────────────────────────────────────────────────────────────────────────────────

  getFolderById(id: string): Promise<Folder | null> {
    return readFirst(this.store, sql`SELECT * FROM folders WHERE id = ${id} AND ${activeContentRowSql()}`);
  }

  getAllFolders(): Promise<Folder[]> {
    return readAll(
      this.store,
      sql`SELECT * FROM folders WHERE ${activeContentRowSql()} ORDER BY parent_id, name COLLATE NOCASE`,
    );
  }

  getChildFolders(parentId: string | null): Promise<Folder[]> {
    // IS also matches null, which stands for the top level; with "=" a null parent would find no
    // row.
    return readAll(
      this.store,
      sql`SELECT * FROM folders WHERE parent_id IS ${parentId} AND ${activeContentRowSql()}
        ORDER BY name COLLATE NOCASE`,
    );
  }

  /** By name, as readers of the language expect it. A folder whose parent the account can't see appears nowhere. */
  async getFolderTree(language?: unknown): Promise<FolderTreeNode[]> {
    const nodes = new Map<string, FolderTreeNode>();
    // All nodes exist before any is linked, because a child's row may be read before its parent's.
    for (const folder of await this.getAllFolders()) nodes.set(folder.id, { ...folder, children: [] });
    const roots: FolderTreeNode[] = [];
    for (const node of nodes.values()) {
      // Folders in a ring hang below each other but never reach the roots, so they are missing
      // from the tree as well.
      if (node.parent_id === null) roots.push(node);
      else nodes.get(node.parent_id)?.children.push(node);
    }
    const byName = nameOrderOf(language);
    for (const siblings of [roots, ...[...nodes.values()].map(({ children }) => children)]) {
      siblings.sort((a, b) => byName.compare(a.name, b.name));
    }
    return roots;
  }

  /** The folder and all below it, each with its notes, as a shared folder shows them. */
  async collectFolderShareStructure(rootFolderId: string): Promise<FolderShareStructure | null> {
    const root = await this.getFolderById(rootFolderId);
    if (!root) return null;
    const nodes: FolderShareStructure['structure']['nodes'] = [];
    let totalNoteCount = 0;
    // Parents come before their children in the list. The starting folder gets a null parent even
    // when it lies inside another one.
    for await (const { folder, parentFolderId } of this.#walkDown(root)) {
      const notes = await this.notes.getLectureNotesByFolder(folder.id);
      totalNoteCount += notes.length;
      nodes.push({
        folderId: folder.id,
        name: folder.name,
        parentFolderId,
        notes: notes.map(({ id, title }) => ({ noteId: id, title })),
      });
    }
    return {
      structure: { version: 1, rootFolderId: root.id, rootFolderName: root.name, nodes },
      totalNoteCount,
    };
  }

  /** Level by level. Folders that two devices put into each other come to an end. */
  async *#walkDown(root: Folder): AsyncGenerator<{ folder: Folder; parentFolderId: string | null }> {
    const queue: { folder: Folder; parentFolderId: string | null }[] = [
      { folder: root, parentFolderId: null },
    ];
    // With A in B and B in A, a walk from A queues B, finds A already seen among the children of
    // B, and ends after two folders.
    const seen = new Set([root.id]);
    // The loop also reaches entries that are pushed while it runs, which is how the next level
    // gets its turn.
    for (const entry of queue) {
      yield entry;
      for (const child of await this.getChildFolders(entry.folder.id)) {
        if (seen.has(child.id)) continue;
        seen.add(child.id);
        queue.push({ folder: child, parentFolderId: entry.folder.id });
      }
    }
  }

  /** From the top ancestor down to the folder. */
  async getFolderPath(folderId: string): Promise<Folder[]> {
    const path: Folder[] = [];
    // The walk goes upwards, so each ancestor is put in front of what was found before.
    for await (const folder of this.#walkUp(folderId)) path.unshift(folder);
    return path;
  }

  /** A folder counts as its own descendant. */
  async isDescendantOf(ancestorId: string, candidateId: string): Promise<boolean> {
    for await (const folder of this.#walkUp(candidateId)) if (folder.id === ancestorId) return true;
    return false;
  }

  /**
   * Starts with the folder itself and ends at the top level, at a folder that can't be seen, or at
   * an id met before. A path read through it may therefore begin below a missing ancestor.
   */
  async *#walkUp(folderId: string): AsyncGenerator<Folder> {
    const seen = new Set<string>();
    for (let id: string | null = folderId; id && !seen.has(id); ) {
      seen.add(id);
      const folder: Folder | null = await this.getFolderById(id);
      if (!folder) return;
      yield folder;
      id = folder.parent_id;
    }
  }

  /** Without a channel, in any space. */
  async isFolderNameExists(
    name: string,
    parentId: string | null,
    excludedId?: string,
    channelId?: string | null,
  ): Promise<boolean> {
    // Without an excluded id the condition reads "id IS NOT NULL" and leaves no folder out. For
    // the channel, undefined drops the condition, while null asks for folders that have no
    // channel.
    const conditions: SqlFragment = sql`name = ${name} AND parent_id IS ${parentId} AND id IS NOT ${excludedId ?? null}
      ${channelId === undefined ? sql`` : sql`AND channel_id IS ${channelId}`}`;
    const folder = await readFirst(
      this.store,
      sql`SELECT 1 FROM folders WHERE ${conditions} AND ${activeContentRowSql()}`,
    );
    return folder !== null;
  }

  /**
   * Holds only as long as nobody else writes, so it belongs in the same transaction as the write
   * that takes the name.
   */
  async assertFolderNameAvailable(
    name: string,
    parentId: string | null,
    excludedId: string | undefined,
    channelId: string | null,
  ): Promise<void> {
    if (await this.isFolderNameExists(name, parentId, excludedId, channelId)) throw new Error(NAME_TAKEN);
  }

  /** Folders of the top level are all at "/"; the paths below them begin with the second level. */
  async generatePath(parentId: string | null, name: string): Promise<string> {
    const parent = parentId ? await this.getFolderById(parentId) : null;
    // A parent that can't be found is treated like the top level.
    if (!parent) return '/';
    // With T at the top, A in it gets "/A" because T has the path "/"; B in A then gets "/A/B".
    // The name of T appears in neither.
    return parent.path === '/' ? `/${name}` : `${parent.path}/${name}`;
  }

  // ── Writing ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** One transaction, so that two windows can't take one name at the same time. */
  async createFolder({ name, parent_id, channel_id, color_hue }: NewFolder): Promise<Folder> {
    const id = createUuidV7();
    // An empty string also means the top level; stored as it is, it would match no parent and not
    // count as null.
    const parentId = parent_id || null;
    await this.store.writeTransaction(async (transaction) => {
      // The checks have to run on the transaction, or they would not belong to the same unit as
      // the insert.
      const folders = new FoldersRepository(transaction);
      // Settled before the name is checked, since names only have to differ within one space.
      const channelId = await resolveContentChannel(transaction, parentId, channel_id);
      await folders.assertFolderNameAvailable(name, parentId, undefined, channelId);
      await write(
        transaction,
        insertSql('folders', {
          id,
          name,
          parent_id: parentId,
          path: await folders.generatePath(parentId, name),
          color_hue: color_hue ?? null,
          channel_id: channelId,
        }),
      );
    });
    const created = await this.getFolderById(id);
    if (!created) throw new Error('The new folder is not visible to the account that made it');
    return created;
  }

  /**
   * Name and parent go through the placing code, which also keeps the paths right; the other
   * columns are written afterwards. When the placing is refused or the folder is missing, those
   * columns stay as they were.
   */
  async updateFolder(id: string, changes: FolderUpdates): Promise<Folder | null> {
    assertUpdatableColumns(changes, UPDATABLE_COLUMNS);
    const { parent_id, name, ...others } = changes;
    // Null moves the folder to the top level, undefined leaves it where it is.
    if (parent_id !== undefined) {
      // Checked ahead of the move so that the caller gets this error; moveFolder would turn it
      // into null.
      if (parent_id !== null && (await this.isDescendantOf(id, parent_id))) {
        throw new Error('A folder cannot go inside itself or its subfolder.');
      }
      if (!(await this.moveFolder(id, parent_id, name))) return null;
    } else if (name !== undefined) {
      // Passing the present parent makes this a mere rename, which skips the checks for a new
      // place. A taken name is thrown to the caller here, unlike in a move.
      const folder = await this.getFolderById(id);
      if (!folder || !(await this.#place(id, folder.parent_id, name))) return null;
    }
    const assignments = assignmentsSql(others);
    // Without other columns the statement would have an empty SET, which isn't valid SQL.
    if (assignments.sql) {
      await write(
        this.store,
        sql`UPDATE folders SET ${assignments} WHERE id = ${id} AND ${activeContentRowSql()}`,
      );
    }
    return this.getFolderById(id);
  }

  /** Null when the move is refused or fails. */
  async moveFolder(id: string, newParentId: string | null, newName?: string): Promise<Folder | null> {
    try {
      return (await this.#place(id, newParentId, newName)) ? await this.getFolderById(id) : null;
    } catch (error) {
      console.error('폴더 이동 오류:', error);
      return null;
    }
  }

  /** Gives a folder its parent and name, and all below it the paths that follow. False when it isn't there. */
  #place(id: string, parentId: string | null, newName?: string): Promise<boolean> {
    return this.store.writeTransaction(async (transaction) => {
      const folders = new FoldersRepository(transaction);
      // Read inside the transaction, so the comparison with the old parent and the kept name rest
      // on the current row.
      const folder = await folders.getFolderById(id);
      if (!folder) return false;
      // A new name asks for no new place: the parent may have gone, or its space been archived.
      if (parentId !== folder.parent_id) {
        // Looked at here: two folders that are moved into each other at the same time would both vanish.
        if (parentId !== null && (await folders.isDescendantOf(id, parentId))) {
          throw new Error('폴더를 자신의 하위 폴더로 이동할 수 없습니다.');
        }
        await assertContentScopeUpdate(transaction, 'folders', id, parentId);
      }
      const name = newName ?? folder.name;
      // The folder's own id is left out, or keeping its name would clash with itself. Its channel
      // is the one to check against because placing never changes it.
      await folders.assertFolderNameAvailable(name, parentId, id, folder.channel_id);
      const path = await folders.generatePath(parentId, name);
      await write(
        transaction,
        sql`UPDATE folders SET name = ${name}, parent_id = ${parentId}, path = ${path}
          WHERE id = ${id} AND ${activeContentRowSql()}`,
      );
      // Must follow the update above: the paths below are built from the path now stored in this
      // row.
      await folders.updateChildPaths(id);
      return true;
    });
  }

  async updateChildPaths(folderId: string): Promise<void> {
    const folder = await this.getFolderById(folderId);
    if (!folder) return;
    // Each level is written before the next one is made from it.
    for await (const { folder: below, parentFolderId } of this.#walkDown(folder)) {
      // This is the starting folder, whose path the caller has already written.
      if (parentFolderId === null) continue;
      // Reads the parent's row afresh. After A becomes A2, B turns from "/A/B" into "/A2/B", and C
      // then builds "/A2/B/C" on that.
      const path = await this.generatePath(parentFolderId, below.name);
      if (path === below.path) continue;
      await write(
        this.store,
        sql`UPDATE folders SET path = ${path} WHERE id = ${below.id} AND ${activeContentRowSql()}`,
      );
    }
  }

  /** Folders are always shown by name. */
  async reorderFolders(): Promise<true> {
    return true;
  }

  /** With all that is in it. False when something could not be deleted; what was deleted until then stays so. */
  async deleteFolder(id: string, options: FileDisposalOptions = {}): Promise<boolean> {
    try {
      // The option set here wins over the caller's, since file records are cleaned up once for the
      // whole tree below. The empty set is shared by the entire recursion.
      const isDeleted = await this.#deleteWithContents(
        id,
        { ...options, leavesFileRecords: true },
        new Set(),
      );
      // Also runs after a deletion that stopped halfway with false. A failure here is only logged
      // and doesn't change the result.
      await this.notes.components.fileMetadata
        .cleanupOrphanedFiles()
        .catch((error) => console.error('[Folders] Records of unused files remain:', error));
      return isDeleted;
    } catch (error) {
      console.error('폴더 삭제 오류:', error);
      return false;
    }
  }

  /**
   * Subfolders go first, then notes, then the folder's own row. The first failure ends it, so the
   * folders above what remains are not deleted and it can still be reached.
   */
  async #deleteWithContents(id: string, options: FileDisposalOptions, begun: Set<string>): Promise<boolean> {
    if (!(await this.getFolderById(id))) return false;
    // Marked before its children are visited: in a ring of A and B, deleting B would otherwise
    // start again with A and never end.
    begun.add(id);
    for (const child of await this.getChildFolders(id)) {
      if (!begun.has(child.id) && !(await this.#deleteWithContents(child.id, options, begun))) return false;
    }
    for (const note of await this.notes.getLectureNotesByFolder(id)) {
      if (!(await this.notes.deleteLectureNote(note.id, options))) return false;
    }
    const { rowsAffected } = await write(
      this.store,
      sql`UPDATE folders SET ${softDeleteAssignmentsSql()} WHERE id = ${id} AND ${activeContentRowSql()}`,
    );
    // No row is changed when the folder was deleted by someone else in the meantime; that counts
    // as not deleted.
    return rowsAffected > 0;
  }
}
