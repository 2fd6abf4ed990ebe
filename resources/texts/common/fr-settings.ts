import type { GrowingTranslation } from '../text-table.ts';
import type { enSettings } from './en-settings.ts';

export const frSettings: GrowingTranslation<typeof enSettings> = {};
