import { clampTextFontSize, DEFAULT_TEXT_FONT_SIZE } from './text-size.ts';

/** What the viewer remembers in this window: where each PDF was left, and how the user last wrote and marked. */
export const TEXT_SIZE_KEY = 'slide-text-font-size';
export const TEXT_COLOR_KEY = 'slide-text-color';
export const HIGHLIGHT_COLOR_KEY = 'slide-highlight-color';

export const lastPageStorageKey = (documentKey: string) => `slide-last-page:${documentKey}`;

export function readLastPage(documentKey: string | undefined): number {
  if (!documentKey) return 1;
  return Number.parseInt(localStorage.getItem(lastPageStorageKey(documentKey)) ?? '', 10) || 1;
}

export function readStoredColor(key: string): string | undefined {
  const color = localStorage.getItem(key);
  return color && /^#[0-9a-f]{6}$/i.test(color) ? color : undefined;
}

export function readStoredTextFontSize(): number {
  const size = Number.parseInt(localStorage.getItem(TEXT_SIZE_KEY) ?? '', 10);
  return Number.isNaN(size) ? DEFAULT_TEXT_FONT_SIZE : clampTextFontSize(size);
}
