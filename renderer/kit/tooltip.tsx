import { Tooltip as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';
import { lastInputMovedFocus } from './last-input.ts';
import { FADE_ZOOM, SLIDE_FROM_ANCHOR } from './overlay-styles.ts';

/** The height of the strip along the top of the main window. */
export const TITLE_BAR_HEIGHT = 40;

export const TooltipProvider = Primitive.Provider;
export const Tooltip = Primitive.Root;

/** Also for the keyboard; what gets its focus back from a dialog that closed isn't explained again. */
export function TooltipTrigger({ onFocus, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      onFocus={(event) => {
        onFocus?.(event);
        if (!lastInputMovedFocus()) event.preventDefault();
      }}
      {...props}
    />
  );
}

export function TooltipContent({
  className,
  sideOffset = 0,
  // The system may draw the window's buttons over that strip, and a tooltip under them couldn't be read.
  collisionPadding = { top: TITLE_BAR_HEIGHT },
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="tooltip-content"
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        className={cn(
          'z-50 w-fit max-w-72 text-balance rounded-md bg-foreground px-2.5 py-1.5 text-background text-xs',
          FADE_ZOOM.replace('data-[state=open]:animate-in', 'animate-in'),
          SLIDE_FROM_ANCHOR,
          className,
        )}
        {...props}
      >
        {children}
        <Primitive.Arrow aria-hidden className="-z-10 fill-foreground" width={9} height={4} />
      </Primitive.Content>
    </Primitive.Portal>
  );
}
