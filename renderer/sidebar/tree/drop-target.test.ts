/*
 * Runs `planDrop` over a table of drags and targets in one small tree. The dragged node is looked
 * up by its row id, and each expected answer is one of three kinds: a move, a refusal with its
 * reason, or nothing.
 */
import { expect, test } from 'vitest';
import { buildFileTree, findNodeById, type SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { type DropTarget, planDrop } from './drop-target.ts';

const folder = (id: string, parent_id: string | null = null, channel_id: string | null = null) =>
  ({ id, name: id, parent_id, channel_id }) as Folder;
const note = (id: string, folder_id: string | null = null, channel_id: string | null = null) =>
  ({ id, title: id, folder_id, channel_id }) as LectureNote;

/**
 * `c` lies in `b` and `b` in `a`, so dropping `a` on `c`, or on the note in `b`, would put a
 * folder into itself.
 */
const folders = [folder('a'), folder('b', 'a'), folder('c', 'b'), folder('d'), folder('team', null, 't')];
const notes = [note('top'), note('inB', 'b'), note('shared', null, 't'), note('sharedIn', 'team', 't')];
const nodes = buildFileTree(folders, notes, false, null);
/**
 * The same rows under another account, so that a refusal can come from the account alone.
 */
const other = buildFileTree(folders, notes, false, 'anna');

const id = (row: string) => `account:null:${row}`;
const node = (row: string) => findNodeById(nodes, id(row)) as SidebarTreeNode;
/**
 * Without data, so the node has to be found by its id. `homeFolder` is the opposite: its id is in
 * no tree, but it brings its node along.
 */
const row = (name: string): DropTarget => ({ id: id(name) });
/**
 * The null matches the account of the dragged nodes. The last case leaves `accountId` out, and
 * undefined isn't null, so it is refused.
 */
const root: DropTarget = { id: 'root-drop-zone', data: { type: 'root', accountId: null } };
const homeFolder: DropTarget = { id: 'home-folder-d', data: { type: 'folder', node: node('folder-d') } };

test('a drop moves, is refused with a reason, or means nothing', () => {
  const nothing = { kind: 'nothing' };
  const to = (folderId: string | null) => ({ kind: 'move', folderId });
  const refused = (reason: string) => ({ kind: 'refused', reason });
  // A note as target stands for the folder it is in: `top` on `inB` moves to `b`, and `inB` on
  // `top` moves to the top level.
  const cases: [dragged: string, over: DropTarget, expected: object][] = [
    ['note-top', row('folder-b'), to('b')],
    ['note-top', row('note-inB'), to('b')],
    ['note-top', homeFolder, to('d')],
    ['note-top', root, nothing],
    ['note-top', row('folder-gone'), nothing],
    ['note-inB', root, to(null)],
    ['note-inB', row('folder-b'), nothing],
    ['note-inB', row('note-top'), to(null)],
    ['folder-c', row('folder-d'), to('d')],
    ['folder-c', row('note-top'), to(null)],
    ['folder-c', root, to(null)],
    ['folder-c', row('folder-b'), nothing],
    ['folder-a', row('folder-a'), nothing],
    ['folder-a', row('folder-c'), nothing],
    ['folder-a', row('note-inB'), nothing],
    ['note-shared', row('folder-team'), to('team')],
    ['note-shared', row('folder-a'), refused('teamspaceDragBlocked')],
    ['note-sharedIn', root, refused('teamspaceDragBlocked')],
    ['note-top', { id: other[0]?.id ?? '', data: { node: other[0] } }, refused('accounts.dragBlocked')],
    ['note-top', { id: root.id, data: { type: 'root' } }, refused('accounts.dragBlocked')],
  ];
  for (const [dragged, over, expected] of cases) {
    expect(planDrop(node(dragged), over, nodes), `${dragged} on ${over.id}`).toEqual(expected);
  }
});
