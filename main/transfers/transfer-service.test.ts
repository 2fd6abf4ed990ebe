/*
 * Checks that TransferService picks up again once storage works: after a run whose error could not
 * be recorded, and after a journal that could not be opened. The first test moves a whole lecture
 * between two databases; the second needs no notes, since cancel fails at the journal before it
 * asks for an account.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { OpenAccounts } from '#main/foundation/room.ts';
import { memoryFolder } from '#tests/killed-process.ts';
import { TransferJournal } from './journal/journal.ts';
import { prepareMove } from './move.ts';
import { addLecture, openPlaces, REQUEST } from './test-places.ts';
import { TransferService } from './transfer-service.ts';

test('a move goes on after a failure that could not even be written down', async () => {
  const folder = mkdtempSync(path.join(memoryFolder(), 'orvo-move-'));
  const places = openPlaces(folder);
  let isDiskFull = true;
  const accounts = {
    async run<T>(accountId: string | null, work: () => T | Promise<T>): Promise<T> {
      if (isDiskFull) throw new Error('database or disk is full');
      const side = accountId === null ? places.source : places.target;
      return runWithAccountOperation({ ...side, auth: null }, work);
    },
  } as OpenAccounts;
  const sync = { of: async () => ({ requiresTransferRemoteConfirmation: () => false }) };
  const needs = { sync, flushWindows: async () => [], endShares() {} };
  const service = new TransferService(
    needs as unknown as ConstructorParameters<typeof TransferService>[0],
    path.join(folder, 'data/database/account-transfers.db'),
    () => accounts,
  );
  try {
    await addLecture(places);
    // Goes past the service, whose own prepare would start a run at once; here resume starts the
    // first one.
    const { id } = await prepareMove(places, REQUEST);
    // Were the error recorded, resume would answer with the move's status instead of rejecting.
    // Later calls reach the real method.
    vi.spyOn(TransferJournal.prototype, 'recordError').mockImplementationOnce(() => {
      throw new Error('database or disk is full');
    });
    await expect(service.resume(null, id)).rejects.toThrow('disk is full');
    isDiskFull = false;
    // The failed run has left the service's map, so this starts a new one and clears the retry
    // timer.
    expect(await service.resume(null, id)).toMatchObject({ state: 'completed' });
  } finally {
    await service.close();
    places.close();
    rmSync(folder, { recursive: true });
  }
});

test('a move that was tried on a full disk keeps no later one from beginning', async () => {
  const folder = mkdtempSync(path.join(memoryFolder(), 'orvo-move-'));
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // What can't be opened stands for what can't be written.
  const journal = path.join(folder, 'journal.db');
  mkdirSync(journal);
  const service = new TransferService({} as never, journal, () => undefined);
  const cancel = () => service.cancel(null, 'some move');
  await expect(cancel()).rejects.toThrow('transfer_unavailable');
  rmSync(journal, { recursive: true });
  // This call opens the journal anew, and the error now comes from looking up the move in it.
  await expect(cancel()).rejects.toThrow('transfer_not_found');
  await service.close();
  // A closed service doesn't try the journal again, or this would say transfer_not_found as
  // before.
  await expect(cancel()).rejects.toThrow('transfer_unavailable');
  expect(existsSync(journal)).toBe(false);
  error.mockRestore();
  rmSync(folder, { recursive: true });
});
