import type { CSSProperties } from 'react';

/** In the order in which they are offered. */
export const DEFAULT_FOLDER_HUES: readonly number[] = [25, 55, 90, 145, 195, 250, 295, 350];

export const MIN_CUSTOM_HUE = 0;
export const MAX_CUSTOM_HUE = 359;

/** A typed or dragged value as a hue that can be kept. */
export function clampCustomHue(value: number): number {
  return Math.min(MAX_CUSTOM_HUE, Math.max(MIN_CUSTOM_HUE, Math.round(value)));
}

/** A stored hue as the colour picker shows it: hues go round. */
export function normalizeFolderHue(hue: number): number {
  const turns = MAX_CUSTOM_HUE + 1;
  return ((Math.round(hue) % turns) + turns) % turns;
}

/** A new folder gets a colour of its own, so that it is told from its neighbours. */
export function randomFolderHue(): number {
  return DEFAULT_FOLDER_HUES[Math.floor(Math.random() * DEFAULT_FOLDER_HUES.length)] ?? MIN_CUSTOM_HUE;
}

/** What the classes `folder-tint-bg` and `folder-tint-fg` paint with. All hues come out equally light. */
export function getFolderColorStyle(hue: number): CSSProperties {
  return {
    '--folder-color': `oklch(0.68 0.13 ${hue})`,
    '--folder-color-dark': `oklch(0.72 0.115 ${hue})`,
  } as CSSProperties;
}
