/*
 * Hands requests about audio files and saved transcripts on to the modules that do the work, which
 * are loaded by dynamic import when a request needs them. The caller argument isn't used by any
 * handler here. A second set, registered under 'backgroundTranscription', reads the account's job
 * and cancels one by its id.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { SavedTranscriptHandlers } from '#main/speech/recording/operations.ts';
import { cancelBackgroundJob, getAccountBackgroundJob } from './jobs/background-job.ts';

// Loaded with the first of them: a start has no time for it.
const importing = () => import('./imports/audio-import.ts');
const savedNotes = () => import('./saved/note-job.ts');

/** Work on files and saved transcripts. */
export const savedTranscriptHandlers: SavedTranscriptHandlers = {
  transcribeAudioFiles: async (_caller, request) => (await importing()).startAudioImport(request),
  transcribeAudioFile: async (_caller, file) => (await importing()).startSingleFileImport(file),
  // Takes `noteId` out of the request and passes it as the target; what is left is the file.
  transcribeAudioFileToNote: async (_caller, { noteId, ...file }) =>
    (await importing()).startSingleFileImport(file, { kind: 'existing-note', noteId }),
  retranscribeNote: async (_caller, noteId, language) =>
    (await savedNotes()).retranscribeNote(noteId, language),
  diarizeNoteTranscript: async (_caller, noteId) => (await savedNotes()).diarizeNoteTranscript(noteId),
  async translateNoteTranscript(_caller, noteId, targetLanguage, options) {
    const { translateNoteTranscript } = await import('./saved-translation.ts');
    return translateNoteTranscript(noteId, targetLanguage, options);
  },
};

export function setupBackgroundTranscriptionHandlers(): void {
  createDomainHandlers('backgroundTranscription', {
    getActive: () => getAccountBackgroundJob(),
    // Success says that the cancel went through without an error; a failure rejects instead.
    async cancel(_caller, jobId) {
      await cancelBackgroundJob(jobId);
      return { success: true };
    },
  });
}
