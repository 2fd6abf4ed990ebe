import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { isSameList, isSameRecord } from '#renderer/foundation/reads/same-record.ts';
import type { Folder, Teamspace } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import type { SidebarLists } from './sidebar-read.ts';
import {
  buildFileTree,
  findNoteTitleInTree,
  keepUnchanged,
  type SidebarTreeNode,
  updateNoteTitleInTree,
} from './tree-model.ts';

export interface TeamspaceTree {
  accountId: AccountId;
  space: Teamspace;
  nodes: SidebarTreeNode[];
  /** Of the whole store, not of this space only. */
  noteIdsWithTranscript: readonly string[];
  noteIdsWithSlides: readonly string[];
}

/** The rows of one space; those that belong to no team space are the personal ones. */
interface SpaceRows {
  folders: Folder[];
  notes: ListedNote[];
}

/** A title that shows before the core is known to have it. */
interface TypedTitle {
  noteId: string;
  title: string;
  /** What the note was called until then: an answer with one of these was given before the last letters came. */
  earlier: readonly string[];
}

/** All that the window holds of one account's notes. */
export interface AccountNotes {
  accountId: AccountId;
  treeData: SidebarTreeNode[];
  teamspaceTrees: TeamspaceTree[];
  noteIdsWithTranscript: ReadonlySet<string>;
  noteIdsWithSlides: ReadonlySet<string>;
  transcriptGapNoteIds: ReadonlySet<string>;
  /** Absent until the account's first read. */
  transferLockedNoteIds: ReadonlySet<string> | undefined;
  newlyGeneratedNoteIds: ReadonlySet<string>;
  isLoading: boolean;
  /** The latest read has failed: what is held may be old, or nothing. */
  hasFailed: boolean;
  /**
   * What each forest was made from, by team space (null: the personal notes). A forest that no longer shows what
   * the core told, such as one with a title still being typed, has no rows here and is made anew by the next read.
   */
  rows: ReadonlyMap<string | null, SpaceRows>;
  typed: TypedTitle | null;
}

const NO_ROWS: SpaceRows = { folders: [], notes: [] };

export function emptyAccountNotes(accountId: AccountId): AccountNotes {
  return {
    accountId,
    treeData: [],
    teamspaceTrees: [],
    noteIdsWithTranscript: new Set(),
    noteIdsWithSlides: new Set(),
    transcriptGapNoteIds: new Set(),
    transferLockedNoteIds: undefined,
    newlyGeneratedNoteIds: new Set(),
    isLoading: true,
    hasFailed: false,
    rows: new Map(),
    typed: null,
  };
}

function groupBySpace({ folders, notes }: SidebarLists): Map<string | null, SpaceRows> {
  const spaces = new Map<string | null, SpaceRows>();
  const rowsOf = (row: Folder | ListedNote) => {
    const id = row.channel_id ?? null;
    let rows = spaces.get(id);
    if (!rows) {
      rows = { folders: [], notes: [] };
      spaces.set(id, rows);
    }
    return rows;
  };
  for (const folder of folders) rowsOf(folder).folders.push(folder);
  for (const note of notes) rowsOf(note).notes.push(note);
  return spaces;
}

function isSameRows(a: SpaceRows, b: SpaceRows): boolean {
  return isSameList(a.folders, b.folders, isSameRecord) && isSameList(a.notes, b.notes, isSameRecord);
}

function isSameSpace({ members, ...space }: Teamspace, { members: others, ...other }: Teamspace): boolean {
  return isSameRecord(space, other) && isSameList(members, others, isSameRecord);
}

/** The held set when it says the same, so that nothing that reads it is drawn again. */
function keepIds(held: ReadonlySet<string>, ids: readonly string[] = []): ReadonlySet<string> {
  const next = new Set(ids);
  return next.size === held.size && next.isSubsetOf(held) ? held : next;
}

/** What the core has told just now, with every object kept that still says the same. */
export function withRead(held: AccountNotes, tree: SidebarLists): AccountNotes {
  const { accountId } = held;
  const rows = groupBySpace(tree);
  const isUnchanged = (spaceId: string | null) => {
    const heldRows = held.rows.get(spaceId);
    return heldRows !== undefined && isSameRows(heldRows, rows.get(spaceId) ?? NO_ROWS);
  };
  const build = (spaceId: string | null, before: readonly SidebarTreeNode[] = []) => {
    const { folders, notes } = rows.get(spaceId) ?? NO_ROWS;
    return keepUnchanged(before, buildFileTree(folders, notes, false, accountId));
  };

  const { noteIdsWithTranscript, noteIdsWithSlides } = tree;
  const teamspaceTrees = (tree.teamspaces ?? []).map((space): TeamspaceTree => {
    const before = held.teamspaceTrees.find((one) => one.space.id === space.id);
    const nodes = before && isUnchanged(space.id) ? before.nodes : build(space.id, before?.nodes);
    const isSame =
      before &&
      nodes === before.nodes &&
      isSameSpace(space, before.space) &&
      isSameList(noteIdsWithTranscript, before.noteIdsWithTranscript) &&
      isSameList(noteIdsWithSlides, before.noteIdsWithSlides);
    return isSame ? before : { accountId, space, nodes, noteIdsWithTranscript, noteIdsWithSlides };
  });

  // Also the spaces without a row: their forests were made from nothing, and nothing may have changed.
  for (const id of [null, ...teamspaceTrees.map(({ space }) => space.id)]) {
    if (!rows.has(id)) rows.set(id, NO_ROWS);
  }
  const next: AccountNotes = {
    ...held,
    treeData: isUnchanged(null) ? held.treeData : build(null, held.treeData),
    teamspaceTrees: isSameList(teamspaceTrees, held.teamspaceTrees) ? held.teamspaceTrees : teamspaceTrees,
    noteIdsWithTranscript: keepIds(held.noteIdsWithTranscript, noteIdsWithTranscript),
    noteIdsWithSlides: keepIds(held.noteIdsWithSlides, noteIdsWithSlides),
    transcriptGapNoteIds: keepIds(held.transcriptGapNoteIds, tree.transcriptGapNoteIds),
    transferLockedNoteIds: keepIds(held.transferLockedNoteIds ?? new Set(), tree.transferLockedNoteIds),
    rows,
  };
  const { typed } = held;
  if (!typed) return next;
  const told = tree.notes.find(({ id }) => id === typed.noteId)?.title ?? '';
  const isOlder = told !== typed.title && typed.earlier.includes(told);
  return isOlder ? withNoteTitle(next, typed.noteId, typed.title) : { ...next, typed: null };
}

/** From now on the core's answers are right about a title that was typed, whatever they say. */
export function withoutTypedTitle(held: AccountNotes): AccountNotes {
  return held.typed ? { ...held, typed: null } : held;
}

export function findTitle({ treeData, teamspaceTrees }: AccountNotes, noteId: string): string | undefined {
  for (const nodes of [treeData, ...teamspaceTrees.map((tree) => tree.nodes)]) {
    const title = findNoteTitleInTree(nodes, noteId);
    if (title !== undefined) return title;
  }
  return undefined;
}

/** Shows a title before it is saved, and until an answer of the core has it. */
export function withNoteTitle(held: AccountNotes, noteId: string, title: string): AccountNotes {
  const rows = new Map(held.rows);
  const personal = updateNoteTitleInTree(held.treeData, noteId, title);
  if (personal.changed) rows.delete(null);
  const teamspaceTrees = held.teamspaceTrees.map((tree) => {
    const { next, changed } = updateNoteTitleInTree(tree.nodes, noteId, title);
    if (!changed) return tree;
    rows.delete(tree.space.id);
    return { ...tree, nodes: next };
  });
  const isSameSpaces = isSameList(teamspaceTrees, held.teamspaceTrees);
  if (!personal.changed && isSameSpaces) return held;
  const typed = held.typed?.noteId === noteId ? held.typed : null;
  const before = typed?.title ?? findTitle(held, noteId) ?? '';
  const earlier = typed?.earlier ?? [];
  return {
    ...held,
    treeData: personal.next,
    teamspaceTrees: isSameSpaces ? held.teamspaceTrees : teamspaceTrees,
    rows,
    typed: { noteId, title, earlier: earlier.includes(before) ? earlier : [...earlier, before] },
  };
}

/** Shows another personal forest until the next read. */
export function withPersonalTree(held: AccountNotes, treeData: SidebarTreeNode[]): AccountNotes {
  const rows = new Map(held.rows);
  rows.delete(null);
  return { ...held, treeData, rows };
}
