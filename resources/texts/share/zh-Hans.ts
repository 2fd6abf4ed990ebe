import type { GrowingTranslation } from '../text-table.ts';
import type { enShare } from './en.ts';

export const zhHansShare: GrowingTranslation<typeof enShare> = {};
