import { type RefObject, useEffect, useRef } from 'react';
import { isMac } from '#renderer/kit/keyboard-shortcut.tsx';
import { latinKey } from '../keyboard/latin-key.ts';

/** A part of the window that can be searched: the find keys go to the one that the user last worked in. */
interface FindShortcutOwner {
  scope: RefObject<Element | null>;
  toggle: () => void;
  close: () => void;
  isFallback: boolean;
}

const owners = new Set<FindShortcutOwner>();
let lastInteracted: FindShortcutOwner | undefined;

function isFindShortcut(event: KeyboardEvent): boolean {
  const hasCommand = isMac() ? event.metaKey : event.ctrlKey;
  return hasCommand && !event.shiftKey && latinKey(event) === 'f';
}

function findOwnerContaining(target: EventTarget | null): FindShortcutOwner | undefined {
  let innermost: FindShortcutOwner | undefined;
  for (const owner of owners) {
    const area = owner.scope.current;
    if (!area || !(target instanceof Node) || !area.contains(target)) continue;
    if (!innermost || innermost.scope.current?.contains(area)) innermost = owner;
  }
  return innermost;
}

function resolveOwner(): FindShortcutOwner | undefined {
  if (lastInteracted && owners.has(lastInteracted)) return lastInteracted;
  const registered = [...owners];
  return registered.find((owner) => owner.isFallback) ?? registered[0];
}

const remember = ({ target, type }: Event) => {
  // What floats over a part, such as a comment on a slide, was opened from there.
  if (!(target instanceof Element) || target.closest('[data-radix-popper-content-wrapper]')) return;
  // A press on a text leaves the focus to the page around it.
  const isAround = lastInteracted?.scope.current && target.contains(lastInteracted.scope.current);
  if (type === 'focusin' && isAround) return;
  lastInteracted = findOwnerContaining(target);
};

const press = (event: KeyboardEvent) => {
  if (!isFindShortcut(event)) return;
  const resolved = resolveOwner();
  if (!resolved) return;
  event.preventDefault();
  for (const owner of [...owners]) {
    if (owner === resolved) owner.toggle();
    else owner.close();
  }
};

function register(owner: FindShortcutOwner): () => void {
  if (owners.size === 0) {
    window.addEventListener('pointerdown', remember, true);
    window.addEventListener('focusin', remember, true);
    // A press on a button elsewhere may leave the caret in the text, where the user goes on writing.
    window.addEventListener('beforeinput', remember, true);
    window.addEventListener('keydown', press);
  }
  owners.add(owner);
  return () => {
    owners.delete(owner);
    if (owners.size > 0) return;
    window.removeEventListener('pointerdown', remember, true);
    window.removeEventListener('focusin', remember, true);
    window.removeEventListener('beforeinput', remember, true);
    window.removeEventListener('keydown', press);
  };
}

export function useSearchShortcut({
  scope,
  toggle,
  close,
  isFallback = false,
  enabled = true,
}: Omit<FindShortcutOwner, 'isFallback'> & { isFallback?: boolean; enabled?: boolean }): void {
  const owner = useRef<FindShortcutOwner>({ scope, toggle, close, isFallback }).current;
  Object.assign(owner, { scope, toggle, close, isFallback });
  useEffect(() => (enabled ? register(owner) : undefined), [enabled, owner]);
}
