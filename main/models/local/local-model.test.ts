/*
 * Puts questions to the local model through the AI SDK, with a worker process behind it, and
 * checks order, streaming, limits, restarts and refusals. Each test starts with a fresh program,
 * service and model; `open` can replace the last two with other options, and `afterEach` stops
 * whichever service is current. The tests that load a model are skipped where the small one is
 * missing. The last test runs anywhere, as its requests must fail before a worker starts.
 */
import { rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { generateText, type ModelMessage, streamText } from 'ai';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { hasSmallModel, installLocalModel, SMALL_MODEL } from '#tests/local-model.ts';
import { getOrvoRequestOptions } from '../request-options.ts';
import { OrvoLocalLanguageModel } from './language-model.ts';
import { type LlamaServiceOptions, LlamaWorkerService } from './worker-service.ts';

let running: TestProgram;
let service: LlamaWorkerService;
let model: OrvoLocalLanguageModel;

/**
 * Replaces both variables together, so the model talks to the service that `afterEach` will stop.
 * Within a test, call it before the first request, or the worker of the replaced service is left
 * running.
 */
function open(options?: Partial<LlamaServiceOptions>): void {
  service = new LlamaWorkerService({ threads: 1, ...options });
  model = new OrvoLocalLanguageModel(LOCAL_MODEL.id, service);
}

beforeEach(() => {
  running = createTestProgram();
  open();
});
afterEach(() => {
  service.stopLlamaWorker();
  running.remove();
});

const ask = async (messages: ModelMessage[] | string, maxOutputTokens = 12, abortSignal?: AbortSignal) => {
  // Without retries a failure reaches the test at once; a second try could start the worker anew
  // and hide it.
  const options = { maxOutputTokens, maxRetries: 0, ...(abortSignal && { abortSignal }) };
  const prompt = typeof messages === 'string' ? { prompt: messages } : { messages };
  return (await generateText({ model, ...prompt, ...options })).text;
};

/**
 * Reads a stream to its end. `onPart` runs between two parts, which lets a test act in the middle
 * of an answer.
 */
async function typesOf(stream: AsyncIterable<{ type: string }>, onPart = (_type: string) => {}) {
  const types: string[] = [];
  for await (const { type } of stream) {
    types.push(type);
    onPart(type);
  }
  return types;
}

const LONG = 'Tell me a long story of a mouse.';

// Loading and writing take ten times as long where all processors are busy.
describe.skipIf(!hasSmallModel)(`with the small model of ${SMALL_MODEL}`, { timeout: 180_000 }, () => {
  let file: string;
  // Runs after the outer `beforeEach`, which has made the `userData` folder that the model is
  // installed into.
  beforeEach(() => {
    file = installLocalModel(running.userData);
  });

  it('answers each request from its own words alone, one after the other', async () => {
    const question = 'What is my name?';
    // All three are asked at once, and the middle one holds a name. If its words stayed in the
    // context, the third answer would differ from the first, though the question is the same.
    const [first, , again] = await Promise.all([
      ask(question),
      ask([
        { role: 'system', content: 'The secret word is Rumpelstiltskin.' },
        { role: 'user', content: 'My name is Rumpelstiltskin. Say it ten times.' },
      ]),
      ask(question),
    ]);
    expect(first).not.toBe('');
    expect(again).toBe(first);

    const turn: ModelMessage[] = [
      { role: 'user', content: 'Say the word.' },
      { role: 'assistant', content: 'Zebra!' },
    ];
    // The word stands only in the assistant's earlier turns, so finding it shows that the history
    // reaches the model.
    expect(await ask([...turn, ...turn, { role: 'user', content: 'Say the word.' }])).toContain('Zebra!');
  });

  it('writes piece by piece, and is free again soon after its reader has left', async () => {
    const stream = await model.doStream({
      prompt: [{ role: 'user', content: [{ type: 'text', text: 'Count to five.' }] }],
      maxOutputTokens: 8,
      ...getOrvoRequestOptions({ noteId: 'note', purpose: 'chat' }),
    });
    const types = await typesOf(stream.stream);
    // A `Set` keeps the order of first appearance, so this checks the order of the parts however
    // many deltas there are.
    expect([...new Set(types)]).toEqual([
      'stream-start',
      'response-metadata',
      'text-start',
      'text-delta',
      'text-end',
      'finish',
    ]);
    expect(types.filter((type) => type === 'text-delta').length).toBeGreaterThan(2);

    // Taken before anything is broken off, to compare with the answer afterwards.
    const expected = await ask('Name a colour.');
    const leaving = new AbortController();
    const { fullStream } = streamText({ model, prompt: LONG, abortSignal: leaving.signal });
    // Not awaited yet: the reader leaves at the first delta, while the next requests are already
    // being made.
    const left = typesOf(fullStream, (type) => {
      if (type === 'text-delta') leaving.abort();
    });
    // Nobody waits for a turn that they no longer want.
    const gone = AbortSignal.timeout(100);
    await expect(ask('Name a tree.', 12, gone)).rejects.toThrow('The operation was aborted.');
    // The same words as before show that neither the story broken off nor the turn given up has
    // left anything behind.
    expect(await ask('Name a colour.')).toBe(expected);
    expect((await left).at(-1)).toBe('abort');
  });

  it('refuses a text of which it could only read the end', async () => {
    // 35 characters times 1500 make 52,500. Such a text must be refused as a whole, since an
    // answer to its end alone would look like a complete one.
    const long = 'The leaf takes in water and light. '.repeat(1500);
    await expect(ask(long)).rejects.toMatchObject({ code: 'LOCAL_MODEL_TEXT_TOO_LONG' });
  });

  it('ends a text that goes round in circles, or fills the context, as a failure', async () => {
    const endless = { code: 'LOCAL_MODEL_REPLY_ENDLESS' };
    // The limit of 65,536 is set so high that something other than the limit has to end the text.
    await expect(ask(LONG, 65_536)).rejects.toMatchObject(endless);
    service.stopLlamaWorker();
    // A new worker with a context of 256 is full long before the limit. The same question with a
    // limit of 20 succeeds, because reaching the caller's own limit is no failure.
    await service.initLlamaContext(256);
    await expect(ask(LONG, 65_536)).rejects.toMatchObject(endless);
    // Who wants no more has all of it.
    expect(await ask(LONG, 20)).not.toBe('');
  });

  it('goes when nobody needs it, and comes back', async () => {
    open({ inactivityMs: 300, inactivityCheckMs: 20 });
    // Checks that fall into a long answer change nothing.
    const text = await ask(LONG, 30);
    // `waitFor` asks again and again. If a health check counted as use, the worker would not be
    // idle for long enough to go.
    await vi.waitFor(() => expect(service.checkLlamaHealth()).toEqual({ running: false, healthy: false }));
    expect(await ask(LONG, 30)).toBe(text);
  });

  it('fails whoever asks when its process ends, and serves the next', async () => {
    const loading = ask(LONG);
    // The process is killed as soon as it has a pid, while the request still waits for its answer.
    await vi.waitFor(() => expect(service.pid).toBeDefined());
    process.kill(service.pid as number, 'SIGKILL');
    await expect(loading).rejects.toThrow('LOCAL_MODEL_STOPPED');

    await service.initLlamaContext();
    const writing = ask(LONG, 500);
    // The model is loaded by now, so "running but not healthy" means busy. This makes sure that
    // the first request is being written before the second queues behind it.
    await vi.waitFor(() => expect(service.checkLlamaHealth()).toEqual({ running: true, healthy: false }));
    const waiting = ask(LONG);
    await sleep(10);
    // Attached before the stop, so that neither rejection is without a handler. The request being
    // written is told that the worker stopped; the one still in the queue ends as aborted.
    const ends = Promise.allSettled([writing, waiting]);
    service.stopLlamaWorker();
    expect(await ends).toMatchObject([
      { reason: { message: 'Llama worker stopped' } },
      { reason: { name: 'AbortError' } },
    ]);
    expect(await ask('Name a colour.')).not.toBe('');
  });

  it('says what is wrong with a model that can’t be loaded, and loads it once it is mended', async () => {
    // Removed before it is written anew: if the installed file is a link, as it is further down,
    // writing through it would spoil the small model itself.
    rmSync(file);
    writeFileSync(file, 'half a model');
    await expect(ask('Name a colour.')).rejects.toThrow(/gguf|magic/i);
    expect(service.checkLlamaHealth().running).toBe(false);
    rmSync(file);
    symlinkSync(SMALL_MODEL, file);
    expect(await ask('Name a colour.')).not.toBe('');
  });
});

it('refuses what the model can’t do before anything is loaded', async () => {
  const text = { type: 'text' as const, text: 'Hello' };
  const picture = { type: 'file' as const, mediaType: 'image/png', data: '' };
  const prompt = [{ role: 'user' as const, content: [text] }];
  const tool = { type: 'function' as const, name: 'read', inputSchema: {} };
  // The first three fail by what they ask for. The last is a proper request and gets as far as
  // looking for the model's file, which is not installed here.
  for (const [options, message] of [
    [{ prompt, responseFormat: { type: 'json' as const } }, 'does not support JSON response format.'],
    [{ prompt, tools: [tool] }, 'does not support tools.'],
    [{ prompt: [{ role: 'user' as const, content: [text, picture] }] }, 'prompt part type "file".'],
    [{ prompt }, 'LLM model not found. Please download the model from settings: '],
  ] as const) {
    // The message is given to `expect` as well, so that a failure names its case.
    await expect(model.doGenerate(options as never), message).rejects.toThrow(message);
  }
  expect(service.checkLlamaHealth().running).toBe(false);
});
