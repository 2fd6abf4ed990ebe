import type { GrowingTranslation } from '../text-table.ts';
import type { enGeneral } from './en-general.ts';

export const jaGeneral: GrowingTranslation<typeof enGeneral> = {};
