/*
 * Offers the deletion of the wiki behind a confirming dialog. The button opens the dialog, and its
 * confirm action runs the purge and closes it only on success. One state value tells idle, busy
 * and failed apart and drives the spinner, the error text and the locks.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '#renderer/kit/alert-dialog.tsx';
import { Button, type ButtonLook } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { isWikiUpdating, useWikiProgress, useWikiTree } from '../wiki-reads.ts';
import { usePurgeWiki } from './purge-wiki.ts';

/** Deletes the whole wiki, once the user is sure. */
export function WikiPurgeButton({ size, className }: Pick<ButtonLook, 'size'> & { className?: string }) {
  const { t } = useTranslation('wiki');
  const progress = useWikiProgress();
  // Undefined while the tree is being read, which counts as having pages; only a tree known to be
  // empty gives false.
  const hasPages = useWikiTree()?.length !== 0;
  const purge = usePurgeWiki();
  const [isOpen, setOpen] = useState(false);
  const [state, setState] = useState<'idle' | 'busy' | 'failed'>('idle');
  // While busy, both buttons are disabled and onOpenChange is ignored, so Escape can't close the
  // dialog over a running deletion.
  const isBusy = state === 'busy';

  const confirm = async () => {
    // Also takes away the error text of a failed try before the next one.
    setState('busy');
    try {
      // Rejects when the deletion fails, which skips the closing below: the dialog stays open with
      // the error, and the same button tries again.
      await purge();
      setOpen(false);
      setState('idle');
    } catch (error) {
      console.error('[Wiki] Reset failed:', error);
      setState('failed');
    }
  };

  return (
    <>
      <Button
        variant="ghost"
        size={size}
        className={cn('text-destructive hover:text-destructive', className)}
        // There may be nothing to delete yet.
        disabled={!progress || (progress.state === 'idle' && !hasPages)}
        onClick={() => {
          // The dialog can be cancelled after a failure, and without this the old error would
          // greet the user on reopening.
          setState('idle');
          setOpen(true);
        }}
      >
        <Trash2 aria-hidden />
        {t('purge')}
      </Button>
      <AlertDialog open={isOpen} onOpenChange={(next) => !isBusy && setOpen(next)}>
        <AlertDialogContent size="sm">
          <AlertDialogHeader>
            <Trash2 aria-hidden className="mb-1 size-8 text-destructive" strokeWidth={1.5} />
            <AlertDialogTitle>{t('purgeConfirmTitle')}</AlertDialogTitle>
            <AlertDialogDescription>
              {t(isWikiUpdating(progress) ? 'purgeConfirmDescriptionActive' : 'purgeConfirmDescription')}
            </AlertDialogDescription>
          </AlertDialogHeader>
          {state === 'failed' && (
            <p role="alert" className="text-destructive text-sm">
              {t('purgeFailed')}
            </p>
          )}
          <AlertDialogFooter>
            <AlertDialogCancel disabled={isBusy}>{t('purgeCancel')}</AlertDialogCancel>
            {/* Not the dialog's own button, which would close it at once. */}
            <Button variant="destructive" disabled={isBusy} onClick={() => void confirm()}>
              {isBusy && <Spinner />}
              {t(isBusy ? 'purgeWorking' : 'purgeConfirmAction')}
            </Button>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </>
  );
}
