/*
 * Lists the changes that are not in the cloud, in a dialog, and lets the user bring one back as a
 * note or send personal notes again. UnappliedWrites holds whether the dialog is open; History
 * inside it reads the pages and owns both mutations. Each row gets its change and a callback, so
 * recovering runs through the one mutation in History, whose result Outcome shows at the top. A
 * failed read keeps the pages that were already loaded.
 */
import { useInfiniteQuery, useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { UnappliedWrite, UnappliedWriteCursor } from '#bridge/contract/desktop-sync.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { isRecoverableWrite } from '#shared/notes/unsynced-text.ts';
import { RecoveryComparison } from './recovery-comparison.tsx';

/** The way to the changes that aren't in the cloud. Each opening reads them anew. */
export function UnappliedWrites({ canSendAgain }: { canSendAgain: boolean }) {
  const { t } = useTranslation('common');
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button variant="outline" size="sm" className="mt-2" onClick={() => setOpen(true)}>
        {t('syncReviewChanges')}
      </Button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogContent className="flex max-h-[80%] max-w-[672px] flex-col">
          <DialogHeader>
            <DialogTitle>{t('syncReviewChanges')}</DialogTitle>
            <DialogDescription>{t('syncReviewChangesDescription')}</DialogDescription>
          </DialogHeader>
          <History canSendAgain={canSendAgain} />
        </DialogContent>
      </Dialog>
    </>
  );
}

function History({ canSendAgain }: { canSendAgain: boolean }) {
  const { t } = useTranslation('common');
  const accountId = useAccountId();
  const { desktopSync } = useAccountDataApi();
  // The key holds the account, so pages of two accounts don't mix. With gcTime 0 the pages are
  // dropped as soon as nothing on screen uses them.
  const changes = useInfiniteQuery({
    queryKey: [{ accountId: accountId ?? 'selected' }, 'unappliedWrites'],
    // The first call passes null as the cursor, later ones the cursor that the page before
    // returned.
    queryFn: ({ pageParam }) => desktopSync.listUnappliedWrites(pageParam),
    initialPageParam: null as UnappliedWriteCursor | null,
    // A null or undefined nextCursor marks the last page: hasNextPage turns false and the button
    // for older changes goes away.
    getNextPageParam: ({ nextCursor }) => nextCursor,
    gcTime: 0,
    meta: { failure: '[Settings] Could not list the changes that are not in the cloud:' },
  });
  // One mutation serves all rows, so while it runs the recovery button is disabled in each of
  // them. With networkMode 'always' it starts even when the device is offline; by default it would
  // be held back until the network returns.
  const recovery = useMutation({
    networkMode: 'always',
    // Only the id goes over the bridge, together with a title for the note in the language that
    // the user reads.
    mutationFn: ({ id }: UnappliedWrite) => desktopSync.recoverUnappliedWrite(id, t('syncRecoveryNoteTitle')),
    // The log is for diagnosis; the user learns of the failure through the mutation's isError,
    // which Outcome turns into a message.
    onError: (error) => console.error('[Settings] A change could not be brought back:', error),
  });
  // Kept apart from recovery, so each has its own pending state and its own message.
  const sending = useMutation({
    networkMode: 'always',
    mutationFn: () => desktopSync.retryPersonalSync(),
    onError: (error) => console.error('[Settings] Personal notes could not be sent again:', error),
  });
  // Empty until the first page is there. Two pages of 20 and 5 items become one list of 25.
  const items = changes.data?.pages.flatMap((page) => page.items) ?? [];
  // When pages are loaded, isError stays true while a retry runs. That is why the message also
  // looks at isFetching: the spinner takes its place instead of standing beside it.
  const { isFetching, isError, hasNextPage } = changes;
  // After a failure the page that failed is read again.
  const readMore = () => void (changes.data ? changes.fetchNextPage() : changes.refetch());

  return (
    <div className="-mx-6 grid grid-cols-1 content-start gap-3 overflow-y-auto px-6 text-sm">
      <p className="text-muted-foreground">{t('syncRecoveryDescription')}</p>
      {canSendAgain && (
        <div className="grid justify-items-start gap-2">
          <p className="text-muted-foreground">{t('syncRetryDescription')}</p>
          <Button variant="outline" size="sm" disabled={sending.isPending} onClick={() => sending.mutate()}>
            {t('syncRetryPersonal')}
          </Button>
        </div>
      )}
      {/* In sight also for who has pressed a button further down. */}
      <div className="sticky top-0 z-10 grid gap-1 bg-popover empty:hidden">
        <Outcome {...sending} done={t('syncRetryQueued')} failed={t('syncRetryFailed')} />
        <Outcome {...recovery} done={t('syncRecoveryCreated')} failed={t('syncRecoveryFailed')} />
      </div>
      {items.length > 0 && (
        <ul className="divide-y rounded-lg border">
          {items.map((item) => (
            <li key={item.id}>
              <Change item={item} isRecovering={recovery.isPending} onRecover={() => recovery.mutate(item)} />
            </li>
          ))}
        </ul>
      )}
      {!isFetching && !isError && items.length === 0 && (
        <p className="text-muted-foreground">{t('syncNoExcludedChanges')}</p>
      )}
      {isFetching && <Spinner className="size-4 justify-self-center" />}
      {isError && !isFetching && (
        <p role="alert" className="text-destructive">
          {t('syncReadChangesFailed')}
        </p>
      )}
      {(isError || hasNextPage) && (
        <Button
          variant="outline"
          size="sm"
          className="justify-self-start"
          disabled={isFetching}
          onClick={readMore}
        >
          {t(isError ? 'syncRetry' : 'syncOlderChanges')}
        </Button>
      )}
    </div>
  );
}

/**
 * Takes a whole mutation by spread but uses only its two flags. Starting the mutation again resets
 * both, so the message of the last run disappears while the new one is under way.
 */
function Outcome({
  isSuccess,
  isError,
  done,
  failed,
}: {
  isSuccess: boolean;
  isError: boolean;
  done: string;
  failed: string;
}) {
  if (isSuccess) {
    return (
      <p role="status" className="py-1">
        {done}
      </p>
    );
  }
  // Idle and pending both render nothing at all. The sticky container relies on this: its
  // empty:hidden applies only when neither outcome leaves an element in it.
  if (!isError) return null;
  return (
    <p role="alert" className="py-1 text-destructive">
      {failed}
    </p>
  );
}

/**
 * One change as a row that unfolds. Its details are rendered even while folded, as the browser
 * merely hides them, so RecoveryComparison mounts together with the row. It and the button appear
 * just for writes that isRecoverableWrite accepts.
 */
function Change({
  item,
  isRecovering,
  onRecover,
}: {
  item: UnappliedWrite;
  isRecovering: boolean;
  onRecover: () => void;
}) {
  const { t } = useTranslation('common');
  const { table, rowId, reason, createdAt, operationJson } = item;
  return (
    <details className="group">
      <summary className="flex cursor-pointer items-center justify-between gap-4 px-3 py-2 outline-none focus-visible:ring-2 focus-visible:ring-ring">
        <time dateTime={createdAt}>{new Date(createdAt).toLocaleString()}</time>
        <code className="truncate text-muted-foreground text-xs">{reason}</code>
      </summary>
      <div className="grid grid-cols-1 justify-items-start gap-3 px-3 pb-3">
        <p className="select-text break-all text-muted-foreground text-xs">
          {table} · {rowId}
        </p>
        <pre className="max-h-72 w-full select-text overflow-auto whitespace-pre-wrap break-all rounded-md bg-muted p-3 text-xs">
          {formatted(operationJson)}
        </pre>
        {isRecoverableWrite(item) && (
          <>
            <RecoveryComparison changeId={item.id} />
            <Button variant="outline" size="sm" disabled={isRecovering} onClick={onRecover}>
              {t('syncRecoveryCreate')}
            </Button>
          </>
        )}
      </div>
    </details>
  );
}

/**
 * Indents the stored operation for reading: {"a":1} comes out on three lines.
 */
function formatted(json: string): string {
  try {
    return JSON.stringify(JSON.parse(json), null, 2);
  } catch {
    // Text that doesn't parse is shown as it is, so a broken record can still be read and doesn't
    // take the list down with it.
    return json;
  }
}
