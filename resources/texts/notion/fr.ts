import type { GrowingTranslation } from '../text-table.ts';
import type { enNotion } from './en.ts';

export const frNotion: GrowingTranslation<typeof enNotion> = {};
