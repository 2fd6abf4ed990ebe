import type { GrowingTranslation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

export const jaSync: GrowingTranslation<typeof enSync> = {};
