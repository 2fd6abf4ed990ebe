/*
 * Tells callers of the transcriptGaps domain which stretches of a note's recording have no text
 * and what they wait for, reading the gaps afresh for each request.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import { resolveTranscriptionApiEnabled } from '#main/speech/transcription-mode.ts';
import type { TranscriptGaps } from '#shared/recording/transcript-gap-notice.ts';

/** What of a note's recording isn't written down, and what that waits for. */
export async function getTranscriptGapState(noteId: string): Promise<TranscriptGaps> {
  const gaps = await listTranscriptGaps(noteId);
  if (gaps.length === 0) return { gaps: [], progress: null, wait: null };
  const isFilledByUser = !resolveTranscriptionApiEnabled();
  // Without the transcription API the answer is "manual", whatever the gaps say. Otherwise the
  // first gap that has a wait speaks for all of them.
  return {
    gaps: gaps.map(({ startMs, endMs }) => ({ startMs, endMs })),
    // Nothing fills gaps yet.
    progress: null,
    wait: isFilledByUser ? 'manual' : (gaps.find(({ wait }) => wait)?.wait ?? null),
  };
}

export function setupTranscriptGapHandlers(): void {
  createDomainHandlers('transcriptGaps', { getState: (_caller, noteId) => getTranscriptGapState(noteId) });
}
