import * as v from 'valibot';
import type { Folder, FolderTreeNode, SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { accountDomain, columns, named, operation } from './operation.ts';

const id = named('id', v.string());
const name = named('name', v.string());
const parentId = named('parentId', v.nullable(v.string()));

const newFolder = columns({
  name,
  parent_id: v.optional(parentId),
  /** Used only at the top level; below it a folder takes its parent's team space. */
  channel_id: v.optional(v.nullable(v.string())),
  color_hue: v.optional(v.nullable(v.number())),
});
export type NewFolder = v.InferInput<typeof newFolder>;

const updates = columns({
  name: v.optional(name),
  parent_id: v.optional(parentId),
  color_hue: v.optional(v.nullable(v.number())),
  keywords: v.optional(v.nullable(v.string())),
});
export type FolderUpdates = v.InferInput<typeof updates>;

export const folders = accountDomain().operations({
  getTree: operation([]).answers<FolderTreeNode[]>(),
  create: operation([newFolder]).answers<Folder>(),
  getById: operation([id]).answers<Folder | null>(),
  update: operation([id, updates]).answers<Folder | null>(),
  delete: operation([id]).answers<boolean>(),
  /** Null when the move was refused or failed. */
  move: operation([id, parentId]).answers<Folder | null>(),
  /** The last id is that of a folder that doesn't count. */
  nameExists: operation([name, parentId, v.optional(id)]).answers<boolean>(),
  /** From the top ancestor down to the folder. */
  getPath: operation([id]).answers<Folder[]>(),
  getChildren: operation([parentId]).answers<Folder[]>(),
});

export const sidebar = accountDomain().operations({
  /** Whole rows of notes, by title. */
  getTree: operation([]).answers<SidebarTree>(),
  /** The same in half the time, for windows: of notes only what lists show, in no order. */
  getLists: operation([]).answers<SidebarTree<ListedNote>>(),
  /** Whether the lists with which the page started are still true; it takes the number that came with them. */
  isUnchanged: operation([v.number()]).answers<boolean>(),
  /** Those of the notes that live and that the account may see, and what the lists say of them. */
  getNotes: operation([v.array(id)]).answers<
    Pick<
      SidebarTree<ListedNote>,
      'notes' | 'noteIdsWithTranscript' | 'noteIdsWithSlides' | 'transcriptGapNoteIds'
    >
  >(),
});
