/*
 * Runs the folder repository against a test library that is made anew for each test. The tests
 * follow stored paths through moves and renames, names among siblings, the order of the tree, and
 * races between two writes. States that the repository itself refuses to make, such as a ring of
 * parents, are written straight into the database. Expectations mostly read the folders again,
 * because a write to one folder also changes rows below it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { FoldersRepository } from './folders-repository.ts';

let library: TestLibrary;
let folders: FoldersRepository;

beforeEach(() => {
  library = createTestLibrary();
  // Made after the library, because the constructor asks for the current data store at that
  // moment.
  folders = new FoldersRepository();
  // Refused moves are logged before they become null, which would fill the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

async function create(name: string, parent?: { id: string }) {
  return folders.createFolder({ name, parent_id: parent?.id ?? null });
}

const paths = async (...ids: { id: string }[]) =>
  Promise.all(ids.map(async ({ id }) => (await folders.getFolderById(id))?.path));

test('paths follow moves and renames down the tree', async () => {
  const top = await create('T');
  const a = await create('A', top);
  const b = await create('B', a);
  const c = await create('C', b);
  expect(await paths(top, a, b, c)).toEqual(['/', '/A', '/A/B', '/A/B/C']);

  // One call takes both ways through updateFolder: the name is placed together with the paths
  // below, the hue is written by a separate statement.
  await folders.updateFolder(a.id, { name: 'A2', color_hue: 10 });
  expect(await paths(a, b, c)).toEqual(['/A2', '/A2/B', '/A2/B/C']);
  await folders.moveFolder(b.id, null);
  // B is now at the top, so its own path is "/" and its name drops out of the path of C: "/A2/B/C"
  // becomes "/C".
  expect(await paths(b, c)).toEqual(['/', '/C']);
  expect((await folders.getFolderPath(c.id)).map(({ name }) => name)).toEqual(['B', 'C']);

  // C lies below B. moveFolder swallows the error and gives null, while updateFolder checks
  // beforehand and throws.
  expect(await folders.moveFolder(b.id, c.id)).toBeNull();
  await expect(folders.updateFolder(b.id, { parent_id: c.id })).rejects.toThrow(
    'A folder cannot go inside itself or its subfolder.',
  );
});

test('of two folders that are moved into each other at the same time one stays where it was', async () => {
  const [a, b] = [await create('A'), await create('B')];
  // Neither move waits for the other. Once A is in B, the second one finds B among the ancestors
  // of A and gives null, hence the undefined parent.
  const moved = await Promise.all([folders.moveFolder(a.id, b.id), folders.moveFolder(b.id, a.id)]);
  expect(moved.map((folder) => folder?.parent_id)).toEqual([b.id, undefined]);
});

test('names differ among siblings of one space', async () => {
  const taken = 'A folder with this name already exists in this location.';
  const a = await create('A');
  const inside = await create('A', a);
  // Names are compared with regard to case, so "a" may stand beside "A".
  await create('a');
  const attempts = await Promise.allSettled([create('B'), create('B')]);
  expect(attempts.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  await expect(create('A')).rejects.toThrow(taken);
  await expect(folders.updateFolder(a.id, { name: 'a' })).rejects.toThrow(taken);
  expect(await folders.moveFolder(inside.id, null)).toBeNull();
  expect(await folders.moveFolder(inside.id, null, 'C')).toMatchObject({ name: 'C', parent_id: null });
  expect((await folders.createFolder({ name: 'A', channel_id: 'team' })).channel_id).toBe('team');
  // With A itself left out, the "A" of the team still counts when no channel is given; null looks
  // only at folders without a channel.
  expect(await folders.isFolderNameExists('A', null, a.id)).toBe(true);
  expect(await folders.isFolderNameExists('A', null, a.id, null)).toBe(false);
});

test('the tree is sorted as people count, and holds no folder without its parent', async () => {
  const top = await create('T');
  // As plain text "10" would come before "2".
  for (const name of ['2', '10', '1']) await create(name, top);
  const hidden = await create('hidden');
  const below = await create('below', hidden);
  library.database.prepare("UPDATE folders SET deleted_at = 'then' WHERE id = ?").run(hidden.id);
  const tree = await folders.getFolderTree();
  expect(tree.map(({ name }) => name)).toEqual(['T']);
  // The parent is no longer visible, but a rename keeps the parent and so never has to check it.
  expect(await folders.updateFolder(below.id, { name: 'renamed' })).toMatchObject({ name: 'renamed' });
  expect(tree[0]?.children.map(({ name }) => name)).toEqual(['1', '2', '10']);
});

test('folders that two devices put into each other can be shared, moved out and deleted', async () => {
  const a = await create('A');
  const b = await create('B', a);
  await library.addNote('note');
  // Closes a ring: B is already in A, and now A is in B.
  library.database.prepare('UPDATE folders SET parent_id = ? WHERE id = ?').run(b.id, a.id);
  library.database.prepare('UPDATE lecture_notes SET folder_id = ?').run(b.id);

  const share = await folders.collectFolderShareStructure(a.id);
  expect(share?.totalNoteCount).toBe(1);
  // A starts the walk, so it has no parent here although its row names B, and it isn't listed
  // again below B.
  expect(share?.structure.nodes.map(({ name, parentFolderId }) => [name, parentFolderId])).toEqual([
    ['A', null],
    ['B', a.id],
  ]);
  await folders.updateChildPaths(a.id);
  expect(await folders.deleteFolder(a.id)).toBe(true);
  expect(await folders.getAllFolders()).toEqual([]);
  expect(library.database.prepare('SELECT deleted_at FROM lecture_notes').get()?.deleted_at).toBeTruthy();
});
