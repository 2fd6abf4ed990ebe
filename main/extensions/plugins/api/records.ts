/*
 * Turns stored notes, components and folders into the plain objects that plugins receive. Ids are
 * exchanged for aliases through EntityAliases, in batches for notes and folders, and then put into
 * the new objects by lookup. The single-note form goes through the list form, so both have the
 * same shape, and the exported types are inferred from what the functions return.
 */
import type { Folder } from '#shared/notes/folder.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type { NoteComponent, NoteComponentRow, NoteComponentType } from '#shared/notes/note-component.ts';
import { LEGACY_NOTE_MEMO_TYPE, NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import type { EntityAliases } from './entity-aliases.ts';

/** Rows as plugins see them: every id is an alias. */

/** The parts of notes that plugins know, by what is stored. */
const COMPONENT_TYPES: Partial<Record<NoteComponentType, string>> = {
  [NOTE_MEMO_COMPONENT_TYPE]: 'memo',
  [LEGACY_NOTE_MEMO_TYPE]: 'memo',
  summary: 'summary',
  transcript: 'transcript',
  slides: 'slides',
  recording: 'recording',
  video: 'video',
};

/**
 * Undefined marks a type that plugins don't know; toComponentSummary turns that into an error.
 * Both memo types give 'memo', so plugins can't tell the older one apart.
 */
export const pluginComponentType = (type: NoteComponentType): string | undefined => COMPONENT_TYPES[type];

/**
 * Just the columns the summary reads, so that rows with fewer columns than a full note fit as
 * well.
 */
type ListedNote = Pick<LectureNote, 'id' | 'title' | 'folder_id' | 'status' | 'created_at' | 'updated_at'>;

export async function toNoteSummaries(aliases: EntityAliases, notes: readonly ListedNote[]) {
  const ids = await aliases.ofAll(
    'lecture_note',
    notes.map(({ id }) => id),
  );
  // Returning an empty array for null drops notes without a folder: folders f1, null, f2 ask for
  // f1 and f2.
  const folders = await aliases.ofAll(
    'folder',
    notes.flatMap(({ folder_id: id }) => id ?? []),
  );
  // Order and number of the notes are kept. The casts rely on ofAll having an entry for each id it
  // was asked for, so an id used here has to be in one of the two requests above.
  return notes.map((note) => ({
    id: ids.get(note.id) as number,
    title: noteTitleOrFallback(note.title),
    folderId: note.folder_id === null ? null : (folders.get(note.folder_id) as number),
    status: note.status,
    createdAt: note.created_at,
    updatedAt: note.updated_at,
  }));
}
export type PluginNoteSummary = Awaited<ReturnType<typeof toNoteSummaries>>[number];

/**
 * One note in gives exactly one summary out, which is why the cast holds.
 */
export async function toNoteSummary(aliases: EntityAliases, note: ListedNote): Promise<PluginNoteSummary> {
  const [summary] = await toNoteSummaries(aliases, [note]);
  return summary as PluginNoteSummary;
}

export async function toComponentSummary(
  aliases: EntityAliases,
  component: NoteComponentRow | NoteComponent,
) {
  // Checked before any alias is asked for, so an unsupported component gets none.
  const componentType = pluginComponentType(component.component_type);
  if (!componentType) {
    throw new Error(`Plugin notes: unsupported component type ${component.component_type}`);
  }
  return {
    id: await aliases.of('note_component', component.id),
    noteId: await aliases.of('lecture_note', component.note_id),
    componentType,
    title: component.title,
    displayOrder: component.display_order ?? 0,
    hasFile: component.file_inode !== null,
    createdAt: component.created_at,
    updatedAt: component.updated_at,
  };
}
export type PluginComponentSummary = Awaited<ReturnType<typeof toComponentSummary>>;

/**
 * parentId can name a folder while the node itself stands among the roots, when that parent wasn't
 * in the list.
 */
export interface PluginFolderNode {
  id: number;
  name: string;
  parentId: number | null;
  children: PluginFolderNode[];
}

/** "Week 2" comes before "Week 10". */
const byName = new Intl.Collator(undefined, { numeric: true });

export async function toFolderTree(
  aliases: EntityAliases,
  folders: readonly Folder[],
): Promise<PluginFolderNode[]> {
  // Parents are asked for as well, since a parent may be missing from the given folders while
  // parentId still needs its alias.
  const ids = await aliases.ofAll(
    'folder',
    folders.flatMap(({ id, parent_id: parent }) => (parent === null ? id : [id, parent])),
  );
  // The nodes exist before any are linked, so a child may come before its parent in the input.
  const nodes = new Map(
    folders.map(({ id, name, parent_id: parent }): [string, PluginFolderNode] => [
      id,
      {
        id: ids.get(id) as number,
        name,
        parentId: parent === null ? null : (ids.get(parent) as number),
        children: [],
      },
    ]),
  );
  const roots: PluginFolderNode[] = [];
  for (const { id, parent_id: parent } of folders) {
    // A folder whose parent isn't among the given ones becomes a root instead of getting lost.
    // With A at the top, B in A and C in an absent X, the roots are A and C, and B is a child of
    // A.
    const siblings = nodes.get(parent ?? '')?.children ?? roots;
    siblings.push(nodes.get(id) as PluginFolderNode);
  }
  // Sorts in place once the linking is done: the roots, and the children of each node.
  for (const list of [roots, ...[...nodes.values()].map(({ children }) => children)]) {
    list.sort((one, other) => byName.compare(one.name, other.name));
  }
  return roots;
}
