/*
 * Runs `chooseSidebarFace` through a table of places and states of reading, against two team
 * spaces: one without a workspace and one that belongs to `team`. A case names only what differs
 * from a default in which nothing is active, read or failed. The last column is the face's kind
 * or, for a placeholder, its notice.
 */
import { expect, test } from 'vitest';
import type { WorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import type { TeamspaceTree } from '#renderer/notes/account-notes.ts';
import { buildFileTree } from '#renderer/notes/tree-model.ts';
import { chooseSidebarFace } from './sidebar-face.ts';

/**
 * The chooser looks only at the space's two ids and at the nodes, so the casts let the other
 * fields go.
 */
const tree = (id: string, workspace_id: string | null, noteId: string) =>
  ({
    accountId: 'me',
    space: { id, workspace_id },
    nodes: buildFileTree([], [{ id: noteId, title: '', folder_id: null, created_at: '' } as never]),
  }) as unknown as TeamspaceTree;
const trees = [tree('loose', null, 'loose note'), tree('channel', 'team', 'channel note')];

/**
 * Only its presence counts: the chooser doesn't compare it with the place.
 */
const active = { accountId: 'me', workspace: { id: 'team', name: 'Team' } as never };
const home: NavigationLocation = { section: 'home', folderPathIds: [] };
const loose: NavigationLocation = { section: 'teamspace', spaceId: 'loose', folderPathIds: [] };
const workspace: NavigationLocation = { section: 'workspace', workspaceId: 'team' };
const note = (noteId: string): NavigationLocation => ({ section: 'note', noteId });

// The lost channel, traced: its note is found in the tree of `channel`, whose `workspace_id` is
// `team`, so a workspace is expected; the account is ready, none is active and none is awaited,
// which gives `unavailable`.
test.each<[string, NavigationLocation, string | null, Partial<WorkspaceNavigation>, string]>([
  ['home', home, 'me', {}, 'personal'],
  ['home on the device itself', home, null, {}, 'personal'],
  ['a personal note', note('mine'), 'me', {}, 'personal'],
  ['inside a workspace', workspace, 'me', { activeWorkspace: active }, 'channels'],
  ['a workspace while they are read', workspace, 'me', {}, 'loading'],
  ['a workspace that could not be read', workspace, 'me', { failedAccountIds: ['me'] }, 'failed'],
  ['a workspace of others', workspace, 'me', { readyAccountIds: ['me'] }, 'unavailable'],
  ['a workspace just made', workspace, 'me', { readyAccountIds: ['me'], awaitingWorkspace: true }, 'loading'],
  ['a note in a lost channel', note('channel note'), 'me', { readyAccountIds: ['me'] }, 'unavailable'],
  ['a chat about everything', { section: 'chat' }, 'me', {}, 'personal'],
  ['a chat about a workspace', { section: 'chat', workspaceId: 'team' }, 'me', {}, 'loading'],
  ['a loose team space while workspaces are read', loose, 'me', {}, 'loading'],
  ['a loose team space', loose, 'me', { readyAccountIds: ['me'] }, 'personal'],
])('%s', (_name, place, accountId, state, expected) => {
  const face = chooseSidebarFace(place, accountId, trees, {
    activeWorkspace: null,
    activeChannel: null,
    awaitingWorkspace: false,
    readyAccountIds: [],
    failedAccountIds: [],
    ...state,
  });
  expect(face.kind === 'placeholder' ? face.notice : face.kind).toBe(expected);
});
