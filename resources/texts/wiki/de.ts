import type { GrowingTranslation } from '../text-table.ts';
import type { enWiki } from './en.ts';

export const deWiki: GrowingTranslation<typeof enWiki> = {};
