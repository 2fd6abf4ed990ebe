import { lastInputWasPointer } from './last-input.ts';
import { isFocusFree, isInOverlay } from './return-focus.ts';

/** After everybody who leads the focus on by themselves, such as a list whose row was deleted. */
const LOOK_EVERY_MS = 150;
/** What the press began may take a while: saving the end of a recording, say. */
const LOOK_FOR_MS = 60_000;

const CONTROL = 'button, a[href], input, select, summary, [tabindex="0"]';
const TEXT =
  'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, [contenteditable="true"]';
/** `Spinner`. */
const WORKING = 'svg[role="status"]';

let stopLooking = () => {};

/**
 * A button that goes away or is disabled when it is pressed takes the focus with it, and whoever works with the keyboard or a
 * screen reader would be nowhere. They go on from the same button once it is back, from what came in its place, or from
 * the next one.
 */
export function keepKeyboardPlace(): void {
  window.addEventListener('focusin', () => stopLooking(), true);
  // The browser tells of it just before the element leaves the page.
  window.addEventListener(
    'focusout',
    ({ target, relatedTarget }) => {
      if (relatedTarget || lastInputWasPointer() || !(target instanceof HTMLElement)) return;
      if (!target.matches(CONTROL) && !target.closest('main')) return;
      lookFor(placeOf(target));
    },
    true,
  );
}

interface Place {
  element: HTMLElement;
  wasDisabled: boolean;
  name: string;
  /** From the inside out. */
  around: HTMLElement[];
  /** The controls before it, the nearest last. */
  before: HTMLElement[];
}

function placeOf(element: HTMLElement): Place {
  const around: HTMLElement[] = [];
  for (let one = element.parentElement; one; one = one.parentElement) around.push(one);
  const all = [...document.querySelectorAll<HTMLElement>(CONTROL)];
  return {
    element,
    wasDisabled: element.matches(':disabled'),
    name: nameOf(element),
    around,
    before: all.filter((one) => isBefore(one, element)),
  };
}

function lookFor(place: Place): void {
  const giveUpAt = performance.now() + LOOK_FOR_MS;
  let found: HTMLElement | null = null;
  stopLooking();
  const timer = setInterval(() => {
    const { element, wasDisabled } = place;
    const isThere = element.isConnected && element.checkVisibility();
    // It was left on purpose, or somebody else has led the focus on.
    if (!isFocusFree() || lastInputWasPointer() || (isThere && !wasDisabled)) return stopLooking();
    const next = isThere ? element : nextOf(place, performance.now() > giveUpAt);
    if (next === 'later' || next?.matches(':disabled')) {
      if (performance.now() > giveUpAt) stopLooking();
      return;
    }
    // What is drawn now may be on its way out too.
    if (next && next !== found) {
      found = next;
      return;
    }
    stopLooking();
    next?.focus({ preventScroll: true });
    next?.scrollIntoView({ block: 'nearest' });
  }, LOOK_EVERY_MS);
  stopLooking = () => clearInterval(timer);
}

function nextOf({ element, name, around, before }: Place, isLast: boolean): HTMLElement | 'later' | null {
  // Dialogs and menus give the focus back themselves.
  if (around.some((one) => !one.isConnected && isInOverlay(one))) return null;
  const main = document.querySelector('main');
  const last = before.findLast((one) => one.isConnected);
  for (const home of around) {
    if (!home.isConnected || !home.checkVisibility()) continue;
    const controls = [...home.querySelectorAll<HTMLElement>(CONTROL)].filter(isReachable);
    const twin = controls.find((one) => one.tagName === element.tagName && nameOf(one) === name);
    if (twin) return twin;
    // Another screen has come: Tab leads to its first control.
    if (main && home.contains(main)) return main;
    if (!isLast && home.querySelector(WORKING)) return 'later';
    // Letters typed for a button mustn't end up in a text.
    const calm = controls.filter((one) => !one.matches(TEXT));
    const next = calm.find((one) => !last || isBefore(last, one)) ?? calm.at(-1);
    if (next) return next;
  }
  return null;
}

const isReachable = (one: HTMLElement) =>
  one.tabIndex >= 0 && !one.matches(':disabled') && one.checkVisibility({ visibilityProperty: true });

const nameOf = (element: HTMLElement) => element.ariaLabel ?? element.textContent ?? '';

const isBefore = (one: Node, other: Node) =>
  (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
