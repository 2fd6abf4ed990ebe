/*
 * Draws one panel's row of tabs and a menu of tabs that can be added to it. The bar holds no tab
 * state of its own: the parent passes in the tabs, the current tab and the addable ones, and hears
 * of presses through callbacks. A press therefore shows only once the parent renders with new
 * props. Labels are translated from the entry each key has in DESK_TABS.
 */
import { Plus, Undo2, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#renderer/kit/badge.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import type { AddableTab, PanelComponentKey } from '#renderer/slides/slide-panel-layout.ts';
import { DESK_TABS } from './desk-tabs.tsx';
import './faded-row.css';

/**
 * Shared by the tabs, their close buttons and the plus button. It removes the browser's own
 * outline, so the ring is then the visible sign of keyboard focus.
 */
const FOCUS_RING = 'outline-none focus-visible:ring-2 focus-visible:ring-ring';

interface PanelTabBarProps {
  tabs: readonly { key: PanelComponentKey; closable: boolean }[];
  /**
   * With null no tab is drawn as pressed, and the scroll effect finds nothing to bring into view.
   */
  activeTab: PanelComponentKey | null;
  onTabChange: (key: PanelComponentKey) => void;
  onTabClose: (key: PanelComponentKey) => void;
  /**
   * When this is empty the plus button is left out along with its menu.
   */
  addableTabs: readonly AddableTab[];
  onAddTab: (key: PanelComponentKey) => void;
}

/** The tabs of a panel, which the user may close, bring back, and fetch from the other panel. */
export function PanelTabBar(props: PanelTabBarProps) {
  const { tabs, activeTab, onTabChange, onTabClose, addableTabs, onAddTab } = props;
  const { t } = useTranslation('transcript');
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab that becomes the current one comes into sight
  useEffect(() => {
    // The current tab is found by the aria-pressed attribute set on its button below, so changing
    // that attribute also stops the scrolling. With 'nearest' a tab that is already in view
    // doesn't move.
    row.current
      ?.querySelector('[aria-pressed="true"]')
      ?.scrollIntoView({ inline: 'nearest', block: 'nearest' });
  }, [activeTab]);
  // The wheel's vertical turn moves the row sideways, as its scrollbar is hidden. The close button
  // is a sibling of the tab's button, because a button can't hold another one. It is hidden by
  // opacity and stays in the page, so the Tab key can still reach it and make it visible.
  return (
    <div className="flex h-10 shrink-0 items-center gap-0.5 px-1.5">
      <div
        ref={row}
        onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy({ left: deltaY })}
        className="faded-row flex min-w-0 gap-0.5 overflow-x-auto p-0.5 [scrollbar-width:none]"
      >
        {tabs.map(({ key, closable }) => (
          <span key={key} className="group relative flex shrink-0">
            <button
              type="button"
              aria-pressed={key === activeTab}
              onClick={() => onTabChange(key)}
              className={cn(
                'h-7 whitespace-nowrap rounded-md px-4 font-medium text-[13px] transition-colors @max-xs:px-1.5',
                FOCUS_RING,
                key === activeTab
                  ? 'bg-accent text-accent-foreground'
                  : 'text-muted-foreground hover:text-foreground',
              )}
            >
              {t(DESK_TABS[key].label)}
            </button>
            {closable && (
              <button
                type="button"
                aria-label={`${t('closeTab')}: ${t(DESK_TABS[key].label)}`}
                onClick={() => onTabClose(key)}
                className={cn(
                  'absolute inset-y-0 right-0.5 my-auto grid size-3.5 place-content-center rounded-sm bg-accent text-muted-foreground opacity-0 hover:text-foreground focus-visible:opacity-100 group-focus-within:opacity-100 group-hover:opacity-100',
                  FOCUS_RING,
                )}
              >
                <X className="size-3" aria-hidden />
              </button>
            )}
          </span>
        ))}
      </div>
      {addableTabs.length > 0 && (
        <DropdownMenu>
          <Tooltip>
            <TooltipTrigger asChild>
              <DropdownMenuTrigger
                aria-label={t('addTab')}
                className={cn(
                  'grid size-7 shrink-0 place-content-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground',
                  FOCUS_RING,
                )}
              >
                <Plus className="size-4" aria-hidden />
              </DropdownMenuTrigger>
            </TooltipTrigger>
            <TooltipContent>{t('addTab')}</TooltipContent>
          </Tooltip>
          <DropdownMenuContent align="start">
            {addableTabs.map((tab) => (
              <DropdownMenuItem key={tab.key} onSelect={() => onAddTab(tab.key)}>
                <AddableTabLabel tab={tab} />
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      )}
    </div>
  );
}

/**
 * Also exported, so that another menu can show the same label. The badge appears only for a tab
 * with fromOtherPanel set, where choosing it moves the tab here.
 */
export function AddableTabLabel({ tab }: { tab: AddableTab }) {
  const { t } = useTranslation('transcript');
  return (
    <>
      {t(DESK_TABS[tab.key].label)}
      {tab.fromOtherPanel && (
        <Badge variant="secondary" className="ml-auto gap-1 font-normal">
          <Undo2 className="size-3" aria-hidden />
          {t('moveTabHere')}
        </Badge>
      )}
    </>
  );
}
