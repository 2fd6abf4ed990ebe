/*
 * Runs `AppUpdater` and `fetchReleaseNotes` against a local server, with real signatures,
 * downloads and files; only the installer and `quit` are replaced by recorders. Before each test a
 * new program gets settings that point to that server, and a fake window collects the broadcast
 * states. `publish()` signs and serves a feed entry, and `start()` builds an updater on the
 * current test's user data folder, so a second call within one test acts like a restart of the
 * program.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AppUpdateState } from '#bridge/contract/update.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type ServiceServer, startServiceServer } from '#tests/services/server.ts';
import { generalSettings } from '../settings/general.ts';
import { AppUpdater } from './app-updater.ts';
import type { PublishedUpdate } from './packages.ts';
import { fetchReleaseNotes } from './release-notes.ts';

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
/**
 * 17 ASCII characters times 50,000 make 850,000 bytes, so the string's length is also the right
 * `content-length`.
 */
const PACKAGE = 'the new version, '.repeat(50_000);

let server: ServiceServer;
let running: TestProgram;
/** What the windows heard, oldest first. */
let heard: AppUpdateState[];
/**
 * The content is read when the installer is called, since a later download empties the folder.
 */
const installed: { content: string; restart: boolean }[] = [];
const quit = vi.fn();

beforeAll(async () => {
  server = await startServiceServer();
});
afterAll(() => server.stop());
beforeEach(() => {
  running = createTestProgram({
    updateFeedUrl: `${server.url}/updates/latest.json`,
    updateKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
    releaseNotesUrl: `${server.url}/notes/index.json`,
  });
  settingsStorage.registerNamespace(generalSettings(running.program));
  heard = [];
  const window = {
    id: 1,
    isDestroyed: () => false,
    // Keeping the states themselves is enough for a history, because the updater replaces its
    // state object instead of changing it.
    send: (_event: string, state: unknown) => heard.push(state as AppUpdateState),
  };
  connectPages({ all: () => [window as Sender], main: () => null });
  server.on('GET', '/updates/package.bin', () => {
    return new Response(PACKAGE, { headers: { 'content-length': String(PACKAGE.length) } });
  });
  publish('1.10.0');
});
afterEach(() => {
  connectPages(null);
  running.remove();
  installed.length = 0;
  quit.mockClear();
});

/**
 * `change` is applied after signing, so an altered version or digest no longer fits the signature.
 * The relative `url` also tests that it is resolved against the feed's address, here to
 * `/updates/package.bin`.
 */
function publish(version: string, change: Partial<PublishedUpdate> = {}): void {
  const sha256 = createHash('sha256').update(PACKAGE).digest('hex');
  const signature = sign(null, Buffer.from(`${version}\n${sha256}`), privateKey).toString('base64');
  const update = { version, url: 'package.bin', sha256, signature, ...change };
  server.on('GET', '/updates/latest.json', () => Response.json(update));
}

function start({ version = '1.9.5', isPackaged = true } = {}): AppUpdater {
  const program = { version, isPackaged, userData: () => running.userData, quit };
  return new AppUpdater(program, {
    installAfterExit: (file, { restart }) =>
      void installed.push({ content: readFileSync(file, 'utf8'), restart }),
  });
}

/**
 * Polls, because `start()` and `checkNow()` return while their check is still running.
 */
const settled = (updater: AppUpdater, status: AppUpdateState['status']) =>
  vi.waitFor(() => expect(updater.getState().status).toBe(status));

test('an update is found, downloaded, kept over a restart and installed when the user says so', async () => {
  const updater = start();
  await updater.start();
  await settled(updater, 'ready');
  // The set drops repeats but keeps the order of first appearance; 'downloading' is heard again
  // with each new percentage.
  expect([...new Set(heard.map(({ status }) => status))]).toEqual(['checking', 'downloading', 'ready']);
  const percents = heard.filter(({ status }) => status === 'downloading').map((one) => one.progressPercent);
  expect(percents).toEqual(percents.toSorted((a, b) => Number(a) - Number(b)));
  expect(percents.at(-1)).toBe(100);

  const next = start();
  await next.start();
  await settled(next, 'ready');
  // Still one request after two starts: the second updater took the package that the first one had
  // left in the folder.
  expect(server.received('GET', '/updates/package.bin')).toHaveLength(1);
  expect(next.checkNow()).toMatchObject({ status: 'ready', version: '1.10.0' });
  await next.restartAndInstall();
  expect(installed).toEqual([{ content: PACKAGE, restart: true }]);
  expect(quit).toHaveBeenCalledOnce();
  // Arranged once: the end of the program adds nothing.
  await next.stop();
  expect(installed).toHaveLength(1);

  // The first updater has its own `#downloaded` and has arranged nothing yet, so its end hands the
  // package over as well, this time without a restart.
  await updater.stop();
  expect(installed.at(-1)).toEqual({ content: PACKAGE, restart: false });
});

test('nothing runs that was not signed for this very version', async () => {
  const other = createHash('sha256').update('something else').digest('hex');
  // In turn: a version the signature wasn't made for, another digest, and a signature that isn't
  // one. The signature is checked before the package is requested, so each case fails there.
  for (const change of [{ version: '1.11.0' }, { sha256: other }, { signature: 'AAAA' }]) {
    publish('1.10.0', change);
    const updater = start();
    updater.checkNow();
    await settled(updater, 'error');
    expect(updater.getState().errorMessage).toContain('signature');
  }
  publish('1.10.0');
  // The feed is rightly signed here but the bytes are others, so the signature passes and the hash
  // comparison fails. The disturbance holds for one request: the check after it succeeds.
  server.disturb('/updates/package.bin', () => new Response('something else'));
  const updater = start();
  updater.checkNow();
  await settled(updater, 'error');
  expect(updater.getState().errorMessage).toContain('damaged');

  updater.checkNow();
  await settled(updater, 'ready');
  // Changed after the download was verified, so only the second verification in `#install` can
  // notice it.
  writeFileSync(`${running.userData}/updates/package.bin`, 'something else');
  await updater.restartAndInstall();
  expect(updater.getState().status).toBe('error');
  // `installNow()` downloads anew and doesn't use the altered file. The single entry in
  // `installed` also proves that none of the failures above reached the installer.
  expect(await start().installNow()).toBe(true);
  expect(installed).toEqual([{ content: PACKAGE, restart: true }]);
});

test('only the user’s own checks tell of failures; older and equal versions are none', async () => {
  server.disturb('/updates/package.bin', 'cut');
  const updater = start();
  await updater.start();
  const statuses = ['checking', 'downloading', 'idle'];
  // The broken download ends in 'idle' and not in 'error', because the check came from `start()`
  // and not from the user.
  await vi.waitFor(() => expect([...new Set(heard.map(({ status }) => status))]).toEqual(statuses));
  server.disturb('/updates/latest.json', () => new Response('', { status: 503 }));
  expect(updater.checkNow()).toMatchObject({ status: 'checking' });
  await settled(updater, 'error');
  expect(updater.getState()).toMatchObject({ errorMessage: 'The update feed answered 503', version: null });
  await updater.stop();

  // Compared with 1.9.10: 1.9.5 is older only if 5 and 10 count as numbers, 1.9.10 is equal, and
  // 0.99.0 is older by its first number despite the 99.
  for (const version of ['1.9.5', '1.9.10', '0.99.0']) {
    publish(version);
    const newer = start({ version: '1.9.10' });
    newer.checkNow();
    await settled(newer, 'idle');
    expect(await newer.installNow()).toBe(false);
  }
  expect(start({ isPackaged: false }).checkNow().status).toBe('idle');
  // No waiting is needed: without an installer `#check` fails before its first `await`.
  const helpless = new AppUpdater({ version: '1', isPackaged: true, userData: () => '', quit }, null);
  helpless.checkNow();
  expect(helpless.getState().errorMessage).toBe('Updater is not available');
  expect(installed).toEqual([]);
});

test('the first start after an update knows the version before it', async () => {
  // Unpackaged is enough, since the version is noted before `start()` returns for development, and
  // no check gets in the way.
  const previous = async (version: string) => {
    const updater = start({ version, isPackaged: false });
    await updater.start();
    return updater.getState().justUpdatedFrom;
  };
  // The first start has nothing to compare with. 1.10.0 follows 1.9.5, its second start follows
  // itself, and going back to 1.9.5 isn't an update. The last line shows that the step back was
  // stored all the same: 1.9.6 is compared with 1.9.5, not with 1.10.0.
  expect(await previous('1.9.5')).toBeNull();
  expect(await previous('1.10.0')).toBe('1.9.5');
  expect(await previous('1.10.0')).toBeNull();
  expect(await previous('1.9.5')).toBeNull();
  expect(await previous('1.9.6')).toBe('1.9.5');
});

test('release notes keep what is valid, and outlast a lost connection', async () => {
  // Only `Date` is faked, which the cache's age depends on; real timers keep the requests working.
  vi.useFakeTimers({ toFake: ['Date'] });
  const valid = { version: '1.10.0', date: '2026-12-01', body: 'New', localizedBodies: { ko: '새로움' } };
  // Besides the valid entry: one without date and body, one whose translation is a number, and
  // null.
  const index = [valid, { version: '1.9.0' }, { ...valid, localizedBodies: { ko: 1 } }, null];
  server.on('GET', '/notes/index.json', () => Response.json(index));
  server.disturb('/notes/index.json', 'drop');
  // A failure with nothing cached gives an empty list and isn't remembered, so the next call asks
  // the server again at once.
  expect(await fetchReleaseNotes()).toEqual([]);
  expect(await fetchReleaseNotes()).toEqual([valid]);
  for (const trouble of ['drop' as const, () => Response.json({}), () => new Response('', { status: 500 })]) {
    vi.advanceTimersByTime(3_600_000);
    server.disturb('/notes/index.json', trouble);
    expect(await fetchReleaseNotes()).toEqual([valid]);
  }
  // Two requests before the loop and one in each of its three rounds: the hour that passes each
  // time outlasts the cache.
  expect(server.received('GET', '/notes/index.json')).toHaveLength(5);
  vi.useRealTimers();
});
