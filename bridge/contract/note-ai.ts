import * as v from 'valibot';
import type { AutoSummaryNotice, SpeakerSummariesResult } from '#shared/notes/summary.ts';
import { accountData, operation } from './operation.ts';

const noteId = v.string();

/** Summaries that Orvo makes by itself once a note is recorded. Those that the user asks for: `noteComponents`. */
export const autoSummaryOperations = accountData({
  /** In place of the summary that the note has. Answers at once; the events of summaries tell the rest. */
  summarizeNow: operation([noteId]).answers<void>(),
});

export interface AutoSummaryEvents {
  notice: AutoSummaryNotice;
}

/** What each speaker of a note said, in a few points; they lie beside the transcript, in its metadata. */
export const speakerSummariesOperations = accountData({
  generate: operation([
    noteId,
    v.optional(v.object({ quotaHandling: v.optional(v.picklist(['dialog', 'notice', 'silent'])) })),
  ]).answers<SpeakerSummariesResult>(),
});
