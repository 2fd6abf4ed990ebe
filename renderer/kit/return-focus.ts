/**
 * Gives the focus back to where it was before a dialog. Radix does so only for a dialog with a button of its own; most
 * are opened by keys and menus.
 */

/** The page's own menus, and those that the core draws over it. */
const MENU = '[role="menu"], [popover]';
const DIALOG = '[role="dialog"], [role="alertdialog"]';

/**
 * What had the focus last on the page, and in each dialog over it, the latest last. Menus are gone by the time that
 * their dialog closes, and so is a dialog that led to another one.
 */
let places: { dialog: Element | null; element: HTMLElement }[] = [];

if (typeof window !== 'undefined') {
  window.addEventListener(
    'focusin',
    ({ target }) => {
      if (!(target instanceof HTMLElement) || target.closest(MENU)) return;
      const dialog = target.closest(DIALOG);
      places = places.filter((place) => place.dialog !== dialog && place.element.isConnected);
      places.push({ dialog, element: target });
    },
    true,
  );
}

/** Whatever closed a menu or dialog may have led on to a field, such as the title of a new note. */
export function isFocusFree(): boolean {
  return document.activeElement === null || document.activeElement === document.body;
}

/** For a dialog's `onCloseAutoFocus`, when it has left the page. */
export function returnFocus(event: Event): void {
  const element = places.findLast((place) => place.element.isConnected)?.element;
  if (event.defaultPrevented || !isFocusFree() || !element) return;
  event.preventDefault();
  element.focus({ preventScroll: true });
}

const OVERLAY = `[role="menu"], ${DIALOG}`;

export const isInOverlay = (element: Element): boolean => element.closest(OVERLAY) !== null;

/** A dialog holds the focus until it has faded; nobody waits longer than this for one. */
const FREE_FOCUS_WAIT_MS = 1000;

/** For what takes the place of a row that was deleted, perhaps after a question. */
export function whenFocusIsFree(action: () => void): () => void {
  const giveUpAt = performance.now() + FREE_FOCUS_WAIT_MS;
  const timer = setInterval(() => {
    const isHeld = document.querySelector(OVERLAY) !== null;
    if (isHeld && performance.now() < giveUpAt) return;
    clearInterval(timer);
    if (!isHeld && isFocusFree()) action();
  }, 30);
  return () => clearInterval(timer);
}
