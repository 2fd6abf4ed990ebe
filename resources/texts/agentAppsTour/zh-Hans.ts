import type { GrowingTranslation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const zhHansAgentAppsTour: GrowingTranslation<typeof enAgentAppsTour> = {};
