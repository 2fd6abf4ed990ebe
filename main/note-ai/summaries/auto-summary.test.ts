/*
 * Checks when a note is summarised without being asked, and which notices the user gets from it,
 * against a model endpoint whose replies each test can script. Every test begins with a fresh note
 * and the setting turned on. Scheduling and offering return nothing to wait for, so tests poll for
 * what should happen and pause briefly before checking that nothing did.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { createNoteAiTest, type NoteAiTest } from '../test-note-ai.ts';
import {
  cancelAutoSummary,
  offerAutoSummary,
  scheduleAutoSummary,
  summarizeInBackground,
} from './auto-summary.ts';

let notes: NoteAiTest;
let noteId: string;

beforeAll(async () => {
  notes = await createNoteAiTest();
});
afterAll(() => notes.remove());

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  settingsStorage.set('settings', 'autoSummarizeAfterRecording', true);
  noteId = await notes.newNote();
  // The two requests of a run go out together, so the reply goes by purpose and not by order. The
  // speakers' reply comes in a code fence and with a bare text in place of a list; it's still
  // expected to be stored as ['Asks'].
  notes.cloud.models.answer = ({ purpose }) =>
    purpose === 'speaker_summary' ? '```json\n{"SPEAKER_00": "Asks"}\n```' : 'A summary.';
});

const addTranscript = (text = 'Hello') =>
  notes.addComponent(
    noteId,
    'transcript',
    JSON.stringify([{ createdAt: 0, originalText: text, speaker: 'SPEAKER_00' }]),
  );
const schedule = () => notes.inNotes(() => scheduleAutoSummary(noteId));
const notices = () =>
  notes.events.flatMap(({ name, payload: { noteId: of, ...notice } }) =>
    name === 'autoSummary:notice' && of === noteId ? [notice] : [],
  );
const isDone = () => notes.events.some(({ name }) => name === 'noteComponents:summaryDone');
const moment = () => new Promise((resolve) => setTimeout(resolve, 50));

test('a recorded note is summarised once, and what its speakers said is noted', async () => {
  await addTranscript();
  settingsStorage.set('customPrompts', 'prompts', { summary: { text: ' One line ', useCustomMode: true } });
  schedule();
  // Comes while the first call still waits for its look-ups and has registered nothing, so it's
  // the check in summarizeInBackground that stops it.
  schedule();
  // Yields false until the summary is done, so this waits for both halves of the run, whichever
  // ends first.
  await vi.waitFor(() => expect(isDone() && notices()).toEqual([{ kind: 'speakersSummarized' }]));
  const { calls } = notes.cloud.models;
  expect(calls.map(({ purpose }) => purpose).sort()).toEqual(['speaker_summary', 'transcript_summary']);
  expect(calls.find(({ purpose }) => purpose === 'transcript_summary')?.prompt).toMatch(/^One line\n/);
  const transcript = await notes.componentOf(noteId, 'transcript');
  expect(JSON.parse(transcript?.metadata ?? '')).toMatchObject({
    speakerSummaries: { SPEAKER_00: ['Asks'] },
  });

  // More was recorded: the summary may be the user's by now, so they are asked.
  schedule();
  await vi.waitFor(() => expect(notices()).toContainEqual({ kind: 'resummarize' }));
  await notes.inNotes(() => summarizeInBackground(noteId, true));
  // Two requests of the first run and two of this one; asking the user sent none.
  expect(calls).toHaveLength(4);
  // The setup before each test resets only the automatic setting, so this prompt would otherwise
  // reach later tests.
  settingsStorage.set('customPrompts', 'prompts', {});
});

test.each(['without text', 'with a gap', 'unwanted'])(
  'a note %s is not summarised by itself',
  async (state) => {
    if (state !== 'without text') await addTranscript();
    if (state === 'unwanted') settingsStorage.set('settings', 'autoSummarizeAfterRecording', false);
    if (state === 'with a gap') {
      notes.library.database
        .prepare(
          "INSERT INTO note_components (id, note_id, component_type, title) VALUES ('r', ?, 'recording', '')",
        )
        .run(noteId);
      // A gap of the first minute. The check for null makes sure that it was really recorded and
      // is what holds the summary back.
      const gap = { noteId, startMs: 0, endMs: 60_000, sessionId: null, wallClockBaseMs: null, wait: null };
      expect(await notes.inNotes(() => recordTranscriptGap(gap))).not.toBeNull();
    }
    schedule();
    await moment();
    expect(notes.cloud.models.calls).toHaveLength(0);
    expect(notes.events).toEqual([]);
  },
);

test('summaries by themselves are offered once on a device', async () => {
  settingsStorage.set('settings', 'autoSummarizeAfterRecording', false);
  const offer = () => notes.inNotes(() => offerAutoSummary(noteId));
  // Without a transcript nothing is offered, and the offer isn't used up either.
  offer();
  await moment();
  expect(notices()).toEqual([]);
  await addTranscript();
  offer();
  // Both calls pass the first check before either has marked the offer as made; the second check,
  // after the transcript look-up, lets one through.
  offer();
  await moment();
  offer();
  await moment();
  expect(notices()).toEqual([{ kind: 'offer' }]);
});

test.each([
  [modelRefusal(401, 'missing_auth'), { kind: 'blocked', reason: 'login' }],
  [modelRefusal(429, 'rate_limit_exceeded'), { kind: 'blocked', reason: 'quota' }],
  [modelRefusal(400, 'bad', 'Too long'), { kind: 'failed', error: 'Too long' }],
])('a failure reaches the user as a notice: %#', async (answer, notice) => {
  await addTranscript();
  notes.cloud.models.usage = { metered: true, llmRemainingPercentage: 0 };
  notes.cloud.models.answer = answer;
  await notes.inNotes(() => summarizeInBackground(noteId, false));
  // The speakers' request gets the same refusal, yet there is one notice: only the summary's
  // failure is told.
  expect(notices()).toEqual([notice]);
  expect(notes.events.filter(({ name }) => name.startsWith('ai:'))).toEqual([]);
});

test('a recording that begins ends the summary of its note without a word', async () => {
  await addTranscript();
  notes.cloud.models.answer = async function* () {
    yield 'Half';
    notes.inNotes(() => cancelAutoSummary(noteId));
    // Never settles, so only the cancellation can end this reply.
    await new Promise(() => {});
  };
  await notes.inNotes(() => summarizeInBackground(noteId, false));
  expect(notices()).toEqual([]);
});
