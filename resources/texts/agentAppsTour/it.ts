import type { GrowingTranslation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const itAgentAppsTour: GrowingTranslation<typeof enAgentAppsTour> = {};
