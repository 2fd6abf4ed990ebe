/*
 * Draws one dialog for two stages: choosing a destination while there is no job, then following
 * the job once there is one. The places to choose from and the job come from two hooks; what is
 * kept here is only the choice. The buttons and hints are derived at each render from the job's
 * state and the last failure, so a change reported from outside shows without further work.
 */
import { useQueries } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountTransferStatus } from '#bridge/contract/accounts.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger } from '#renderer/kit/select.tsx';
import { noteRead } from '#renderer/notes/note-read.ts';
import { transferButtonText, transferStatusText } from '#shared/accounts/workspace-texts.ts';
import type { TransferSource } from './open-transfer.ts';
import { useDestinations } from './use-destinations.ts';
import { useTransfer } from './use-transfer.ts';

/** The user can do something about these. */
const FAILURE_TEXTS: Readonly<Record<string, string>> = {
  transfer_no_room: 'emptyState:storageFullTitle',
  transfer_source_changed: 'transfer.sourceChanged',
  move_contains_others_content: 'moveContainsOthersContent',
};

const isOver = ({ state }: AccountTransferStatus) => state === 'completed' || state === 'cancelled';

/** Lets a note or folder go to another account, and tells how far it is. */
export function TransferDialog({ source, onClose }: { source: TransferSource; onClose: () => void }) {
  const { t } = useTranslation(['sidebar', 'common']);
  const lookup = useTextLookup('sidebar');
  const [choice, setChoice] = useState('');
  const { destinations = [], sourceLabel, isPending, isError } = useDestinations(source.accountId);
  const transfer = useTransfer(source);
  const { job, isBusy, hasFailed, failure, missingNoteIds } = transfer;
  // An undefined job is one not yet known about, and null means there is none. Only null may offer
  // the choice, or a second move could be started beside a running one.
  const isLoading = isPending || job === undefined;
  // The choice is an index as text. Number of an empty text is 0, which would pick the first
  // place, so an empty choice becomes -1, where the array holds nothing. "0" is a non-empty text
  // and so passes: it gives 0, the first place.
  const chosen = destinations[Number(choice || -1)];
  // Account and space must both match, as an account appears once for its personal notes, with a
  // null space, and once for each channel. If the place can't be read now, no line about it shows.
  const target =
    job &&
    destinations.find(
      ({ accountId, spaceId }) => accountId === job.targetAccountId && spaceId === job.targetSpaceId,
    );
  // Offers the way out that keeps the copies, once a started move has failed or its cancellation
  // was asked for without having ended. A job that is merely prepared gets the plain cancel
  // instead.
  const isStuck = job && !isOver(job) && job.state !== 'prepared' && (hasFailed || job.cancellationRequested);
  // The copies lack something, so this move can't end any more.
  const isOutdated = failure === 'transfer_source_changed';
  // Once the source is being removed, the plain cancel goes away, except for an outdated move.
  // With the state removing_source and the failure transfer_source_changed, this is true and
  // canRetry is false; with another failure it is the other way round.
  const canCancel = job && !isOver(job) && (job.state !== 'removing_source' || isOutdated);
  const canRetry = job && !isOver(job) && hasFailed && !isOutdated;

  // Missing files take the place of the general failure text, because the list says more. A
  // failure without a text of its own falls back to the general one. Closing only hides the dialog
  // and leaves the job alone.
  return (
    <DialogContent className="max-w-[480px]">
      <DialogHeader>
        <DialogTitle>{t('transfer.title')}</DialogTitle>
        <DialogDescription>{t('transfer.description')}</DialogDescription>
      </DialogHeader>
      <div className="grid grid-cols-1 gap-3 text-sm">
        <div>
          {sourceLabel && <p className="text-muted-foreground text-xs">{sourceLabel}</p>}
          <p className="line-clamp-2 font-medium">{source.name || t('common:untitled')}</p>
        </div>
        {!job && !isLoading && (
          <Select value={choice} onValueChange={setChoice} disabled={isBusy}>
            <SelectTrigger
              className="w-full"
              placeholder={t('transfer.destination')}
              aria-label={t('transfer.destination')}
            />
            <SelectContent>
              {destinations.map(({ label }, index) => (
                <SelectItem key={label} value={String(index)}>
                  {label}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
        {target && <p className="text-muted-foreground">{target.label}</p>}
        <p role="status" className="empty:hidden">
          {isLoading
            ? t('transfer.loading')
            : job && transferStatusText({ ...job, keptCopies: transfer.hasKeptCopies }, lookup)}
        </p>
        {!job && <p className="text-muted-foreground text-xs">{t('transfer.sharing')}</p>}
        {missingNoteIds.length > 0 ? (
          <MissingFiles accountId={source.accountId} noteIds={missingNoteIds} />
        ) : (
          (hasFailed || isError) && (
            <p role="alert" className="text-destructive">
              {lookup(FAILURE_TEXTS[failure ?? ''] ?? 'transfer.error')}
            </p>
          )
        )}
        {isStuck && <p className="text-muted-foreground text-xs">{t('transfer.keepingCopiesHint')}</p>}
      </div>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          {t('transfer.close')}
        </Button>
        {isStuck && (
          <Button variant="outline" disabled={isBusy} onClick={() => void transfer.cancel(true)}>
            {t('transfer.cancelKeepingCopies')}
          </Button>
        )}
        {canCancel && (
          <Button variant="outline" disabled={isBusy} onClick={() => void transfer.cancel(false)}>
            {t('transfer.cancel')}
          </Button>
        )}
        {canRetry && (
          <Button disabled={isBusy} onClick={() => void transfer.retry()}>
            {transferButtonText({ busy: isBusy, started: true }, lookup)}
          </Button>
        )}
        {!job && (
          <Button
            disabled={isLoading || isBusy || !chosen}
            onClick={() => chosen && void transfer.move(chosen)}
          >
            {transferButtonText({ busy: isBusy, started: false }, lookup)}
          </Button>
        )}
      </DialogFooter>
    </DialogContent>
  );
}

function MissingFiles({ accountId, noteIds }: { accountId: string | null; noteIds: readonly string[] }) {
  const { t } = useTranslation(['sidebar', 'common']);
  // The number of ids varies, and hooks can't be called in a loop, so one hook takes all the
  // queries. A note without data, still loading or unreadable, is left out of the list.
  const notes = useQueries({ queries: noteIds.map((id) => noteRead(accountId, id)) });
  return (
    <div role="alert" className="text-destructive">
      <p>{t('transfer.attachmentMissing')}</p>
      <ul className="list-disc pl-5">
        {notes.map(({ data }) => data && <li key={data.id}>{data.title || t('common:untitled')}</li>)}
      </ul>
    </div>
  );
}
