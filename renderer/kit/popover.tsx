import { Popover as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';
import { FADE_ZOOM, FLOATING_SURFACE, SLIDE_FROM_ANCHOR } from './overlay-styles.ts';
import { returnToText } from './return-focus.ts';

export const Popover = Primitive.Root;
export const PopoverTrigger = Primitive.Trigger;
export const PopoverAnchor = Primitive.Anchor;

/** What opens it says what it is for, unless it has a name of its own. */
function nameAfterTrigger(content: HTMLElement | null): void {
  if (!content || content.ariaLabel || content.hasAttribute('aria-labelledby')) return;
  const trigger = document.querySelector(`[aria-controls="${CSS.escape(content.id)}"]`);
  if (trigger) content.ariaLabel = trigger.ariaLabel ?? trigger.textContent;
}

export function PopoverContent({
  className,
  align = 'center',
  sideOffset = 4,
  // Off the window's edge, where it would look cut off.
  collisionPadding = 8,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        ref={nameAfterTrigger}
        data-slot="popover-content"
        align={align}
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        className={cn(
          // All of it can be reached in a low window too.
          'z-50 max-h-(--radix-popover-content-available-height) w-72 overflow-y-auto p-4',
          FLOATING_SURFACE,
          FADE_ZOOM,
          SLIDE_FROM_ANCHOR,
          className,
        )}
        onCloseAutoFocus={(event) => {
          onCloseAutoFocus?.(event);
          returnToText(event);
        }}
        {...props}
      />
    </Primitive.Portal>
  );
}
