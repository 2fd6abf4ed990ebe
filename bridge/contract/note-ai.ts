import * as v from 'valibot';
import type { AutoSummaryNotice, SpeakerSummariesResult } from '#shared/notes/summary.ts';
import { accountDomain, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());

/** Summaries that Orvo makes by itself once a note is recorded. Those that the user asks for: `noteComponents`. */
export const autoSummary = accountDomain<AutoSummaryEvents>().operations({
  /** In place of the summary that the note has. Answers at once; the events of summaries tell the rest. */
  summarizeNow: operation([noteId]).answers<void>(),
});

export interface AutoSummaryEvents {
  notice: AutoSummaryNotice;
}

/** What each speaker of a note said, in a few points; they lie beside the transcript, in its metadata. */
export const speakerSummaries = accountDomain().operations({
  generate: operation([
    noteId,
    v.optional(v.object({ quotaHandling: v.optional(v.picklist(['dialog', 'notice', 'silent'])) })),
  ]).answers<SpeakerSummariesResult>(),
});
