import { lazy, type ReactNode, Suspense } from 'react';
import type { ShareOpener } from './use-share-opener.ts';
import { keyOfTarget, useShareOpener } from './use-share-opener.ts';

/** Comes when something is first shared: the window opens sooner without it. */
const ShareNoteDialog = lazy(async () => ({
  default: (await import('./share-note-dialog.tsx')).ShareNoteDialog,
}));

export interface ShareNote {
  /** Absent where notes can't be shared; menus then have no entry for it. */
  openShareDialog: ShareOpener['open'];
  /** Drawn once by the caller. */
  ShareDialog: ReactNode;
}

export function useShareNote(): ShareNote {
  const { open, target, isOpen, setOpen, moveConfirmation } = useShareOpener('note');
  return {
    openShareDialog: open,
    ShareDialog: (
      <>
        {moveConfirmation}
        {target && (
          <Suspense fallback={null}>
            <ShareNoteDialog
              key={keyOfTarget(target)}
              accountId={target.accountId}
              noteId={target.id}
              noteTitle={target.name}
              open={isOpen}
              onOpenChange={setOpen}
            />
          </Suspense>
        )}
      </>
    ),
  };
}
