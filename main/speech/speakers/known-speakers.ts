import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import { canonicalSpeakerId } from '#shared/transcript/speakers.ts';
import { getVoiceprintsOfNote } from './speaker-store.ts';
import { matchRecording } from './voice-matching.ts';

/** In the same room a few words tell more than they would between two days; less than this tells nothing. */
const SHORTEST_SECONDS = 1.5;

/**
 * Whom a further recording of a note has heard again: the note's speakers by the ids that the recogniser gives them now.
 */
export async function findKnownSpeakers(
  noteId: string,
  voices: readonly SessionSpeakerProfile[] = [],
  embeddingModel = '',
): Promise<Map<string, string>> {
  if (voices.length === 0) return new Map();
  const known = await getVoiceprintsOfNote(noteId, embeddingModel);
  const matches = matchRecording(
    voices.map(({ speaker, embedding, ...voice }) => ({
      ...voice,
      speakerId: speaker,
      embedding: Float32Array.from(embedding),
    })),
    known.map(({ speakerId, ...print }) => ({
      profileId: canonicalSpeakerId(speakerId),
      isMe: false,
      exemplars: [{ ...print, source: 'confirmed' }],
    })),
    SHORTEST_SECONDS,
  );
  return new Map(matches.map(({ speakerId, profileId }) => [speakerId, profileId]));
}
