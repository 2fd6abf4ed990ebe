/*
 * Supplies an Italian automation table without entries.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enAutomations } from './en-automations.ts';

/**
 * GrowingTranslation accepts this empty object, so texts can be added one by one.
 */
export const itAutomations: GrowingTranslation<typeof enAutomations> = {};
