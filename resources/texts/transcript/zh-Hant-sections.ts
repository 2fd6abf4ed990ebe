import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

export const zhHantTranscriptSections: GrowingTranslation<typeof enTranscriptSections> = {};
