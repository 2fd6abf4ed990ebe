import type { GrowingTranslation } from '../text-table.ts';
import type { enGeneral } from './en-general.ts';

export const itGeneral: GrowingTranslation<typeof enGeneral> = {};
