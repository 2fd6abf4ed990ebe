/*
 * Follows the transfer of one note or folder and offers to start, resume or cancel it. The job has
 * two sources: the answers to the calls made here, and change events, which also cover progress
 * that nobody here asked for. The three actions share one wrapper for the busy and failure state.
 * It throws again after noting an error, so each action has to catch.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { AccountTransferStatus } from '#bridge/contract/accounts.ts';
import { errorCodeOf, hasCode } from '#shared/coded-error.ts';
import type { ErrorCode } from '#shared/error-codes.ts';
import type { TransferSource } from './open-transfer.ts';
import type { Destination } from './use-destinations.ts';

export interface TransferState {
  /** Undefined until it is known whether there is one. */
  readonly job: AccountTransferStatus | null | undefined;
  readonly isBusy: boolean;
  readonly hasFailed: boolean;
  /** Of the last attempt, where it is known. */
  readonly failure: ErrorCode | undefined;
  readonly hasKeptCopies: boolean;
  /** Notes whose files keep the move from beginning, or from going on. */
  readonly missingNoteIds: readonly string[];
  move(destination: Destination): Promise<void>;
  retry(): Promise<void>;
  cancel(keepsCopies: boolean): Promise<void>;
}

/** The move of a note or folder. The core makes it, and goes on when nobody looks. */
export function useTransfer({ accountId, kind, id }: TransferSource): TransferState {
  const [job, setJob] = useState<AccountTransferStatus | null>();
  const [isBusy, setBusy] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [failure, setFailure] = useState<ErrorCode>();
  const [hasKeptCopies, setKeptCopies] = useState(false);
  const [obstacles, setObstacles] = useState<readonly string[]>([]);
  // The same one for each attempt: what was begun isn't begun twice.
  const requestId = useRef(crypto.randomUUID());

  useEffect(() => {
    // Events and the pending list can concern other moves of the account, so all three parts must
    // match.
    const isOwn = (one: AccountTransferStatus) =>
      one.sourceAccountId === accountId && one.sourceId === id && one.sourceKind === kind;
    // Listening starts before the pending jobs are asked for, so no change falls between the two.
    // An event that comes first wins over the answer, which may be older: hence known ?? in both
    // handlers below.
    const stop = api.accounts.onTransferChanged((changed) => {
      if (isOwn(changed)) setJob(changed);
    });
    api.accounts.transferPending(accountId).then(
      (pending) => setJob((known) => known ?? pending.find(isOwn) ?? null),
      () => {
        // Null ends the loading state although the question failed; the failure is shown beside
        // it.
        setJob((known) => known ?? null);
        setFailed(true);
      },
    );
    return stop;
  }, [accountId, kind, id]);

  const run = useCallback(async (work: () => Promise<AccountTransferStatus>) => {
    setBusy(true);
    setFailed(false);
    setFailure(undefined);
    try {
      setJob(await work());
    } catch (error) {
      console.error('[Transfer] Failed:', error);
      setFailed(true);
      setFailure(errorCodeOf(error));
      throw error;
    } finally {
      setBusy(false);
    }
  }, []);

  // A failure may be that of a call made here or one the job itself reports; the former goes
  // first. Obstacles count only while the job brings no list of its own.
  return {
    job,
    isBusy,
    hasFailed: hasFailed || Boolean(job?.lastError),
    failure: failure ?? errorCodeOf(job?.lastError),
    hasKeptCopies,
    missingNoteIds: job?.missingAttachmentNoteIds ?? obstacles,
    async move({ accountId: targetAccountId, spaceId }) {
      // Holds a copy of the request id, so the question about obstacles further down still carries
      // the id of the failed attempt after the ref has a new one.
      const selection = {
        requestId: requestId.current,
        sourceAccountId: accountId,
        targetAccountId,
        sourceKind: kind,
        sourceId: id,
        targetSpaceId: spaceId,
      };
      setObstacles([]);
      await run(() => api.accounts.transferPrepare(selection)).catch(async (error) => {
        // Nothing has begun, so another place may be chosen.
        requestId.current = crypto.randomUUID();
        // Only this failure has notes to name. If asking for them fails too, the list stays empty
        // and the general error shows.
        if (!hasCode(error, 'transfer_attachment_missing')) return;
        setObstacles(await api.accounts.transferObstacles(selection).catch(() => []));
      });
    },
    async retry() {
      // The wrapper has already noted the failure for display, so the rejection ends here.
      if (job) await run(() => api.accounts.transferResume(accountId, job.id)).catch(() => {});
    },
    async cancel(keepsCopies) {
      if (!job) return;
      await run(async () => {
        const now = await api.accounts.transferCancel(accountId, job.id, keepsCopies);
        // True only if the copies were to be kept and the answer says the job is cancelled. A
        // cancellation that is still under way gives false.
        setKeptCopies(keepsCopies && now.state === 'cancelled');
        return now;
      }).catch(() => {});
    },
  };
}
