/*
 * Registers the handlers of the 'study' domain, which pass each call on to a module imported on
 * demand. Renaming, deleting and generating run inside tellingOfChange, which sends a broadcast
 * afterwards. Listing the first page also starts leftover media uploads in the background.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';

// Loaded with the first of them: a start has no time for it.
const service = () => import('./study-service.ts');
const noteSources = () => import('./note-sources.ts');
const localMedia = () => import('./local-media.ts');
const generations = () => import('./running-generations.ts');

export function setupStudyHandlers(): void {
  createDomainHandlers('study', {
    async list(_caller, noteId, offset) {
      const result = await (await service()).listQuizzes(noteId, offset);
      // Somebody wants to see quizzes, and the network is there.
      if (result.ok && offset === 0) finishMediaUploads();
      // The uploads started above aren't waited for, so they neither hold up the list nor make it
      // fail.
      return result;
    },
    get: async (_caller, quizId) => (await service()).getQuiz(quizId),
    rename: (_caller, quizId, title) =>
      tellingOfChange(async () => (await service()).renameQuiz(quizId, title)),
    delete: (_caller, quizId) => tellingOfChange(async () => (await service()).deleteQuiz(quizId)),
    startAttempt: async (_caller, quizId, questionIndices) =>
      (await service()).startAttempt(quizId, questionIndices),
    submitAnswer: async (_caller, attemptId, submission) =>
      (await service()).submitAnswer(attemptId, submission),
    getSources: async (_caller, quizId) => (await service()).getSources(quizId),
    getMedia: async (_caller, quizId, name) => (await service()).loadMedia(quizId, name),
    getNoteAvailability: async () => (await import('./availability.ts')).readNoteAvailability(),
    getLocalFingerprints: async (_caller, noteIds) => (await noteSources()).readLocalFingerprints(noteIds),
    getLocalRecordingUrl: async (_caller, noteId) => (await localMedia()).getLocalRecordingUrl(noteId),
    // A document id that was left out becomes null, which findLocalPdf takes as the note's only
    // PDF.
    getLocalPdfPage: async (_caller, noteId, page, documentId) =>
      (await localMedia()).getLocalPdfPage(noteId, page, documentId ?? null),
    generate: ({ sender }, request) =>
      tellingOfChange(async () => (await generations()).generate(sender, request)),
    cancelGenerate: async (_caller, requestId) => (await generations()).cancelGeneration(requestId),
  });
}

async function tellingOfChange<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  try {
    return await work();
  } finally {
    // Stands in finally so that it goes out after a failure too: a generation that broke off may
    // still have left a quiz at the service. Without an account the id is null.
    safeBroadcast('study:changed', { accountId: getAccountOperationContext()?.accountId ?? null });
  }
}

function finishMediaUploads(): void {
  // The import happens inside the operation, so a module that fails to load ends in the same catch
  // as a failed upload.
  const finish = async () => (await import('./media-upload.ts')).finishMediaUploads();
  runAccountBackgroundOperation(finish).catch((error) =>
    console.error('[Study] media upload failed:', error),
  );
}
