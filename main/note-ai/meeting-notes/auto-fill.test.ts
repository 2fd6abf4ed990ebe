/*
 * Plays lines of a transcript to the notetaker and checks what reaches the model, the stored
 * document and the windows. Before each test a new note gets a document of two blocks, `h` and
 * `p`, and auto-fill is started on it. A test scripts the model through `answer`, speaks through
 * `hear`, and then looks at the recorded calls, the stored text, the suggestions and the status
 * events. The last test puts a scripted Codex in the place of the cloud model. Settings outlive a
 * test, so whoever changes them puts them back.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { closeAccountMeetingNotes, getMeetingNotesService } from '#main/documents/registry.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { disposeCodexServer } from '#main/models/codex/app-server.ts';
import { readNoteContentHistory } from '#main/notes/components/content-history.ts';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';
import { startCodex } from '#tests/services/codex.ts';
import type { ModelAnswer, ModelCall } from '#tests/services/model-endpoint.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { createNoteAiTest, type NoteAiTest } from '../test-note-ai.ts';
import { getAutoFill } from './auto-fill.ts';

let notes: NoteAiTest;
let noteId: string;

beforeAll(async () => {
  notes = await createNoteAiTest();
});
afterAll(() => notes.remove());

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  noteId = await notes.newNote();
  // The document has to be there before auto-fill starts, because starting opens a session on the
  // note.
  await notes.addComponent(
    noteId,
    'meeting_notes',
    '[{"type":"h2","id":"h","children":[{"text":"Budget"}]},{"type":"p","id":"p","children":[{"text":"40,000"}]}]',
  );
  notes.cloud.models.usage = { metered: false };
  // Starting reports `idle`, which is why the lists of statuses below begin with it.
  expect(await notetaker().startAutoFill(noteId)).toEqual({ success: true });
});
afterEach(() => notes.inNotes(() => closeAccountMeetingNotes(null)));

/**
 * Looked up again on each use and inside the notes' own context, since both getters answer for the
 * work that is running.
 */
const service = () => notes.inNotes(getMeetingNotesService);
const notetaker = () => notes.inNotes(getAutoFill);
/**
 * Settles when the run and those queued behind it are over. While another run holds the session it
 * only queues the window and settles without waiting for the model.
 */
const hear = (latest: string, context = '') =>
  notes.inNotes(() => notetaker().onTranscriptAdded(noteId, { context, latest }));
const stored = async () =>
  extractPlainTextFromStoredRichText((await notes.componentOf(noteId, 'meeting_notes'))?.content_text);
/**
 * One string for each status event, with the error code behind it if there is one, as in `disabled
 * quota_exceeded`.
 */
const statuses = () =>
  notes.events.flatMap(({ name, payload: { status, errorCode } }) =>
    name === 'meetingNotes:statusChanged' ? [errorCode ? `${status} ${errorCode}` : status] : [],
  );
const edit = (type: string, target: string, content: string): ModelAnswer => ({
  toolCalls: [{ name: 'richTextEdit', input: { operations: [{ type, target, content }] } }],
});
/**
 * `number` counts the call being answered too, so the first call of a test is number 1.
 */
const answer = (act: (call: ModelCall, number: number) => ModelAnswer | Promise<ModelAnswer>) => {
  notes.cloud.models.answer = (call) => act(call, notes.cloud.models.calls.length);
};

test('the notetaker adds what the document lacks, as a suggestion', async () => {
  answer(() => edit('insertAfter', 'p', '<p>A fifth goes to ads.</p>'));
  await hear('We move a fifth to ads.', 'So, the budget.');
  const { calls } = notes.cloud.models;
  expect(calls).toHaveLength(1);
  expect(calls[0]).toMatchObject({
    purpose: 'meeting_notes',
    noteId,
    tools: ['richTextRead', 'richTextEdit'],
    body: { temperature: 0 },
  });
  // The prompt already carries the document with its node ids, so the model can aim an edit at `p`
  // without reading first.
  expect(calls[0]?.prompt).toContain('Node count: 2\n```html\n<h2 data-node-id="h">Budget</h2>\n<p');
  expect(calls[0]?.prompt).toMatch(/only\):\nSo, the budget\.\n\nNew segment .*:\nWe move a fifth to ads\.$/);
  expect(await stored()).toBe('Budget\n40,000\nA fifth goes to ads.');
  expect(service().getSuggestions(noteId)).toMatchObject([{ type: 'insertAfter', status: 'active' }]);
  // The first `idle` comes from starting, the last from the end of the run. The edit passes
  // through `writing` and back to `thinking`, yet no second call follows, as the edit has applied.
  expect(statuses()).toEqual(['idle', 'reading', 'thinking', 'writing', 'thinking', 'idle']);
});

test('an edit that does not fit is mended, at most twice', async () => {
  // No node is called `gone`, so calls 1 and 2 fail and call 3, the second repair, hits `p`.
  answer((_call, number) => edit('replace', number < 3 ? 'gone' : 'p', '<p>50,000</p>'));
  await hear('It is 50,000.');
  expect(notes.cloud.models.calls).toHaveLength(3);
  expect(notes.cloud.models.calls[1]?.toolResults[0]?.output).toMatchObject({ errors: [expect.any(String)] });
  expect(await stored()).toBe('Budget\n50,000');
  // Now no attempt ever fits. The run gives up after one call and two repairs, which makes 3 + 3 =
  // 6 calls, and `hear` still settles without throwing.
  answer(() => edit('replace', 'gone', '<p>x</p>'));
  await hear('Or more.');
  expect(notes.cloud.models.calls).toHaveLength(6);
});

test('what the user wrote can be read back after the notetaker has replaced it, letters of a moment ago included', async () => {
  const editor = service().sessions.get(noteId)?.collab.editor;
  // Offset 6 is the end of `40,000` in the second block. The letters go into the live document
  // right before the run, so they must be kept although the model replaces everything at once.
  editor?.tf.insertText(' for all', { at: { path: [1, 0], offset: 6 } });
  // The target `doc` replaces the whole document, so after two runs only `Version 2` is left of
  // it.
  answer((_call, number) => edit('replace', 'doc', `<p>Version ${number}</p>`));
  await hear('Forget all that.');
  await hear('And that.');
  expect(await stored()).toBe('Version 2');
  const { id = '' } = (await notes.componentOf(noteId, 'meeting_notes')) ?? {};
  const kept = await notes.inNotes(() => readNoteContentHistory(id));
  const texts = kept.map(({ contentText }) => extractPlainTextFromStoredRichText(contentText));
  expect(texts.filter((text) => text.includes('40,000'))).toContain('Budget\n40,000 for all');
  // The notetaker's own text is nothing to keep.
  expect(texts).not.toContain('Version 1');
});

test('what is said during a run goes into the next one', async () => {
  const { calls } = notes.cloud.models;
  answer(async (_call, number) => {
    // Only the first run speaks further lines; otherwise each run would queue the next one without
    // end.
    if (number > 1) return 'Nothing to do.';
    // Awaiting `hear` inside the model's answer doesn't block, because the session is taken and
    // the window is merely queued. The blank line is dropped before it gets that far.
    for (const latest of ['two', ' ', 'three', 'four']) await hear(latest, `before ${latest}`);
    return 'Nothing to do.';
  });
  await hear('one');
  await hear(' \n');
  expect(calls).toHaveLength(2);
  // The three queued windows become one: their lines are joined, and only the context of the
  // first, `before two`, is kept.
  expect(calls[1]?.prompt).toMatch(/only\):\nbefore two\n\nNew segment .*:\ntwo\nthree\nfour$/);
  expect(statuses().at(-1)).toBe('idle');
});

test('without review edits apply at once, and older suggestions are accepted', async () => {
  answer(() => edit('insertAfter', 'p', '<p>One</p>'));
  await hear('One');
  service().setReviewMode(noteId, false);
  await hear('Two');
  // Neither insertion is left as a suggestion, not even the first, which was made while review was
  // still on.
  expect(service().getSuggestions(noteId)).toEqual([]);
});

test('a run that was stopped changes nothing any more, and leaves the next one alone', async () => {
  // Both answers are held back, so that the stopped run gets its answer while the second one is at
  // work.
  const answers = [Promise.withResolvers<ModelAnswer>(), Promise.withResolvers<ModelAnswer>()] as const;
  const started = Promise.withResolvers<void>();
  answer((_call, number) => {
    started.resolve();
    return answers[number > 1 ? 1 : 0].promise;
  });
  const stopped = hear('one');
  // Waits until the model has been asked, so that the stop falls into the middle of the run.
  await started.promise;
  notes.inNotes(() => notetaker().stopAutoFill(noteId));
  expect(statuses().at(-1)).toBe('disabled');
  await notetaker().startAutoFill(noteId);
  const next = hear('two');
  answers[0].resolve(edit('replace', 'p', '<p>Old</p>'));
  await stopped;
  const session = service().sessions.get(noteId);
  // The stopped run finds another controller in the session and must not release it. If it did,
  // the controller would be null here and a third run could start beside the second.
  expect(session?.abortController?.signal.aborted).toBe(false);
  answers[1].resolve(edit('replace', 'p', '<p>New</p>'));
  await next;
  expect(await stored()).toBe('Budget\nNew');
  expect(session).toMatchObject({ isProcessing: false, abortController: null });
});

test('a model that takes too long is left behind, and the next lines start anew', async () => {
  const started = Promise.withResolvers<void>();
  answer(() => {
    started.resolve();
    return new Promise<never>(() => {});
  });
  // Faked before the run begins, so that its time limit is set on this clock. Only these two
  // functions are replaced; promises and dates go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const run = hear('one');
  await started.promise;
  vi.advanceTimersByTime(60_000);
  // Real timers return before the run is awaited: a timeout set on the fake clock would wait for
  // an advance that never comes.
  vi.useRealTimers();
  await run;
  expect(console.error).toHaveBeenCalledWith(
    expect.any(String),
    new Error('AI cycle timed out after 60000ms'),
  );
  // A timeout isn't an `OrvoAIError`, so it is logged and no `error` status is sent. Auto-fill
  // stays on, and the next line starts a run of its own.
  expect(statuses()).toEqual(['idle', 'reading', 'thinking', 'idle']);
  answer(() => 'Nothing to do.');
  await hear('two');
  expect(notes.cloud.models.calls).toHaveLength(2);
});

// Each row holds the refusal, the statuses that follow it and whether auto-fill is still on. Only
// the used-up quota turns it off.
test.each([
  [modelRefusal(429, 'rate_limit_exceeded'), ['disabled quota_exceeded'], false],
  [modelRefusal(401, 'missing_auth'), ['error login_required', 'idle'], true],
  [modelRefusal(500, 'down'), ['error', 'idle'], true],
])('a failure of the model is told: %#', async (refusal, told, isOn) => {
  notes.cloud.models.usage = { metered: true, llmRemainingPercentage: 0 };
  answer(refusal);
  await hear('one');
  // Skips `idle`, `reading` and `thinking`. No `idle` follows `disabled`, because stopping has
  // already taken the controller out of the session and the run then ends silently.
  expect(statuses().slice(3)).toEqual(told);
  expect(notetaker().isAutoFillEnabled(noteId)).toBe(isOn);
});

test('a meeting that is for the user’s own server goes to no other one while that is away', async () => {
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', 'http://127.0.0.1:9/v1');
  settingsStorage.set('modelPreferences', 'meetingNotes.modelId', 'custom/home');
  await hear('It is 50,000.');
  // The failure is reported, and the cloud model isn't asked in its place.
  expect(notes.cloud.models.calls).toEqual([]);
  expect(statuses()).toContain('error');
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', '');
  settingsStorage.set('modelPreferences', 'meetingNotes.modelId', 'orvo/auto');
});

test('Codex gets the two tools on the document and nothing else', async () => {
  const codex = await startCodex();
  vi.stubEnv('SHELL', codex.shell);
  const answers: unknown[] = [];
  // Plays the model's side of the turn: it reads, fails with an unknown target, then edits `p`.
  // The failed call is answered with `success: false` and the turn goes on.
  codex.act = async (turn) => {
    const use = (tool: string, args: object) =>
      turn.ask('item/tool/call', { callId: '1', turnId: '1', tool, arguments: args });
    const operations = (target: string) => [{ type: 'replace', target, content: '<p>50,000</p>' }];
    answers.push(
      await use('richTextRead', {}),
      await use('richTextEdit', { operations: operations('gone') }),
    );
    answers.push(await use('richTextEdit', { operations: operations('p') }));
    turn.finish();
  };
  settingsStorage.set('settings', 'codex', { enabled: true } as never);
  settingsStorage.set('modelCatalog', 'codexModels', [
    { id: 'codex/gpt-large', name: 'GPT Large', provider: 'codex', tier: 'codex' },
  ]);
  settingsStorage.set('modelPreferences', 'meetingNotes.modelId', 'codex/gpt-large');
  await hear('It is 50,000.');
  expect(await stored()).toBe('Budget\n50,000');
  expect(answers).toMatchObject([true, false, true].map((success) => ({ result: { success } })));
  const start = codex.received.find(({ method }) => method === 'thread/start')?.params;
  expect(start).toMatchObject({
    model: 'gpt-large',
    sandbox: 'read-only',
    ephemeral: true,
    config: { web_search: 'disabled', mcp_servers: {}, features: { shell_tool: false } },
    baseInstructions: expect.stringMatching(
      /^You are editing a meeting-notes document\..*\n\nYou are a meeting note/,
    ),
  });
  expect(notes.cloud.models.calls).toEqual([]);

  // Signed out of it: the best of the other models does the work.
  settingsStorage.set('settings', 'codex', { enabled: false } as never);
  // The preference still names the Codex model here, so this call shows the fallback to a cloud
  // model.
  answer(() => 'Nothing to do.');
  await hear('Or more.');
  expect(notes.cloud.models.calls[0]?.model).toBe('orvo/vesk');
  settingsStorage.set('modelPreferences', 'meetingNotes.modelId', 'orvo/auto');
  disposeCodexServer();
  await codex.remove();
  vi.unstubAllEnvs();
});
