import { type ComponentProps, type MouseEvent, type ReactNode, useRef } from 'react';
import { ContextMenu, ContextMenuTrigger } from '../../kit/context-menu.tsx';

/** Rows that only scroll past under the pointer needn't wake. */
const HOVER_MS = 60;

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
  const hovering = useRef<ReturnType<typeof setTimeout>>(undefined);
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
    <div
      onMouseEnter={
        activate &&
        (() => {
          hovering.current = setTimeout(activate, HOVER_MS);
        })
      }
      onMouseLeave={() => clearTimeout(hovering.current)}
      onPointerDown={activate}
      onFocus={activate}
      {...props}
      onContextMenu={openMenu}
    >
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
