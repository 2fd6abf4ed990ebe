import { useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import type { BuilderContext } from '#shared/automations/builder.ts';

/** What the automation window shows: the making of a new automation, or one that is saved. */
export type AutomationView =
  | {
      kind: 'new';
      /** What the automation should do. */
      request?: string;
      /** The conversation that goes on. */
      draftId?: string;
      context?: BuilderContext;
    }
  | { kind: 'automation'; id: string };

/** The window carries this name while it is open: it grows out of what it was opened with. */
export const AUTOMATION_WINDOW_TRANSITION = 'automation-window';

let shown: AutomationView | undefined;
let origin: HTMLElement | undefined;
const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Nothing closes the window. `from` is what the user has pressed to open it. */
function show(view: AutomationView | undefined, from?: HTMLElement): void {
  const isOpening = !shown && view !== undefined;
  const isClosing = shown !== undefined && !view;
  if (isOpening) origin = from;
  const change = () => {
    shown = view;
    for (const listener of listeners) listener();
  };
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (isStill || !(isOpening || isClosing)) {
    change();
    return;
  }

  const element = origin?.isConnected ? origin : undefined;
  const name = (value: string) => {
    if (element) element.style.viewTransitionName = value;
  };
  if (isOpening) name(AUTOMATION_WINDOW_TRANSITION);
  const transition = document.startViewTransition(() => {
    if (isOpening) name('');
    flushSync(change);
    if (isClosing) name(AUTOMATION_WINDOW_TRANSITION);
  });
  // A window that is hidden or busy skips it.
  transition.ready.catch(() => {});
  if (isClosing) transition.finished.finally(() => name('')).catch(() => {});
}

/** The automation window of this window: what it shows, and how to open it from anywhere. */
export function useAutomationsNav() {
  const view = useSyncExternalStore(subscribe, () => shown);
  return { view, open: show, replaceWith };
}

const replaceWith = (view?: AutomationView): void => show(view);
