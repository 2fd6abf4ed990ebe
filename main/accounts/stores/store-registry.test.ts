/*
 * Checks how AccountStoreRegistry opens stores, runs work in them and closes them, and finally how
 * store files are named. No database is involved: the opener is a fake that logs to events and
 * fails for accounts listed in failures. The registry and the state around it are rebuilt before
 * each test, which then steers them by changing failures, shown or ann.user while the registry is
 * in use. Short sleeps make flows overlap, so the order of calls within a test matters.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, expect, test } from 'vitest';
import {
  type AccountOperationContext,
  type AuthService,
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { accountStorageKey, accountStoreFilename } from './store-files.ts';
import { AccountStoreRegistry } from './store-registry.ts';

let events: string[];
let failures: Map<string | null, Error>;
let registry: AccountStoreRegistry;
let shown: string | null;
let ann: AuthService & { user: string | null };

/**
 * The id is read from the shared ann at each call, so a test signs out or switches the user by
 * assigning ann.user. A copy of ann reports the same id.
 */
function signedIn(id: string) {
  return { user: id as string | null, getCurrentUserId: () => ann.user };
}

beforeEach(() => {
  events = [];
  failures = new Map();
  shown = null;
  ann = signedIn('ann');
  registry = new AccountStoreRegistry(
    async (accountId) => {
      // The context is logged to show that a store opens outside any account, even when work of
      // another account asked for it.
      events.push(`open ${accountId} in ${getAccountOperationContext()?.accountId}`);
      await sleep(1);
      const failure = failures.get(accountId);
      if (failure) throw failure;
      return {
        dataStore: {} as DataStore,
        storageRoot: `/stores/${accountId}`,
        // Reads the same map as the opening: an entry set once the store is open makes the last
        // writes fail instead.
        finish: async () => {
          const failure = failures.get(accountId);
          if (failure) throw failure;
        },
        close: async () => {
          events.push(`close ${accountId}`);
          if (accountId === 'stuck') throw new Error('stuck');
        },
      };
    },
    (accountId) => accountId === shown,
  );
});

const currentContext = () => {
  const context = getAccountOperationContext();
  if (!context?.retainStore || !context.runBackground) throw new Error('No context');
  return context as Required<AccountOperationContext>;
};

test('a store opens once for all who ask together, and again after a failure', async () => {
  await expect(registry.run('ann', () => {})).rejects.toThrow('Account store is unavailable');
  failures.set('ann', new Error('disk'));
  // Both calls share one run of the opener and its failure. With the retry below that makes two
  // logged openings, not three.
  const opens = await Promise.allSettled([registry.open('ann', ann), registry.open('ann', ann)]);
  expect(opens.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  failures.clear();
  await registry.open('ann', ann);
  expect(events).toEqual(['open ann in undefined', 'open ann in undefined']);

  await expect(registry.open(null, ann)).rejects.toThrow('authentication mismatch');
  await expect(registry.open('bob', ann)).rejects.toThrow('authentication mismatch');
  // The copy has the same user id, so it is refused for being another object.
  await expect(registry.open('ann', { ...ann })).rejects.toThrow('authentication changed');
});

test('accounts run side by side, each flow in its own', async () => {
  await registry.open(null, null);
  await registry.run(null, () => registry.open('ann', ann));
  expect(events).toEqual(['open null in undefined', 'open ann in undefined']);

  const seen = await registry.run('ann', async () => {
    // The argument of sleep is evaluated inside the device's run, hence null; afterwards the outer
    // flow is back in ann.
    const inner = await registry.run(null, () => sleep(2, currentContext().accountId));
    const background = await runAccountBackgroundOperation(async () => currentContext().accountId);
    return [inner, background, currentContext().accountId, currentContext().storageRoot];
  });
  expect(seen).toEqual([null, 'ann', 'ann', '/stores/ann']);
  expect(getAccountOperationContext()).toBeUndefined();
});

test('a store closes after the work in it, and lets nothing in again', async () => {
  await registry.open('ann', ann);
  const context = await registry.run('ann', currentContext);
  // Holds the store open without any work running, so closing has to wait for this as well as for
  // the running work.
  const release = context.retainStore();
  const running = registry.run('ann', async () => {
    await sleep(5);
    events.push('work done');
  });
  const closing = registry.closeAccount('ann');
  expect(registry.closeAccount('ann')).toBe(closing);
  await expect(registry.run('ann', () => {})).rejects.toThrow('Account store is unavailable');
  // Signing in again so soon waits for the store and gets a fresh one.
  const reopening = registry.open('ann', ann);
  expect(() => context.retainStore()).toThrow('Account store is unavailable');

  await running;
  // Leaves time for a close that comes too early: it would be logged before 'release' and break
  // the expected order.
  await sleep(5);
  events.push('release');
  release();
  release();
  await closing;
  await reopening;
  expect(events.slice(1)).toEqual(['work done', 'release', 'close ann', 'open ann in undefined']);

  // A fresh store of ann is open by now, but the old context stays bound to the closed one.
  expect(() => context.retainStore()).toThrow('Account store is unavailable');
  await expect(context.runBackground(() => {})).rejects.toThrow('Account store is unavailable');
  await registry.closeAccount('ann');
});

test('once the cloud ended the session only last saves get through, until the store closes', async () => {
  const opening = registry.open('ann', ann);
  // Asked for while ann was still signed in and the store still opening; the rejection shows that
  // the user is checked later than at the call.
  const early = registry.run('ann', () => 'never');
  ann.user = null;
  await expect(early).rejects.toThrow('Account store requires authentication');
  await opening;

  shown = 'ann';
  expect(await registry.run('ann', () => runAccountBackgroundOperation(() => 'still on screen'))).toBe(
    'still on screen',
  );
  shown = null;
  await expect(registry.run('ann', () => {})).rejects.toThrow('Account store requires authentication');
  const lastSave = { lastSave: true };
  expect(await registry.run('ann', () => runAccountBackgroundOperation(() => 'saved'), lastSave)).toBe(
    'saved',
  );

  // Keeps the store closing for 5 ms, so the next run arrives in the middle of it. Ordinary work
  // is refused at that point, a last save is not.
  const stopping = registry.run('ann', () => sleep(5), lastSave);
  const closing = registry.closeAccount('ann');
  expect(await registry.run('ann', () => sleep(10, 'saved while closing'), lastSave)).toBe(
    'saved while closing',
  );
  await Promise.all([stopping, closing]);
  await expect(registry.run('ann', () => {}, lastSave)).rejects.toThrow('Account store is unavailable');

  ann.user = 'ann';
  await registry.open('ann', ann);
  // A last save is let through when nobody is signed in, but not when somebody else is.
  ann.user = 'bob';
  await expect(registry.run('ann', () => {}, lastSave)).rejects.toThrow(
    'Account store requires authentication',
  );
});

test('a store whose last writes fail stays open and takes more', async () => {
  await registry.open('ann', ann);
  failures.set('ann', new Error('disk full'));
  await expect(registry.closeAccount('ann')).rejects.toThrow('disk full');
  expect(await registry.run('ann', () => 'written')).toBe('written');
  failures.clear();
  await registry.closeAccount('ann');
  // One close in all: the failed attempt stopped at finish and never reached it.
  expect(events.filter((event) => event === 'close ann')).toHaveLength(1);
});

test('closing all goes on past a store that fails to close', async () => {
  // The registry compares this id with the account it opens, so it has to match.
  ann.user = 'stuck';
  await registry.open('stuck', ann);
  await registry.open(null, null);
  await expect(registry.close()).rejects.toMatchObject({
    message: 'Failed to close account stores',
    errors: [new Error('stuck')],
  });
  expect(events).toContain('close null');
  // Closing is final even though one store failed.
  await expect(registry.open(null, null)).rejects.toThrow('Account stores are closed');
});

test('names of store files and folders', () => {
  expect(accountStoreFilename('s.e', 'abc')).toBe('s.account-ba7816bf8f01cfea.e');
  // The only dot is at index 0 and doesn't count as the start of an extension, so the mark goes to
  // the end.
  expect(accountStoreFilename('.hidden', 'abc')).toBe('.hidden.account-ba7816bf8f01cfea');
  expect(accountStoreFilename('s.e', '')).toBe('s.e');
  const keys = [
    accountStorageKey('https://a.test/', 'x'),
    accountStorageKey('https://a.test', null),
    accountStorageKey('https://b.test', 'x'),
  ];
  expect(new Set(keys).size).toBe(3);
  // Trailing slashes are cut before hashing, so both spellings of the address lead to one folder.
  expect(accountStorageKey('https://a.test', 'x')).toBe(keys[0]);
});
