/*
 * Draws a row of tabs with a highlight that slides to the active one. Which tab is active belongs
 * to the caller: a press only reports the tab's key, and the new `activeTab` then moves the
 * highlight. Its place is measured from the drawn tabs, after each relevant render and whenever
 * the row changes its size.
 */
import { X } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { cn } from './class-names.ts';

export interface Tab {
  /**
   * Has to be unique in the list: it identifies the tab for React, for `activeTab` and for both
   * callbacks.
   */
  key: string;
  label: string;
  icon?: ReactNode;
  badge?: ReactNode;
  disabled?: boolean;
  /**
   * Only a look: unlike a disabled tab, a dimmed one can still be pressed.
   */
  dimmed?: boolean;
  /**
   * Has an effect only when `onTabClose` is given too. A disabled tab can still be closed.
   */
  closable?: boolean;
  closeLabel?: string;
}

export function TabSwitcher({
  tabs,
  activeTab,
  onTabChange,
  onTabClose,
  variant = 'default',
  fullWidth = false,
  className,
}: {
  tabs: readonly Tab[];
  activeTab: string;
  onTabChange: (key: string) => void;
  onTabClose?: (key: string) => void;
  variant?: 'default' | 'plain';
  fullWidth?: boolean;
  className?: string;
}) {
  const row = useRef<HTMLDivElement>(null);
  const [indicator, setIndicator] = useState({ left: 0, width: 0 });
  const activeIndex = tabs.findIndex((tab) => tab.key === activeTab);

  const placeIndicator = () => {
    // The highlight is the row's first child, so tab 0 is child 1. It has to stay first.
    const tab = row.current?.children[activeIndex + 1];
    // With no active tab the index is -1, and child 0 would be the highlight itself. It then stays
    // where it was, at first with no width.
    if (activeIndex < 0 || !(tab instanceof HTMLElement)) return;
    // `offsetLeft` counts from the row because the row is `relative`; the highlight starts at the
    // same edge with `left-0`, so the number serves as its shift unchanged.
    const { offsetLeft: left, offsetWidth: width } = tab;
    // Returning the held object lets React skip a render when nothing has moved.
    setIndicator((held) => (held.left === left && held.width === width ? held : { left, width }));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed list or position moves the tab's box
  useLayoutEffect(placeIndicator, [activeTab, activeIndex, tabs]);
  // So does a panel that opens beside it.
  const follow = useEffectEvent(placeIndicator);
  // Observes once for the component's whole life; `follow` still sees the latest `activeIndex`, as
  // an effect event does.
  useEffect(() => {
    const observer = new ResizeObserver(() => follow());
    observer.observe(row.current as HTMLDivElement);
    return () => observer.disconnect();
  }, []);

  return (
    <div
      ref={row}
      className={cn(
        'relative inline-flex h-9 items-stretch',
        variant === 'default' && 'rounded-lg bg-secondary p-1',
        fullWidth && 'flex w-full',
        className,
      )}
    >
      <span
        aria-hidden
        className="absolute inset-y-1 left-0 rounded-md bg-background shadow-sm transition-[width,transform] duration-150 ease-out dark:bg-accent"
        style={{ width: indicator.width, transform: `translateX(${indicator.left}px)` }}
      />
      {tabs.map((tab) => {
        const isActive = tab.key === activeTab;
        const hasClose = tab.closable && onTabClose;
        // The close button stands beside the tab's button, not in it: buttons can't be nested, and
        // a press on it would also select the tab. It takes 8px of margin and 16px of width,
        // within the 32px that `pr-8` keeps free of the label.
        return (
          <span key={tab.key} className={cn('relative flex', fullWidth && 'min-w-0 flex-1')}>
            <button
              type="button"
              disabled={tab.disabled}
              aria-pressed={isActive}
              onClick={() => onTabChange(tab.key)}
              className={cn(
                'flex w-full min-w-0 items-center justify-center gap-1.5 whitespace-nowrap rounded-md px-3 font-bold text-[13px] outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring',
                isActive
                  ? 'bg-linear-to-b from-foreground/[0.03] to-transparent text-foreground'
                  : 'text-muted-foreground hover:text-foreground',
                tab.dimmed && 'text-muted-foreground opacity-60',
                tab.disabled && 'cursor-not-allowed text-muted-foreground hover:text-muted-foreground',
                hasClose && 'pr-8',
              )}
            >
              {tab.icon}
              <span className="truncate">{tab.label}</span>
              {tab.badge}
            </button>
            {hasClose && (
              <button
                type="button"
                aria-label={tab.closeLabel ?? tab.label}
                onClick={() => onTabClose(tab.key)}
                className="absolute inset-y-0 right-2 my-auto grid size-4 place-content-center rounded-sm text-muted-foreground outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
              >
                <X className="size-3" aria-hidden />
              </button>
            )}
          </span>
        );
      })}
    </div>
  );
}
