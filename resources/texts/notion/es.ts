import type { GrowingTranslation } from '../text-table.ts';
import type { enNotion } from './en.ts';

export const esNotion: GrowingTranslation<typeof enNotion> = {};
