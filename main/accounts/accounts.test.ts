/*
 * Drives accounts through sign-in, switching, lost sessions, sign-out and restarts, against a test
 * cloud and with database files on disk. Most steps go through the operations that a window calls;
 * the outcome is read from the notes, the files, the events sent to the page and the cloud's count
 * of sessions. A few variables steer what `needs` answers: whether a recording runs, whether the
 * disk is full, what the user decides. A test that changes one must set it back, and must leave
 * the accounts signed in and selected as the next test expects them.
 */
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { OperationArguments, OperationName, OperationResult } from '#bridge/contract/contract.ts';
import { connectPages } from '#bridge/server/events.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { databasePathsIn, getStoragePath } from '#main/database/paths.ts';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { initPostHog } from '#main/telemetry/posthog.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { type AccountNeeds, setupAccountHandlers } from './account-operations.ts';
import { AUTH_SETTINGS, scopedAuthStorageKey } from './settings.ts';
import { setupAuthHandlers } from './sign-in/auth-operations.ts';
import { type AccountAuthServices, AuthService } from './sign-in/auth-service.ts';
import { initializeAccountAuth, startAccounts } from './start-accounts.ts';
import type { AccountSyncService } from './stores/account-sync-service.ts';
import { accountStoreFilename, DEFAULT_ACCOUNT_STORE_FILENAME } from './stores/store-files.ts';

// One program from its first start on: each test goes on where the one before has ended.

const ANN = 'ann@example.com';
const BOB = 'bob@example.com';

let cloud: Cloud;
let running: TestProgram;
/**
 * Replaced by each `start()`, while the handlers registered in `beforeAll` keep the objects of the
 * first start. After a restart the tests therefore use `services` and `notes` directly instead of
 * `call`.
 */
let services: AccountAuthServices;
let notes: AccountSyncService;
/**
 * Undefined means that no recording runs, null that one goes into the device's own notes, and a
 * string is the id of the account recorded into.
 */
let recording: string | null | undefined;
let endRecording = () => {};
let isDiskFull = false;
/** What the user says of a text that can't be saved. */
let settled: 'saved' | 'given-up' | 'stay' = 'saved';
/** What a window still holds; it is saved when the core asks for it. */
let unsaved: (() => Promise<unknown>) | null = null;
/**
 * Events sent to the page, in their order. Tests empty it before the step whose events they check.
 */
const told: [event: string, payload: unknown][] = [];
const page = {
  id: 1,
  isDestroyed: () => false,
  send: (event: string, payload: unknown) => void told.push([event, payload]),
};

const needs = {
  isRecordingActive: () => recording !== undefined,
  recordingAccount: () => recording,
  endLongWork: async () => {},
  // Fails as a full disk would, unless the caller accepts that text is lost.
  async finishWriting(_accountId: string | null, { mayLoseText = false } = {}) {
    if (isDiskFull && !mayLoseText) throw new Error('No space left');
  },
  // Saves what the window holds first, then gives the answer that the test has chosen for the
  // user.
  async settleTexts() {
    await needs.flushWindows();
    return settled;
  },
  onRecordingEnded(listener: () => void) {
    // Clears `recording` before it calls the listener, so whoever reacts already sees that nothing
    // is recorded. Each registration replaces the one before, so after a restart the latest
    // listener is told.
    endRecording = () => {
      recording = undefined;
      listener();
    };
  },
  async flushWindows() {
    // Taken out before it runs, so a second flush, even one during the save, doesn't save the same
    // text again.
    const save = unsaved;
    unsaved = null;
    await save?.();
  },
  cancelAutomaticSummaries: () => {},
  transfers: {} as AccountNeeds['transfers'],
  shell: {} as AccountNeeds['shell'],
  openExternal: async () => {},
};

beforeAll(async () => {
  cloud = await startCloud();
  running = createTestProgram(cloud.settings);
  settingsStorage.registerNamespace(AUTH_SETTINGS);
  initPostHog({ appVersion: '1.0.0' });
  await initializeDatabase({ appVersion: '1.0.0' });
  // Connected before the accounts start, so that events sent during the start have a page to go
  // to.
  connectPages({ all: () => [page], main: () => page });
  await start();
  setupAccountHandlers(services, notes, needs);
  setupAuthHandlers(new AuthService(), notes, needs);
});

afterAll(async () => {
  // The stores are closed while the database, the cloud and the folder they work with are still
  // there.
  await notes.close();
  closeDatabase();
  connectPages(null);
  await cloud.stop();
  running.remove();
});

async function start(): Promise<void> {
  services = initializeAccountAuth({ folder: running.userData, secrets: createSecrets(running.userData) });
  notes = await startAccounts(services, needs);
}

/**
 * Runs an operation as a window would, with `page` as its sender. An error thrown by the handler
 * rejects here, whereas a refusal that the handler returns comes back as a result with `success:
 * false`.
 */
async function call<N extends OperationName>(
  name: N,
  ...args: OperationArguments<N>
): Promise<OperationResult<N>> {
  return (await runOperation({ sender: page }, name, args)) as OperationResult<N>;
}

/**
 * Takes the code from the test cloud instead of a mailbox. Signing in also selects the account,
 * which is why many tests select Ann again afterwards.
 */
async function signIn(email: string): Promise<string> {
  await call('auth:sendCode', email);
  const result = await call('auth:verifyCode', email, cloud.accounts.codeFor(email) ?? '');
  if (!result.success) throw new Error(result.error);
  return result.user.id;
}

/**
 * Writes into the store of the surrounding `notes.run`, or of the selected account when there is
 * none. The title doubles as the id.
 */
const addNote = (title: string) =>
  getDataStore().execute('INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, ?, ?)', [
    title,
    title,
    '2026-03-02',
  ]);
/**
 * Reads from the same store that `addNote` would write to; the sorting makes the result
 * independent of the order of writing.
 */
const titles = async () =>
  (await getDataStore().getAll<{ title: string }>('SELECT title FROM lecture_notes ORDER BY title')).map(
    ({ title }) => title,
  );
/**
 * Counts the stores of accounts. The device's own store has another name, so three sets of notes
 * give two files here.
 */
const storeFiles = () =>
  readdirSync(databasePathsIn(running.userData).dbDir).filter((file) => /^synced_notes.*\.db$/.test(file));

test('every account has notes and files of its own, open side by side', async () => {
  await addNote('device');
  const ann = await signIn(ANN);
  await addNote('ann');
  const bob = await signIn(BOB);
  await addNote('bob');
  expect(await titles()).toEqual(['bob']);
  expect(await notes.run(ann, titles)).toEqual(['ann']);
  expect(await notes.run(null, titles)).toEqual(['device']);
  // The path depends on the account in whose context it is asked for, so each call runs inside its
  // own `notes.run`.
  const folders = await Promise.all(
    [null, ann, bob].map((id) => notes.run(id, () => getStoragePath('files'))),
  );
  // Three different paths make a set of three; two accounts sharing a folder would give two.
  expect([new Set(folders).size, folders.every(existsSync)]).toEqual([3, true]);
  expect(storeFiles()).toHaveLength(2);

  expect(await call('accounts:list')).toMatchObject({
    accounts: [
      { email: ANN, hasSession: true },
      { email: BOB, hasSession: true },
    ],
    selectedAccountId: bob,
    signedOutStores: [],
  });
  // The sign-in doesn't wait for these reports, so the test has to.
  await vi.waitFor(() =>
    expect(cloud.accounts.milestones).toMatchObject([
      { user_id: ann, kind: 'first_authenticated_use' },
      { user_id: bob, kind: 'first_authenticated_use' },
    ]),
  );

  told.length = 0;
  await call('accounts:select', ann);
  expect(await titles()).toEqual(['ann']);
  expect(told).toContainEqual(['accounts:changed', { selectedAccountId: ann }]);
  expect(told).toContainEqual(['desktopSync:storeChanged', expect.objectContaining({ accountId: ann })]);
  // The copy of the user in the settings follows the selected account, not the one that signed in
  // last.
  expect(settingsStorage.get('auth', scopedAuthStorageKey('user', cloud.url))?.email).toBe(ANN);
});

test('an account is signed out without being shown', async () => {
  const ann = notes.selectedUserId as string;
  const { accounts } = await call('accounts:list');
  const bob = accounts.find(({ email }) => email === BOB)?.id ?? '';
  told.length = 0;
  expect(await call('auth:signOut', bob)).toEqual({ success: true });
  // Ann stays on screen while Bob's last session in the cloud is gone.
  expect([notes.selectedUserId, cloud.accounts.sessionsOf(BOB)]).toEqual([ann, 0]);
  // No window goes anywhere.
  expect(told).not.toContainEqual(['accounts:changed', expect.objectContaining({ selectedAccountId: bob })]);
  // Signing in puts Bob on screen, so Ann is selected again for the next test.
  await signIn(BOB);
  await call('accounts:select', ann);
});

test('an account whose session ends while it is recorded into stays until the recording has ended', async () => {
  const ann = notes.selectedUserId as string;
  recording = ann;
  // Ends the session in the cloud alone; the app learns of it with the next request, which
  // `auth:refreshProfile` makes.
  cloud.accounts.endSessions(ANN);
  told.length = 0;
  await call('auth:refreshProfile');
  expect(told).toContainEqual(['auth:sessionExpired', { userId: ann, email: ANN }]);
  // The session is over, but the store stays open, since the recording still has to write into it.
  expect(await notes.run(ann, titles)).toEqual(['ann']);
  // The error code shows that the recording is the reason for the refusal, not the made-up code.
  expect(await call('auth:verifyCode', ANN, '123456')).toMatchObject({ errorCode: 'recording_active' });
  expect(await call('auth:signOut')).toMatchObject({ success: false, error: 'recording_active' });
  // Null selects the device's own notes. That is neither the account on screen nor the one
  // recorded into, so it is refused.
  await expect(call('accounts:select', null)).rejects.toThrow('recording_active');

  // Runs when the window is flushed on leaving the account. The note must be found at the end of
  // the test, after Ann has come back.
  unsaved = () => notes.run(ann, () => addNote('last words'), { lastSave: true });
  // Keeps Ann's account from being left completely until it is resolved, while the window already
  // moves on to the device's notes.
  const longWork = Promise.withResolvers<void>();
  void notes.run(ann, () => longWork.promise);
  endRecording();
  await vi.waitFor(() => expect(notes.selectedUserId).toBeNull());
  expect(await titles()).toEqual(['device']);
  // Ann's session ended without her signing out, so her notes are listed as those of a signed-out
  // store.
  expect((await call('accounts:list')).signedOutStores).toEqual([{ email: ANN }]);
  expect(await call('auth:takeSessionExpiredNotice')).toEqual({ userId: ann, email: ANN });
  // The notice is handed out once; a second window asking for it gets null.
  expect(await call('auth:takeSessionExpiredNotice')).toBeNull();

  // Whoever signs in again while the account is still being left waits for that.
  setTimeout(longWork.resolve, 100);
  await signIn(ANN);
  expect(await titles()).toEqual(['ann', 'last words']);
});

test('an account whose session ends is left also while others are on screen, but not during a recording', async () => {
  const ann = notes.selectedUserId as string;
  const bob = services.store.listAccounts().find(({ user }) => user.email === BOB)?.user.id as string;
  // Ends Bob's sessions in the cloud, then lets the app find out by a refresh, although Ann is on
  // screen.
  const endBobsSession = () => {
    cloud.accounts.endSessions(BOB);
    return services.get(bob).refreshSession();
  };
  const saveLast = () => notes.run(bob, titles, { lastSave: true });
  // Tries until even a last save is refused, which shows that Bob's store is closed and not merely
  // being left.
  const isLeft = () => vi.waitFor(() => expect(saveLast()).rejects.toThrow('Account store is unavailable'));
  // Bob's leaving hangs on this promise while Ann signs out and in again. If either step waited
  // for Bob, the test would never reach the line that resolves it.
  const longWork = Promise.withResolvers<void>();
  void notes.run(bob, () => longWork.promise);
  await endBobsSession();
  // Nobody else waits for it.
  await call('auth:signOut');
  await signIn(ANN);
  longWork.resolve();
  await isLeft();
  await signIn(BOB);
  // Leaving closed the store but kept its notes.
  expect(await titles()).toEqual(['bob']);
  await call('accounts:select', ann);

  // The same loss again, this time with a recording into Bob's account while Ann's is shown.
  recording = bob;
  await endBobsSession();
  // Still readable, because the leaving is put off until `endRecording`.
  expect(await notes.run(bob, titles)).toEqual(['bob']);
  endRecording();
  await isLeft();
  expect(notes.selectedUserId).toBe(ann);
  await signIn(BOB);
  await call('accounts:select', ann);
});

test('signing out leaves no text behind that can not be saved, unless the user gives it up', async () => {
  const ann = notes.selectedUserId as string;
  // The selection in the sync service, the selection in the session store, and Ann's sessions in
  // the cloud. The three have to change together or not at all.
  const state = () => [notes.selectedUserId, services.store.selectedUserId, cloud.accounts.sessionsOf(ANN)];
  isDiskFull = true;
  settled = 'stay';
  // The user chose to stay, so the sign-out is refused before anything has changed.
  expect(await call('auth:signOut')).toMatchObject({ success: false, errorCode: 'unsaved_text' });
  expect(state()).toEqual([ann, ann, 1]);
  // Typed after the question.
  settled = 'saved';
  // The texts counted as saved when the user was asked, so loss isn't permitted and
  // `finishWriting` throws. The sign-out must fail as a whole: Ann stays selected and her session
  // lives on.
  await expect(call('auth:signOut')).rejects.toThrow('No space left');
  expect(state()).toEqual([ann, ann, 1]);
  // Now the loss is accepted, so the same full disk no longer stops the sign-out.
  settled = 'given-up';
  expect(await call('auth:signOut')).toEqual({ success: true });
  expect(state()).toEqual([null, null, 0]);
  // Both are set back before signing in, as the tests that follow need a disk that takes writes.
  isDiskFull = false;
  settled = 'saved';
  await signIn(ANN);
});

test('signing out keeps the notes for the next time, and tells the cloud', async () => {
  const ann = notes.selectedUserId as string;
  expect(await call('auth:signOut')).toEqual({ success: true });
  expect([notes.selectedUserId, cloud.accounts.sessionsOf(ANN)]).toEqual([null, 0]);
  // Once an account has been left, its notes can't be reached by its id either, although the file
  // is still there.
  await expect(notes.run(ann, titles)).rejects.toThrow('Account store is unavailable');
  // The user knows of them. A store that was damaged once, and kept beside the copy that replaced it, is no account.
  const { dbDir } = databasePathsIn(running.userData);
  const kept = accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, ann).replace('.db', '.damaged-2026.db');
  // `storeHasContent` counts an unreadable file as one with notes, so it is the name that has to
  // keep this one off the list.
  writeFileSync(path.join(dbDir, kept), 'damaged');
  expect((await call('accounts:list')).signedOutStores).toEqual([]);
  await signIn(ANN);
  expect(await titles()).toEqual(['ann', 'last words']);
});

test('long work ends with the sign-out, and who signs in again meanwhile stays signed in', async () => {
  const ann = notes.selectedUserId as string;
  const isSeen = Promise.withResolvers<void>();
  // Work that ends when it is told to: it waits for the signal that its account is being left,
  // then holds on until `isSeen` is resolved, so the test can look at the state in between.
  const longWork = notes.run(ann, async () => {
    await once(getAccountOperationContext()?.leaving as AbortSignal, 'abort');
    await isSeen.promise;
  });
  // Not awaited, because it can't finish before `longWork` does.
  const signingOut = call('auth:signOut');
  await vi.waitFor(() => expect(notes.selectedUserId).toBe(null));
  // Nobody is selected any more, but the account isn't left completely, so going back to it is
  // refused for now.
  await expect(call('accounts:select', ann)).rejects.toThrow('being left');
  isSeen.resolve();
  // Started while the old sign-out is still under way. It has to outlast that sign-out and not be
  // undone by its last steps.
  await signIn(ANN);
  expect(await signingOut).toEqual({ success: true });
  await longWork;
  // One session remains: the old one was ended, the new one wasn't.
  expect([notes.selectedUserId, cloud.accounts.sessionsOf(ANN)]).toEqual([ann, 1]);
  expect(await titles()).toEqual(['ann', 'last words']);
});

test('a session is renewed, and ends, also where windows can not be told who is signed in', async () => {
  const ann = notes.selectedUserId as string;
  await call('auth:refreshProfile');
  // From here on no setting can be written, so the copy that tells windows who is signed in can't
  // be updated. Renewing the session and signing out must succeed all the same.
  const write = vi.spyOn(settingsStorage, 'set').mockImplementation(() => {
    throw new Error('No space left');
  });
  expect(await services.get(ann).refreshSession()).toMatchObject({ success: true });
  expect(await call('auth:signOut')).toEqual({ success: true });
  // Restored before the sign-in, which should work under ordinary conditions again.
  write.mockRestore();
  await signIn(ANN);
});

/** As if the user had changed files between two starts. */
async function restartAfter(change: () => void): Promise<void> {
  // Closed first, so that the change meets files nobody has open, and the start reads them afresh.
  await notes.close();
  change();
  await start();
}

test('notes that can not be opened stop neither the start nor the other accounts', async () => {
  const { dbDir } = databasePathsIn(running.userData);
  const ann = notes.selectedUserId as string;
  const bob = services.store.listAccounts().find(({ user }) => user.email === BOB)?.user.id as string;
  // Ann's store is found by the text of a note that is in no other, since the files are named
  // after ids.
  const file = path.join(
    dbDir,
    storeFiles().find((name) => readFileSync(path.join(dbDir, name)).includes('last words')) ?? '',
  );
  // Kept to put the store back later; the tests that follow need Ann's notes.
  const whole = readFileSync(file);
  await restartAfter(() =>
    writeFileSync(file, 'no notes at all, and longer than a header of a database'.repeat(4)),
  );
  // Ann is remembered as unopened, and the device's own notes are shown in place of hers.
  expect([notes.selectedUserId, [...notes.unopenedAccounts]]).toEqual([null, [ann]]);
  expect(await notes.run(bob, titles)).toEqual(['bob']);

  // Nor does signing in again, which must not leave another account selected than the one on screen.
  await notes.selectAccount(bob);
  // Brings about the state right after a sign-in: the session store already points to Ann while
  // Bob is on screen. As her store can't be opened, both must end up at Bob again.
  services.store.selectAccount(ann);
  await expect(notes.activateAuthenticatedProfile()).rejects.toThrow();
  expect([notes.selectedUserId, services.store.selectedUserId]).toEqual([bob, bob]);

  writeFileSync(file, whole);
  await notes.selectAccount(ann);
  // With the file whole again, selecting the account is enough to open it, and it is no longer
  // counted as unopened.
  expect([await titles(), notes.unopenedAccounts.size]).toEqual([['ann', 'last words'], 0]);
});

test('what a crash has left half done is finished once, however many ask for the notes meanwhile', async () => {
  const ann = notes.selectedUserId as string;
  const bob = services.store.listAccounts().find(({ user }) => user.email === BOB)?.user.id as string;
  await restartAfter(() => {});
  // Takes down for which account the tending ran, once for each run.
  const tended: unknown[] = [];
  // Both ask for Bob's notes before the tending has begun, so his store is wanted from three sides
  // at once.
  const asked = [notes.run(bob, titles), notes.run(bob, titles)];
  await notes.tendStores(async () => void tended.push(getAccountOperationContext()?.accountId));
  await Promise.all(asked);
  await vi.waitFor(() => expect(tended).toContain(bob));
  // Three entries, one for each account and one for the device: a store tended twice would make
  // the list longer. Both sides are sorted alike, so the order of tending doesn't matter.
  expect(tended.toSorted()).toEqual([ann, bob, null].toSorted());
});

test('a session is given up only when it is lost for certain', async () => {
  const ann = notes.selectedUserId as string;
  const key = path.join(running.userData, 'secrets.key');
  await notes.close();
  // The key is moved away and a folder takes its name, so something is there that can't be read as
  // a key. The start must fail then, not go on as if the sessions were lost.
  renameSync(key, `${key}.away`);
  mkdirSync(key);
  await expect(start()).rejects.toThrow(/^OS credential encryption is unavailable$/);
  rmdirSync(key);
  renameSync(`${key}.away`, key);
  await start();
  // With the key back in place, the session is as good as before, so the failed start hasn't
  // discarded it.
  expect(notes.selectedUserId).toBe(ann);

  // One that isn't whole is refused, and kept.
  const sessions = path.join(
    running.userData,
    readdirSync(running.userData).find((name) => name.startsWith('account-sessions-')) ?? '',
  );
  const before = JSON.parse(readFileSync(sessions, 'utf8'));
  // Picks the entry by the user's id, since the file holds those of other accounts too.
  const [entry] = Object.values<{ user: object; encryptedSession: string }>(before.accounts).filter(
    ({ user }) => 'id' in user && user.id === ann,
  );
  if (!entry) throw new Error('Ann is forgotten');
  // Names the right cloud and the right user, but its session lacks everything except an access
  // token.
  const malformed = JSON.stringify({ backend: cloud.url, userId: ann, session: { accessToken: 'a' } });
  await restartAfter(() => {
    entry.encryptedSession = malformed;
    writeFileSync(sessions, JSON.stringify(before));
  });
  // The session is refused, so the device's notes are shown.
  expect([notes.selectedUserId, await titles()]).toEqual([null, ['device']]);
  // The entry is still in the file after the start, and both accounts are still remembered.
  expect(readFileSync(sessions, 'utf8')).toContain('accessToken');
  expect(services.store.listAccounts()).toHaveLength(2);
});

test('the sign-in of an earlier version is taken over, once it is certain whose it is', async () => {
  // Signs in at the cloud directly, so the app knows nothing of this account yet.
  const { session, user } = cloud.accounts.signIn('old@example.com');
  const legacy = {
    accessToken: session.access_token,
    refreshToken: session.refresh_token,
    expiresAt: session.expires_at,
    email: user.email,
  };
  const known = () => services.store.listAccounts().some(({ user: { email } }) => email === user.email);
  // The session and the user name different addresses, so it isn't certain whose session it is. It
  // is not taken over, but stays in the settings.
  settingsStorage.setAll('auth', { session: legacy, user: { ...user, email: 'other@example.com' } });
  await restartAfter(() => {});
  expect([known(), settingsStorage.has('auth', 'session')]).toEqual([false, true]);

  // Now both name the same address, and the next start can take the session over.
  settingsStorage.set('auth', 'user', user);
  await restartAfter(() => {});
  // The account is known, and the old entries are gone from the settings, so a later start finds
  // nothing to take over again.
  expect([known(), settingsStorage.has('auth', 'session'), settingsStorage.has('auth', 'user')]).toEqual([
    true,
    false,
    false,
  ]);
  expect(notes.selectedUserId).toBe(user.id);
  // Moved as it was, tokens and expiry included; the user doesn't have to sign in again.
  expect(services.get(user.id).getSession()).toEqual(legacy);
});
