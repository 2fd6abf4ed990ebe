import type { GrowingTranslation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const esAgentAppsTour: GrowingTranslation<typeof enAgentAppsTour> = {};
