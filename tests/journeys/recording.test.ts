/*
 * Records played speech through window.api and holds what the note then stores against the known
 * words, speakers and times of the lecture. Each test makes its own notes, starts a recording for
 * a note id, plays the speech and reads the transcript component back as JSON. The program, the
 * speech file and the speaker profiles are shared by the tests. The last one kills the program
 * during a recording and, after a new start, reads the gap left in the transcript straight from
 * the SQLite database.
 */
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { beforeAll, expect, test } from 'vitest';
import { mediaAddress } from '#shared/media-address.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { cutLecture, readLecture, wordErrorRate } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

/** A student asks, the lecturer answers. */
const FROM = 18.2;
/**
 * In seconds of the lecture, so the cut lasts 10 seconds. Both bounds also select the expected
 * turns and shift their times to the start of the cut.
 */
const TO = 28.2;

const program = withProgram({ microphone: true, isShared: true });
let speech: string;

beforeAll(() => {
  speech = cutLecture(path.join(program.session.folder, 'speech.wav'), FROM, TO);
});

/**
 * The title is handed over as an argument because the function runs inside the page, where
 * variables of the test do not exist.
 */
const newNote = (title: string) =>
  program.page.evaluate(
    async (name) => (await window.api.lectureNotes.create({ title: name, lecture_date: '2026-03-02' })).id,
    title,
  );

/**
 * Gives an empty list as long as the note has no transcript, so it can be polled from the start of
 * a recording.
 */
async function transcriptOf(noteId: string): Promise<TranscriptEntry[]> {
  const [transcript] = await program.page.evaluate(
    (id) => window.api.noteComponents.getByType(id, 'transcript'),
    noteId,
  );
  return JSON.parse(transcript?.content_text ?? '[]');
}

const wordsOf = (entries: TranscriptEntry[]) =>
  entries.flatMap(({ segments = [] }) => segments.map(({ text }) => text)).join(' ');

test('what two people say stands in the note: the words, by whom, and when', async () => {
  const noteId = await newNote('Biology');
  await program.page.evaluate(() => {
    // Kept on the window because a later evaluate call cannot see this function's variables. The
    // listener is set before the recording starts, so the silence before the speech is caught too.
    const heard = new Set<boolean>();
    Object.assign(window, { heard });
    window.api.transcription.onAudioLevel(({ isSpeech }) => heard.add(isSpeech));
  });
  const started = await program.page.evaluate(
    (id) => window.api.transcription.startRecording({ noteId: id, lectureLanguage: 'en' }),
    noteId,
  );
  expect(started).toMatchObject({ success: true, recordingOffsetMs: 0, status: { phase: 'recording' } });
  const startedAt = started.status?.startedAt ?? 0;
  // Milliseconds from the start of the recording to the start of the playing, used below as part
  // of the delay the first words may have.
  const spokeFrom = Date.now() - startedAt;
  await program.microphone.play(speech);
  const spokeUntil = Date.now() - startedAt;
  await expect.poll(async () => (await transcriptOf(noteId)).length).toBeGreaterThan(0);
  const stopped = await program.page.evaluate(() => window.api.transcription.stopRecording());
  expect(stopped).toMatchObject({ success: true, status: { phase: 'idle', isRecording: false } });
  const heard = await program.page.evaluate(() => [...(window as unknown as { heard: Set<boolean> }).heard]);
  expect(heard.sort()).toEqual([false, true]);

  const entries = await transcriptOf(noteId);
  // Turns that reach over an edge of the cut are left out, as only part of them was played.
  const turns = readLecture().turns.filter((turn) => turn.from >= FROM && turn.to <= TO);
  expect(wordErrorRate(turns.map(({ text }) => text).join(' '), wordsOf(entries))).toBeLessThan(0.1);
  expect(entries.map(({ speaker }) => speaker)).toEqual(['SPEAKER_00', 'SPEAKER_01']);
  // The recording's time begins with its first sound, which a busy machine hears late, as it plays late. What is said
  // keeps its distances all the same.
  const playerMs = Math.max(0, spokeUntil - spokeFrom - (TO - FROM) * 1000);
  // How much later each entry begins than its turn in the cut. A turn at 22.0 belongs at 3800 ms;
  // an entry stored at 4100 gives 300. A missing entry counts as starting at 0.
  const [first = 0, ...others] = turns.map(
    (turn, index) => (entries[index]?.relativeStart ?? 0) - (turn.from - FROM) * 1000,
  );
  expect(first).toBeGreaterThan(-700);
  expect(first).toBeLessThan(spokeFrom + playerMs + 700);
  // The first delay is the measure for the others, so a late start as a whole passes but a drift
  // between the turns does not.
  for (const other of others) expect(Math.abs(other - first)).toBeLessThan(700);

  const address = await program.page.evaluate(async (id) => {
    const [recording] = await window.api.noteComponents.getByType(id, 'recording');
    const answer = await window.api.recording.getFilePath(recording?.id ?? '');
    return answer.success ? answer.fileUrl : answer.error;
  }, noteId);
  const [duration, place] = await program.page.evaluate(async (url) => {
    const player = new Audio(url);
    await new Promise((resolve, reject) => {
      player.oncanplay = resolve;
      player.onerror = () => reject(new Error(player.error?.message));
    });
    player.currentTime = 8;
    // Seeking ends in a later event, so a handler set after the assignment still gets it. Landing
    // on 8 shows that the file can be jumped in, not just played from its start.
    await new Promise((resolve) => {
      player.onseeked = resolve;
    });
    return [player.duration, player.currentTime];
  }, mediaAddress(address));
  expect(duration).toBeGreaterThan(TO - FROM);
  expect(place).toBe(8);
});

test('whoever was named once is known again in the next note', async () => {
  const record = async (noteId: string) => {
    await program.page.evaluate((id) => window.api.transcription.startRecording({ noteId: id }), noteId);
    await program.microphone.play(speech);
    await program.page.evaluate(() => window.api.transcription.stopRecording());
  };
  const first = await newNote('Monday');
  await record(first);
  const lecturer = await program.page.evaluate(async (noteId) => {
    const { id } = await window.api.speakerProfiles.create('Ms Reed');
    // The lecturer speaks second in the cut and therefore carries SPEAKER_01, as the first test
    // checks.
    await window.api.speakerProfiles.assignToSpeaker(noteId, 'SPEAKER_01', id);
    return id;
  }, first);
  const second = await newNote('Tuesday');
  await record(second);
  const { suggestions } = await program.page.evaluate(
    (id) => window.api.speakerProfiles.getRecognitionState(id),
    second,
  );
  // The list must match as a whole: the student, who was never named, may not get a suggestion.
  expect(suggestions).toEqual([{ speakerId: 'SPEAKER_01', profileId: lecturer, profileName: 'Ms Reed' }]);
});

test('a recording outlives the death of the program, and tells what is still to be written down', async () => {
  const noteId = await newNote('Interrupted');
  await program.page.evaluate(
    (id) => window.api.transcription.startRecording({ noteId: id, lectureLanguage: 'en' }),
    noteId,
  );
  await program.microphone.play(speech);
  // Waits for words of the lecturer, so there is stored text that the kill could destroy.
  await expect
    .poll(async () => wordsOf(await transcriptOf(noteId)), { timeout: 60_000 })
    .toContain('tiny pores');
  const before = await transcriptOf(noteId);
  // Said last, and never written down.
  const cut = AbortSignal.timeout(4000);
  // The signal cuts the ten seconds off after four; a rejection from that is expected and must not
  // end the test.
  await program.microphone.play(speech, cut).catch(() => {});
  await program.kill();

  await program.start();
  const after = await transcriptOf(noteId);
  // More text may have been added by the new start, but nothing stored before may be gone.
  expect(wordsOf(after)).toContain(wordsOf(before));
  const database = new DatabaseSync(path.join(program.userData, 'data', 'database', 'lecture_notes.db'));
  const gaps = () => database.prepare('SELECT start_ms, end_ms, session_id FROM transcript_gaps').all();
  // Polled, since the gap need not be in the table as soon as the program has started.
  await expect.poll(gaps).toHaveLength(1);
  const [gap] = gaps() as { start_ms: number; end_ms: number; session_id: string }[];
  database.close();
  const lastEnd = Math.max(...after.flatMap(({ segments = [] }) => segments.map(({ end }) => end)));
  // The gap may not cover anything already written down. Math.max of an empty list would be
  // -Infinity and let this pass, but the text awaited above rules that out.
  expect(gap?.start_ms).toBeGreaterThanOrEqual(lastEnd);
  expect((gap?.end_ms ?? 0) - (gap?.start_ms ?? 0)).toBeGreaterThan(2000);

  // What is said next goes on after it.
  const again = await program.page.evaluate((id) => window.api.diarization.start(id), noteId);
  expect(again).toMatchObject({ success: true, status: { mode: 'diarization' } });
  // The new part starts exactly where the gap ends, so its times cannot overlap the piece that is
  // still to be transcribed.
  expect(again.recordingOffsetMs).toBe(gap?.end_ms);
  expect(await program.page.evaluate(() => window.api.diarization.stop())).toMatchObject({ success: true });
});
