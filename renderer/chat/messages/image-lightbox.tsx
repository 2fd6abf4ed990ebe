/*
 * Wraps a small picture in a button that opens a dialog with the image at `src`. Whether it is
 * open is kept here, and the dialog itself sets it back when it is dismissed.
 */
import type { ReactNode } from 'react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';

/** Shows a small image in the whole window when it is pressed. */
export function ImageLightbox({
  src,
  filename,
  className,
  children,
}: {
  src: string;
  /**
   * Serves as the dialog's hidden title and as the image's alternative text. Without a name the
   * title falls back to the button's label, so the dialog is still announced with one.
   */
  filename?: string | undefined;
  className?: string;
  /**
   * What is seen before pressing. It is independent of `src`, so it can be a smaller version.
   */
  children: ReactNode;
}) {
  const { t } = useTranslation('chat');
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        aria-label={t('imageEnlarge')}
        onClick={() => setOpen(true)}
        className={cn(
          'cursor-zoom-in rounded-md outline-none focus-visible:ring-2 focus-visible:ring-ring',
          className,
        )}
      >
        {children}
      </button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogContent
          showCloseButton={false}
          aria-describedby={undefined}
          className="w-auto max-w-[90vw] bg-transparent p-0 shadow-none"
        >
          <DialogTitle className="sr-only">{filename || t('imageEnlarge')}</DialogTitle>
          <img
            src={src}
            alt={filename ?? ''}
            className="max-h-[85vh] max-w-[90vw] rounded-md object-contain"
          />
        </DialogContent>
      </Dialog>
    </>
  );
}
