/*
 * Holds the Italian table for the slide viewer, still without texts.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enSlideViewer } from './en.ts';

export const itSlideViewer: GrowingTranslation<typeof enSlideViewer> = {};
