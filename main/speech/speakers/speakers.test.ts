/*
 * Runs speaker recognition against a test library with four notes, from heard voices to links,
 * suggestions and shown names. Apart from the first test, which listens to a real lecture, voices
 * are made up as points on the unit circle, so the cosine similarity of two voices is the cosine
 * of the angle between them. Most state is built up in order within a test: hearing a note stores
 * its voiceprints, assigning a profile makes them exemplars, and the next note heard is matched
 * against those. The last two tests cover the matching rules and the voice map.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { getSpeakerNames, replaceEntries } from '#main/notes/transcripts/transcript-store.ts';
import { HelperPipeline } from '#platform/speech/pipeline.ts';
import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import { OWN_SPEECH_MODELS, readLecture } from '#tests/lecture.ts';
import {
  assignProfileToSpeaker,
  getRecognitionState,
  processFinalizedRecording,
  renameProfile,
  renameSpeakerForNote,
  unassignSpeaker,
} from './speaker-recognition.ts';
import {
  createProfile,
  deleteProfile,
  dismissSuggestion,
  ensureMeProfile,
  findVoiceprintRow,
  getLinkedRecordings,
  listProfiles,
} from './speaker-store.ts';
import { getVoiceMap } from './voice-map.ts';
import { matchRecording, type VoiceprintGallery } from './voice-matching.ts';
import { normalizeToUnitSquare } from './voice-projection.ts';

let library: TestLibrary;
beforeEach(async () => {
  library = createTestLibrary();
  for (const id of ['first', 'second', 'third', 'fourth']) {
    await library.addNote(id);
    await replaceEntries(id, [{ createdAt: 1, segments: [{ start: 0, end: 1000, text: 'Hello.' }] }]);
  }
});
afterEach(() => library.remove());

/** A made-up voice: those with near angles sound alike. */
const voice = (speaker: string, angle: number, duration = 30): SessionSpeakerProfile => ({
  speaker,
  embedding: [Math.cos(angle), Math.sin(angle)],
  duration,
  cohesion: 0.9,
});
/**
 * The model name is the same for all these calls, since voiceprints are compared within one model
 * only.
 */
const hear = (noteId: string, voices: SessionSpeakerProfile[], options = {}) =>
  processFinalizedRecording(noteId, voices, 'model', options);

test('knows real voices again in the next lecture', async () => {
  const { samples } = readLecture();
  const pipeline = await HelperPipeline.load({
    ...OWN_SPEECH_MODELS,
    whisperModelPath: undefined,
    diarizationOnly: true,
  });
  const listen = async (noteId: string, from: number, to: number) => {
    const session = pipeline.createSession();
    // Pushes the sound in slices of 16,000 samples, one for each step of the count: from 70 to 110
    // that makes 40 slices.
    for (let second = from; second < to; second++) {
      await session.push(samples.slice(second * 16_000, (second + 1) * 16_000));
    }
    const { speakerProfiles, speakerEmbeddingModel } = await session.finalize();
    await session.close();
    await processFinalizedRecording(noteId, speakerProfiles, speakerEmbeddingModel);
  };
  try {
    // The lecturer begins.
    await listen('first', 0, 50);
    // Naming comes after the first recording was processed, so the links reach stored voiceprints
    // and can serve as exemplars for the second.
    for (const [speaker, name] of [
      ['SPEAKER_00', 'Ms Reed'],
      ['SPEAKER_01', 'Tom'],
    ] as const) {
      await assignProfileToSpeaker('first', speaker, (await createProfile(name)).id);
    }
    // The student begins.
    await listen('second', 70, 110);
  } finally {
    pipeline.close();
  }
  const { suggestions } = await getRecognitionState('second');
  // The labels are swapped against the first note, where SPEAKER_00 was Ms Reed. This shows that
  // people are found by voice and not by label.
  expect(suggestions.map(({ speakerId, profileName }) => [speakerId, profileName])).toEqual([
    ['SPEAKER_00', 'Tom'],
    ['SPEAKER_01', 'Ms Reed'],
  ]);
});

test('a speaker who was named while the recording ran is known by their voice from its end on', async () => {
  const kim = await createProfile('Kim');
  // There is no voiceprint yet, so this sets just the name and colour in the note; the link has to
  // follow when the recording ends.
  await assignProfileToSpeaker('first', 'SPEAKER_01', kim.id);
  // Has the same name but not the colour of the profile, so this speaker must not be linked to
  // Kim.
  await renameSpeakerForNote('first', 'SPEAKER_00', 'Kim');
  await hear('first', [voice('SPEAKER_00', 2), voice('SPEAKER_01', 0)]);
  expect(await getRecognitionState('first')).toEqual({
    assigned: [{ speakerId: 'SPEAKER_01', profileId: kim.id }],
    autoAssigned: [],
    suggestions: [],
  });
  // The same angle as Kim's voice gives a suggestion and no link, because Kim isn't the user's own
  // profile.
  await hear('second', [voice('SPEAKER_00', 0)]);
  expect((await getRecognitionState('second')).suggestions).toMatchObject([{ profileName: 'Kim' }]);
});

test('a further recording in a note leaves the voices of the earlier ones alone', async () => {
  const kim = await createProfile('Kim');
  // Stored as SPEAKER_0 and assigned below as SPEAKER_00, which has to reach the same row.
  await hear('first', [voice('SPEAKER_0', 0), voice('SPEAKER_01', 2)]);
  await assignProfileToSpeaker('first', 'SPEAKER_00', kim.id);
  // SPEAKER_02 is 0.1 from Kim's voice, a similarity of about 0.995, and is suggested. SPEAKER_01
  // at angle 2 has about -0.42 and is not.
  await hear('first', [voice('SPEAKER_01', 2), voice('SPEAKER_02', 0.1)]);
  expect(await getRecognitionState('first')).toEqual({
    assigned: [{ speakerId: 'SPEAKER_00', profileId: kim.id }],
    autoAssigned: [],
    suggestions: [{ speakerId: 'SPEAKER_02', profileId: kim.id, profileName: 'Kim' }],
  });
  // Nothing of a set is stored when it names a speaker twice.
  await expect(hear('first', [voice('SPEAKER_00', 0), voice('SPEAKER_00', 1)])).rejects.toThrow();
  // The failed set had already deleted the old row of SPEAKER_00 within its transaction; the link
  // is still there because that was rolled back.
  expect((await getRecognitionState('first')).assigned).toHaveLength(1);

  // Written down anew: who was named there can be named again with one press.
  await hear('first', [voice('SPEAKER_00', 2), voice('SPEAKER_01', 0)], { wholeNote: true });
  // Kim's one exemplar was in this very note. The suggestion is possible because the galleries are
  // read before the old voiceprints are deleted.
  expect(await getRecognitionState('first')).toEqual({
    assigned: [],
    autoAssigned: [],
    suggestions: [{ speakerId: 'SPEAKER_01', profileId: kim.id, profileName: 'Kim' }],
  });
  expect(await findVoiceprintRow('first', 'SPEAKER_02')).toBeNull();
});

test('puts only the user’s own name into a note, once it is sure, and never over another', async () => {
  const me = await ensureMeProfile();
  const hearMeIn = (noteId: string) => hear(noteId, [voice('SPEAKER_00', 0.05)]);
  // Nobody has an exemplar yet, so nothing is matched until the assignment that follows.
  await hearMeIn('first');
  await assignProfileToSpeaker('first', 'SPEAKER_00', me.id);
  await hearMeIn('second');
  // Confirmed once is not enough, and a profile without a name is nothing to suggest.
  expect(await findVoiceprintRow('second', 'SPEAKER_00')).toMatchObject({
    profile_id: null,
    suggested_profile_id: me.id,
  });
  expect((await getRecognitionState('second')).suggestions).toEqual([]);
  await assignProfileToSpeaker('second', 'SPEAKER_00', me.id);
  // The name is trimmed and written into the notes already linked, which had been given a colour
  // but no name.
  await renameProfile(me.id, ' Ana ');
  expect(await getSpeakerNames('first')).toEqual({ SPEAKER_00: 'Ana' });

  // Two confirmed recordings now stand behind the profile and it has a name, so the link is made
  // without asking.
  await hearMeIn('third');
  expect(await getRecognitionState('third')).toMatchObject({ autoAssigned: ['SPEAKER_00'], suggestions: [] });
  expect(await getSpeakerNames('third')).toEqual({ SPEAKER_00: 'Ana' });

  // Named before the voice is heard, so the speaker is no longer free and the same match ends as a
  // suggestion.
  await renameSpeakerForNote('fourth', 'SPEAKER_00', 'Guest');
  await hearMeIn('fourth');
  expect(await getRecognitionState('fourth')).toMatchObject({
    autoAssigned: [],
    suggestions: [{ profileName: 'Ana' }],
  });
  expect(await getSpeakerNames('fourth')).toEqual({ SPEAKER_00: 'Guest' });
});

test('links, suggestions and names follow what the user does with a profile', async () => {
  const kim = await createProfile('Kim');
  for (const noteId of ['first', 'second', 'third']) {
    await hear(noteId, [voice('SPEAKER_00', 0)]);
    await assignProfileToSpeaker(noteId, 'SPEAKER_00', kim.id);
  }
  await hear('fourth', [voice('SPEAKER_00', 0)]);
  // The fourth note has a suggestion but no link and doesn't show the name, so it is not among the
  // answers.
  expect(await renameProfile(kim.id, 'Kim Lee')).toEqual(['first', 'second', 'third']);
  await expect(renameProfile(kim.id, ' ')).rejects.toThrow('Profile name must not be empty');

  await unassignSpeaker('second', 'SPEAKER_00');
  // A name that differs from the profile's also removes the link, which is why one recording is
  // left for Kim Lee below.
  await renameSpeakerForNote('third', 'SPEAKER_00', 'Somebody else');
  expect(await Promise.all(['first', 'second', 'third'].map(getSpeakerNames))).toEqual([
    { SPEAKER_00: 'Kim Lee' },
    null,
    { SPEAKER_00: 'Somebody else' },
  ]);
  // Marks the note as deleted while its voiceprint stays: the recording is still listed, but
  // without a title.
  await library.store.execute("UPDATE lecture_notes SET deleted_at = 'now' WHERE id = 'first'");
  expect(await getLinkedRecordings(kim.id)).toMatchObject([{ noteId: 'first', noteTitle: '', duration: 30 }]);
  expect(await listProfiles()).toMatchObject([
    { isMe: true, recordingCount: 0, totalDuration: 0 },
    { name: 'Kim Lee', recordingCount: 1, totalDuration: 30 },
  ]);

  expect((await getRecognitionState('fourth')).suggestions).toHaveLength(1);
  await dismissSuggestion('fourth', 'SPEAKER_00');
  expect((await getRecognitionState('fourth')).suggestions).toEqual([]);
  await deleteProfile(kim.id);
  // Deleting the profile clears the suggestion and its dismissal, so the voice can be suggested to
  // somebody else.
  expect(await findVoiceprintRow('fourth', 'SPEAKER_00')).toMatchObject({
    suggested_profile_id: null,
    suggestion_dismissed: 0,
  });
  expect(await findVoiceprintRow('first', 'SPEAKER_00')).toMatchObject({ profile_id: null, source: null });
  await expect(assignProfileToSpeaker('first', 'SPEAKER_00', kim.id)).rejects.toThrow(
    `Unknown speaker profile: ${kim.id}`,
  );
});

test('gives each voice to one profile at most, and none that sounds like two', () => {
  // May use probe before its declaration, because it is first called after both are set.
  const gallery = (profileId: string, angle: number): VoiceprintGallery => ({
    profileId,
    isMe: false,
    exemplars: [{ ...probe('', angle), source: 'confirmed' }],
  });
  const probe = (speakerId: string, angle: number, duration = 30) => {
    const { embedding, cohesion } = voice(speakerId, angle);
    return { speakerId, embedding: Float32Array.from(embedding), duration, cohesion };
  };
  const match = (probes: ReturnType<typeof probe>[], ...galleries: VoiceprintGallery[]) =>
    matchRecording(probes, galleries).map(({ speakerId, profileId }) => `${speakerId} is ${profileId}`);

  const kim = gallery('Kim', 0);
  const brother = gallery('Kim’s brother', 0.46);
  const lee = gallery('Lee', 0.8);
  // Voice b is far from Kim, with a similarity of about 0.07, and Lee has no exemplars to compare
  // with.
  expect(match([probe('a', 0), probe('b', 1.5)], kim, { ...lee, exemplars: [] })).toEqual(['a is Kim']);
  // The voice is the same as Kim's, but two seconds are too little to go by.
  expect(match([probe('a', 0, 2)], kim)).toEqual([]);
  // Similarities of about 0.969 to Kim and 0.978 to the brother are too close to decide between.
  expect(match([probe('a', 0.25)], kim, brother)).toEqual([]);
  // Unless one of the two has been found already.
  expect(match([probe('a', 0.25), probe('b', 0)], kim, brother)).toEqual(['b is Kim', 'a is Kim’s brother']);
  // The better match takes the profile; the other voice gets its second best.
  expect(match([probe('a', 0.3), probe('b', 0)], kim, lee)).toEqual(['b is Kim', 'a is Lee']);
});

test('draws every voice of the latest model on a map that stays the same', async () => {
  expect(await getVoiceMap()).toEqual({ points: [], modelId: null });
  const kim = await createProfile('Kim');
  await processFinalizedRecording('first', [voice('SPEAKER_00', 0)], 'old model');
  await hear('second', [voice('SPEAKER_00', 0), voice('SPEAKER_01', 2), voice('SPEAKER_02', 3)]);
  // Three voices of the latest model are too few for a map, and the one of the old model doesn't
  // count towards them.
  expect(await getVoiceMap()).toEqual({ points: [], modelId: 'model' });
  await assignProfileToSpeaker('second', 'SPEAKER_00', kim.id);
  await hear('third', [voice('SPEAKER_00', 0.1), voice('SPEAKER_01', 2.1), voice('SPEAKER_02', 3.1)]);

  const { points } = await getVoiceMap();
  expect(points).toHaveLength(6);
  expect(points[0]).toMatchObject({ noteTitle: 'second', profileId: kim.id, suggestionSimilarity: null });
  // The fourth point is the first voice of the third note, 0.1 from Kim's exemplar, hence the
  // cosine of 0.1.
  expect(points[3]).toMatchObject({
    suggestedProfileId: kim.id,
    suggestionSimilarity: expect.closeTo(Math.cos(0.1)),
  });
  expect(Math.max(...points.map(({ x }) => x))).toBe(1);
  expect((await getVoiceMap()).points).toEqual(points);
  // Both x are 3, so there is no width to scale by and they become 0, while y from 1 to 5 is
  // stretched to 0 and 1.
  expect(
    normalizeToUnitSquare([
      [3, 1],
      [3, 5],
    ]),
  ).toEqual([
    { x: 0, y: 0 },
    { x: 0, y: 1 },
  ]);
});
