/*
 * Keeps whether the sidebar is collapsed, in React state for the render and in localStorage for
 * the next start, and animates each change. A toggle ends a slide that is still running, renders
 * the new state synchronously and then moves either a copy or the real element. A request for the
 * inbox opens a collapsed sidebar through the same toggle.
 */
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { onOpenInbox } from '#renderer/accounts/inbox/open-inbox.ts';
import { showStillCopy } from '#renderer/kit/still-copy.ts';

const SIDEBAR_ANIMATION_MS = 260;
const EASING = 'cubic-bezier(0.16, 1, 0.3, 1)';
const COLLAPSED_KEY = 'sidebar-collapsed';

/**
 * The sidebar slides in and out while the content takes its new place at once. A copy slides out in the sidebar's
 * stead, since the real one has left by then.
 */
export function useCollapsibleSidebar(): {
  isCollapsed: boolean;
  toggle: () => void;
  sidebar: RefObject<HTMLElement | null>;
} {
  const sidebar = useRef<HTMLElement>(null);
  const running = useRef<{ animation: Animation; copy?: HTMLElement } | null>(null);
  const [isCollapsed, setIsCollapsed] = useState(() => localStorage.getItem(COLLAPSED_KEY) === 'true');
  // Mirrors the state, since `toggle` is made once and would otherwise see only the value of the
  // first render.
  const collapsed = useRef(isCollapsed);

  const toggle = useCallback(() => {
    running.current?.animation.cancel();
    running.current?.copy?.remove();
    running.current = null;

    const next = !collapsed.current;
    const leaving = next ? sidebar.current : null;
    // Taken before the flush, while the sidebar still has its box on the page.
    const copy = leaving && copyInPlace(leaving);
    collapsed.current = next;
    // Synchronous, so that on opening the ref can already hold the sidebar when it is read below.
    flushSync(() => setIsCollapsed(next));
    localStorage.setItem(COLLAPSED_KEY, String(next));

    const element = copy ?? sidebar.current;
    if (!element) return;
    const duration = matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : SIDEBAR_ANIMATION_MS;
    const frames = [{ transform: 'translateX(-100%)' }, { transform: 'translateX(0)' }];
    const animation = element.animate(next ? frames.reverse() : frames, { duration, easing: EASING });
    const current = copy ? { animation, copy } : { animation };
    running.current = current;
    const end = () => {
      copy?.remove();
      // A cancelled slide reports its end later, when the next one may be entered here; the
      // comparison keeps that one.
      if (running.current === current) running.current = null;
    };
    animation.onfinish = end;
    animation.oncancel = end;
  }, []);

  // The inbox is in it.
  useEffect(() => onOpenInbox(() => collapsed.current && toggle()), [toggle]);

  return { isCollapsed, toggle, sidebar };
}

function copyInPlace(element: HTMLElement): HTMLElement {
  const box = element.getBoundingClientRect();
  return showStillCopy(element, document.body, (copy) =>
    Object.assign(copy.style, {
      position: 'fixed',
      left: `${box.left}px`,
      top: `${box.top}px`,
      width: `${box.width}px`,
      height: `${box.height}px`,
      margin: '0',
      zIndex: '20',
      pointerEvents: 'none',
      contain: 'layout paint',
    }),
  );
}
