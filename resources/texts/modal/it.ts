import type { GrowingTranslation } from '../text-table.ts';
import type { enModal } from './en.ts';

export const itModal: GrowingTranslation<typeof enModal> = {};
