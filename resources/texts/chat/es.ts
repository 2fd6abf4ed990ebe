import type { GrowingTranslation } from '../text-table.ts';
import type { enChat } from './en.ts';

export const esChat: GrowingTranslation<typeof enChat> = {};
