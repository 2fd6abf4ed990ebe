/**
 * Gives the focus back to where it was before a dialog. Radix does so only for a dialog with a button of its own; most
 * are opened by keys and menus.
 */
import { useRef } from 'react';

/** The page's own menus, and those that the core draws over it. */
const MENU = '[role="menu"], [popover]';

/** Menus are gone by the time their dialog closes: what had the focus before them gets it. */
let lastOutsideMenus: Element | null = null;

if (typeof window !== 'undefined') {
  window.addEventListener(
    'focusin',
    ({ target }) => {
      if (target instanceof Element && !target.closest(MENU)) lastOutsideMenus = target;
    },
    true,
  );
}

/** Whatever closed a menu or dialog may have led on to a field, such as the title of a new note. */
export function isFocusFree(): boolean {
  return document.activeElement === null || document.activeElement === document.body;
}

interface AutoFocusHandlers {
  onOpenAutoFocus?: (event: Event) => void;
  onCloseAutoFocus?: (event: Event) => void;
}

export function useReturnFocus({ onOpenAutoFocus, onCloseAutoFocus }: AutoFocusHandlers): AutoFocusHandlers {
  const opener = useRef<Element | null>(null);
  return {
    onOpenAutoFocus: (event) => {
      opener.current = lastOutsideMenus;
      onOpenAutoFocus?.(event);
    },
    onCloseAutoFocus: (event) => {
      onCloseAutoFocus?.(event);
      if (event.defaultPrevented || !isFocusFree() || !(opener.current instanceof HTMLElement)) return;
      event.preventDefault();
      opener.current.focus({ preventScroll: true });
    },
  };
}
