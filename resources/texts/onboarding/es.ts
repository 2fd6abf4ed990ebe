/*
 * The Spanish onboarding table is empty; English stands in for missing texts.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enOnboarding } from './en.ts';

export const esOnboarding: GrowingTranslation<typeof enOnboarding> = {};
