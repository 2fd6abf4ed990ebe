/*
 * Plays recorded speech into the program's microphone and follows it through the test cloud to the
 * transcript, translation, notes, summary and title. The tests share one running program, so the
 * sign-in and settings of the first still hold in the second, as does the function that answers
 * for the models. Network faults are set up before or while the speech plays, and the transcript
 * must be complete in spite of them. Results that arrive in the background are polled for.
 */
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { cutLecture } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

const EMAIL = 'ann@example.com';

const program = withProgram({ cloud: true, microphone: true, isShared: true });
let speech: string;

// Stands below withProgram because it needs the session folder that is set up there.
beforeAll(() => {
  // A student asks, the lecturer answers.
  speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 28.2);
});

test('what a signed-in user records is written down, translated, noted along, summed up and named', async () => {
  const { page } = program;
  await program.signIn(EMAIL);
  const noteId = await page.evaluate(async () => {
    // The settings are stored before the recording starts, and the later tests rely on them as
    // well.
    await window.api.storage.set('settings', 'cloudTranscriptionEnabled', true);
    await window.api.storage.set('settings', 'transcription.useTranscriptionApi', true);
    await window.api.storage.set('settings', 'autoSummarizeAfterRecording', true);
    return (await window.api.lectureNotes.create({ title: 'New note', lecture_date: '2026-03-02' })).id;
  });

  program.cloud.transcription.hasHighAccuracy = false;
  // The first uploads are dropped, so the program has to send them again for the transcript to
  // have no holes.
  program.cloud.disturb('/ai/transcribe', 'drop', 3);
  program.cloud.models.answer = ({ purpose, prompt }) => {
    if (purpose === 'meeting_notes') {
      // An insertion needs a place in the note, and the ids of its nodes are found in the prompt.
      // The first one is taken.
      const target = /data-node-id="([^"]+)"/.exec(prompt)?.[1] ?? '';
      const operations = [{ type: 'insertAfter', target, content: '<p>Leaves breathe</p>' }];
      // Once the sentence is in the note, the prompt shows it and the model stops. Otherwise each
      // further round would insert it again.
      const isKnown = prompt.includes('Leaves breathe');
      return isKnown ? 'Nothing to do.' : { toolCalls: [{ name: 'richTextEdit', input: { operations } }] };
    }
    // Turns "Stretch 1." into "Passage 1.", so each translation can be matched with the piece it
    // belongs to.
    if (purpose === 'translate') return prompt.replaceAll('Stretch', 'Passage');
    return purpose === 'note_title' ? 'Biology: leaves' : '# Leaves';
  };
  await page.evaluate((id) => window.api.meetingNotes.startAutoFill(id), noteId);
  await page.evaluate(
    (id) => window.api.transcription.startRecording({ noteId: id, targetTranslationLanguage: 'fr' }),
    noteId,
  );
  await program.microphone.play(speech);
  const { heard } = program.cloud.transcription;
  // At least two pieces are needed, or the order of the transcript would not be tested.
  await expect.poll(() => heard.length).toBeGreaterThan(1);
  const body = () =>
    page.evaluate(async (id) => JSON.stringify(await window.api.meetingNotes.getContent(id)), noteId);
  // Checked before the recording is stopped, as the notes are to grow while someone is still
  // speaking.
  await expect.poll(body).toContain('Leaves breathe');
  expect(await page.evaluate(() => window.api.transcription.stopRecording())).toMatchObject({
    success: true,
  });

  // A set with one entry means that no piece went to another service or under another user.
  expect(new Set(heard.map(({ service, user }) => `${service} ${user}`))).toEqual(
    new Set([`standard ${EMAIL}`]),
  );
  const text = await page.evaluate(async (id) => {
    const [transcript] = await window.api.noteComponents.getByType(id, 'transcript');
    return transcript?.content_text ?? '';
  }, noteId);
  const entries: TranscriptEntry[] = JSON.parse(text);
  const written = entries.flatMap(({ segments = [] }) => segments.map((segment) => segment.text));
  // Compares the whole list, so a piece that is lost, doubled by a retry or out of order shows up.
  // With three pieces heard, it must read "Stretch 1.", "Stretch 2.", "Stretch 3.".
  expect(written).toEqual(heard.map((_, index) => `Stretch ${index + 1}.`));
  expect(entries.flatMap(({ segments = [] }) => segments.map((segment) => segment.translatedText))).toEqual(
    heard.map((_, index) => `Passage ${index + 1}.`),
  );
  expect(program.cloud.models.calls.find(({ purpose }) => purpose === 'translate')).toMatchObject({
    user: EMAIL,
    noteId,
  });
  expect(heard.reduce((sum, { seconds }) => sum + seconds, 0)).toBeGreaterThan(8);
  // The student and the lecturer have to be told apart.
  expect(new Set(entries.map(({ speaker }) => speaker)).size).toBe(2);

  const describedAs = () =>
    page.evaluate(async (id) => {
      const [summary] = await window.api.noteComponents.getByType(id, 'summary');
      return [(await window.api.lectureNotes.getById(id))?.title, summary?.content_text ?? ''];
    }, noteId);
  // Title and summary are made after the recording has stopped, so they are waited for.
  await expect.poll(describedAs).toEqual(['Biology: leaves', expect.stringContaining('Leaves')]);
});

test('a recording that was cut short is written down all the same', async () => {
  const { page } = program;
  const noteId = await page.evaluate(
    async () => (await window.api.lectureNotes.create({ title: 'Cut short', lecture_date: '2026-03-02' })).id,
  );
  await page.evaluate((id) => window.api.transcription.startRecording({ noteId: id }), noteId);
  // The upload hangs instead of failing, so the recording is stopped by force with speech still on
  // its way.
  program.cloud.disturb('/ai/transcribe', 'stall');
  await program.microphone.play(speech);
  const { heard } = program.cloud.transcription;
  // The list still holds the pieces of the first test, so the sum below starts behind them.
  const heardBefore = heard.length;
  await page.evaluate(() => window.api.transcription.forceStop());
  const texts = () =>
    page.evaluate(async (id) => {
      const textOf = async (type: 'transcript' | 'summary') =>
        (await window.api.noteComponents.getByType(id, type))[0]?.content_text ?? '';
      const { gaps } = await window.api.transcriptGaps.getState(id);
      return { gaps, transcript: await textOf('transcript'), summary: await textOf('summary') };
    }, noteId);
  // No gaps may be left and the text must be there, which means the hanging piece was written down
  // afterwards. The summary comes from the answers set in the first test.
  await expect.poll(texts).toEqual({
    gaps: [],
    transcript: expect.stringContaining('Stretch'),
    summary: expect.stringContaining('Leaves'),
  });
  expect(heard.slice(heardBefore).reduce((sum, { seconds }) => sum + seconds, 0)).toBeGreaterThan(8);
});

test('the menu of a note names it after what was said', async () => {
  const { page } = program;
  program.cloud.models.answer = () => 'Physics: heat';
  await page.evaluate(async () => {
    const { id } = await window.api.lectureNotes.create({ title: 'Monday', lecture_date: '2026-03-02' });
    // The transcript is stored directly in the form a recording leaves, a JSON list of entries, so
    // this test needs no sound.
    const content_text = JSON.stringify([{ createdAt: 0, originalText: 'Heat flows from warm to cold.' }]);
    await window.api.noteComponents.create({
      note_id: id,
      component_type: 'transcript',
      title: '',
      content_text,
    });
  });
  await page.getByText('Monday').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Title by AI' }).click();
  await page.getByText('Title by AI: Physics: heat').waitFor();
  // The exact match passes over the notice above, whose text contains the title too, and finds the
  // renamed note.
  await page.getByText('Physics: heat', { exact: true }).first().waitFor();
});
