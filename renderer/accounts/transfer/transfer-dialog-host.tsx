/*
 * Keeps the source that was last asked for and shows the transfer dialog while there is one.
 * Requests come as window events, so whoever opens the dialog needs no link to this component;
 * closing sets the source back to null.
 */
import { lazy, Suspense, useEffect, useState } from 'react';
import { Dialog } from '#renderer/kit/dialog.tsx';
import { onTransferDialogOpened, type TransferSource } from './open-transfer.ts';

/**
 * The dialog's code is loaded when it is first rendered, and lazy needs a default export, which
 * the named one is wrapped into.
 */
const TransferDialog = lazy(async () => ({
  default: (await import('./transfer-dialog.tsx')).TransferDialog,
}));

/** The main window's one dialog for moves to other accounts. */
export function TransferDialogHost() {
  const [source, setSource] = useState<TransferSource | null>(null);
  useEffect(() => onTransferDialogOpened(setSource), []);
  const close = () => setSource(null);
  // The key gives another source a fresh dialog, with its own choice, job and request id. As JSON,
  // a null account stays distinct from one called "null".
  return (
    <Dialog open={source !== null} onOpenChange={(isOpen) => !isOpen && close()}>
      {source && (
        <Suspense fallback={null}>
          <TransferDialog
            key={JSON.stringify([source.accountId, source.kind, source.id])}
            source={source}
            onClose={close}
          />
        </Suspense>
      )}
    </Dialog>
  );
}
