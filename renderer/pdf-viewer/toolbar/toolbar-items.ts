import type { AnnotationSaveStatus } from '../annotation-save.ts';

/** What moves into the toolbar's menu where there is no room for it; the first stays longest. */
const KEEP_ORDER = ['thumbnails', 'search', 'save', 'scrollMode'] as const;
export type ToolbarItem = (typeof KEEP_ORDER)[number];

const ITEM_WIDTHS: Record<ToolbarItem, number> = { thumbnails: 42, search: 42, save: 32, scrollMode: 42 };
/** What always stays. */
const RESERVED_WIDTH = 370;

export function getCollapsedToolbarItems(containerWidth?: number): ReadonlySet<ToolbarItem> {
  if (containerWidth === undefined) return new Set();
  let needed = RESERVED_WIDTH;
  const fitting = KEEP_ORDER.findIndex((item) => {
    needed += ITEM_WIDTHS[item];
    return needed > containerWidth;
  });
  return new Set(fitting < 0 ? [] : KEEP_ORDER.slice(fitting));
}

export const annotationSaveStatusText = {
  idle: 'autosaveIdle',
  pending: 'autosavePending',
  saving: 'autosaveSaving',
  saved: 'autosaveSaved',
  error: 'autosaveFailed',
} as const satisfies Record<AnnotationSaveStatus, string>;
