/*
 * Prepares what the note picker shows from the tree of the sidebar. pickerDataFromTree flattens
 * the tree into folders and notes, PickerFolders answers questions about nesting, and
 * createPickerSearch matches typed words against names folded beforehand. The answers on paths and
 * on notes in a folder are kept once worked out and never discarded, so changed data needs a new
 * PickerFolders and a new search.
 */
import { matchesNotePath, parseNoteQuery } from '#renderer/notes/note-search.ts';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { foldSearchText } from '#shared/texts/folded-text.ts';

export interface PickerFolder {
  readonly id: string;
  readonly name: string;
  /** Null at the top level. */
  readonly parentId: string | null;
}

export interface PickerNote {
  readonly id: string;
  /** As it is stored: empty without one. */
  readonly title: string;
  readonly folderId: string | null;
  readonly lectureDate: string;
  readonly createdAt: string;
}

export interface StudyPickerData {
  readonly folders: readonly PickerFolder[];
  /** The latest first. */
  readonly notes: readonly PickerNote[];
}

/** The notes and folders of the sidebar. A note that shows there twice is listed once. */
export function pickerDataFromTree(tree: readonly SidebarTreeNode[]): StudyPickerData {
  const folders: PickerFolder[] = [];
  const notes = new Map<string, PickerNote>();
  const walk = (nodes: readonly SidebarTreeNode[]) => {
    for (const node of nodes) {
      if (node.type === 'folder') {
        const { id, name, parent_id } = node.originalData;
        folders.push({ id, name, parentId: parent_id ?? null });
        walk(node.children);
      } else if (!notes.has(node.originalId)) {
        const { id, title, folder_id, lecture_date, created_at } = node.originalData;
        const [lectureDate, createdAt] = [lecture_date ?? '', created_at ?? ''];
        notes.set(id, { id, title: title ?? '', folderId: folder_id ?? null, lectureDate, createdAt });
      }
    }
  };
  walk(tree);
  // Compares as text, which fits dates written with the year first. The greater one comes first,
  // so notes without a date end up last. The time of creation decides only between equal lecture
  // dates.
  const latestFirst = (one: string, other: string) => (one === other ? 0 : one < other ? 1 : -1);
  return {
    folders,
    notes: [...notes.values()].sort(
      (a, b) => latestFirst(a.lectureDate, b.lectureDate) || latestFirst(a.createdAt, b.createdAt),
    ),
  };
}

/** What is asked of the folders again and again while the picker is open. */
export class PickerFolders {
  readonly #byId: ReadonlyMap<string, PickerFolder>;
  readonly #children: ReadonlyMap<string | null, PickerFolder[]>;
  readonly #paths = new Map<string, string>();
  readonly #notes: readonly PickerNote[];
  readonly #notesIn = new Map<string, readonly PickerNote[]>();

  constructor({ folders, notes }: StudyPickerData) {
    const byName = folders.toSorted((one, other) => one.name.localeCompare(other.name));
    this.#byId = new Map(folders.map((folder) => [folder.id, folder]));
    // Grouping the sorted folders leaves each group in the order of names, so rows need not sort
    // again.
    this.#children = Map.groupBy(byName, ({ parentId }) => parentId);
    this.#notes = notes;
  }

  /** "Biology / Week 2"; undefined outside every folder. */
  pathOf(folderId: string | null): string | undefined {
    if (folderId === null) return undefined;
    const known = this.#paths.get(folderId);
    // An unknown folder is remembered with an empty path, which is told apart from "not asked yet"
    // but still given back as undefined.
    if (known !== undefined) return known || undefined;
    const names: string[] = [];
    const seen = new Set<string>();
    let folder = this.#byId.get(folderId);
    // Climbs from the folder to the top, putting each name in front: for Cells first "Cells", then
    // "Biology / Cells". The set ends the climb when parents form a loop; a parent that isn't in
    // the data ends it too.
    while (folder && !seen.has(folder.id)) {
      seen.add(folder.id);
      names.unshift(folder.name);
      folder = this.#byId.get(folder.parentId ?? '');
    }
    const path = names.join(' / ');
    this.#paths.set(folderId, path);
    return path || undefined;
  }

  hasFolders(folderId: string): boolean {
    return this.#children.has(folderId);
  }

  /** As a tree, of which only the open folders show what is in them. */
  rows(expanded: ReadonlySet<string>): { folder: PickerFolder; depth: number }[] {
    // Starts from the folders at the top level, so one whose parent isn't in the data gets no row.
    // A loop of parents is not reached from there either, so the recursion ends. An expanded
    // folder inside a closed one stays hidden.
    const rowsBelow = (parentId: string | null, depth: number): { folder: PickerFolder; depth: number }[] =>
      (this.#children.get(parentId) ?? []).flatMap((folder) => [
        { folder, depth },
        ...(expanded.has(folder.id) ? rowsBelow(folder.id, depth + 1) : []),
      ]);
    return rowsBelow(null, 0);
  }

  /** Also of the folders in it. */
  notesIn(folderId: string): readonly PickerNote[] {
    const known = this.#notesIn.get(folderId);
    if (known) return known;
    // A Set visits what is added while it is being walked and ignores repeats, so this reaches
    // folders at any depth and ends even when parents form a loop.
    const inside = new Set<string>([folderId]);
    // What is added on the way gets its turn too.
    for (const id of inside) for (const child of this.#children.get(id) ?? []) inside.add(child.id);
    // Filtering keeps the order of the data, the latest first.
    const notes = this.#notes.filter((note) => note.folderId !== null && inside.has(note.folderId));
    this.#notesIn.set(folderId, notes);
    return notes;
  }
}

export interface PickerSearch {
  /** Undefined for a blank query. */
  find(query: string): { folders: PickerFolder[]; notes: PickerNote[] } | undefined;
}

/** Reads every name once; a key then only compares. */
export function createPickerSearch(
  { folders, notes }: StudyPickerData,
  paths: PickerFolders,
  titleOf: (note: PickerNote) => string,
): PickerSearch {
  const index = <Item>(items: readonly Item[], textOf: (item: Item) => string) =>
    items.map((item) => ({ item, text: [foldSearchText(textOf(item))] }));
  // Sorted by full path and not by name, so that found folders are listed by where they are.
  // Titles below keep the order of the notes.
  const folderNames = index(
    folders.toSorted((one, other) =>
      (paths.pathOf(one.id) ?? '').localeCompare(paths.pathOf(other.id) ?? ''),
    ),
    ({ name }) => name,
  );
  const titles = index(notes, titleOf);
  return {
    find(query) {
      // Without words there is no search, which undefined tells apart from a search that found
      // nothing: that gives two empty arrays.
      const words = parseNoteQuery(query);
      if (words.length === 0) return undefined;
      const matching = <Item>(entries: readonly { item: Item; text: string[] }[]) =>
        entries.filter(({ text }) => matchesNotePath(text, words)).map(({ item }) => item);
      return { folders: matching(folderNames), notes: matching(titles) };
    },
  };
}
