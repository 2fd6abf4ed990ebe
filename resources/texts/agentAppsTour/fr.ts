import type { GrowingTranslation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const frAgentAppsTour: GrowingTranslation<typeof enAgentAppsTour> = {};
