import {
  guardReservedRows,
  installTransferGuards,
  listReservingJobs,
  releaseTransferRows,
  reserveTransferRows,
} from '#main/accounts/stores/transfer-guards.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readReceipt } from './content/copied-rows.ts';
import { isSourceRemoved } from './content/removed-rows.ts';
import { isFinal, type TransferJob, type TransferJournal } from './journal/journal.ts';

/**
 * Brings what a store holds back in line with the journal, each time that it opens: a crash may have come between the two.
 * Never fails: notes open whatever became of a move.
 */
export async function recoverReservations(
  store: DataStore,
  /** Null while it can't be read: all stays held until it can. */
  journal: TransferJournal | null,
  accountId: string | null,
  isSignedIn: (accountId: string | null) => boolean,
): Promise<void> {
  try {
    if (!journal) return await guardReservedRows(store);
    const jobs = new Map(journal.involving(accountId).map((job) => [job.id, job]));
    for (const id of await listReservingJobs(store)) {
      const job = jobs.get(id);
      // Moves of a journal that was lost, or of another cloud: each place keeps what it has.
      if (!job || isFinal(job)) await releaseTransferRows(store, id);
    }
    const unfinished = [...jobs.values()].filter((job) => !isFinal(job));
    if (unfinished.length === 0) return;
    await installTransferGuards(store);
    for (const job of unfinished) await holdAgain(store, journal, job, accountId, isSignedIn);
  } catch (error) {
    console.error('[Transfer] Notes that move could not be looked after:', error);
  }
}

async function holdAgain(
  store: DataStore,
  journal: TransferJournal,
  job: TransferJob,
  accountId: string | null,
  isSignedIn: (accountId: string | null) => boolean,
): Promise<void> {
  const isSource = job.request.sourceAccountId === accountId;
  try {
    // Nobody could free them while the account is away that they come from. The next run holds them again.
    if (!isSource && !isSignedIn(job.request.sourceAccountId))
      return await releaseTransferRows(store, job.id);
    if (isSource && (await isSourceRemoved(store, job.id))) return;
    const rows = isSource
      ? journal.items(job).map(({ kind, sourceId }) => ({ kind, id: sourceId }))
      : await readReceipt(store, job.id);
    await store.writeTransaction((transaction) =>
      reserveTransferRows(transaction, job.id, rows, isSource ? 'source' : 'target'),
    );
  } catch (error) {
    console.error(`[Transfer] Recovery could not hold the rows of move ${job.id} (${job.state}):`, error);
    if (isSource && job.state === 'prepared') journal.advance(job, 'cancelled');
  }
}
