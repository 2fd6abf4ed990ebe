import type { SpeakerProfile, SpeakerRecognitionState } from '#bridge/contract/speaker-profiles.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import {
  getSpeakerNames,
  getSpeakersShownAs,
  renameSpeakersShownAs,
  setSpeakerColorHue,
  setSpeakerDisplayName,
} from '#main/notes/transcripts/transcript-store.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import { cutText } from '#shared/texts/cut-text.ts';
import { MAX_SPEAKER_NAME_LENGTH } from '#shared/transcript/speaker-settings.ts';
import { canonicalSpeakerId, hueFromId, resolveSpeakerName } from '#shared/transcript/speakers.ts';
import {
  ensureMeProfile,
  findProfilesNamed,
  findVoiceprintRow,
  getGalleries,
  getLinkedNoteIds,
  getProfile,
  getRecognitionRows,
  linkVoiceprint,
  replaceVoiceprintsForNote,
  setProfileName,
  setSuggestion,
  unlinkVoiceprint,
} from './speaker-store.ts';
import { type MatchDecision, matchRecording } from './voice-matching.ts';

/**
 * Remembers how a note's speakers sound, and says who they may be. `wholeNote`: the note was written down anew, so
 * whatever was known of its speakers is about lines that are gone. `known` speakers were heard again: their prints and
 * links stay.
 */
export async function processFinalizedRecording(
  noteId: string,
  voices: readonly SessionSpeakerProfile[] | undefined,
  embeddingModel: string | undefined,
  options: { wholeNote?: boolean; known?: ReadonlySet<string> } = {},
): Promise<void> {
  if (!voices?.length || !embeddingModel) return;
  const voiceprints = voices
    .filter(({ speaker }) => !options.known?.has(speaker))
    .map(({ speaker, embedding, duration, cohesion }) => ({
      speakerId: speaker,
      embedding: Float32Array.from(embedding),
      duration,
      cohesion,
    }));
  // The note itself may be the only one in which somebody was named.
  const galleriesBefore = options.wholeNote ? await getGalleries(embeddingModel) : undefined;
  await replaceVoiceprintsForNote(noteId, voiceprints, embeddingModel, options);
  const known = options.wholeNote ? new Set() : await linkNamedSpeakers(noteId, voices);
  const galleries = galleriesBefore ?? (await getGalleries(embeddingModel));
  const hasProfiles = galleries.some(({ exemplars }) => exemplars.length > 0);
  const decisions = hasProfiles ? matchRecording(voiceprints, galleries) : [];
  const outcome = await applyMatches(
    noteId,
    decisions.filter(({ speakerId }) => !known.has(speakerId)),
  );
  trackEvent('speaker_recognition_ran', {
    note_id: noteId,
    speakers: voiceprints.length,
    suggestions: outcome.suggestions,
    me_auto_assigned: outcome.isMeAssigned,
    has_profiles: hasProfiles,
  });
}

/** Whom the user gave a profile while the recording ran had no voiceprint yet to link it to. */
async function linkNamedSpeakers(
  noteId: string,
  voices: readonly { speaker: string }[],
): Promise<ReadonlySet<string>> {
  const linked = new Set<string>();
  const names = Object.values((await getSpeakerNames(noteId)) ?? {});
  for (const { id, name } of await findProfilesNamed(names)) {
    const shown = await getSpeakersShownAs(noteId, name, hueFromId(id));
    for (const { speaker } of voices) {
      if (!shown.includes(canonicalSpeakerId(speaker))) continue;
      // A link of an earlier recording says itself whether the user made it.
      const isLinked = (await findVoiceprintRow(noteId, speaker))?.profile_id;
      if (!isLinked) await linkVoiceprint(noteId, speaker, id, 'confirmed');
      linked.add(speaker);
    }
  }
  return linked;
}

/** Only the user's own name is put there without asking, and never over another. */
async function applyMatches(noteId: string, decisions: readonly MatchDecision[]) {
  const outcome = { suggestions: 0, isMeAssigned: false };
  if (decisions.length === 0) return outcome;
  const me = await ensureMeProfile();
  const names = (await getSpeakerNames(noteId)) ?? {};
  for (const { speakerId, profileId, kind } of decisions) {
    const isFree = resolveSpeakerName(speakerId, names) === undefined;
    if (kind === 'auto' && profileId === me.id && me.name.trim() && isFree) {
      await linkVoiceprint(noteId, speakerId, profileId, 'auto');
      await showAs(noteId, speakerId, me);
      outcome.isMeAssigned = true;
    } else {
      await setSuggestion(noteId, speakerId, profileId);
      outcome.suggestions++;
    }
  }
  return outcome;
}

async function showAs(
  noteId: string,
  speakerId: string,
  { id, name }: Pick<SpeakerProfile, 'id' | 'name'>,
): Promise<void> {
  if (name.trim()) await setSpeakerDisplayName(noteId, speakerId, name);
  await setSpeakerColorHue(noteId, speakerId, hueFromId(id));
}

export async function getRecognitionState(noteId: string): Promise<SpeakerRecognitionState> {
  const state: SpeakerRecognitionState = { suggestions: [], autoAssigned: [], assigned: [] };
  for (const row of await getRecognitionRows(noteId)) {
    const speakerId = canonicalSpeakerId(row.speaker_id);
    const { profile_id, source, suggested_profile_id, suggestion_dismissed, suggested_name } = row;
    if (profile_id !== null) {
      state.assigned.push({ speakerId, profileId: profile_id });
      if (source === 'auto') state.autoAssigned.push(speakerId);
    } else if (suggested_profile_id !== null && !suggestion_dismissed && suggested_name?.trim()) {
      state.suggestions.push({ speakerId, profileId: suggested_profile_id, profileName: suggested_name });
    }
  }
  return state;
}

export async function assignProfileToSpeaker(
  noteId: string,
  speakerId: string,
  profileId: string,
): Promise<void> {
  const profile = await getProfile(profileId);
  if (!profile) throw new Error(`Unknown speaker profile: ${profileId}`);
  const row = await findVoiceprintRow(noteId, speakerId);
  await linkVoiceprint(noteId, row?.speaker_id ?? speakerId, profileId, 'confirmed');
  trackEvent('speaker_profile_assigned', {
    note_id: noteId,
    source: row?.suggested_profile_id === profileId ? 'suggestion' : 'pick',
    has_voiceprint: row !== null,
    is_me: profile.isMe,
  });
  await showAs(noteId, speakerId, profile);
}

/** The voice was another's, so what the profile gave the speaker in the note goes with the link. */
export async function unassignSpeaker(noteId: string, speakerId: string): Promise<void> {
  const profileId = (await findVoiceprintRow(noteId, speakerId))?.profile_id;
  if (!profileId) return;
  const profile = await getProfile(profileId);
  await unlinkVoiceprint(noteId, speakerId);
  const shown = resolveSpeakerName(speakerId, (await getSpeakerNames(noteId)) ?? {});
  if (shown !== undefined && shown !== profile?.name) return;
  await setSpeakerDisplayName(noteId, speakerId, '');
  await setSpeakerColorHue(noteId, speakerId, null);
}

/** A name of its own says that the speaker is not who the voice was taken for. */
export async function renameSpeakerForNote(
  noteId: string,
  speakerId: string,
  name: string | null | undefined,
): Promise<void> {
  const profileId = (await findVoiceprintRow(noteId, speakerId))?.profile_id;
  const profile = profileId ? await getProfile(profileId) : null;
  if (profile && profile.name !== name?.trim()) await unassignSpeaker(noteId, speakerId);
  await setSpeakerDisplayName(noteId, speakerId, name ?? '');
}

/** As transcripts keep names, so that a speaker is found by the name of the profile. */
export function toProfileName(name: string): string {
  return cutText(name.trim(), MAX_SPEAKER_NAME_LENGTH, '');
}

/** In all notes or in none. Answers those whose transcripts show it. */
export async function renameProfile(profileId: string, name: string): Promise<string[]> {
  const newName = toProfileName(name);
  if (!newName) throw new Error('Profile name must not be empty');
  return getDataStore().writeTransaction(() => showProfileAs(profileId, newName));
}

async function showProfileAs(profileId: string, newName: string): Promise<string[]> {
  const previousName = (await getProfile(profileId))?.name.trim();
  await setProfileName(profileId, newName);
  const linked = await getLinkedNoteIds(profileId);
  for (const noteId of linked) {
    for (const { speaker_id, profile_id } of await getRecognitionRows(noteId)) {
      if (profile_id === profileId) await showAs(noteId, speaker_id, { id: profileId, name: newName });
    }
  }
  if (!previousName || previousName === newName) return linked;
  const shown = await renameSpeakersShownAs(previousName, hueFromId(profileId), newName);
  return [...new Set([...linked, ...shown])];
}
