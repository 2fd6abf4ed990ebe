/** A window that comes and goes within it was only passed by on the way to another one. */
export const CHIP_SHOW_DELAY_MS = 300;
/** Between the chip and the right edge of the screen, until the user puts it elsewhere. */
export const CHIP_EDGE_MARGIN = 16;
export const DRAG_TICK_MS = 16;
/** How often it is looked whether the pointer is on the chip: small windows miss a quick one. */
export const POINTER_POLL_MS = 150;

export const PREVIEW_GAP = 8;
/** Whoever passes the chip doesn't want to read. */
export const PREVIEW_SHOW_DELAY_MS = 250;
/** Long enough to cross the gap to the preview. */
export const PREVIEW_HIDE_DELAY_MS = 400;
/** What the preview shows the last of. */
export const PREVIEW_ENTRIES = 8;

/** A card that isn't on the screen by then won't come: what it was to start must not wait for it. */
export const CARD_PATIENCE_MS = 3000;
/** Enough to see what is going to be recorded, and to reach for the card. */
export const CARD_COUNTDOWN_MS = 5000;
/** Left after the user has changed something. */
export const CARD_RESUME_MS = 2000;
/** A recording that hasn't begun to start by then won't. */
export const CARD_NO_START_MS = 8000;
export const CARD_STARTED_MS = 1600;
export const CARD_LEAVE_MS = 500;
/** The card folds in 300 ms. */
export const CARD_FOLD_MS = 340;

/** Cables are pulled out and put back; after this time it was forgotten, or broke. */
export const MICROPHONE_REMINDER_MS = 15_000;
