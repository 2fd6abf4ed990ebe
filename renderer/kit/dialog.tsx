import { X } from 'lucide-react';
import { Dialog as Primitive } from 'radix-ui';
import { type ComponentProps, useCallback, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from './class-names.ts';
import { awaitFirstControl } from './first-control.ts';
import { lastPressWasRepeated } from './last-input.ts';
import { FADE_ZOOM, OVERLAY } from './overlay-styles.ts';
import { returnFocus } from './return-focus.ts';
import { isInToast } from './toast.tsx';

export const Dialog = Primitive.Root;

export function DialogContent({
  className,
  overlayClassName,
  showCloseButton = true,
  onOpenAutoFocus,
  onCloseAutoFocus,
  onInteractOutside,
  onEscapeKeyDown,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content> & { overlayClassName?: string; showCloseButton?: boolean }) {
  const { t } = useTranslation('common');
  const [wasFading, watchPresses] = useFading();
  return (
    <Primitive.Portal>
      <Primitive.Overlay className={cn(OVERLAY, overlayClassName)} />
      <Primitive.Content
        ref={watchPresses}
        data-slot="dialog-content"
        className={cn(
          'fixed top-1/2 left-1/2 z-50 grid grid-cols-1 max-h-[calc(100%-2rem)] w-[calc(100%-2rem)] max-w-[512px] -translate-x-1/2 -translate-y-1/2 gap-4 overflow-y-auto rounded-xl bg-popover p-6 text-popover-foreground shadow-overlay outline-none duration-200',
          // Korean breaks between words too. Only what is too long for a line, a folder's name perhaps, breaks anywhere.
          'wrap-anywhere break-words-whole',
          FADE_ZOOM,
          className,
        )}
        {...props}
        onOpenAutoFocus={(event) => {
          onOpenAutoFocus?.(event);
          awaitFirstControl(event);
        }}
        onCloseAutoFocus={(event) => {
          onCloseAutoFocus?.(event);
          returnFocus(event);
        }}
        onEscapeKeyDown={(event) => {
          onEscapeKeyDown?.(event);
          // The key may end what is being done inside, such as a change of a text.
          if (event.target instanceof Element && event.target.closest('[data-own-escape]'))
            event.preventDefault();
        }}
        onInteractOutside={(event) => {
          onInteractOutside?.(event);
          const { target } = event;
          // Many people open by a double click: its second press comes when the dialog is there.
          if (wasFading.current || lastPressWasRepeated()) event.preventDefault();
          // While the page changes by a view transition, its pictures take the presses into the dialog, too.
          if (target === document.documentElement) event.preventDefault();
          // What lies over the dialog, such as a toast, may be about it.
          if (target instanceof Element && (isInToast(target) || target.closest('[data-over-dialogs]')))
            event.preventDefault();
        }}
      >
        {children}
        {showCloseButton && (
          <Primitive.Close
            data-closes
            className="absolute top-4 right-4 rounded-sm text-muted-foreground outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
          >
            <X className="size-4" aria-hidden />
            <span className="sr-only">{t('close')}</span>
          </Primitive.Close>
        )}
      </Primitive.Content>
    </Primitive.Portal>
  );
}

/**
 * Whether the last press came while the dialog faded. It is told of that press only after the click, which may have opened
 * it again: it mustn't close for it.
 */
function useFading() {
  const wasFading = useRef(false);
  const watch = useCallback((content: HTMLElement | null) => {
    const press = () => {
      wasFading.current = content?.dataset.state === 'closed';
    };
    window.addEventListener('pointerdown', press, true);
    return () => window.removeEventListener('pointerdown', press, true);
  }, []);
  return [wasFading, watch] as const;
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5 pr-6', className)} {...props} />;
}

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap justify-end gap-2', className)} {...props} />;
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('font-semibold text-base leading-snug', className)} {...props} />;
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description className={cn('text-muted-foreground text-sm', className)} {...props} />;
}
