import type { GrowingTranslation } from '../text-table.ts';
import type { enMemo } from './en.ts';

export const esMemo: GrowingTranslation<typeof enMemo> = {};
