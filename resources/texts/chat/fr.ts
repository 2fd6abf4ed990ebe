import type { GrowingTranslation } from '../text-table.ts';
import type { enChat } from './en.ts';

export const frChat: GrowingTranslation<typeof enChat> = {};
