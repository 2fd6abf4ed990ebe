import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

export const deTranscriptSpeakers: GrowingTranslation<typeof enTranscriptSpeakers> = {};
