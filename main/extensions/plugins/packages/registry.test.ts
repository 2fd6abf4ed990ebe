/*
 * Tests the plugin registry with real files and a real database: installing, updating, moving,
 * removing, and what remains after failures. `bundle` writes a plugin folder to install from, and
 * each test gets its own library and registry. Several tests change rows or files directly to
 * bring about states that the registry's own methods wouldn't leave behind.
 */
import { access, mkdir, readdir, readFile, rename, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { getStorageValue, listStorage, MOST_STORED_BYTES, setStorageValue } from '../api/storage.ts';
import { PluginRegistry } from './registry.ts';

let library: TestLibrary;
let registry: PluginRegistry;

// The plugins' folder doesn't exist yet; the first installation creates it.
beforeEach(() => {
  library = createTestLibrary();
  registry = new PluginRegistry(library.store, library.path('plugins'));
});
afterEach(() => library.remove());

const MANIFEST = {
  id: 'com.example.quiz',
  version: '1.0.0',
  name: 'Quiz',
  entry: 'index.html',
  permissions: ['storage'],
  sdkVersion: '1.2',
};
/**
 * It isn't reset between tests, so each source folder has a name of its own.
 */
let bundles = 0;

/**
 * Writes a plugin folder beside the library, not in it. `manifest` replaces single fields of
 * `MANIFEST`, and `files` comes last, so it can also replace the page or the whole manifest.
 */
async function bundle(manifest: object = {}, files: Record<string, string> = {}): Promise<string> {
  const folder = library.path(`../bundle-${++bundles}`);
  const all = {
    'index.html': 'page',
    'manifest.json': JSON.stringify({ ...MANIFEST, ...manifest }),
    ...files,
  };
  for (const [name, text] of Object.entries(all)) {
    // Names such as `lib/c.js` need their folder first.
    await mkdir(path.dirname(path.join(folder, name)), { recursive: true });
    await writeFile(path.join(folder, name), text);
  }
  return folder;
}

test('a new plugin waits to be opened; a later version keeps its switch and its storage', async () => {
  const source = await bundle(
    {},
    { 'node_modules/a/index.js': '', 'lib/node_modules/b.js': '', 'lib/c.js': '' },
  );
  expect(await registry.install(source)).toMatchObject({ enabled: false, grantedPermissions: ['storage'] });
  const first = await registry.bundle(MANIFEST.id);
  // Both `node_modules` folders are left out, the nested one too, so only `c.js` remains in `lib`.
  expect(await readdir(`${first?.folder}/lib`)).toEqual(['c.js']);
  expect(await registry.runnable(MANIFEST.id)).toBeNull();

  await registry.setEnabled(MANIFEST.id, true);
  await setStorageValue(library.store, MANIFEST.id, 'best', { score: 7 });
  // Two installations of the same version at once: the registry does them one after the other, and
  // the second replaces the files of the first. The upsert doesn't touch `enabled`, so the switch
  // stays on, while the granted permissions become those of the new manifest.
  const updates = ['1.1.0', '1.1.0'].map(async (version) =>
    registry.install(await bundle({ version, permissions: ['notes:read'] })),
  );
  expect(await Promise.all(updates)).toMatchObject([{ enabled: true }, { version: '1.1.0' }]);
  expect((await registry.runnable(MANIFEST.id))?.granted).toEqual(new Set(['notes:read']));
  expect(await getStorageValue(library.store, MANIFEST.id, 'best')).toEqual({ score: 7 });

  expect(await registry.uninstall(MANIFEST.id)).toBe(true);
  expect(await registry.uninstall(MANIFEST.id)).toBe(false);
  expect(await getStorageValue(library.store, MANIFEST.id, 'best')).toBeUndefined();
  // The update to 1.1.0 left the folder of 1.0.0 beside it. Removal takes the plugin's whole
  // folder, so that one must be gone as well.
  await expect(access(first?.folder ?? '')).rejects.toThrow('ENOENT');
});

test('a plugin goes on in a library that has come to another folder', async () => {
  await registry.install(await bundle());
  // The row still has the old `install_path`. The new registry builds the folder from its own
  // root, the id and the version instead, for reading as for removal.
  await rename(library.path('plugins'), library.path('moved'));
  const moved = new PluginRegistry(library.store, library.path('moved'));
  const { folder } = (await moved.bundle(MANIFEST.id)) ?? {};
  expect(folder).toBe(library.path('moved/com.example.quiz/1.0.0'));
  await moved.uninstall(MANIFEST.id);
  await expect(access(folder ?? '')).rejects.toThrow('ENOENT');
});

test('links in a folder are followed within it, and nowhere else', async () => {
  const source = await bundle({}, { 'lib/a.js': 'a' });
  // The link is relative and leads to `lib` in the same bundle. Copying follows it, so the
  // installed `inside` is a folder with its own `a.js`.
  await symlink('lib', path.join(source, 'inside'));
  await registry.install(source);
  const { folder = '' } = (await registry.bundle(MANIFEST.id)) ?? {};
  expect(await readFile(`${folder}/inside/a.js`, 'utf8')).toBe('a');
  const secret = library.path('../secrets');
  await mkdir(secret);
  await writeFile(`${secret}/key`, 'private');
  // A link to a folder and one to a single file must both be refused.
  for (const target of [secret, `${secret}/key`]) {
    const greedy = await bundle();
    await symlink(target, path.join(greedy, 'more'));
    await expect(registry.install(greedy)).rejects.toThrow('A link leads out of the plugin’s folder: more');
  }
});

test('a plugin fills its storage only up to a limit, whatever the number of its values', async () => {
  await registry.install(await bundle());
  // A value of n letters takes n + 2 bytes as JSON, because of the quotes.
  const set = (key: string, letters: number) =>
    setStorageValue(library.store, MANIFEST.id, key, 'x'.repeat(letters));
  // From a version without the limit.
  library.database
    .prepare('INSERT INTO plugin_storage (plugin_id, key, value_json) VALUES (?, ?, ?)')
    .run(MANIFEST.id, 'large', JSON.stringify('x'.repeat(MOST_STORED_BYTES)));
  // The row put in directly is already over the limit, so not even one letter more fits. It can
  // still be read, and a smaller value may take its place.
  await expect(set('more', 1)).rejects.toThrow('may store at most 50 MB');
  expect(await getStorageValue(library.store, MANIFEST.id, 'large')).toHaveLength(MOST_STORED_BYTES);
  await set('large', 900_000);
  // Sixty writes at once must not slip past the limit together. 55 values of 900,002 bytes,
  // `large` among them, make 49,500,110; a 56th would go beyond 50 million. So 54 of the sixty
  // succeed.
  await Promise.all(Array.from({ length: 60 }, (_, key) => set(String(key), 900_000).catch(() => {})));
  expect(Object.keys(await listStorage(library.store, MANIFEST.id))).toHaveLength(55);
});

test('an update that was cut off leaves the former version at the next start', async () => {
  await registry.install(await bundle());
  const { folder = '' } = (await registry.bundle(MANIFEST.id)) ?? {};
  // This is the state between moving the former version away and putting the new one in its place.
  // `tidy` must rename `.old-1.0.0` back and remove the unfinished `.new-1`.
  await rename(folder, path.join(path.dirname(folder), '.old-1.0.0'));
  await mkdir(path.join(path.dirname(folder), '.new-1'));
  await registry.tidy();
  expect(await readdir(path.dirname(folder))).toEqual(['1.0.0']);
  expect(await readdir(folder)).toContain('index.html');
});

// Each row changes one field of a valid manifest and gives part of the expected message. All are
// refused while the bundle is prepared, before the registry touches its own folder.
test.each([
  ['an id that is a path', { id: '..' }, 'Only letters'],
  ['a version that is a path', { version: '../../other/1.0' }, 'Only letters'],
  ['an entry outside', { entry: '../secret.html' }, 'Plugin entry must stay inside the plugin bundle'],
  ['no entry', { entry: 'other.html' }, 'ENOENT'],
  ['a permission that there isn’t', { permissions: ['everything'] }, 'Invalid type'],
  ['a later SDK', { sdkVersion: '2.0' }, 'targets SDK major 2.0 — this host only supports up to 1'],
  ['no SDK', { sdkVersion: 'new' }, 'this host only supports up to 1'],
])('refuses %s, and the version that works stays', async (_name, change, reason) => {
  await registry.install(await bundle());
  await expect(registry.install(await bundle(change))).rejects.toThrow(reason);
  const { folder } = (await registry.bundle(MANIFEST.id)) ?? {};
  // The two files are those of the first installation; nothing of the refused bundle may have
  // joined them.
  expect((await readdir(folder ?? '')).sort()).toEqual(['index.html', 'manifest.json']);
});

test('a plugin whose row can’t be read hides no other, and can be removed', async () => {
  await registry.install(await bundle());
  await registry.install(await bundle({ id: 'com.example.odd', name: 'Odd' }));
  // Neither value is valid JSON now. The list must fall back on the row's columns and on no
  // permissions instead of failing as a whole.
  library.database.exec(`UPDATE installed_plugins SET manifest_json = '{', granted_permissions = 'all'
    WHERE id = 'com.example.odd'`);
  expect(await registry.list()).toMatchObject([
    { id: 'com.example.odd', name: 'Odd', version: '1.0.0', permissions: [], grantedPermissions: [] },
    { id: MANIFEST.id, permissions: ['storage'] },
  ]);
  // One that speaks for another plugin is neither run nor confused with it.
  library.database.exec(`UPDATE installed_plugins SET manifest_json = (SELECT manifest_json FROM installed_plugins
    WHERE id = '${MANIFEST.id}') WHERE id = 'com.example.odd'`);
  expect((await registry.list()).map(({ id }) => id).sort()).toEqual(['com.example.odd', MANIFEST.id].sort());
  // The list shows the row under its own id, but `bundle` refuses it. Removal goes by the row's id
  // and needs no readable manifest.
  await expect(registry.bundle('com.example.odd')).rejects.toThrow('is that of');
  expect(await registry.uninstall('com.example.odd')).toBe(true);
  expect(await registry.list()).toHaveLength(1);
});

test('a bundle can’t take the place of another plugin than the one it was offered as', async () => {
  await registry.install(await bundle());
  // The manifest still says `com.example.quiz`, while the caller expects another id. The refusal
  // comes before any file or row changes, so the name remains Quiz.
  await expect(registry.install(await bundle({ name: 'Mine now' }), 'com.evil.tool')).rejects.toThrow(
    'integrity check',
  );
  expect(await registry.list()).toMatchObject([{ name: 'Quiz' }]);
});

test('a copy that fails leaves the version that works', async () => {
  await registry.install(await bundle());
  // The second installation updates an existing row, so the trigger makes it fail after the files
  // have changed places. This tests the way back.
  library.database.exec(`CREATE TRIGGER full BEFORE UPDATE ON installed_plugins
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  const again = await bundle({}, { 'index.html': 'half' });
  await expect(registry.install(again)).rejects.toThrow('full');
  const { folder } = (await registry.bundle(MANIFEST.id)) ?? {};
  // Neither a `.new-` nor an `.old-` folder may be left beside the restored version.
  expect(await readdir(path.dirname(folder ?? ''))).toEqual(['1.0.0']);
});
