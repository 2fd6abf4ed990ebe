/*
 * Connects requests from windows to the code that writes summaries, and passes the outcome back.
 * Background summaries are started without handing their result to the caller, speaker summaries
 * return theirs, and a streamed summary answers at its start while the rest arrives as events.
 */
import type { SummaryRequest } from '#bridge/contract/note-components.ts';
import { runForNoPage } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { SummaryStartResult } from '#shared/notes/summary.ts';
import { generateNoteSpeakerSummaries } from './speaker-summaries/speaker-summaries.ts';
import { offerAutoSummary, summarizeInBackground } from './summaries/auto-summary.ts';
import { startNoteSummary } from './summaries/note-summary.ts';
import { emitSummaryEvent } from './summaries/summary-writer.ts';

/** What windows may ask of texts that a model writes from notes. */
export function setupNoteAiHandlers(): void {
  createDomainHandlers('autoSummary', {
    summarizeNow: (_caller, noteId) => runForNoPage(() => void summarizeInBackground(noteId, true)),
  });
  createDomainHandlers('speakerSummaries', {
    generate: (_caller, noteId, options) => generateNoteSpeakerSummaries(noteId, options),
  });
}

/** Answers once the summary begins; every window sees it being written. */
export async function streamNoteSummary(request: SummaryRequest): Promise<SummaryStartResult> {
  const { result, completion } = await startNoteSummary(request, { emit: emitSummaryEvent });
  // Not awaited, so the caller gets its answer while the summary is still being written. The offer
  // follows only a summary that was saved.
  void completion.then(({ saved }) => {
    if (saved) offerAutoSummary(request.noteId);
  });
  return result;
}
