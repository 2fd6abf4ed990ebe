import type { GrowingTranslation } from '../text-table.ts';
import type { enChat } from './en.ts';

export const deChat: GrowingTranslation<typeof enChat> = {};
