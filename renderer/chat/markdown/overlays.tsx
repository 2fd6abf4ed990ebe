/*
 * Provides what an answer shows above the page: an element for tables and diagrams in full view,
 * and a dialog that comes before a link is opened. The element is shared by all answers through
 * `place` and made when first asked for. The dialog gets the link and its callbacks from
 * Streamdown, and only its open button calls `onConfirm`.
 */
import { Copy, ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { LinkSafetyModalProps, StreamdownProps } from 'streamdown';
import { useCopyText } from '#renderer/foundation/use-copy-text.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';

let place: HTMLElement | undefined;

/** For tables and diagrams that fill the window. There, too, they look as they do in an answer. */
export function overlayPlace(): HTMLElement {
  // Used again as long as it is in the document. If something has removed it, a new one is made.
  if (place?.isConnected) return place;
  place = document.createElement('div');
  place.className = 'answer pointer-events-auto';
  place.dataset.overDialogs = '';
  // Must be attached before it is returned, else `isConnected` would be false and each call would
  // make another.
  document.body.append(place);
  return place;
}

/** Whoever follows a link that a model has written sees first where it leads. */
export const LINK_SAFETY: StreamdownProps['linkSafety'] = {
  enabled: true,
  // The dialog is mounted only while a link is open, which is why it can set `open` without a
  // state of its own.
  renderModal: (link) => link.isOpen && <LinkDialog {...link} />,
};

function LinkDialog({ url, onClose, onConfirm }: LinkSafetyModalProps) {
  const { t } = useTranslation('chat');
  const copy = useCopyText();
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('externalLink.title')}</DialogTitle>
          <DialogDescription>{t('externalLink.description')}</DialogDescription>
        </DialogHeader>
        <code className="max-h-32 select-text overflow-y-auto break-all rounded-md bg-muted p-3 font-mono text-sm">
          {url}
        </code>
        <DialogFooter>
          <Button variant="outline" onClick={() => void copy(url)}>
            <Copy aria-hidden />
            {t('externalLink.copy')}
          </Button>
          <Button
            onClick={() => {
              // Confirming comes first, while the link is still the open one, and then the dialog
              // is closed.
              onConfirm();
              onClose();
            }}
          >
            <ExternalLink aria-hidden />
            {t('externalLink.open')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
