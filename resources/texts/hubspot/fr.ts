import type { GrowingTranslation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

export const frHubSpot: GrowingTranslation<typeof enHubSpot> = {};
