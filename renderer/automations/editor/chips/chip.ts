/** Small rounded pieces inside a line of text, as tall as the line. */
export const CHIP =
  'inline-flex h-6 min-w-0 max-w-full items-center gap-1 rounded-full border bg-background px-2 font-normal text-foreground text-xs dark:border-input dark:bg-input/15';

/** Added to one that can be pressed. */
export const CHIP_BUTTON =
  'outline-none transition-colors hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring data-[state=open]:bg-accent dark:hover:bg-input/25';
