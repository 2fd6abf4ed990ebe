/*
 * Connects the speaker requests of windows to the functions that carry them out. The handlers hold
 * no state and ignore the caller; they only pass arguments on, in the same order, and return the
 * result.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import {
  assignProfileToSpeaker,
  getRecognitionState,
  renameProfile,
  renameSpeakerForNote,
  toProfileName,
  unassignSpeaker,
} from './speaker-recognition.ts';
import {
  createProfile,
  deleteProfile,
  dismissSuggestion,
  getLinkedRecordings,
  listProfiles,
} from './speaker-store.ts';

/** What windows may ask about the voices that Orvo knows. */
export function setupSpeakerProfileHandlers(): void {
  createDomainHandlers('speakerProfiles', {
    list: () => listProfiles(),
    // The name goes through the conversion here, before the store sees it; renaming hands the raw
    // name to the recognition module instead.
    create: (_caller, name) => createProfile(toProfileName(name)),
    rename: (_caller, profileId, name) => renameProfile(profileId, name),
    delete: (_caller, profileId) => deleteProfile(profileId),
    getLinkedRecordings: (_caller, profileId) => getLinkedRecordings(profileId),
    getRecognitionState: (_caller, noteId) => getRecognitionState(noteId),
    // Imported on the first request, so that startup doesn't load this module here; later requests
    // get the cached module.
    getVoiceMap: async () => (await import('./voice-map.ts')).getVoiceMap(),
    assignToSpeaker: (_caller, noteId, speakerId, profileId) =>
      assignProfileToSpeaker(noteId, speakerId, profileId),
    unassignSpeaker: (_caller, noteId, speakerId) => unassignSpeaker(noteId, speakerId),
    renameSpeakerForNote: (_caller, noteId, speakerId, name) => renameSpeakerForNote(noteId, speakerId, name),
    dismissSuggestion: (_caller, noteId, speakerId) => dismissSuggestion(noteId, speakerId),
  });
}
