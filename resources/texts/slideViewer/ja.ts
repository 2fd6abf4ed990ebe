/*
 * Holds the Japanese table for the slide viewer, still without texts.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enSlideViewer } from './en.ts';

export const jaSlideViewer: GrowingTranslation<typeof enSlideViewer> = {};
