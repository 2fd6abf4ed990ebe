import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { SavedTranscriptHandlers } from '#main/speech/recording/operations.ts';
import { cancelBackgroundJob, getAccountBackgroundJob } from './jobs/background-job.ts';

const refused = { success: false, errorCode: 'unavailable' } as const;

/** Work on saved transcripts. None of it exists yet: windows don't offer it, and whoever asks is refused. */
export const savedTranscriptHandlers: SavedTranscriptHandlers = {
  retranscribeNote: () => refused,
  diarizeNoteTranscript: () => refused,
  translateNoteTranscript: () => refused,
};

export function setupBackgroundTranscriptionHandlers(): void {
  createDomainHandlers('backgroundTranscription', {
    getActive: () => getAccountBackgroundJob(),
    async cancel(_caller, jobId) {
      await cancelBackgroundJob(jobId);
      return { success: true };
    },
  });
}
