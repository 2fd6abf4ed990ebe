import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { SavedTranscriptHandlers } from '#main/speech/recording/operations.ts';
import { cancelBackgroundJob, getAccountBackgroundJob } from './jobs/background-job.ts';

const refused = { success: false, errorCode: 'unavailable' } as const;
// Loaded with the first of them: a start has no time for it.
const importing = () => import('./imports/audio-import.ts');

/** Work on files and saved transcripts. What is refused doesn't exist yet, and windows don't offer it. */
export const savedTranscriptHandlers: SavedTranscriptHandlers = {
  transcribeAudioFiles: async (_caller, request) => (await importing()).startAudioImport(request),
  transcribeAudioFile: async (_caller, file) => (await importing()).startSingleFileImport(file),
  transcribeAudioFileToNote: async (_caller, { noteId, ...file }) =>
    (await importing()).startSingleFileImport(file, { kind: 'existing-note', noteId }),
  retranscribeNote: () => refused,
  diarizeNoteTranscript: () => refused,
  async translateNoteTranscript(_caller, noteId, targetLanguage, options) {
    const { translateNoteTranscript } = await import('./saved-translation.ts');
    return translateNoteTranscript(noteId, targetLanguage, options);
  },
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
