/*
 * Tests the settings store on real files, and in the last test the operations through which
 * windows reach it. The earlier tests use a small store of their own in a temporary folder;
 * opening another store on the same folder plays the part of a restart. The last one works on the
 * shared settingsStorage, because the handlers are bound to it.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StorageChangeEvent } from '#bridge/contract/storage.ts';
import type { Caller } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { AUTH_SETTINGS } from '#main/accounts/settings.ts';
import { extensions } from '#main/extensions/room.ts';
import { registerStorageNamespaces } from '#main/foundation/joined-rooms.ts';
import {
  SettingsDirectoryRecoveryError,
  SettingsStorageService,
  settingsStorage,
} from '#main/foundation/settings/store.ts';
import { models } from '#main/models/room.ts';
import { noteAi } from '#main/note-ai/room.ts';
import { wiki } from '#main/wiki/room.ts';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { generalSettings } from './general.ts';
import { setupStorageHandlers } from './operations.ts';

/**
 * Made anew before each test and removed after it; settings and keys lie in separate subfolders,
 * so a test can damage one without the other.
 */
let folder: string;
interface Namespaces {
  settings: typeof defaults;
}

let store: SettingsStorageService<Namespaces>;
let changes: StorageChangeEvent[];

/**
 * One setting of each kind the tests need: a plain one that may be null, a nested one, and a
 * secret.
 */
const defaults: {
  theme: string | null;
  transcription: { language: string; speakers: boolean };
  key: string;
} = { theme: 'system', transcription: { language: 'en', speakers: true }, key: '' };

/**
 * Reads whatever is on disk under the current folder. Stores opened earlier stay usable and keep
 * their own values in memory, so comparing a new one with them shows what was really written.
 */
function openStore(): SettingsStorageService<Namespaces> {
  const opened = new SettingsStorageService<Namespaces>();
  opened.open(path.join(folder, 'settings'), createSecrets(path.join(folder, 'keys')));
  opened.registerNamespace({ name: 'settings', defaults, isSecret: (key) => key === 'key' });
  return opened;
}

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-settings-'));
  store = openStore();
  changes = [];
  // Hears the store made here and not those a test opens later, so reopening adds nothing to the
  // list.
  store.on('change', (event) => changes.push(event));
});

afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

test('a change tells the whole new setting, and survives a restart', () => {
  // A dotted path changes one field inside a setting.
  store.set('settings', 'transcription.language', 'ko');
  const changed = { language: 'ko', speakers: true };
  // The event names the top-level key 'transcription', not the path, and carries the whole object
  // with the untouched `speakers`, so a listener needs no merging.
  expect(changes).toEqual([
    { namespace: 'settings', key: 'transcription', value: changed, oldValue: defaults.transcription },
  ]);
  expect(openStore().getAll('settings')).toEqual({ ...defaults, transcription: changed });

  changes.length = 0;
  // Mixes a plain key and a path in one call; each touched setting gets its own event. The old
  // transcription is the one with 'ko' from the step before, not the default.
  store.setAll('settings', { theme: 'dark', 'transcription.language': 'de' });
  expect(changes.map(({ key, oldValue }) => [key, oldValue])).toEqual([
    ['theme', 'system'],
    ['transcription', changed],
  ]);

  changes.length = 0;
  // Deleting a field leaves the rest of its setting, so this event still has a value; deleting a
  // whole key gives an event without one.
  store.delete('settings', 'transcription.speakers');
  store.delete('settings', 'theme');
  expect(changes).toEqual([
    {
      namespace: 'settings',
      key: 'transcription',
      value: { language: 'de' },
      oldValue: { language: 'de', speakers: true },
    },
    { namespace: 'settings', key: 'theme', oldValue: 'dark' },
  ]);
  // After deletion the defaults show through again, also inside the nested setting: `speakers` is
  // true although the stored object holds just the language.
  expect([store.get('settings', 'theme'), store.get('settings', 'transcription.speakers')]).toEqual([
    'system',
    true,
  ]);
});

test('reset and clear bring the defaults back; what is null stays null', () => {
  // Runs both ways of forgetting through the same steps, since they differ in a single result at
  // the end.
  for (const forget of ['reset', 'clear'] as const) {
    store.set('settings', 'theme', null);
    // A stored null is a value of its own; the default 'system' must not replace it.
    expect([store.get('settings', 'theme'), store.has('settings', 'theme')]).toEqual([null, true]);
    const heard = vi.fn();
    store.on(forget, heard);
    expect(store[forget]('settings')).toBe(true);
    expect(heard).toHaveBeenCalledExactlyOnceWith({ namespace: 'settings' });
    // Read by a new store, so the defaults must also hold for what is on disk.
    expect(openStore().getAll('settings')).toEqual(defaults);
    // The one difference: after a reset the key still counts as present, after a clear it doesn't.
    expect(store.has('settings', 'theme')).toBe(forget === 'reset');
  }
});

test('an unknown namespace is an error to read and refused to write', () => {
  // The cast gets a wrong name past the compiler, to see what the store does at run time.
  const unknown = 'nothing' as 'settings';
  // @ts-expect-error: whoever mistypes a name hears so from the compiler
  store.get('settings', 'thme');
  // @ts-expect-error
  expect(() => store.get('nothing', 'key')).toThrow(
    "[SettingsStorageService] Namespace 'nothing' not registered. Ensure registerStorageNamespaces() is called at app startup.",
  );
  // Writing, resetting and asking for a key report false where reading throws, so callers of these
  // have to look at the result.
  expect([store.set(unknown, 'key', ''), store.reset(unknown), store.has(unknown, 'key')]).toEqual([
    false,
    false,
    false,
  ]);
});

test('secrets are sealed on disk, also those of an older file, and never part of an event', () => {
  const file = path.join(folder, 'settings', 'storage-settings.json');
  store.set('settings', 'key', 'sk-first');
  // Neither the new nor the old value is in the event, just the fact that the key changed.
  expect(changes).toEqual([{ namespace: 'settings', key: 'key' }]);
  // Overwrites the file with the secret in plain text, as an older file would hold it.
  writeFileSync(file, JSON.stringify({ key: 'sk-second', theme: 'dark' }));
  expect(openStore().get('settings', 'key')).toBe('sk-second');
  // Opening the store was enough to seal it: the file has been rewritten without any explicit set.
  expect(readFileSync(file, 'utf8')).not.toContain('sk-');
  // The mask keeps the permission bits of group and others. Mode 0o600 gives 0, whereas 0o644
  // would give 0o044 and fail.
  expect(statSync(file).mode & 0o077).toBe(0);
  expect(openStore().getAll('settings')).toMatchObject({ key: 'sk-second', theme: 'dark' });

  // While the key of all secrets can't be read they are unset, but not lost.
  const keyFile = path.join(folder, 'keys', 'secrets.key');
  renameSync(keyFile, `${keyFile}.away`);
  // A folder in the place of the key file makes reading fail in another way than a missing file
  // would.
  mkdirSync(keyFile);
  const locked = openStore();
  expect(locked.get('settings', 'key')).toBe('');
  // Writes the file while the secret can't be opened. The sealed text has to be carried along, or
  // the last expectation would find the secret gone.
  locked.set('settings', 'theme', 'light');
  rmSync(keyFile, { recursive: true });
  renameSync(`${keyFile}.away`, keyFile);
  expect(openStore().getAll('settings')).toMatchObject({ key: 'sk-second', theme: 'light' });
});

test('a lost folder is made again, a damaged file is kept aside, and a failed write changes nothing', () => {
  const settings = path.join(folder, 'settings');
  store.set('settings', 'theme', 'dark');
  // The running store still holds 'dark' in memory, so the next write brings back the theme
  // together with the new language.
  rmSync(settings, { recursive: true });
  store.set('settings', 'transcription.language', 'ko');
  expect(openStore().getAll('settings')).toMatchObject({ theme: 'dark', transcription: { language: 'ko' } });

  rmSync(settings, { recursive: true });
  // A link to a place that isn't there: the folder can neither be found nor made.
  symlinkSync('/nonexistent/settings', settings);
  // The write fails before the value in memory is replaced, so a reader keeps seeing 'dark' and
  // not a setting that was never stored.
  expect(() => store.set('settings', 'theme', 'light')).toThrow(SettingsDirectoryRecoveryError);
  expect(store.get('settings', 'theme')).toBe('dark');
  // Removes the link itself, which clears the way for the folder to be made again.
  rmSync(settings);

  store.set('settings', 'theme', 'light');
  // JSON cut off in the middle, as after an interrupted write.
  writeFileSync(path.join(settings, 'storage-settings.json'), '{"theme": "da');
  expect(openStore().get('settings', 'theme')).toBe('system');
  const kept = readdirSync(settings).find((name) => name.includes('.damaged-'));
  // The content must be kept to the letter, so that it could still be rescued by hand. If no such
  // file was found, the path is the folder itself and reading it fails the test.
  expect(readFileSync(path.join(settings, kept ?? ''), 'utf8')).toBe('{"theme": "da');
});

test('windows reach their settings, and neither the sign-in nor the core’s own', async () => {
  settingsStorage.open(path.join(folder, 'all'), createSecrets(folder));
  // LANG decides the default language: zh_TW is expected to come out as 'zh-Hant' below.
  const program = createProcess({ HOME: folder, LANG: 'zh_TW.UTF-8' });
  const nobody = { isMainWindowInFront: () => false, openNote: async () => {} };
  const general = { name: 'general', settings: [generalSettings(program), AUTH_SETTINGS] };
  registerStorageNamespaces(program, [general, models, noteAi(nobody), wiki, extensions({} as never)]);
  const stop = setupStorageHandlers();
  const sent: unknown[] = [];
  // Stands in for a window and records what is sent to it, as pairs of event name and payload.
  const page = {
    id: 1,
    isDestroyed: () => false,
    send: (event: string, payload: unknown) => void sent.push([event, payload]),
  };
  connectPages({ all: () => [page], main: () => page });
  const caller: Caller = { sender: page };

  expect(await runOperation(caller, 'storage:get', ['settings', 'language'])).toBe('zh-Hant');
  await expect(runOperation(caller, 'storage:get', ['auth', 'session'])).rejects.toThrow(
    /^Auth storage is main-process only$/,
  );
  // A write to a core-only namespace is refused like a read, and the message carries the name as
  // it is; 'auth' alone is written with a capital.
  await expect(runOperation(caller, 'storage:setAll', ['mcp', {}])).rejects.toThrow(
    /^mcp storage is main-process only$/,
  );
  // Core-only names such as 'auth', 'mcp' and 'httpServer' are registered but must not show up
  // here.
  expect(await runOperation(caller, 'storage:getNamespaces', [])).toEqual([
    'settings',
    'modelPreferences',
    'modelCatalog',
    'aiSettings',
    'customPrompts',
    'wiki',
  ]);

  settingsStorage.set('auth', 'session', { token: 't' });
  const user = { id: 'u', email: 'a@b.co', display_name: null, avatar_url: null, profession: null };
  settingsStorage.set('auth', 'user::server', user);
  settingsStorage.set('httpServer', 'port', 1);
  settingsStorage.set('settings', 'openAiCompatibleApiKey', 'sk');
  // Four writes, two events: the session and the server's port stay in the core, the user is
  // passed on in full, and the API key is announced without its value.
  expect(sent).toEqual([
    ['storage:changed', { namespace: 'auth', key: 'user::server', value: user }],
    ['storage:changed', { namespace: 'settings', key: 'openAiCompatibleApiKey' }],
  ]);
  // Only the field that the key was typed into asks for it by name.
  expect(await runOperation(caller, 'storage:get', ['settings', 'openAiCompatibleApiKey'])).toBe('sk');
  const all = await runOperation(caller, 'storage:getAll', ['settings']);
  expect(all).not.toHaveProperty('openAiCompatibleApiKey');
  stop();
  // The connected pages are shared by the whole process, so they are taken away again along with
  // the broadcasts.
  connectPages(null);
});
