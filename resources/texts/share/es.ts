import type { GrowingTranslation } from '../text-table.ts';
import type { enShare } from './en.ts';

export const esShare: GrowingTranslation<typeof enShare> = {};
