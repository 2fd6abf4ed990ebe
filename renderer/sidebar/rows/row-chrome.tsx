import {
  type ComponentProps,
  type HTMLAttributes,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useRef,
} from 'react';
import { ContextMenu, ContextMenuTrigger } from '#renderer/kit/context-menu.tsx';

/** Rows that only scroll past under the pointer needn't wake. */
const HOVER_MS = 60;

/** For the frame of a row: tells once the pointer stays on it, or it gets a press or the keyboard. */
export function useRowActivation(activate: (() => void) | undefined): HTMLAttributes<HTMLElement> {
  const hovering = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(hovering.current), []);
  return {
    onMouseEnter: () => {
      if (activate) hovering.current = setTimeout(activate, HOVER_MS);
    },
    onMouseLeave: () => clearTimeout(hovering.current),
    onPointerDown: activate,
    onFocus: activate,
  };
}

/**
 * The frame of a row. Its context menu exists only once the row was touched: a long tree would be slow with one for
 * each row.
 */
export function MaybeRowChrome({
  active,
  onActivate,
  contextMenuContent,
  children,
  ...props
}: Omit<ComponentProps<'div'>, 'content'> & {
  active: boolean;
  onActivate: () => void;
  contextMenuContent: ReactNode;
}) {
  // The frame stays the same element, or it would lose the focus or the press that woke it. So the menu's own
  // trigger is a hidden element inside, which hears what the frame hears.
  const trigger = useRef<HTMLSpanElement>(null);
  const activate = active ? undefined : onActivate;
  const activation = useRowActivation(activate);
  const openMenu = (event: MouseEvent<HTMLDivElement>) => {
    activate?.();
    const isOwn = event.currentTarget.contains(event.target as Node) && event.target !== trigger.current;
    if (!isOwn || !trigger.current) return;
    event.preventDefault();
    const { clientX, clientY } = event;
    trigger.current.dispatchEvent(
      new window.MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY }),
    );
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the caller gives it a role
    <div {...activation} {...props} onContextMenu={openMenu}>
      {children}
      {active && (
        <ContextMenu>
          <ContextMenuTrigger ref={trigger} className="hidden" />
          {contextMenuContent}
        </ContextMenu>
      )}
    </div>
  );
}
