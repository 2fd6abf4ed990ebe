import type { GrowingTranslation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

export const zhHansHubSpot: GrowingTranslation<typeof enHubSpot> = {};
