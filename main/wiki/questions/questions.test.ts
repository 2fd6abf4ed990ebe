/*
 * Puts questions to the wiki with a scripted Codex in place of the real one, and checks which text
 * becomes the answer, which thread a question goes on in, and when a turn is refused, stopped or
 * counted as a change. A test sets `codex.act` to play the agent's side, then looks at the result,
 * at the events in `told` and at the requests in `codex.received`. Server, library and settings
 * serve all tests, so the records and conversations are reset before each one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { disposeCodexServer } from '#main/models/codex/app-server.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { WikiQueryEvent } from '#shared/wiki/records.ts';
import { type ScriptedCodex, type ScriptedTurn, startCodex } from '#tests/services/codex.ts';
import { readWikiFile } from '../pages/wiki-files.ts';
import { WIKI_SETTINGS } from '../settings.ts';
import { forgetConversations, WIKI_THREADS } from './conversations.ts';
import { archiveWikiAnswer, askWiki, cancelWikiTurn } from './questions.ts';

let codex: ScriptedCodex;
let library: TestLibrary;
let told: WikiQueryEvent[];
const asker = { tell: (event: WikiQueryEvent) => void told.push(event) };

beforeAll(async () => {
  codex = await startCodex();
  // Codex is looked for through the environment, so shell and home have to point to the scripted
  // one before the first question.
  vi.stubEnv('SHELL', codex.shell);
  vi.stubEnv('HOME', codex.folder);
  library = createTestLibrary();
  const folder = library.path('../user');
  settingsStorage.open(folder, createSecrets(folder));
  settingsStorage.registerNamespace({ name: 'settings', defaults: { codex: { enabled: true } } } as never);
  settingsStorage.registerNamespace(WIKI_SETTINGS);
  settingsStorage.registerNamespace(WIKI_THREADS);
  // `asker` names no model, so each turn falls back on this one.
  settingsStorage.set('wiki', 'selectedModelId', 'gpt-large');
});

beforeEach(() => {
  told = [];
  codex.received.length = 0;
  // Conversations live in the module and would otherwise carry a thread from one test into the
  // next.
  forgetConversations(null);
});

afterAll(async () => {
  disposeCodexServer();
  await codex.remove();
  library.remove();
  vi.unstubAllEnvs();
});

/**
 * Plays one whole message. Only the completed text ends in `!`, which shows whether a text came
 * from the stream or from the finished message.
 */
const message = (turn: ScriptedTurn, id: string, text: string, phase?: string) => {
  turn.notify('item/started', { item: { type: 'agentMessage', id, phase } });
  turn.say(text, id);
  turn.notify('item/completed', { item: { type: 'agentMessage', id, phase, text: `${text}!` } });
};
const threadsAsked = () =>
  codex.received.filter(({ method }) => method === 'turn/start').map(({ params }) => params.threadId);

test('answers with the final answer alone, and goes on in one conversation until the pages change', async () => {
  codex.act = (turn) => {
    message(turn, 'a', 'Let me look', 'commentary');
    message(turn, 'b', 'Heat', 'final_answer');
    turn.finish();
  };
  expect(await askWiki('What?', asker)).toMatchObject({ answer: 'Heat!', cancelled: false });
  // The commentary was not told, and 'Heat' lacks the `!` because it was streamed before the
  // message was completed.
  expect(told).toEqual([{ type: 'delta', text: 'Heat' }]);
  await askWiki('And?', asker);
  // Counts as a change of the pages, so the thread kept by the two questions above is given up.
  forgetConversations(null);
  await askWiki('Now?', asker);
  const [first, second, third] = threadsAsked();
  expect(second).toBe(first);
  expect(third).not.toBe(first);
});

test('takes the last message of a Codex that marks no answer', async () => {
  codex.act = (turn) => {
    message(turn, 'a', 'One');
    message(turn, 'b', 'Two');
    turn.finish();
  };
  expect(await askWiki('What?', asker)).toMatchObject({ answer: 'Two!' });
  // Without a phase the last message is known only when the turn ends, so its completed text is
  // told in one piece.
  expect(told).toEqual([{ type: 'delta', text: 'Two!' }]);
});

test('runs one turn at a time, and keeps what was said when it is stopped', async () => {
  // Doesn't finish the turn, which therefore runs until it is cancelled.
  codex.act = (turn) => message(turn, 'a', 'Half', 'final_answer');
  const asked = askWiki('What?', asker);
  // The first call has taken its place already, since `askWiki` reaches that point without waiting
  // for anything.
  await expect(askWiki('And?', asker)).rejects.toThrow('already running');
  // Cancelled any earlier, the turn might have no text to keep.
  await vi.waitFor(() => expect(told).toHaveLength(1));
  cancelWikiTurn();
  expect(await asked).toMatchObject({ answer: expect.stringContaining('Half'), cancelled: true });
});

test('tells whether an answer was really kept as a page', async () => {
  const files = [{ path: 'kept.md', content: 'Kept' }];
  codex.act = async (turn) => {
    await turn.ask('item/tool/call', { callId: 'c', tool: 'write_wiki_files', arguments: { files } });
    turn.finish();
  };
  expect(await archiveWikiAnswer('What?', 'Heat', asker)).toMatchObject({ hasChanged: true });
  expect(await readWikiFile('kept.md')).toBe('Kept');
  // The same request to an agent that ends without writing a page.
  codex.act = (turn) => turn.finish();
  expect(await archiveWikiAnswer('What?', 'Heat', asker)).toMatchObject({ hasChanged: false });
});
