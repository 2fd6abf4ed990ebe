import type { GrowingTranslation } from '../text-table.ts';
import type { enMemo } from './en.ts';

export const zhHansMemo: GrowingTranslation<typeof enMemo> = {};
