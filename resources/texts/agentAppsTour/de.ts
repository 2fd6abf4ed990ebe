import type { GrowingTranslation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const deAgentAppsTour: GrowingTranslation<typeof enAgentAppsTour> = {};
