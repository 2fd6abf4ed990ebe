/*
 * The French onboarding table is empty; English stands in for missing texts.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enOnboarding } from './en.ts';

export const frOnboarding: GrowingTranslation<typeof enOnboarding> = {};
