/*
 * Lets plugins attach, list, read and delete the files of notes. Notes and components come in as
 * small numbers, which the aliases turn into ids, while a file goes by the inode that attach and
 * list answer as fileId. Attaching stores the bytes first and registers them as a component of the
 * note after that. Deleting goes through the note texts, which look up the component and remove
 * it.
 */
import { mkdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import * as v from 'valibot';
import { getStoragePath } from '#main/database/paths.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { storeNewFile } from '#main/notes/files/stored-files.ts';
import type { NoteComponent, NoteComponentRow } from '#shared/notes/note-component.ts';
import type { EntityAliases } from './entity-aliases.ts';
import type { PluginNoteTexts } from './note-texts.ts';
import { alias } from './parameters.ts';
import { pluginComponentType, toComponentSummary } from './records.ts';

/**
 * The checks that a plugin's arguments have to pass. A file name is trimmed before its length is
 * measured and may hold no slash, backslash or null character, so it can't name another folder. A
 * fileId is a string of digits.
 */
export const fileParameters = {
  attach: v.object({
    noteId: alias,
    fileName: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(200), v.regex(/^[^/\\\0]+$/)),
    data: v.instance(Uint8Array),
    componentType: v.picklist(['slides', 'recording', 'video']),
    title: v.optional(v.string()),
    displayOrder: v.optional(v.number()),
  }),
  list: v.object({ noteId: alias }),
  read: v.object({ fileId: v.pipe(v.string(), v.regex(/^\d+$/)) }),
};
type Parameters<Name extends keyof typeof fileParameters> = v.InferOutput<(typeof fileParameters)[Name]>;

/** The files of notes, as plugins attach and read them. */
export class PluginFiles {
  readonly #aliases: EntityAliases;
  readonly #texts: PluginNoteTexts;

  constructor(aliases: EntityAliases, texts: PluginNoteTexts) {
    this.#aliases = aliases;
    this.#texts = texts;
  }

  async attach(pluginId: string, given: Parameters<'attach'>) {
    // The note is checked before anything is written, so an unknown number leaves no folder or
    // file behind.
    const noteId = await this.#requireNote(given.noteId);
    const folder = path.join(getStoragePath('files'), 'plugins', pluginId);
    await mkdir(folder, { recursive: true });
    const file = { folder, originalFileName: given.fileName, bytes: given.data };
    // The callback gets the path of the stored file and ties it to a new component. Without a
    // title the file's name is used, and without an order 0.
    const component = await storeNewFile(file, async (stored) => {
      const created = await DatabaseService.getInstance().noteComponents.createNoteComponentWithFile(
        {
          note_id: noteId,
          component_type: given.componentType,
          title: given.title ?? given.fileName,
          display_order: given.displayOrder ?? 0,
        },
        stored,
      );
      // A component without an inode has no file tied to it, so the stored bytes are removed
      // before the call fails. With force, a file that is already gone is no error.
      if (created?.file_inode) return created;
      await rm(stored, { force: true });
      throw new Error('Plugin files: failed to register attached file');
    });
    return this.#toAttached(component);
  }

  async list({ noteId }: Parameters<'list'>) {
    const id = await this.#requireNote(noteId);
    const components = await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(id);
    // Leaves out components without a file, and those whose type has no counterpart among the
    // plugins' types.
    const withFile = components.filter(
      ({ file_inode: file, component_type: type }) => file && pluginComponentType(type),
    );
    // The answers keep the order of the components. If the metadata of one file is missing, the
    // whole list fails.
    return Promise.all(withFile.map((component) => this.#toAttached(component)));
  }

  async read({ fileId }: Parameters<'read'>) {
    const { fileMetadata } = DatabaseService.getInstance().noteComponents;
    const file = await fileMetadata.getFileByInode(fileId);
    if (!file) throw new Error(`Plugin files: file ${fileId} not found`);
    const data = await readFile(file.file_path);
    return {
      fileName: file.file_name,
      mimeType: file.mime_type ?? null,
      sizeBytes: Number(file.file_size),
      data,
    };
  }

  /** Texts and transcripts aren't files. */
  async delete(given: { componentId: number }): Promise<void> {
    const { file_inode: file } = await this.#texts.require(given.componentId, 'files');
    // Checked before the deletion, so a component that holds no file is still there after the
    // error.
    if (!file) throw new Error(`Plugin files: component ${given.componentId} has no file`);
    await this.#texts.delete(given, 'files');
  }

  /**
   * An alias may outlive its note, so a number that resolves isn't enough and the note itself is
   * looked up, too.
   */
  async #requireNote(noteId: number): Promise<string> {
    const id = await this.#aliases.resolve('lecture_note', noteId);
    const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(id);
    if (!note) throw new Error(`Plugin files: note ${noteId} not found`);
    return id;
  }

  /**
   * Joins a component's summary with its file's metadata, in one form for attach and list. The
   * size is made a number, whatever type the database gave.
   */
  async #toAttached(component: NoteComponent | NoteComponentRow) {
    const { fileMetadata } = DatabaseService.getInstance().noteComponents;
    const file = await fileMetadata.getFileByInode(component.file_inode ?? '');
    if (!file) throw new Error('Plugin files: file metadata missing after registration');
    return {
      ...(await toComponentSummary(this.#aliases, component)),
      fileId: file.inode,
      fileName: file.file_name,
      mimeType: file.mime_type ?? null,
      sizeBytes: Number(file.file_size),
    };
  }
}
