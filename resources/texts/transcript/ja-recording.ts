/*
 * Holds an empty Japanese table that is typed against the English recording table.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptRecording } from './en-recording.ts';

/**
 * Reading a key from this table yields undefined, because it has no entries.
 */
export const jaTranscriptRecording: GrowingTranslation<typeof enTranscriptRecording> = {};
