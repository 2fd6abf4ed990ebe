/*
 * Runs turns, status checks and the language model of Codex against a scripted program.
 * `codex.act` plays what happens in a turn, `codex.answers` replaces the reply to a method, and
 * `codex.received` holds the requests that arrived. The tests share one server object and the
 * settings, so a program started by one may still run in the next. What a test needs otherwise, it
 * sets up or disposes of itself.
 */
import { renameSync } from 'node:fs';
import path from 'node:path';
import { generateText, streamText } from 'ai';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { getAccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type ScriptedCodex, type ScriptedTurn, SILENCE, startCodex } from '#tests/services/codex.ts';
import { orvoProvider } from '../provider.ts';
import { MODEL_CATALOG } from '../settings.ts';
import {
  type CodexAgentTurnParams,
  disposeCodexServer,
  getCodexServer,
  setCodexRuntimeEnabled,
} from './app-server.ts';
import {
  assertCodexReady,
  checkCodex,
  getCodexStatus,
  refreshCodexModels,
  setCodexEnabled,
  updateCodex,
} from './status.ts';
import type { CodexTurnEvent } from './turn-events.ts';

// The other constants stay real. The shorter time keeps the test with an interrupt that is never
// answered from waiting long.
vi.mock('../constants.ts', async (original) => ({
  ...(await original<object>()),
  INTERRUPT_TIMEOUT_MS: 300,
}));

let program: TestProgram;
let codex: ScriptedCodex;

beforeAll(async () => {
  codex = await startCodex();
  program = createTestProgram();
  settingsStorage.registerNamespace(MODEL_CATALOG);
  settingsStorage.registerNamespace({ name: 'settings', defaults: { codex: { enabled: false } } } as never);
  vi.stubEnv('SHELL', codex.shell);
  vi.stubEnv('HOME', program.userData);
});

/**
 * The echo lets a test see in the answer which input reached the program.
 */
const usualAct = (turn: ScriptedTurn) => {
  turn.say(`You said: ${turn.text}`);
  turn.finish();
};

beforeEach(() => {
  codex.received.length = 0;
  codex.answers = {};
  codex.act = usualAct;
  // Turns are refused while this is off, and a test that switches Codex off would leave it so for
  // the next.
  setCodexRuntimeEnabled(true);
});

afterAll(async () => {
  disposeCodexServer();
  await codex.remove();
  program.remove();
  vi.unstubAllEnvs();
});

/**
 * Its 50 ms are longer than the 20 ms that `stopBeside` waits, so an answer delayed by this is
 * still outstanding when the turn is stopped.
 */
const later = async <T>(value: T) => {
  await new Promise((resolve) => setTimeout(resolve, 50));
  return value;
};

const ABORTED = expect.objectContaining({ name: 'AbortError', message: 'The operation was aborted.' });

const requests = (method: string) => codex.received.filter((one) => one.method === method);

/**
 * `more` comes last and can replace the defaults, `onEvent` among them.
 */
function agentTurn(inputText: string, more: Partial<CodexAgentTurnParams> = {}) {
  return getCodexServer().runAgentTurn({
    model: 'gpt-large',
    cwd: program.userData,
    sandbox: 'read-only',
    inputText,
    onEvent: () => {},
    ...more,
  });
}

/**
 * A raw turn gets a thread of its own, so several can run side by side.
 */
const raw = (inputText: string, abortSignal?: AbortSignal) =>
  getCodexServer().runRawTurn({ model: 'gpt-large', inputText, abortSignal });

test('an answer arrives whole, however its bytes are cut', async () => {
  codex.act = async (turn) => {
    const server = codex.servers.at(-1);
    const line = (delta: string) =>
      Buffer.from(
        `${JSON.stringify({ method: 'item/agentMessage/delta', params: { threadId: turn.threadId, delta } })}\n`,
      );
    // These syllables take three bytes each in UTF-8, so a piece of seven bytes can end inside
    // one. The empty line and the one that is no JSON have to be passed over without harm to the
    // text around them.
    const bytes = Buffer.concat([line('안녕'), Buffer.from('\nno json\n'), line('하세요'), line('.')]);
    for (let at = 0; at < bytes.length; at += 7) {
      server?.write(bytes.subarray(at, at + 7));
      // Pauses after the pieces at 0, 21, 42 and so on let the reader take what has come; written
      // in one go, the pieces could arrive joined.
      if (at % 21 === 0) await new Promise((resolve) => setTimeout(resolve, 1));
    }
    turn.finish();
  };
  await expect(raw('Hi')).resolves.toBe('안녕하세요.');
  // The thread is given up after the turn, once.
  expect(requests('thread/unsubscribe')).toHaveLength(1);
  expect(codex.servers.at(-1)?.env).toMatchObject({
    CODEX_HOME: `${program.userData}/codex`,
    HTTPS_PROXY: 'http://proxy',
  });
});

test('an agent works in its folder, with the tools of whoever started it', async () => {
  // Three outcomes of a tool: a value with the account it ran for, no value, and an error.
  const read = vi.fn((input) => {
    if (input === 'none') return undefined;
    if (input === 'broken') throw new Error('Not readable');
    return { input, account: getAccountOperationContext()?.accountId };
  });
  const answers: unknown[] = [];
  codex.act = async (turn) => {
    const call = (tool: string, input: string) =>
      turn.ask('item/tool/call', { callId: 'c1', tool, arguments: input });
    answers.push(
      await turn.ask('item/commandExecution/requestApproval'),
      await turn.ask('item/fileChange/requestApproval'),
      await turn.ask('item/other'),
      await call('read', 'note'),
      await call('read', 'none'),
      await call('read', 'broken'),
      await call('write', 'note'),
    );
    // The type serves as the id too, so the expected events below can be told apart by their
    // `callId`.
    const item = (type: string, fields = {}) => ({ item: { id: type, type, ...fields } });
    turn.notify('item/started', item('commandExecution', { command: 'ls', cwd: '/notes' }));
    turn.notify('item/reasoning/summaryTextDelta', { delta: 'Hm' });
    turn.notify('item/completed', item('commandExecution', { status: 'failed', exitCode: 2 }));
    turn.notify('item/started', item('plan'));
    turn.notify('item/completed', item('mcpToolCall', { tool: 'find', status: 'completed', result: [1] }));
    turn.notify('item/completed', item('fileChange', { status: 'declined' }));
    // An error that Codex will retry doesn't end the turn: the message after it still arrives.
    turn.notify('error', { error: { message: 'Busy' }, willRetry: true });
    turn.notify('item/completed', item('agentMessage', { text: 'Done', phase: 'final_answer' }));
    turn.finish();
  };
  const dynamicTools = [
    { name: 'read', description: 'Reads', inputSchema: { type: 'object' }, execute: read },
  ];
  const events: unknown[] = [];
  const onEvent = (event: CodexTurnEvent) => {
    events.push(event);
    // Ben's request comes before Anna's turn and may have started the program, yet handlers and
    // tools have to run for the account whose turn it is.
    expect(getAccountOperationContext()?.accountId).toBe('anna');
  };
  // Somebody else has started the program.
  await runWithAccountOperation({ accountId: 'ben' } as never, () => getCodexServer().listModels());
  // The empty `serviceTier` is left out of the thread's settings, and `mcpServers` is merged into
  // `config` as `mcp_servers`.
  const settings = { dynamicTools, mcpServers: { orvo: {} }, config: { a: 1 }, serviceTier: '', onEvent };
  await runWithAccountOperation({ accountId: 'anna' } as never, () => agentTurn('Look', settings));
  const text = (text: string, success: boolean) => ({
    result: { contentItems: [{ type: 'inputText', text }], success },
  });
  // Approvals are declined, and a request of an unknown kind gets the JSON-RPC error for a missing
  // method. A tool that fails or doesn't exist is still a result, with `success` false and the
  // reason as its text; a tool without a value answers "null".
  expect(answers).toEqual([
    { result: { decision: 'decline' } },
    { result: { decision: 'decline' } },
    { error: { code: -32601, message: 'Unsupported Codex request: item/other' } },
    text('{"input":"note","account":"anna"}', true),
    text('null', true),
    text('Not readable', false),
    text('Unknown Orvo tool: write', false),
  ]);
  // The tool is described to Codex without its `execute`, which stays on this side.
  expect(requests('thread/start').at(-1)?.params).toEqual({
    model: 'gpt-large',
    approvalPolicy: 'never',
    sandbox: 'read-only',
    cwd: program.userData,
    ephemeral: false,
    config: { a: 1, mcp_servers: { orvo: {} } },
    dynamicTools: [{ type: 'function', name: 'read', description: 'Reads', inputSchema: { type: 'object' } }],
  });

  // The plan and the error that is retried leave no event. A status of "failed" or "declined"
  // makes `isError` true, and fields that the item lacks are filled in, such as the empty `output`
  // and `changes`.
  expect(events).toEqual([
    {
      type: 'tool-start',
      callId: 'commandExecution',
      toolName: 'shell',
      input: { command: 'ls', cwd: '/notes' },
    },
    { type: 'reasoning-delta', delta: 'Hm' },
    {
      type: 'tool-end',
      callId: 'commandExecution',
      output: { exitCode: 2, status: 'failed', output: '' },
      isError: true,
    },
    { type: 'tool-end', callId: 'mcpToolCall', output: [1], isError: false },
    { type: 'tool-end', callId: 'fileChange', output: { changes: [], status: 'declined' }, isError: true },
    { type: 'text-end', itemId: 'agentMessage', text: 'Done', phase: 'final_answer' },
  ]);
});

test('a thread that Codex no longer knows is told what went before', async () => {
  const fresh = { freshThreadInputText: 'All of it', freshThreadImagePaths: ['/old.png'] };
  const { threadId } = await agentTurn('First', { imagePaths: ['/new.png'] });
  const inputs = () => requests('turn/start').map(({ params }) => params.input);
  const input = (text: string, path?: string) => [
    { type: 'text', text, text_elements: [] },
    ...(path ? [{ type: 'localImage', path }] : []),
  ];
  // Resumed, the thread knows what was said, so the fresh text and the fresh picture are both left
  // aside.
  await agentTurn('Second', { threadId, ...fresh });
  const { threadId: other } = await agentTurn('Third', { threadId: 'gone', ...fresh });
  expect(other).not.toBe(threadId);
  // An ephemeral turn never resumes: it starts a new thread although this one is known, and so
  // needs the whole story.
  await agentTurn('Fourth', { threadId, ephemeral: true, ...fresh });
  expect(inputs()).toEqual([
    input('First', '/new.png'),
    input('Second'),
    input('All of it', '/old.png'),
    input('All of it', '/old.png'),
  ]);
});

test('a turn fails alone, and a thread has one at a time', async () => {
  const turns: ScriptedTurn[] = [];
  // Runs with the usual act, so that the thread exists before the script below holds turns open.
  const { threadId } = await agentTurn('Begin');
  codex.act = (turn) => {
    // A turn can fail by its end or by an error without a retry. Any other turn stays open until
    // the test finishes it.
    if (turn.text === 'fail') turn.finish('failed', 'No allowance left');
    else if (turn.text === 'break') turn.notify('error', { error: { message: 'Broken' } });
    else turns.push(turn);
  };
  const first = agentTurn('wait', { threadId });
  await vi.waitFor(() => expect(turns).toHaveLength(1));
  // The check for a running turn comes before the attempt to resume. Were it treated as a failed
  // resume, the second turn would quietly go on in a fresh thread.
  await expect(agentTurn('second', { threadId })).rejects.toThrow(
    'A Codex turn is already running on this thread',
  );
  await expect(raw('fail')).rejects.toThrow('No allowance left');
  await expect(raw('break')).rejects.toThrow('Broken');
  // Here the request itself is refused, so there is no turn whose end could give a reason.
  codex.answers['turn/start'] = () => {
    throw new Error('');
  };
  await expect(raw('refused')).rejects.toThrow('Codex request failed');
  turns[0]?.finish();
  await expect(first).resolves.toEqual({ threadId });
});

describe('a turn that its caller stops', () => {
  /** Beside it somebody else's turn, which is to go on. */
  async function stopBeside(answers: ScriptedCodex['answers'], act = (_turn: ScriptedTurn) => {}) {
    const turns: ScriptedTurn[] = [];
    codex.act = (turn) => turns.push(turn);
    const other = raw('other');
    await vi.waitFor(() => expect(turns).toHaveLength(1));
    // Set only now that the other turn is running, so that these answers and this act meet the
    // turn to be stopped.
    codex.answers = answers;
    codex.act = act;
    const stop = new AbortController();
    const stopped = raw('stopped', stop.signal);
    // Both may fail before the test gets to its expectations; without a handler by then, Node
    // would report an unhandled rejection.
    other.catch(() => {});
    stopped.catch(() => {});
    await vi.waitFor(() => expect(requests('turn/start')).toHaveLength(2));
    // Time for an immediate answer to `turn/start` to arrive. A turn that is named after 50 ms is
    // still nameless at the stop.
    await new Promise((resolve) => setTimeout(resolve, 20));
    stop.abort();
    return { stopped, other, finishOther: () => turns[0]?.finish() };
  }

  test.each([
    ['before Codex has named it', { 'turn/start': () => later({ turn: { id: 'late' } }) }, 'late'],
    ['while it runs', { 'turn/start': () => ({ turn: { id: 'known' } }) }, 'known'],
  ])('%s ends alone', async (_when, answers, turnId) => {
    const { stopped, other, finishOther } = await stopBeside(answers);
    await expect(stopped).rejects.toEqual(ABORTED);
    // An interrupt has to name the turn, so a stop that comes too early must wait for the id:
    // "late" shows that it did.
    expect(requests('turn/interrupt')[0]?.params).toMatchObject({ turnId });
    finishOther();
    await expect(other).resolves.toBe('');
  });

  // The event names the process p1. The test below has Codex list p2 as well, and both have to be
  // ended.
  const runCommand = (turn: ScriptedTurn) =>
    turn.notify('item/started', { item: { id: 'c', type: 'commandExecution', processId: 'p1' } });

  test('takes its command with it', async () => {
    const { stopped, other, finishOther } = await stopBeside(
      { 'thread/backgroundTerminals/list': () => ({ data: [{ processId: 'p2' }] }) },
      runCommand,
    );
    await expect(stopped).rejects.toEqual(ABORTED);
    // Before the thread is given up: its commands couldn't be reached any more.
    const last = codex.received.slice(-3).map(({ method, params }) => [method, params.processId]);
    expect(last).toEqual([
      ['thread/backgroundTerminals/terminate', 'p1'],
      ['thread/backgroundTerminals/terminate', 'p2'],
      ['thread/unsubscribe', undefined],
    ]);
    finishOther();
    await expect(other).resolves.toBe('');
  });

  test.each([
    [
      'a command that can’t be ended',
      { 'thread/backgroundTerminals/terminate': () => ({ terminated: false }) },
    ],
    ['an app-server that doesn’t answer', { 'turn/interrupt': () => SILENCE }],
  ])('ends the program because of %s', async (_why, answers) => {
    const server = codex.servers.at(-1);
    const { stopped, other } = await stopBeside(answers, runCommand);
    await expect(stopped).rejects.toEqual(ABORTED);
    // The program is shared, so ending it takes the other turn along, which fails with the same
    // "AbortError".
    await expect(other).rejects.toEqual(ABORTED);
    await server?.ended;
    codex.act = usualAct;
    // The ended start has been forgotten, so this request launches a new program.
    await expect(raw('Hi')).resolves.toBe('You said: Hi');
  });
});

test('a program that dies in the middle of a line spoils nothing of the next one', async () => {
  codex.act = () => {
    const server = codex.servers.at(-1);
    // Half a line without its end. If it were kept for the next program, that one's first line
    // would be glued to it and lost.
    server?.write('{"id": 1, "resul');
    // The delay lets the half line arrive before the program is gone.
    setTimeout(() => server?.kill(), 20);
  };
  // Node gives no exit code for a process that a signal has ended, hence "null".
  await expect(raw('Hi')).rejects.toThrow('Codex app-server exited (code null)');
  codex.act = usualAct;
  // Both ask while no program runs, and wait for the same start.
  await expect(Promise.all([raw('One'), raw('Two')])).resolves.toEqual(['You said: One', 'You said: Two']);
});

const codexSetting = () => settingsStorage.get('settings', 'codex.enabled');
const modelIds = () => settingsStorage.get('modelCatalog', 'codexModels').map(({ id }) => id);

test('Codex can be switched on while it is signed in with ChatGPT, and offers its models then', async () => {
  // The tests before may have left a program running; this one looks at what is started and ended
  // from here on.
  disposeCodexServer();
  await expect(assertCodexReady()).rejects.toThrow('Codex is disabled in Settings.');
  codex.authMethod = 'apikey';
  await expect(setCodexEnabled(true)).rejects.toThrow(
    'Codex requires a ChatGPT subscription login before it can be enabled.',
  );
  expect(codexSetting()).toBe(false);
  // Asking who is signed in has left no program running.
  await Promise.all(codex.servers.map(({ ended }) => ended));

  codex.authMethod = 'chatgpt';
  // Who has just signed in isn't told what was true a moment ago.
  await expect(checkCodex()).resolves.toMatchObject({ subscriptionAuthenticated: true, enabled: false });
  // `listModels` drops hidden models, so this one must not show up in the catalog below.
  codex.models.push({ id: 'old', displayName: 'Old', hidden: true });
  await expect(setCodexEnabled(true)).resolves.toEqual({
    installed: true,
    version: 'codex-cli 1.0.0',
    authMethod: 'chatgpt',
    subscriptionAuthenticated: true,
    enabled: true,
  });
  expect(settingsStorage.get('modelCatalog', 'codexModels')).toEqual([
    {
      id: 'codex/gpt-large',
      name: 'GPT Large',
      provider: 'codex',
      tier: 'codex',
      description: 'Thinks long',
    },
  ]);

  // Three callers at once add no question to Codex: they are answered from what is already known.
  const questions = requests('getAuthStatus').length;
  await Promise.all([getCodexStatus(), getCodexStatus(), assertCodexReady()]);
  expect(requests('getAuthStatus')).toHaveLength(questions);

  // Switched off while Codex still lists its models.
  codex.answers['model/list'] = () => later({ data: codex.models });
  const refresh = refreshCodexModels();
  // One listing was made before. The second is under way when Codex is switched off, and its late
  // answer must not put the models back.
  await vi.waitFor(() => expect(requests('model/list')).toHaveLength(2));
  await expect(setCodexEnabled(false)).resolves.toMatchObject({ authMethod: 'chatgpt', enabled: false });
  await refresh;
  expect(modelIds()).toEqual([]);
  await expect(raw('Hi')).rejects.toThrow('Codex is disabled in Settings.');
});

test('a newer program takes over once the old one has nothing to do', async () => {
  await setCodexEnabled(true);
  const server = codex.servers.at(-1);
  let busy: ScriptedTurn | undefined;
  // Holds the turn open, so that the server counts as busy until the test finishes it.
  codex.act = (turn) => {
    busy = turn;
  };
  const turn = raw('Work');
  await vi.waitFor(() => expect(busy).toBeDefined());
  codex.version = '2.0.0';
  await refreshCodexModels();
  // The refresh meets a newer version but leaves the old program alone, since replacing it would
  // end the turn at work.
  expect(codex.servers.at(-1)).toBe(server);
  busy?.finish();
  await turn;
  await refreshCodexModels();
  expect(codex.servers.at(-1)).not.toBe(server);
  expect(modelIds()).toEqual(['codex/gpt-large']);

  // Two updates asked for at once run the updater once, and the check between them reports the
  // updated state, not the one before.
  const [updated, checked] = await Promise.all([updateCodex(), checkCodex(), updateCodex()]);
  expect(updated).toMatchObject({ version: 'codex-cli 2.0.0', enabled: true });
  expect(checked).toEqual(updated);
  expect(codex.updates()).toBe(1);
});

test('a program that is gone is no longer installed, and is found where it comes back', async () => {
  const place = path.join(codex.folder, 'codex');
  // Moves the program away and back, so a place found earlier must not be taken for granted in
  // either direction.
  renameSync(place, `${place}-gone`);
  await expect(checkCodex()).resolves.toMatchObject({ installed: false });
  renameSync(`${place}-gone`, place);
  await expect(checkCodex()).resolves.toMatchObject({ installed: true, subscriptionAuthenticated: true });
});

test('its models write texts for whatever asks a language model', async () => {
  await setCodexEnabled(true);
  const model = orvoProvider.languageModel('codex/gpt-large');
  const messages = [
    { role: 'user' as const, content: 'Hi' },
    { role: 'assistant' as const, content: 'Hello' },
    { role: 'user' as const, content: 'Go on' },
  ];
  const { text } = await generateText({ model, system: 'Be brief.', messages, temperature: 0.2 });
  // The conversation becomes a single text, its messages parted by empty lines and without their
  // roles; the system prompt travels apart, as `baseInstructions`.
  expect(text).toBe('You said: Hi\n\nHello\n\nGo on');
  expect(requests('thread/start').at(-1)?.params).toMatchObject({
    model: 'gpt-large',
    baseInstructions: 'Be brief.',
  });
  // The caller has named no effort, and "low" is sent.
  expect(requests('turn/start').at(-1)?.params).toMatchObject({ effort: 'low' });

  // The AI SDK hands an image to the model as a file part, which is why the refusal speaks of
  // "file".
  const picture = { type: 'image' as const, image: new Uint8Array(8) };
  await expect(generateText({ model, messages: [{ role: 'user', content: [picture] }] })).rejects.toThrow(
    'The Codex raw adapter does not support prompt part type "file".',
  );

  codex.act = (turn) => {
    turn.say('One');
    turn.say(' two');
    // For another input the turn stays open, which gives the caller something to stop.
    if (turn.text === 'fail') turn.finish('failed', 'No allowance left');
  };
  const partsOf = async (prompt: string, abortSignal = new AbortController().signal, onText = () => {}) => {
    const parts: unknown[] = [];
    for await (const part of streamText({ model, prompt, abortSignal, onError: () => {} }).fullStream) {
      if (part.type === 'text-delta') parts.push(part.text);
      if (part.type === 'text-delta') onText();
      if (part.type === 'error') parts.push((part.error as Error).message);
      if (part.type === 'abort') parts.push('stopped');
    }
    return parts;
  };
  // Text that came before the failure is kept, and the failure follows as a part of the stream.
  await expect(partsOf('fail')).resolves.toEqual(['One', ' two', 'No allowance left']);
  const stop = new AbortController();
  // How much text gets through before the stop isn't fixed, so the test looks just for the end.
  await expect(partsOf('wait', stop.signal, () => stop.abort())).resolves.toContain('stopped');
  // The stream may end before the interrupt has reached the program, hence the wait.
  await vi.waitFor(() => expect(requests('turn/interrupt')).toHaveLength(1));
});
