import i18next from 'i18next';
import { isSameList, isSameRecord } from '#renderer/foundation/reads/same-record.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { nameOrderOf } from '#shared/notes/name-order.ts';
import { getDateLabel, parseSqliteDatetime, toDateOnly } from '#shared/texts/dates.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

interface TreeNode {
  /** Unique within one forest; also what dragging knows the row by. */
  id: string;
  /** A folder's name; a note's title, empty when it has none. */
  name: string;
  /** Null at the top level, for second copies and for notes grouped by date. */
  parentId: string | null;
  /** Subfolders and notes in display order; a note has none. */
  children: SidebarTreeNode[];
  /** The row's own id. */
  originalId: string;
  /** Null is the device's own store; absent in a forest of the account that the core has selected. */
  accountId?: string | null;
}

export interface FolderNode extends TreeNode {
  type: 'folder';
  originalData: Folder;
}

export interface NoteNode extends TreeNode {
  type: 'note';
  originalData: ListedNote;
}

export type SidebarTreeNode = FolderNode | NoteNode;

export interface NoteDateGroup {
  label: string;
  /** YYYY-MM-DD, also what tells the groups apart. */
  date: string;
  notes: NoteNode[];
}

export interface DateSortedData {
  folders: FolderNode[];
  /** Newest first. */
  dateGroups: NoteDateGroup[];
}

const FOLDER_ID_PREFIX = 'folder-';
const NOTE_ID_PREFIX = 'note-';
export const FLAT_NOTE_ID_SUFFIX = '-flat';

/** The id of the second copy of a note that also shows outside its folder. */
export function makeFlatNoteNodeId(noteId: string): string {
  return NOTE_ID_PREFIX + noteId + FLAT_NOTE_ID_SUFFIX;
}

export function canonicalNoteNodeId(nodeId: string): string {
  return nodeId.endsWith(FLAT_NOTE_ID_SUFFIX) ? nodeId.slice(0, -FLAT_NOTE_ID_SUFFIX.length) : nodeId;
}

/** Stores may hold rows with the same ids; this keeps their nodes apart. */
export function accountTreeNodeId(accountId: string | null, nodeId: string): string {
  return `account:${JSON.stringify(accountId)}:${nodeId}`;
}

type CompareNotes = (a: NoteNode, b: NoteNode) => number;

/** Made for each sorting: the language may have changed since the last one. */
function nameComparer(): (a: SidebarTreeNode, b: SidebarTreeNode) => number {
  const { compare } = nameOrderOf(i18next.language);
  return (a, b) => compare(a.name, b.name);
}

/** 0 for a row that doesn't say when it was made. */
export function createdAtTime(note: ListedNote): number {
  return parseSqliteDatetime(note.created_at).getTime() || 0;
}

/** How the database writes times: these sort as text, much faster than thousands of dates are read. */
const isPlainTime = (time: string) => time.length === 'YYYY-MM-DD HH:MM:SS'.length && time[10] === ' ';

const newestCreatedFirst: CompareNotes = ({ originalData: a }, { originalData: b }) => {
  const arePlain = isPlainTime(a.created_at) && isPlainTime(b.created_at);
  return arePlain ? latestFirst(a.created_at, b.created_at) : createdAtTime(b) - createdAtTime(a);
};

const dayOf = (note: NoteNode | ListedNote) =>
  toDateOnly('originalData' in note ? note.originalData.lecture_date : note.lecture_date);

function latestFirst(a: string, b: string): number {
  return a === b ? 0 : a < b ? 1 : -1;
}

/** Folders first, by name, down to the last level. */
function sortForest(nodes: SidebarTreeNode[], compareNotes: CompareNotes, byName = nameComparer()): void {
  nodes.sort((a, b) => {
    if (a.type === 'folder') return b.type === 'folder' ? byName(a, b) : -1;
    return b.type === 'folder' ? 1 : compareNotes(a, b);
  });
  for (const node of nodes) if (node.children.length > 0) sortForest(node.children, compareNotes, byName);
}

/** What the ids of a forest's nodes begin with, so that no other account has the same. */
interface IdScope {
  accountId: string | null | undefined;
  folder: string;
  note: string;
}

const scopeOf = (accountId: string | null | undefined) =>
  accountId === undefined ? '' : accountTreeNodeId(accountId, '');

function idScopeOf(accountId: string | null | undefined): IdScope {
  const scope = scopeOf(accountId);
  return { accountId, folder: scope + FOLDER_ID_PREFIX, note: scope + NOTE_ID_PREFIX };
}

function makeFolderNode(folder: Folder, ids: IdScope): FolderNode {
  return {
    id: ids.folder + folder.id,
    type: 'folder',
    name: folder.name,
    parentId: folder.parent_id ? ids.folder + folder.parent_id : null,
    children: [],
    originalId: folder.id,
    originalData: folder,
    accountId: ids.accountId,
  };
}

function makeNoteNode(note: ListedNote, ids: IdScope): NoteNode {
  return {
    id: ids.note + note.id,
    type: 'note',
    name: note.title ?? '',
    parentId: note.folder_id === null ? null : ids.folder + note.folder_id,
    children: [],
    originalId: note.id,
    originalData: note,
    accountId: ids.accountId,
  };
}

const asFlatNote = (node: NoteNode): NoteNode => ({
  ...node,
  id: scopeOf(node.accountId) + makeFlatNoteNodeId(node.originalId),
  parentId: null,
});

/** Two devices may have put folders into each other: the one that stands at the top then, the same on every device. */
function opensCircle(folder: Folder, nodes: ReadonlyMap<string, FolderNode>): boolean {
  const above = new Set<string>();
  let id = folder.parent_id;
  while (id !== null && !above.has(id)) {
    if (id < folder.id) return false;
    above.add(id);
    id = nodes.get(id)?.originalData.parent_id ?? null;
  }
  return above.has(folder.id);
}

/** Nodes by their folder's own id, and where a node goes: into its folder, or to the top when that is missing. */
function plantFolders(folders: readonly Folder[], topLevel: SidebarTreeNode[], ids: IdScope) {
  const nodes = new Map(folders.map((folder) => [folder.id, makeFolderNode(folder, ids)]));
  for (const node of nodes.values()) {
    const parent = nodes.get(node.originalData.parent_id ?? '');
    if (parent && !opensCircle(node.originalData, nodes)) parent.children.push(node);
    else topLevel.push(node);
  }
  return nodes;
}

/** The forest by name. With `flattenFolderNotes` a note in a folder also shows at the top level. */
export function buildFileTree(
  folders: readonly Folder[],
  notes: readonly ListedNote[],
  flattenFolderNotes = false,
  accountId?: string | null,
): SidebarTreeNode[] {
  const ids = idScopeOf(accountId);
  const topLevel: SidebarTreeNode[] = [];
  const folderNodes = plantFolders(folders, topLevel, ids);
  for (const note of notes) {
    const node = makeNoteNode(note, ids);
    const folder = folderNodes.get(note.folder_id ?? '');
    (folder?.children ?? topLevel).push(node);
    if (flattenFolderNotes && note.folder_id) topLevel.push(asFlatNote(node));
  }
  sortForest(topLevel, nameComparer());
  return topLevel;
}

/**
 * Folders by name with their notes newest first, then the other notes by day. It shows the notes of the forest by name as they
 * are: to make thousands of them again takes a start longer than to sort them.
 */
export function buildDateSortedData(
  tree: readonly SidebarTreeNode[],
  t: TextLookup,
  flattenFolderNotes = false,
): DateSortedData {
  const rootNotes: NoteNode[] = [];
  const copyFolder = (folder: FolderNode): FolderNode => ({
    ...folder,
    children: folder.children.map((node) => {
      if (node.type === 'folder') return copyFolder(node);
      if (flattenFolderNotes) rootNotes.push(asFlatNote(node));
      return node;
    }),
  });
  const topLevel: FolderNode[] = [];
  for (const node of tree) {
    if (node.type === 'folder') topLevel.push(copyFolder(node));
    else rootNotes.push(node.parentId === null ? node : { ...node, parentId: null });
  }
  // Those made in the same moment stand by name, whether they are in a folder or not.
  if (flattenFolderNotes) rootNotes.sort(nameComparer());
  sortForest(topLevel, (a, b) => latestFirst(dayOf(a), dayOf(b)) || newestCreatedFirst(a, b));
  return { folders: topLevel, dateGroups: groupNoteNodesByDate(rootNotes, t) };
}

/** The notes of each day. Days and notes stay in the order in which they come. */
export function groupNotesByDate<N extends NoteNode | ListedNote>(notes: readonly N[]): Map<string, N[]> {
  return Map.groupBy(notes, dayOf);
}

export function groupNoteNodesByDate(nodes: readonly NoteNode[], t: TextLookup): NoteDateGroup[] {
  const now = new Date();
  return [...groupNotesByDate(nodes)]
    .map(([date, notes]) => ({
      label: getDateLabel(date, t, now),
      date,
      notes: notes.sort(newestCreatedFirst),
    }))
    .sort((a, b) => latestFirst(a.date, b.date));
}

/** All nodes, each before those inside it. */
export function* walkTree(nodes: readonly SidebarTreeNode[]): Generator<SidebarTreeNode> {
  for (const node of nodes) {
    yield node;
    if (node.children.length > 0) yield* walkTree(node.children);
  }
}

/**
 * The new forest, with every node of the old one that still says the same: whoever draws them needn't do it again.
 */
export function keepUnchanged<N extends SidebarTreeNode>(before: readonly N[], now: readonly N[]): N[] {
  if (before.length === 0) return [...now];
  const known = new Map<string, SidebarTreeNode>();
  const learn = (forest: readonly SidebarTreeNode[]) => {
    for (const node of forest) {
      known.set(node.id, node);
      if (node.children.length > 0) learn(node.children);
    }
  };
  learn(before);
  const keep = (node: SidebarTreeNode): SidebarTreeNode => {
    if (node.children.length > 0) node.children = node.children.map(keep);
    const old = known.get(node.id);
    const isSame =
      old !== undefined &&
      old.name === node.name &&
      old.parentId === node.parentId &&
      isSameRecord<object>(old.originalData, node.originalData) &&
      isSameList(old.children, node.children);
    return isSame ? old : node;
  };
  return now.map((node) => keep(node) as N);
}

/** The rows behind a forest, to order them another way. */
export function rowsOfTree(nodes: readonly SidebarTreeNode[]): { folders: Folder[]; notes: ListedNote[] } {
  const folders: Folder[] = [];
  const notes: ListedNote[] = [];
  const add = (forest: readonly SidebarTreeNode[]) => {
    for (const node of forest) {
      if (node.type === 'note') notes.push(node.originalData);
      else {
        folders.push(node.originalData);
        add(node.children);
      }
    }
  };
  add(nodes);
  return { folders, notes };
}

export function findNodeById(nodes: readonly SidebarTreeNode[], id: string): SidebarTreeNode | null {
  for (const node of walkTree(nodes)) if (node.id === id) return node;
  return null;
}

/** Follows a path of folder nodes as far as it still exists. */
export function resolveFolderPath(
  topLevel: readonly SidebarTreeNode[],
  pathIds: readonly string[],
): { chain: FolderNode[]; children: readonly SidebarTreeNode[] } {
  const chain: FolderNode[] = [];
  let children = topLevel;
  for (const id of pathIds) {
    const folder = children.find((node) => node.type === 'folder' && node.id === id);
    if (folder?.type !== 'folder') break;
    chain.push(folder);
    children = folder.children;
  }
  return { chain, children };
}

/** The ids from the top level down to the folder. */
export function findFolderPathIds(nodes: readonly SidebarTreeNode[], folderNodeId: string): string[] | null {
  for (const node of nodes) {
    if (node.type !== 'folder') continue;
    if (node.id === folderNodeId) return [node.id];
    const below = findFolderPathIds(node.children, folderNodeId);
    if (below) return [node.id, ...below];
  }
  return null;
}

/** Copies only the way down to the note; all that didn't change stays the same object, and needn't be drawn again. */
export function updateNoteTitleInTree(
  nodes: SidebarTreeNode[],
  noteId: string,
  title: string,
): { next: SidebarTreeNode[]; changed: boolean } {
  let changed = false;
  const next = nodes.map((node): SidebarTreeNode => {
    if (node.type === 'note') {
      if (node.originalId !== noteId || node.name === title) return node;
      changed = true;
      return { ...node, name: title, originalData: { ...node.originalData, title } };
    }
    const below = updateNoteTitleInTree(node.children, noteId, title);
    if (!below.changed) return node;
    changed = true;
    return { ...node, children: below.next };
  });
  return changed ? { next, changed } : { next: nodes, changed };
}

/** Empty for a note without a title. */
export function findNoteTitleInTree(nodes: readonly SidebarTreeNode[], noteId: string): string | undefined {
  for (const node of walkTree(nodes))
    if (node.type === 'note' && node.originalId === noteId) return node.name;
  return undefined;
}
