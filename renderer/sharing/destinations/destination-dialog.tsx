/*
 * Gives the dialogs for sharing a note to a service their common frame. The caller owns the
 * connection and passes it in; the frame shows a spinner until its status is known, then either
 * the way to connect or the caller's own form. Each dialog supplies its form as children, so those
 * components mount only while the service is connected, though hooks in the calling dialog run
 * from the start.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { ShareTarget } from '../use-share-opener.ts';
import type { Connection, Destination } from './use-connection.ts';

export interface DestinationDialogProps {
  target: ShareTarget;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The note has got there: the next time begins anew. */
  onDone: () => void;
}

/** What all destinations have in common: where the note goes, and the way to a connection while there is none. */
export function DestinationDialog({
  service,
  title,
  place,
  connection,
  onDisconnect,
  target,
  open,
  onOpenChange,
  children,
}: {
  service: Destination;
  /**
   * Already translated by the caller, as is place; the rest of the wording is looked up here.
   */
  title: string;
  /** What is connected, in words. */
  place: string;
  connection: Connection;
  onDisconnect: () => void;
  /** Shown once the service is connected. */
  children: ReactNode;
} & Omit<DestinationDialogProps, 'onDone'>) {
  // Looks in the texts of the service itself, so each service needs the same keys, such as
  // 'disconnect', 'cancel' and 'connect.button'. The other lookup serves just the default title of
  // a note without a name.
  const t = useTextLookup(service);
  const { t: tModal } = useTranslation('modal');
  // An absent status means not known yet, which differs from a status with connected false.
  // Treating both alike would offer to connect before the answer is there. The error is a text
  // key, translated where it is shown.
  const { status, isConnecting, error, connect } = connection;
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[460px]">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <ServiceMark service={service} />
            {title}
          </DialogTitle>
          <DialogDescription className="truncate">{target.name || tModal('titleDefault')}</DialogDescription>
        </DialogHeader>
        {!status && (
          <div className="flex justify-center py-6" role="status">
            <Spinner className="size-5" />
          </div>
        )}
        {status?.connected && (
          <>
            <div className="flex items-center gap-2 text-muted-foreground text-sm">
              <span className="min-w-0 flex-1 truncate">{place}</span>
              <Button data-disconnects variant="ghost" size="sm" onClick={onDisconnect}>
                {t('disconnect')}
              </Button>
            </div>
            {children}
          </>
        )}
        {status && !status.connected && (
          <>
            <p className="text-sm">{t('connect.description')}</p>
            <Problem text={error && t(error)} />
            <DialogFooter>
              <Button variant="outline" disabled={isConnecting} onClick={() => onOpenChange(false)}>
                {t('cancel')}
              </Button>
              <Button disabled={isConnecting} onClick={() => void connect()}>
                {isConnecting && <Spinner className="size-4" />}
                {t(isConnecting ? 'connect.connecting' : 'connect.button')}
              </Button>
            </DialogFooter>
          </>
        )}
      </DialogContent>
    </Dialog>
  );
}

/**
 * Also used by dialogs for failures of their own. Without text it renders nothing, so callers can
 * pass an error straight through without a check.
 */
export function Problem({ text }: { text: string | undefined }) {
  if (!text) return null;
  return (
    <p className="text-destructive text-sm" role="alert">
      {text}
    </p>
  );
}
