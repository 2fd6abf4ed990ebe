/*
 * Dresses Radix's alert dialog in the app's look. The parts are thin wrappers that join their own
 * classes with the caller's and pass the other props on. Only `AlertDialogContent` does more: it
 * brings its portal and overlay along and sees to the focus on closing. Cancel and action take
 * their classes from `buttonVariants`, so they match the other buttons.
 */
import { AlertDialog as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { type ButtonLook, buttonVariants } from './button.tsx';
import { cn } from './class-names.ts';
import { FADE_ZOOM, OVERLAY } from './overlay-styles.ts';
import { returnFocus } from './return-focus.ts';

/**
 * Holds the open state that the other parts read, so they must be rendered inside it.
 */
export const AlertDialog = Primitive.Root;

/**
 * 'sm' is at most 320px wide, 'default' at most 512px from the `sm` breakpoint on. A narrow window
 * keeps 1rem free on each side: at 300px, 'sm' is 300 - 32 = 268px wide.
 */
export function AlertDialogContent({
  className,
  size = 'default',
  onOverlayClick,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content> & {
  size?: 'default' | 'sm';
  /** A click beside the dialog, which by itself changes nothing. */
  onOverlayClick?: () => void;
}) {
  return (
    <Primitive.Portal>
      <Primitive.Overlay className={OVERLAY} onClick={onOverlayClick} />
      <Primitive.Content
        data-slot="alert-dialog-content"
        data-size={size}
        className={cn(
          'fixed top-1/2 left-1/2 z-50 grid max-h-[calc(100%-2rem)] w-full max-w-[calc(100%-2rem)] -translate-x-1/2 -translate-y-1/2 gap-4 overflow-y-auto rounded-xl bg-popover p-6 text-popover-foreground shadow-overlay outline-none duration-200',
          'wrap-anywhere break-words-whole data-[size=sm]:max-w-[min(320px,calc(100%-2rem))] data-[size=default]:sm:max-w-[512px]',
          FADE_ZOOM,
          className,
        )}
        {...props}
        onCloseAutoFocus={(event) => {
          // Set after the spread, so a caller's handler runs before `returnFocus` instead of
          // replacing it.
          onCloseAutoFocus?.(event);
          returnFocus(event);
        }}
      />
    </Primitive.Portal>
  );
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5', className)} {...props} />;
}

export function AlertDialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap justify-end gap-2', className)} {...props} />;
}

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('font-semibold text-base leading-snug', className)} {...props} />;
}

/**
 * `whitespace-pre-line` keeps the line breaks of the text, so a translation can hold paragraphs.
 */
export function AlertDialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      className={cn('whitespace-pre-line text-muted-foreground text-sm', className)}
      {...props}
    />
  );
}

export function AlertDialogCancel({ className, ...props }: ComponentProps<typeof Primitive.Cancel>) {
  return <Primitive.Cancel className={cn(buttonVariants({ variant: 'outline' }), className)} {...props} />;
}

/**
 * Without a `variant` it gets the default look of `buttonVariants`.
 */
export function AlertDialogAction({
  className,
  variant,
  ...props
}: ComponentProps<typeof Primitive.Action> & Pick<ButtonLook, 'variant'>) {
  return <Primitive.Action className={cn(buttonVariants({ variant }), className)} {...props} />;
}
