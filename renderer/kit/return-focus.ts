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
let places: Place[] = [];

interface Place {
  dialog: Element | null;
  element: HTMLElement;
  /** In a text: where its caret was, which else would be at the start. */
  caret?: Range;
}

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
  window.addEventListener(
    'focusout',
    ({ target }) => {
      const place = places.findLast(({ element }) => element === target);
      const selection = getSelection();
      if (!place?.element.isContentEditable || !selection?.rangeCount) return;
      const caret = selection.getRangeAt(0);
      if (place.element.contains(caret.startContainer)) place.caret = caret.cloneRange();
    },
    true,
  );
}

function focusPlace({ element, caret }: Place): void {
  element.focus({ preventScroll: true });
  if (!caret || !element.contains(caret.startContainer)) return;
  getSelection()?.setBaseAndExtent(
    caret.startContainer,
    caret.startOffset,
    caret.endContainer,
    caret.endOffset,
  );
}

/**
 * For `onCloseAutoFocus` of what was opened beside a text: who wrote there goes on writing. Whoever went to its button with the
 * keys is there again.
 */
export function returnToText(event: Event): void {
  const place = places.findLast(({ element }) => element.isConnected);
  if (!place?.element.isContentEditable || !isFocusFree()) return;
  event.preventDefault();
  focusPlace(place);
}

/** Whatever closed a menu or dialog may have led on to a field, such as the title of a new note. */
export function isFocusFree(): boolean {
  return document.activeElement === null || document.activeElement === document.body;
}

/** For a dialog's `onCloseAutoFocus`, when it has left the page. */
export function returnFocus(event: Event): void {
  const place = places.findLast(({ element }) => element.isConnected);
  if (event.defaultPrevented || !isFocusFree()) return;
  if (!place) {
    // What led here is gone. From the screen itself Tab leads to its first control.
    setTimeout(() => isFocusFree() && document.querySelector('main')?.focus({ preventScroll: true }));
    return;
  }
  event.preventDefault();
  const dialogs = document.querySelectorAll<HTMLElement>(`:is(${DIALOG})[data-state="open"]`);
  const below = [...dialogs].at(-1);
  // What led here from another dialog may be gone by now. The page behind both is out of reach.
  if (below && !below.contains(place.element)) below.focus({ preventScroll: true });
  else focusPlace(place);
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
