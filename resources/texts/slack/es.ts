import type { GrowingTranslation } from '../text-table.ts';
import type { enSlack } from './en.ts';

export const esSlack: GrowingTranslation<typeof enSlack> = {};
