/*
 * Tests the search for tools twice over: by itself, with a handful of tools, and within a chat
 * where a played model has to find one among hundreds. The first two tests call the search tools
 * directly and read their answers as text. The last one registers services, lets the model search,
 * call a tool that only reads and one that needs approval, then approves and goes on with the same
 * messages. Its two runs share one chat, which is set up before all tests and removed after them.
 */
import { jsonSchema, type Tool } from 'ai';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { isToolPart } from '#shared/chat/message.ts';
import type { ModelAnswer, ModelCall } from '#tests/services/model-endpoint.ts';
import { type ChatTest, createChatTest } from '../test-chat.ts';
import { connectedToolService } from '../tools/connected-tool-service.ts';
import { createToolSearch } from './tool-search.ts';

/**
 * Its result repeats the description, and `title` is there to show up in the list of parameters.
 */
const tool = (description: string): Tool => ({
  description,
  inputSchema: jsonSchema({ type: 'object', properties: { title: { type: 'string' } } }),
  execute: async () => `Done: ${description}`,
});

test('a search finds by words, the best first, or by a pattern', async () => {
  const texts = {
    createIssue: 'Create an issue',
    listIssues: 'List issues and issue comments, with an issue filter',
    Mail__send: 'Send a message',
    Mail__list: 'List messages',
    plain: '',
    shown: 'Shown from the start, for any issue',
  };
  const tools = Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, tool(text)]));
  const mail = (name: string) => ({
    name,
    namespacedName: `Mail__${name}`,
    description: texts[`Mail__${name}` as never],
    serverName: 'Mail',
  });
  // Only the two with metadata count as tools of services. `list` has no server name, so its
  // source is a bare "mcp".
  const search = createToolSearch({
    tools,
    toolMetadata: [mail('send'), { ...mail('list'), serverName: undefined }],
    inSight: new Set(['shown']),
  });
  const find = async (name: 'bm25' | 'regex', input: object) =>
    String(await search.tools[`orvo_tool_search_${name}`]?.execute?.(input, {} as never));
  // Reads the ids from the headings of the answer, in their order.
  const found = async (name: 'bm25' | 'regex', input: object) =>
    [...(await find(name, input)).matchAll(/^### (.*)$/gm)].map(([, id]) => id);

  // Case and signs don't matter. `listIssues` holds the word "issue" twice; the other two hold it
  // once, and `createIssue` has the shorter text.
  expect(await found('bm25', { query: 'Issue, issue!' })).toEqual(['listIssues', 'createIssue', 'shown']);
  // `listIssues` holds "list" too, but isn't from a service.
  expect(await found('bm25', { query: 'list', category: 'mcp' })).toEqual(['Mail__list']);
  expect(await found('bm25', { query: 'list issue send', limit: 1 })).toHaveLength(1);
  // A pattern doesn't rank: results keep the order of the tools. `^plain$` fits because id, name
  // and description are each tested alone.
  expect(await found('regex', { pattern: 'MAIL__|^plain$' })).toEqual(['Mail__send', 'Mail__list', 'plain']);
  expect(await find('bm25', { query: '이슈 목록' })).toBe(
    'No tools found matching "이슈 목록". Try broader keywords.',
  );
  expect(await find('regex', { pattern: '(' })).toMatch(/^Invalid regex pattern: "\(". /);
  expect(await find('regex', { pattern: 'plain' })).toBe(
    'Found 1 tool(s). These tools are now available:\n\n### plain\nSource: orvo\nName: plain\nDescription: (no description)\nParameters: title',
  );
  expect(await find('bm25', { query: 'send' })).toContain('Source: mcp:Mail\nName: send\n');
  // First what was in sight from the start, then the two searches, then the rest in the order they
  // were found. `shown` was among the results as well and still stands here once.
  expect(search.toolsInSight()).toEqual([
    'shown',
    'orvo_tool_search_bm25',
    'orvo_tool_search_regex',
    'listIssues',
    'createIssue',
    'Mail__list',
    'Mail__send',
    'plain',
  ]);
});

test('a pattern that would take for ever holds nobody up', async () => {
  const tools = { slow: tool('this description has seventy letters and not a single one of those signs') };
  const search = createToolSearch({ tools, toolMetadata: [], inSight: new Set() });
  const begun = performance.now();
  // The repeat within a repeat can split the words in a vast number of ways, and as the text has
  // no `@`, each of them would be tried in vain.
  const answer = await search.tools.orvo_tool_search_regex?.execute?.(
    { pattern: '(\\w+\\s?)+@' },
    {} as never,
  );
  expect(answer).toContain('Invalid regex pattern');
  expect(performance.now() - begun).toBeLessThan(2000);
});

const PLANTS: Record<string, string> = { s3__act7: 'Waters the plants', s3__act8: 'Cuts the plants' };

let chat: ChatTest;
/**
 * Both runs of the last test add to it; the registrations are taken back at the end.
 */
const stops: (() => void)[] = [];
beforeAll(async () => {
  chat = await createChatTest();
});
afterAll(async () => {
  for (const stop of stops) stop();
  await chat.remove();
});

test.each(['openai/writer', 'orvo/auto'])(
  'among 200 tools %s sees a few, and finds the right one',
  async (modelId) => {
    vi.spyOn(console, 'log').mockImplementation(() => {});
    vi.spyOn(console, 'error').mockImplementation(() => {});
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    // Twelve services with twenty tools each. The one at place 10 fails when asked whether it is
    // connected, the one at place 11 when it makes its tools, which leaves the 200 of the title.
    for (let place = 0; place < 12; place++) {
      const serverName = `Service ${'ABCDEFGHIJKL'[place]}`;
      const names = Array.from({ length: 20 }, (_, number) => `s${place}__act${number}`);
      const describe = (name: string) => PLANTS[name] ?? `Does ${name}`;
      stops.push(
        connectedToolService.register({
          id: serverName,
          name: serverName,
          tools: names.map((name) => ({
            name,
            namespacedName: name,
            serverName,
            description: describe(name),
            annotations: { readOnlyHint: name !== 's3__act8' },
          })),
          isConnected: async () => {
            if (place === 10) throw new Error('Offline');
            return true;
          },
          createTools() {
            if (place === 11) throw new Error('Broken');
            return Object.fromEntries(names.map((name) => [name, tool(describe(name))]));
          },
        }),
      );
    }
    const calls: ModelCall[] = [];
    // Plays the model. The latest tool result decides what comes next: after none a search, after
    // the search `s3__act7`, after that `s3__act8`, and then the closing words.
    chat.cloud.models.answer = (call: ModelCall): ModelAnswer => {
      // Requests for other purposes, such as the chat's title, come here too. They are kept out of
      // `calls`, so that `calls[0]` is the first step of the answer.
      if (call.purpose !== 'chat') return 'A title';
      calls.push(call);
      const last = call.toolResults.at(-1)?.name;
      if (last === 's3__act8') return 'Green again.';
      if (last === 's3__act7') return { toolCalls: [{ name: 's3__act8', input: {} }] };
      const water = { toolCalls: [{ name: 's3__act7', input: {} }] };
      // Here the search and the call of what it finds come in one answer. The other model calls
      // the search tool first and the found tool a step later.
      if (modelId === 'openai/writer') return { search: 'plants', ...water };
      const search = { name: 'orvo_tool_search_bm25', input: { query: 'plants' } };
      return last ? water : { toolCalls: [search] };
    };
    const id = await chat.newChat();
    expect(await chat.ask(id, 'My plants are dry', { modelId }).ended).toBe('done');
    const seen = calls[0]?.tools ?? [];
    expect(seen).toEqual(expect.arrayContaining(['searchNotes', 'readNote']));
    // In this test the names of services' tools have `__` in them, so none of these may be seen
    // before the search.
    expect(seen.filter((name) => name.includes('__'))).toEqual([]);
    expect(seen.length).toBeLessThan(10);
    // One that fails costs its own tools only. Whether the other is connected at all nobody knows.
    expect(calls[0]?.system).toContain('Service L');
    expect(calls[0]?.system).not.toContain('Service K');

    const messages = await chat.messages(id);
    const parts = messages.flatMap((message) => message.parts.filter(isToolPart));
    // Only the last two, since a search may stand before them as a part of its own.
    expect(parts.slice(-2).map(({ type, state }) => [type, state])).toEqual([
      ['tool-s3__act7', 'output-available'],
      // It doesn't say that it only reads.
      ['tool-s3__act8', 'approval-requested'],
    ]);
    // The part is the same object as the one in `messages`, so the approval goes along with the
    // next request.
    Object.assign(parts.at(-1)?.approval ?? {}, { approved: true });
    const going = chat.stream({ sessionId: id, messages, modelId });
    expect([await going.ended, going.text()]).toEqual(['done', 'Green again.']);
    // What it has found once it needn't look for again in the same answer.
    expect(calls.at(-1)?.tools).toEqual(expect.arrayContaining(['s3__act7', 's3__act8']));
  },
);
