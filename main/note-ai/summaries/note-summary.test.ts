/*
 * Runs whole summaries of a note, from gathering its sources to the stored rich text, with a model
 * endpoint that each test can script. Starting and finishing are separate: a start that fails
 * rejects, while a later failure resolves as not saved and is broadcast as an error. The tests
 * therefore look at four places: the returned outcome, the events, the summary component and the
 * table of finished texts that wait to be saved. The note and its transcript are new for each
 * test.
 */
import { writeFileSync } from 'node:fs';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { contextStore } from '#main/notes/keywords/context-store.ts';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';
import { addModelEndpoint, modelRefusal } from '#tests/services/model-endpoint.ts';
import { startServiceServer } from '#tests/services/server.ts';
import { createNoteAiTest, type NoteAiTest } from '../test-note-ai.ts';
import {
  abortSummaries,
  isNoteSummaryRunning,
  type SummaryOptions,
  startNoteSummary,
} from './note-summary.ts';
import { forgetOldSummaryResults } from './summary-recovery.ts';
import { emitSummaryEvent } from './summary-writer.ts';

let notes: NoteAiTest;
let noteId: string;

const TRANSCRIPT = JSON.stringify([{ createdAt: 0, originalText: 'Heat flows from warm to cold.' }]);
const ALL = { transcript: true, memo: true, slide: false, meeting_notes: true };

beforeAll(async () => {
  notes = await createNoteAiTest();
});
afterAll(() => notes.remove());

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  noteId = await notes.newNote();
  await notes.addComponent(noteId, 'transcript', TRANSCRIPT);
  notes.cloud.models.answer = () => '# Heat\n\nIt flows.';
});

/**
 * Resolves as soon as the summary has begun, with `completion` still pending. Tests that act
 * during the writing use this; `summarize` below waits for the end.
 */
const start = (request: object = {}, options: Partial<SummaryOptions> = {}) =>
  notes.inNotes(() =>
    startNoteSummary({ noteId, contexts: ALL, ...request }, { emit: emitSummaryEvent, ...options }),
  );
const summarize = async (request?: object, options?: Partial<SummaryOptions>) =>
  (await start(request, options)).completion;
const summaryText = async () =>
  extractPlainTextFromStoredRichText((await notes.componentOf(noteId, 'summary'))?.content_text);
/**
 * Reads the whole table, not just the rows of the current note, so a row left behind by one test
 * would show up in another.
 */
const storedResults = () => notes.library.database.prepare('SELECT * FROM local_summary_results').all();
/**
 * Cuts the first 22 characters off each name: noteComponents:summaryDone becomes 'Done', and a
 * name of 22 characters or fewer becomes ''.
 */
const told = () =>
  notes.events
    .filter(({ name, payload }) => name.startsWith('noteComponents:') && payload.noteId === noteId)
    .map(({ name, payload }) => [name.slice('noteComponents:summary'.length), payload] as const);
const errors = () => told().flatMap(([kind, { error }]) => (kind === 'Error' ? [error] : []));

test('a summary is written from all that the note holds, shown as it grows, and saved', async () => {
  await notes.addComponent(noteId, 'meeting_notes', '[{"type":"p","children":[{"text":"My own words"}]}]');
  await notes.inNotes(() => contextStore.saveContext(noteId, 'entropy'));
  const { result, completion } = await start();
  expect(notes.inNotes(() => isNoteSummaryRunning(noteId))).toBe(true);
  // Counts the Markdown as the model wrote it: 6 for the heading line, 2 line breaks and 9 for the
  // sentence. The plain text read back below is shorter.
  expect(await completion).toEqual({ saved: true, outputCharacters: 17 });

  const [call] = notes.cloud.models.calls;
  expect(call).toMatchObject({ purpose: 'transcript_summary', noteId, isStream: true });
  // Pins the order of the sources and the rule between them; the saved keywords follow at the end
  // as terminology.
  expect(call?.prompt).toContain(
    '## Transcript\n\nHeat flows from warm to cold.\n\n---\n\n## Note\n\nMy own words\n\n**TERMINOLOGY:**',
  );
  expect(await summaryText()).toBe('Heat\nIt flows.');
  const stored = await notes.componentOf(noteId, 'summary');
  expect(stored?.id).toBe(result.componentId);
  expect(JSON.parse(stored?.metadata ?? '')).toHaveProperty('summaryCompletedAt');
  // The finished text is kept only until it is saved in the note.
  expect(storedResults()).toEqual([]);

  const events = told();
  expect(events.map(([kind, { status }]) => status ?? kind)).toEqual([
    ...['', 'loading', 'streaming'],
    ...['Chunk', 'Chunk', 'Chunk', 'Chunk'],
    'Done',
  ]);
  // Each chunk carries its own piece and all the text so far, so a window that missed earlier ones
  // can still show the whole.
  expect(events.at(-2)?.[1]).toMatchObject({ content: ' flows.', fullContent: '# Heat\n\nIt flows.' });
  // The last event names the component but carries no text.
  expect(events.at(-1)?.[1]).toEqual({ noteId, componentId: stored?.id, componentType: 'summary' });
});

test('a PDF that is broken keeps neither the other one nor the note from being summarised', async () => {
  const { noteComponents } = DatabaseService.getInstance();
  for (const [title, content] of [
    ['broken.pdf', '%PDF-1.7 and no more'],
    ['whole.pdf', makePdf(['Warm air rises'])],
  ] as const) {
    // The first file has the header of a PDF and nothing after it, so it fails only when it is
    // read.
    const file = notes.library.path(`slides/${title}`);
    writeFileSync(file, content);
    await noteComponents.createNoteComponentWithFile(
      { note_id: noteId, component_type: 'slides', title },
      file,
    );
  }
  // Slides are off in ALL and have to be asked for here.
  expect(await summarize({ contexts: { ...ALL, slide: true } })).toMatchObject({ saved: true });
  const prompt = notes.cloud.models.calls[0]?.prompt;
  expect(prompt).toContain('Heat flows from warm to cold.');
  expect(prompt).toContain('Warm air rises');
});

test('a summary that the model wraps in a listing of code is a text all the same', async () => {
  // The outer fence holds another one. Taking the first closing fence for the end would cut the
  // text after the formula; expected are the heading and the inner code block, without the
  // wrapping.
  notes.cloud.models.answer = () => '```markdown\n# Heat\n\n```\nq = mc\n```\n```\n';
  await summarize();
  const { content_text: text } = (await notes.componentOf(noteId, 'summary')) ?? {};
  expect(JSON.parse(text ?? '')).toMatchObject([{ type: 'h1' }, { type: 'code_block' }]);
});

test('a picture from outside waits for a click, wherever its part of the summary is copied to', async () => {
  // Loading this picture would send the words in its address to another server. The mark has to
  // sit on the stored node itself, so that it goes along when the node is copied.
  notes.cloud.models.answer = () => '![](https://example.com/?notes=secret)';
  await summarize();
  const { content_text: text } = (await notes.componentOf(noteId, 'summary')) ?? {};
  expect(JSON.parse(text ?? '')).toContainEqual(expect.objectContaining({ type: 'img', unreviewed: true }));
});

test('a note is summarised once at a time', async () => {
  // Only the start is awaited, so the first summary still holds its place when the second is asked
  // for.
  const first = await start();
  await expect(start()).rejects.toThrow('SUMMARY_ALREADY_RUNNING');
  await first.completion;
  expect(await summarize()).toMatchObject({ saved: true });
});

test('a summary that cannot begin says why, and windows that heard of it stop waiting', async () => {
  const onlySlides = { transcript: false, memo: false, slide: true, meeting_notes: false };
  await expect(start({ contexts: onlySlides })).rejects.toThrow('No content available to summarize');
  // The event can arrive after the rejection, hence the polling.
  await vi.waitFor(() => expect(errors()).toEqual(['No content available to summarize']), {
    timeout: 10_000,
  });
  // Now there is a slides component, but one without any file, which gives an error of its own.
  notes.library.database
    .prepare("INSERT INTO note_components (id, note_id, component_type, title) VALUES (?, ?, 'slides', '')")
    .run(`slides-of-${noteId}`, noteId);
  await expect(start({ contexts: onlySlides })).rejects.toThrow('SLIDE_TEXT_NOT_FOUND');
  // Failing this early leaves no empty summary component behind.
  expect(await notes.componentOf(noteId, 'summary')).toBeUndefined();
});

/**
 * Sends one piece and then closes properly, but with neither a finish reason nor the closing
 * [DONE]. The connection itself gives no sign that the text is only half there.
 */
const unended = () =>
  new Response('data: {"choices":[{"delta":{"content":"Half"}}]}\n\n', {
    headers: { 'content-type': 'text/event-stream' },
  });

test.each([
  ['breaks off', 'cut', expect.stringContaining('Cannot connect')],
  ['ends without its end', unended, expect.any(String)],
  ['is empty', (): string => ' ', 'SUMMARY_EMPTY_RESULT'],
  ['is refused', modelRefusal(400, 'bad', 'Too long'), 'Too long'],
] as const)('a reply that %s leaves the summary as it was', async (_name, answer, message) => {
  await notes.addComponent(noteId, 'summary', '[{"type":"p","children":[{"text":"Old"}]}]');
  // The cut is made on the connection, not in an answer, so it's set up at the server.
  if (answer === 'cut') notes.cloud.disturb('/ai/chat/completions', answer);
  else notes.cloud.models.answer = answer;
  expect(await summarize()).toMatchObject({ saved: false });
  expect(await summaryText()).toBe('Old');
  expect(errors()).toEqual([message]);
  // None of these replies gave a finished text, so there is nothing to keep for later.
  expect(storedResults()).toEqual([]);
});

test('what the user writes meanwhile stays, and the text for the old summary is forgotten', async () => {
  const component = await notes.addComponent(noteId, 'summary', '[{"type":"p","children":[{"text":"Old"}]}]');
  notes.cloud.models.answer = async function* () {
    yield 'New';
    const content_text = '[{"type":"p","children":[{"text":"Mine"}]}]';
    // Saved between two pieces of the reply, so the edit surely falls after the summary has begun
    // and before it is stored.
    await DatabaseService.getInstance().noteComponents.updateNoteComponent(component.id, { content_text });
    yield ' text';
  };
  await summarize();
  expect(errors()).toEqual(['SUMMARY_CONTENT_CONFLICT']);
  expect(await summaryText()).toBe('Mine');
  expect(storedResults()).toEqual([]);
});

test('a finished text that could not be saved is shown at the next same request', async () => {
  // Lets every update of a component fail while other tables can still be written. The reply is
  // therefore complete and kept, and only putting it into the note fails.
  notes.library.database.exec(`CREATE TRIGGER full BEFORE UPDATE ON note_components
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  await summarize();
  expect(errors()).toEqual(['database or disk is full']);
  notes.library.database.exec('DROP TRIGGER full');
  expect(storedResults()).toHaveLength(1);

  notes.events.length = 0;
  expect(await summarize()).toMatchObject({ saved: true });
  // Still the one call from before: the second request is met from the stored text. That is also
  // why the events show a single chunk and no streaming status.
  expect(notes.cloud.models.calls).toHaveLength(1);
  expect(told().map(([kind, { status }]) => status ?? kind)).toEqual(['', 'loading', 'Chunk', 'Done']);
  expect(await summaryText()).toBe('Heat\nIt flows.');
  expect(storedResults()).toEqual([]);
});

test('after a month nobody expects a text back', async () => {
  // One row on either side of a month: 40 days is forgotten, 20 days is kept.
  notes.library.database.exec(`INSERT INTO local_summary_results VALUES
    ('old', 'text', datetime('now', '-40 days')), ('new', 'text', datetime('now', '-20 days'))`);
  await forgetOldSummaryResults(notes.library.store);
  expect(storedResults()).toMatchObject([{ request_key: 'new' }]);
  // The row that was kept belongs to no note here, and would be counted by other tests that look
  // at the table.
  notes.library.database.exec('DELETE FROM local_summary_results');
});

test('a summary that is aborted, or whose account is left, is not saved', async () => {
  const controller = new AbortController();
  // The order matters, as both rounds share the controller. Aborting it in the first round would
  // have the second begin with a signal that is already aborted.
  for (const stop of [() => abortSummaries(), () => controller.abort()]) {
    notes.events.length = 0;
    notes.cloud.models.answer = async function* () {
      yield 'Half a';
      abortSummaries('another account');
      stop();
      // Never settles, so the summary can end only by being stopped.
      await new Promise(() => {});
    };
    expect(await summarize({}, { signal: controller.signal, automatic: true })).toMatchObject({
      saved: false,
    });
    expect(errors()).toEqual(['SUMMARY_ABORTED']);
  }
});

test('a summary ends with its note, and one that its server has cut leaves the stored one alone', async () => {
  notes.cloud.models.answer = () => 'All of it.';
  await summarize();
  notes.events.length = 0;
  // The stream ends in good order, with [DONE], but the finish reason `length` says that the model
  // ran into its limit. Such a text must not replace the whole one stored above.
  const end = { choices: [{ index: 0, delta: { content: 'Half a' }, finish_reason: 'length' }] };
  notes.cloud.models.answer = () =>
    new Response(`data: ${JSON.stringify(end)}\n\ndata: [DONE]\n\n`, {
      headers: { 'content-type': 'text/event-stream' },
    });
  expect(await summarize()).toMatchObject({ saved: false });
  expect(errors()).toEqual(['SUMMARY_REPLY_INCOMPLETE']);
  expect(await summaryText()).toBe('All of it.');

  notes.events.length = 0;
  notes.cloud.models.answer = async function* () {
    yield 'Half a';
    await notes.inNotes(() =>
      DatabaseService.getInstance().lectureNotes.updateLectureNote(noteId, { title: 'Heat' }),
    );
    yield ' summary';
    // Deleting the note is the last thing that happens before a wait without end, so `summarize`
    // returns only if the run is ended from outside the reply.
    await notes.inNotes(() => DatabaseService.getInstance().lectureNotes.deleteLectureNote(noteId));
    await new Promise(() => {});
  };
  expect(await summarize()).toMatchObject({ saved: false });
  expect(errors()).toEqual(['SUMMARY_ABORTED']);
});

test('a detailed summary has a purpose of its own and is asked of the chosen model', async () => {
  settingsStorage.set('modelPreferences', 'summary.modelId', 'orvo/vesk');
  // `maxMode` is expected to travel in the metadata of the request, which the last check looks at.
  settingsStorage.set('aiSettings', 'settings', { maxMode: true, detailedSummary: true });
  await summarize({ detailed: true });
  const call = notes.cloud.models.calls[0];
  expect(call).toMatchObject({ model: 'orvo/vesk', purpose: 'transcript_summary_detailed' });
  expect(call?.system).toContain('**DETAILED MODE:**');
  expect(call?.body.metadata.maxMode).toBe(true);
});

test('a server of the user’s own writes as much as its model can', async () => {
  const server = await startServiceServer();
  const home = addModelEndpoint(server, '/v1', () => 'somebody');
  const tooMuch = modelRefusal(400, 'bad', "'max_tokens' is too large");
  // A request for 16,385 tokens is refused and one for 16,384 is answered. The summary can thus be
  // saved only if the request ends up within what this model can write, even when a larger one was
  // refused first.
  home.answer = ({ body }) => (body.max_tokens > 16_384 ? tooMuch() : 'By the fire.');
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', `${server.url}/v1`);
  // The `custom/` model is the one answered by the address set above, not by the usual endpoint of
  // these tests.
  settingsStorage.set('modelPreferences', 'summary.modelId', 'custom/home');
  expect(await summarize()).toMatchObject({ saved: true });
  expect(await summaryText()).toBe('By the fire.');
  await server.stop();
});
