/*
 * Puts a styled scrollbar over a box whose content scrolls in an inner viewport. The outer element
 * clips and takes the general props, while the ref, the scroll handler and a class of their own go
 * to the viewport, because that is what moves.
 */
import { ScrollArea as Primitive } from 'radix-ui';
import type { ComponentProps, Ref, UIEventHandler } from 'react';
import { cn } from './class-names.ts';

export function ScrollArea({
  className,
  viewportRef,
  viewportClassName,
  onScroll,
  hideScrollbar = false,
  children,
  ...props
}: Omit<ComponentProps<typeof Primitive.Root>, 'onScroll'> & {
  /**
   * Read or set `scrollTop` through this one; the root itself doesn't scroll.
   */
  viewportRef?: Ref<HTMLDivElement>;
  viewportClassName?: string;
  /**
   * Left out of the root's props above, since an element's scroll events don't bubble up to it.
   */
  onScroll?: UIEventHandler<HTMLDivElement>;
  /**
   * The bar stays mounted but is transparent and lets the pointer through; the content scrolls as
   * before. The `!` in the viewport's class makes it win over an inline overflow style.
   */
  hideScrollbar?: boolean;
}) {
  return (
    <Primitive.Root className={cn('relative overflow-hidden', className)} {...props}>
      <Primitive.Viewport
        ref={viewportRef}
        onScroll={onScroll}
        className={cn(
          'size-full min-w-0 rounded-[inherit] outline-none focus-visible:ring-2 focus-visible:ring-ring',
          hideScrollbar && 'overflow-y-auto!',
          viewportClassName,
        )}
      >
        {children}
      </Primitive.Viewport>
      <ScrollBar className={cn(hideScrollbar && 'pointer-events-none opacity-0')} />
      <Primitive.Corner />
    </Primitive.Root>
  );
}

/**
 * `ScrollArea` draws the vertical one; a horizontal one has to be added by the caller.
 */
export function ScrollBar({
  className,
  orientation = 'vertical',
  ...props
}: ComponentProps<typeof Primitive.Scrollbar>) {
  // The bar is 10 px thick with 1 px of padding on each side, which leaves 8 px for the thumb.
  return (
    <Primitive.Scrollbar
      orientation={orientation}
      className={cn(
        'flex touch-none select-none p-px transition-colors',
        orientation === 'vertical' ? 'h-full w-2.5' : 'h-2.5 flex-col',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="relative flex-1 rounded-full bg-foreground/10" />
    </Primitive.Scrollbar>
  );
}
