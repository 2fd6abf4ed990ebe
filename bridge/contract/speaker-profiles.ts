import * as v from 'valibot';
import { accountDomain, named, operation } from './operation.ts';

/** A voice that is known over notes. */
export interface SpeakerProfile {
  id: string;
  /** The user's own may have none yet. */
  name: string;
  isMe: boolean;
}

export interface SpeakerProfileSummary extends SpeakerProfile {
  /** Speakers of notes that are linked to it, and how many seconds they spoke. */
  recordingCount: number;
  totalDuration: number;
}

/** "confirmed" by the user, or "auto": recognised as the user's own voice. */
export type SpeakerLinkSource = 'confirmed' | 'auto';

export interface LinkedRecording {
  noteId: string;
  /** "" once the note is deleted. */
  noteTitle: string;
  speakerId: string;
  source: SpeakerLinkSource | null;
  /** In seconds. */
  duration: number;
  createdAt: string;
}

/** What is known of a note's speakers, by their canonical ids. */
export interface SpeakerRecognitionState {
  suggestions: { speakerId: string; profileId: string; profileName: string }[];
  autoAssigned: string[];
  assigned: { speakerId: string; profileId: string }[];
}

export interface VoiceMapPoint {
  noteId: string;
  speakerId: string;
  noteTitle: string;
  /** Both from 0 to 1. */
  x: number;
  y: number;
  /** In seconds. */
  duration: number;
  cohesion: number;
  profileId: string | null;
  source: SpeakerLinkSource | null;
  suggestedProfileId: string | null;
  /** To the suggested profile; -1 when nothing of it can be compared, null without a suggestion. */
  suggestionSimilarity: number | null;
}

export interface VoiceMap {
  points: VoiceMapPoint[];
  /** Null when no voice was ever heard. */
  modelId: string | null;
}

const noteId = named('noteId', v.string());
const speakerId = named('speakerId', v.string());
const name = named('name', v.string());
const profileId = named('profileId', v.string());

export const speakerProfiles = accountDomain().operations({
  list: operation([]).answers<SpeakerProfileSummary[]>(),
  create: operation([name]).answers<SpeakerProfile>(),
  /** Answers the ids of the notes whose transcripts show the new name. */
  rename: operation([profileId, name]).answers<string[]>(),
  delete: operation([profileId]).answers<void>(),
  /** Newest first. */
  getLinkedRecordings: operation([profileId]).answers<LinkedRecording[]>(),
  getRecognitionState: operation([noteId]).answers<SpeakerRecognitionState>(),
  getVoiceMap: operation([]).answers<VoiceMap>(),
  assignToSpeaker: operation([noteId, speakerId, profileId]).answers<void>(),
  unassignSpeaker: operation([noteId, speakerId]).answers<void>(),
  /** Null takes the name away. */
  renameSpeakerForNote: operation([noteId, speakerId, v.nullish(name)]).answers<void>(),
  dismissSuggestion: operation([noteId, speakerId]).answers<void>(),
});
