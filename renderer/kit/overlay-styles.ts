/** Content fades and grows from 95 %; where it has an anchor it also slides 8 px from that side. */
export const FADE_ZOOM =
  'data-[state=open]:animate-in data-[state=closed]:animate-out data-[state=open]:fade-in-0 data-[state=closed]:fade-out-0 data-[state=open]:zoom-in-95 data-[state=closed]:zoom-out-95';

export const SLIDE_FROM_ANCHOR =
  'data-[side=bottom]:slide-in-from-top-2 data-[side=left]:slide-in-from-right-2 data-[side=right]:slide-in-from-left-2 data-[side=top]:slide-in-from-bottom-2';

export const OVERLAY =
  'fixed inset-0 z-50 bg-black/35 data-[state=open]:animate-in data-[state=closed]:animate-out data-[state=open]:fade-in-0 data-[state=closed]:fade-out-0 dark:bg-black/55';

export const FLOATING_SURFACE = 'bg-popover text-popover-foreground shadow-overlay rounded-lg outline-none';

/** Added to an entry that can't be undone. */
export const MENU_ITEM_DESTRUCTIVE =
  'text-destructive focus:bg-destructive/10 focus:text-destructive [&_svg]:text-destructive';

export const MENU_ITEM =
  "relative flex cursor-default select-none items-center gap-2 rounded-md px-2 py-1.5 text-sm outline-none focus:bg-accent focus:text-accent-foreground data-[disabled]:pointer-events-none data-[disabled]:opacity-50 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0 [&_svg]:text-muted-foreground";
