/*
 * Lets a plugin list, create, rename, move and delete folders, which it names by numbers instead
 * of stored ids. A number is resolved to the stored id through the aliases, the folder store does
 * the work, and the resulting row goes back through the aliases as a node. Rename, move and delete
 * load the folder first, so an unknown one fails before anything is changed. Delete also ends the
 * shares of what the folder held.
 */
import * as v from 'valibot';
import { DatabaseService } from '#main/notes/database-service.ts';
import { collectFolderContents, type EndShares } from '#main/notes/library/folder-notes.ts';
import { deleteFolderSafely } from '#main/notes/library/safe-delete.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { EntityAliases } from './entity-aliases.ts';
import { alias, optionalAlias } from './parameters.ts';
import { type PluginFolderNode, toFolderTree } from './records.ts';

/**
 * A move has to say where to: null is accepted, but a parentId left out fails the parse, so a
 * forgotten one can't pass for null.
 */
export const folderParameters = {
  create: v.object({ name: v.string(), parentId: optionalAlias }),
  rename: v.object({ folderId: alias, name: v.string() }),
  move: v.object({ folderId: alias, parentId: v.nullable(alias) }),
  one: v.object({ folderId: alias }),
};
type Parameters<Name extends keyof typeof folderParameters> = v.InferOutput<(typeof folderParameters)[Name]>;

export class PluginFolders {
  readonly #aliases: EntityAliases;
  readonly #endShares: EndShares;

  constructor(aliases: EntityAliases, endShares: EndShares) {
    this.#aliases = aliases;
    this.#endShares = endShares;
  }

  async tree(): Promise<PluginFolderNode[]> {
    return toFolderTree(this.#aliases, await DatabaseService.getInstance().folders.getAllFolders());
  }

  async create({ name, parentId }: Parameters<'create'>): Promise<PluginFolderNode> {
    const parent_id = await this.#aliases.resolveOptional('folder', parentId);
    return this.#node(await DatabaseService.getInstance().folders.createFolder({ name, parent_id }));
  }

  async rename({ folderId, name }: Parameters<'rename'>): Promise<PluginFolderNode> {
    const { id } = await this.#require(folderId);
    const renamed = await DatabaseService.getInstance().folders.updateFolder(id, { name });
    if (!renamed) throw new Error(`Plugin folders: failed to rename folder ${folderId}`);
    return this.#node(renamed);
  }

  async move({ folderId, parentId }: Parameters<'move'>): Promise<PluginFolderNode> {
    const { id } = await this.#require(folderId);
    const parent = await this.#aliases.resolveOptional('folder', parentId);
    const moved = await DatabaseService.getInstance().folders.moveFolder(id, parent);
    if (!moved) throw new Error(`Plugin folders: failed to move folder ${folderId}`);
    return this.#node(moved);
  }

  async delete({ folderId }: Parameters<'one'>): Promise<void> {
    const { id } = await this.#require(folderId);
    // Afterwards nothing tells what was in it.
    const contents = await collectFolderContents(id);
    if (!(await deleteFolderSafely(id, { fileDisposition: 'trash' }))) {
      throw new Error(`Plugin folders: failed to delete folder ${folderId}`);
    }
    // Comes last, so a delete that is refused or fails leaves the shares running.
    this.#endShares(contents);
  }

  async #require(folderId: number): Promise<Folder> {
    const id = await this.#aliases.resolve('folder', folderId);
    const folder = await DatabaseService.getInstance().folders.getFolderById(id);
    // The error names the number that the plugin sent, not the stored id.
    if (!folder) throw new Error(`Plugin folders: folder ${folderId} not found`);
    return folder;
  }

  /** Without what is below it. */
  async #node(folder: Folder): Promise<PluginFolderNode> {
    // The tree builder works on lists, so the folder goes in alone and its node is the first that
    // comes out.
    const [node] = await toFolderTree(this.#aliases, [folder]);
    return node as PluginFolderNode;
  }
}
