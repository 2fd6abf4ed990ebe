import { isDeepStrictEqual } from 'node:util';
import type { AccountTransferSelection, AccountTransferStatus } from '#bridge/contract/accounts.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { getAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { releaseTransferRows } from '#main/accounts/stores/transfer-guards.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import {
  type AccountOperationContext,
  getAccountOperationContext,
} from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { DESKTOP_SYNC_WATCHED_TABLE_NAMES } from '#main/foundation/records/watched-tables.ts';
import type { OpenAccounts } from '#main/foundation/room.ts';
import type { FolderContents } from '#main/notes/library/folder-notes.ts';
import { currentBackendFingerprint } from '#main/sync/configuration.ts';
import type { SyncServices } from '#main/sync/service/sync-services.ts';
import { CodedError, errorCodeOf } from '#shared/coded-error.ts';
import type { ErrorCode } from '#shared/error-codes.ts';
import { isInCloud, type SentFile } from './cloud-confirmation.ts';
import { CONFIRMATION_POLL_MS, NO_BACKEND, RETRY_MAX_MS, RETRY_MS } from './constants.ts';
import type { CopiedRow } from './content/copied-rows.ts';
import { findMovedFiles } from './content/moved-files.ts';
import { listMovedIds, readMovedContent } from './content/moved-rows.ts';
import { isSourceRemoved } from './content/removed-rows.ts';
import { createTurns } from './content/row-digests.ts';
import { isFinal, openTransferJournal, type TransferJob, type TransferJournal } from './journal/journal.ts';
import {
  keepBoth,
  type MoveNeeds,
  ObstaclesError,
  prepareMove,
  removeLeftFiles,
  rootOf,
  runMove,
  takeBackMove,
} from './move.ts';
import { recoverReservations } from './recovery.ts';

export interface TransferNeeds {
  readonly sync: Pick<SyncServices, 'of'>;
  /** Lets windows save what the user typed last, and answers what could not be saved. */
  flushWindows(): Promise<readonly unknown[]>;
  /** Of notes that are no longer in the running account. */
  endShares(left: FolderContents): void;
}

/** Nothing that passes by itself: the user has to do something, and presses the button again. */
const LASTING: ReadonlySet<ErrorCode | undefined> = new Set<ErrorCode>([
  'move_account_required',
  'space_member_required',
  'space_not_found',
  'transfer_attachment_changed',
  'transfer_attachment_missing',
  'transfer_folder_cycle',
  'transfer_mixed_scope',
  'transfer_source_changed',
  'transfer_source_not_found',
  'transfer_source_owner_mismatch',
  'transfer_state_conflict',
  'transfer_target_changed',
  'workspace_member_required',
]);

interface Run {
  readonly ended: Promise<TransferJob>;
  readonly stop: AbortController;
}

/**
 * Moves notes between accounts. Whoever asks for a move may close the window: it goes on by itself, after failures that pass
 * and after a restart, until it has ended or needs the user.
 */
export class TransferService {
  readonly #needs: TransferNeeds;
  readonly #runs = new Map<string, Run>();
  readonly #retries = new Map<string, NodeJS.Timeout>();
  readonly #failures = new Map<string, number>();
  readonly #told = new Map<string, AccountTransferStatus>();
  /** Undefined until the notes of the device are open. */
  readonly #accounts: () => OpenAccounts | undefined;
  readonly #journalFile: string;
  /** Null: it can't be read just now, or the program ends. */
  #journal: TransferJournal | null;
  #isClosed = false;

  constructor(needs: TransferNeeds, journalFile: string, accounts: () => OpenAccounts | undefined) {
    this.#needs = needs;
    this.#accounts = accounts;
    this.#journalFile = journalFile;
    this.#journal = this.#openJournal();
  }

  #openJournal(): TransferJournal | null {
    return openTransferJournal(this.#journalFile, currentBackendFingerprint() ?? NO_BACKEND);
  }

  /** While it opens, before anybody works in it. */
  async openStore(accountId: string | null, store: DataStore): Promise<void> {
    await recoverReservations(store, this.#journal, accountId, isSignedIn);
  }

  /** Inside the account. */
  goOn(): void {
    const { accountId } = requireContext();
    for (const job of this.#journal?.involving(accountId) ?? []) {
      if (!isFinal(job)) this.#run(job).ended.catch(() => {});
    }
  }

  /** The account is being left: gigabytes aren't waited for. */
  async endLongWork(accountId: string): Promise<void> {
    for (const job of this.#journal?.involving(accountId) ?? []) {
      if (isFinal(job)) continue;
      await this.#stop(job.id);
      const { sourceAccountId, targetAccountId } = job.request;
      if (sourceAccountId !== accountId) continue;
      // Nobody could free the copies while their source is away.
      await this.#free(targetAccountId, job.id);
    }
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#runs.keys()].map((id) => this.#stop(id)));
    for (const timer of this.#retries.values()) clearTimeout(timer);
    this.#journal?.close();
    this.#journal = null;
  }

  /** Whether a move that hasn't ended needs the account's notes on this device. */
  isMoving(accountId: string): boolean {
    return this.#journal?.involving(accountId).some((job) => !isFinal(job)) ?? true;
  }

  async prepare(request: AccountTransferSelection): Promise<AccountTransferStatus> {
    if (request.sourceAccountId === request.targetAccountId)
      throw new CodedError('transfer_account_mismatch');
    const journal = this.#requireJournal();
    const known = journal.find(request);
    if (known) return statusOf(known);
    // What was typed last goes along. From here on until the rows are held nothing more is taken.
    const unsaved = await this.#needs.flushWindows();
    // It would go with the place that it belongs to.
    if (unsaved.length > 0) throw new CodedError('unsaved_text');
    const job = await this.#inBoth(request, undefined, async (needs) => {
      const { source } = needs;
      const { note: noteIds } = await listMovedIds(source.dataStore, rootOf(request));
      const endWork = acquireNoteWork(source.accountId, noteIds, 'move');
      try {
        const thaw = await this.#inAccount(source.accountId, () =>
          getMeetingNotesService().prepareForTransfer(noteIds),
        );
        try {
          return await prepareMove(needs, request);
        } finally {
          thaw();
        }
      } finally {
        endWork();
      }
    });
    this.#tell(job);
    this.#run(job).ended.catch(() => {});
    return statusOf(job);
  }

  /** The notes that keep it from beginning. */
  obstacles(request: AccountTransferSelection): Promise<string[]> {
    return this.#inBoth(request, undefined, async ({ source, needsCloud }) => {
      const content = await readMovedContent(source.dataStore, rootOf(request), createTurns());
      return [...(await findMovedFiles(source, content, await needsCloud())).obstacles];
    });
  }

  async resume(accountId: string | null, jobId: string): Promise<AccountTransferStatus> {
    this.#failures.delete(jobId);
    return statusOf(await this.#run(this.#requireJournal().get(jobId, accountId)).ended);
  }

  pending(accountId: string | null): AccountTransferStatus[] {
    const jobs = this.#journal?.involving(accountId) ?? [];
    return jobs.filter((job) => !isFinal(job) && job.request.sourceAccountId === accountId).map(statusOf);
  }

  async cancel(accountId: string | null, jobId: string, keepsCopies = false): Promise<AccountTransferStatus> {
    const journal = this.#requireJournal();
    journal.get(jobId, accountId);
    await this.#stop(jobId);
    const job = journal.get(jobId);
    if (isFinal(job)) return statusOf(job);
    if (!keepsCopies && job.state !== 'prepared') {
      // Nothing is left where it was: there is only one way to end. Else what the user wants outlives all that may fail.
      const isLate = await this.#inAccount(accountId, () =>
        isSourceRemoved(requireContext().dataStore, jobId),
      );
      return statusOf(await this.#run(isLate ? job : journal.beginCancelling(job)).ended);
    }
    const cancelled = await this.#inAccount(accountId, () => keepBoth(journal, requireContext(), job));
    if (!cancelled) return statusOf(await this.#run(job).ended);
    const { targetAccountId } = job.request;
    await this.#free(targetAccountId, jobId);
    await this.#inAccount(targetAccountId, () => removeLeftFiles(journal, requireContext(), job)).catch(
      () => {},
    );
    this.#tell(cancelled);
    return statusOf(cancelled);
  }

  /** Whoever asks for a move that runs already waits for that one. */
  #run(job: TransferJob): Run {
    const running = this.#runs.get(job.id);
    if (running) return running;
    clearTimeout(this.#retries.get(job.id));
    const stop = new AbortController();
    const work = job.isCancelling ? takeBackMove : runMove;
    const ended = this.#inBoth(job.request, stop.signal, (needs) => work(needs, needs.journal.get(job.id)))
      .then(
        (done) => {
          this.#failures.delete(job.id);
          if (!isFinal(done)) this.#goOnIn(CONFIRMATION_POLL_MS, done);
          return done;
        },
        (error) => this.#onFailure(job, error, stop.signal),
      )
      .finally(() => this.#runs.delete(job.id))
      .then((now) => {
        this.#tell(now);
        return now;
      });
    const run = { ended, stop };
    this.#runs.set(job.id, run);
    return run;
  }

  #onFailure(job: TransferJob, error: unknown, stopped: AbortSignal): TransferJob {
    const journal = this.#requireJournal();
    // Ended on purpose: nothing is wrong with it.
    if (stopped.aborted || (error as Error | null)?.name === 'AbortError') return journal.get(job.id);
    const code = errorCodeOf(error) ?? errorCodeOf((error as Error | null)?.message);
    console.error(`[Transfer] Move ${job.id} stands still:`, error);
    const noteIds = error instanceof ObstaclesError ? error.noteIds : [];
    if (!LASTING.has(code)) {
      const failures = this.#failures.get(job.id) ?? 0;
      this.#failures.set(job.id, failures + 1);
      this.#goOnIn(Math.min(RETRY_MS * 2 ** failures, RETRY_MAX_MS), job);
    }
    // Fails itself on a full disk.
    return journal.recordError(job, code ?? 'transfer_execution_failed', noteIds);
  }

  #goOnIn(delayMs: number, { id }: TransferJob): void {
    const again = () => {
      const job = this.#journal?.get(id);
      if (job && !isFinal(job)) this.#run(job).ended.catch(() => {});
    };
    this.#retries.set(id, setTimeout(again, delayMs).unref());
  }

  async #stop(jobId: string): Promise<void> {
    clearTimeout(this.#retries.get(jobId));
    const run = this.#runs.get(jobId);
    run?.stop.abort();
    await run?.ended.catch(() => {});
    clearTimeout(this.#retries.get(jobId));
  }

  /** An account that is closed frees its rows when it opens. */
  async #free(accountId: string | null, jobId: string): Promise<void> {
    await this.#inAccount(accountId, () => releaseTransferRows(requireContext().dataStore, jobId)).catch(
      () => {},
    );
  }

  /** Both places stay open until the work has ended, which is soon when one of them is to close. */
  #inBoth<T>(
    request: AccountTransferSelection,
    stop: AbortSignal | undefined,
    work: (needs: MoveNeeds) => Promise<T>,
  ): Promise<T> {
    const { sourceAccountId, targetAccountId, targetSpaceId } = request;
    return this.#inAccount(sourceAccountId, () => {
      const source = requireContext();
      return this.#inAccount(targetAccountId, () => {
        const target = requireContext();
        const signals = [stop, source.leaving, target.leaving].filter((signal) => signal !== undefined);
        const signal = AbortSignal.any(signals);
        return work({
          journal: this.#requireJournal(),
          source,
          target,
          signal,
          needsCloud: async () =>
            targetAccountId !== null &&
            (await this.#needs.sync.of(targetAccountId)).requiresTransferRemoteConfirmation(targetSpaceId),
          endShares: (left) => this.#inAccount(sourceAccountId, () => this.#needs.endShares(left)),
          confirm: (rows) => this.#confirm(target, targetSpaceId, rows, signal),
        });
      });
    });
  }

  async #confirm(
    { accountId, dataStore }: AccountOperationContext,
    spaceId: string | null,
    rows: readonly CopiedRow[],
    signal: AbortSignal,
  ): Promise<boolean> {
    const auth = accountId === null ? undefined : getAccountAuthServices()?.get(accountId);
    if (accountId === null || !auth) return false;
    const service = await this.#needs.sync.of(accountId);
    const ids = rows.filter(({ kind }) => kind === 'file_ref').map(({ id }) => id);
    const files = await readAll<SentFile>(
      dataStore,
      sql`SELECT id, content_hash AS hash, size_bytes AS size FROM file_refs WHERE id IN ${valuesSql(ids)}`,
    );
    const isAllowed = () => service.canVerifyTransfersRemotely() && auth.getCurrentUserId() === accountId;
    return isInCloud({ auth, accountId, spaceId, isAllowed, signal }, rows, files);
  }

  /** While a move waits for the cloud it ends again and again as it was; windows would read all their notes each time. */
  #tell(job: TransferJob): void {
    const status = statusOf(job);
    if (isDeepStrictEqual(this.#told.get(job.id), status)) return;
    this.#told.set(job.id, status);
    safeBroadcast('accounts:transferChanged', status);
    const { sourceAccountId, targetAccountId } = job.request;
    for (const accountId of [sourceAccountId, targetAccountId]) {
      safeBroadcast('desktopSync:storeChanged', { accountId, tables: [...DESKTOP_SYNC_WATCHED_TABLE_NAMES] });
    }
  }

  #inAccount<T>(accountId: string | null, work: () => T | Promise<T>): Promise<T> {
    const accounts = this.#accounts();
    if (!accounts) return Promise.reject(new CodedError('account_store_unavailable'));
    return accounts.run(accountId, work);
  }

  /** The disk may have had no room for it when it was last tried. */
  #requireJournal(): TransferJournal {
    if (!this.#journal && !this.#isClosed) {
      this.#journal = this.#openJournal();
      if (this.#journal) this.#goOnWithAll(this.#journal);
    }
    if (!this.#journal) throw new CodedError('transfer_unavailable');
    return this.#journal;
  }

  /** The accounts have opened without a look at their moves. */
  #goOnWithAll(journal: TransferJournal): void {
    const accounts = getAccountAuthServices()?.store.listAccounts() ?? [];
    for (const accountId of [null, ...accounts.map(({ user }) => user.id)]) {
      for (const job of journal.involving(accountId)) if (!isFinal(job)) this.#run(job).ended.catch(() => {});
    }
  }
}

function isSignedIn(accountId: string | null): boolean {
  if (accountId === null) return true;
  const accounts = getAccountAuthServices()?.store.listAccounts() ?? [];
  return accounts.some(({ user, hasSession }) => user.id === accountId && hasSession);
}

function requireContext(): AccountOperationContext {
  const context = getAccountOperationContext();
  if (!context) throw new CodedError('account_store_unavailable');
  return context;
}

export function statusOf(job: TransferJob): AccountTransferStatus {
  const {
    id,
    request,
    state,
    requiresRemoteConfirmation,
    lastError,
    missingNoteIds,
    isCancelling,
    targetId,
  } = job;
  return {
    id,
    ...request,
    state,
    requiresRemoteConfirmation,
    lastError,
    missingAttachmentNoteIds: [...missingNoteIds],
    cancellationRequested: isCancelling,
    targetId,
  };
}
