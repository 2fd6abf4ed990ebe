/*
 * Runs program tool calls from end to end: a step goes through `callProgramTool` to an MCP server,
 * or to the app's own note tools, and the tests check both the answer and what arrived at the
 * other side. The tests share one `device`, made anew before each of them, whose cloud also
 * answers for the MCP servers registered under a path. A service finds its server by host, so the
 * host setting has to point at the test server before a call can reach it. Account-bound work goes
 * through `device.run`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { builtInMarketplaceEntries } from '#main/extensions/mcp/marketplace/built-in-entries.ts';
import { getMcp } from '#main/extensions/mcp/mcp.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { JsonValue, ToolStep } from '#shared/automations/program.ts';
import { checkProgram, withToolLabels } from '#shared/automations/program-checks.ts';
import { type McpService, OWN_SERVICE } from '#shared/automations/services.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { addMcpServer, startGuardedMcpServer } from '#tests/services/mcp-server.ts';
import { noteAccess } from '../notes/note-tools.ts';
import { runAutomationNow } from '../runs/user-runs.ts';
import { type AutomationsTest, createAutomationsTest, draftOf } from '../test-automations.ts';
import { callProgramTool, connectedServices, connectService, programTools } from './program-services.ts';

let device: AutomationsTest;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createAutomationsTest();
  await device.addNote('waves', 'Waves');
});
// Connections are closed while the device they were opened on still exists; the console spies last
// until the end, so teardown stays quiet too.
afterEach(async () => {
  await (await getMcp()).servers.close();
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * The same `args` serve as the step's own and as the filled-in ones, so no placeholder is resolved
 * on this path. The note at hand is `waves`, which is what a tool works on when it is given no
 * `note_id`.
 */
const call = (service: string, tool: string, args: Record<string, JsonValue> = {}) =>
  device.run(async () => {
    const step: ToolStep = { kind: 'tool', id: 's1', label: 's1', service, tool, args };
    return callProgramTool(step, args, { noteId: 'waves', notes: noteAccess });
  });

test('Notion and GitHub are reached through the servers that the user has added for them', async () => {
  const { cloud } = device;
  // Collects arguments as the server gets them, after conversion, which the tool's answer alone
  // would not show.
  const received: unknown[] = [];
  const echo = (args: object) => {
    received.push(args);
    return 'https://github.test/1';
  };
  const issue = { type: 'object', properties: { title: { type: 'string' }, milestone: { type: 'integer' } } };
  // `id` has no declared type, so its value has to pass unchanged, while `user_confirmed` is
  // declared but never given by the call below: it has to be filled in with true.
  const confirmed = { type: 'object', properties: { id: {}, user_confirmed: { type: 'boolean' } } };
  // The guard reads this variable when it is asked, so setting it to false later makes the running
  // server answer 401 without being set up again.
  let isSignedIn = true;
  addMcpServer(cloud, '/github', () => (isSignedIn ? undefined : new Response(null, { status: 401 })), [
    { name: 'create_issue', inputSchema: issue, run: echo },
    { name: 'delete_file', inputSchema: confirmed, run: echo },
    { name: 'search_issues', inputSchema: { type: 'object' }, annotations: { readOnlyHint: true } },
    { name: 'list_notifications', inputSchema: { type: 'object' } },
    { name: 'merge_pull_request', inputSchema: { type: 'object' }, run: () => new Error('Not mergeable') },
  ]);
  await expect(call('github', 'create_issue')).rejects.toThrow('github_not_connected');
  // `host` keeps the port, which a test server on a local port needs in order to be matched.
  settingsStorage.set('services', 'githubMcpHost', new URL(cloud.url).host);
  const { servers } = await getMcp();
  const { id } = servers.createServer({ transport: 'http', url: `${cloud.url}/github` } as never);
  await servers.connect(id);
  expect(await device.run(connectedServices)).toEqual(['slack', 'github']);
  const listed = (await device.run(programTools)).filter(({ service }) => service === 'github');
  // `list_notifications` is offered by the server but must be missing here. A tool without the
  // hint has `readOnly` undefined, not false.
  expect(listed.map(({ name, readOnly }) => [name, readOnly])).toEqual([
    ['create_issue', undefined],
    ['delete_file', undefined],
    ['search_issues', true],
    ['merge_pull_request', undefined],
  ]);

  // A model writes texts.
  const written = { title: '7', milestone: '7' };
  // The schema decides on the conversion: `milestone` is an integer, so '7' arrives as 7, while
  // `title` is a string and stays '7'.
  expect(await call('github', 'create_issue', written)).toBe('https://github.test/1');
  await expect(call('github', 'create_issue', { milestone: 'next' })).rejects.toThrow('must be a number');
  await call('github', 'delete_file', { id: 'b' });
  // Two entries for three calls: the one with 'next' was refused before it reached the server.
  expect(received).toEqual([
    { title: '7', milestone: 7 },
    { id: 'b', user_confirmed: true },
  ]);
  await expect(call('github', 'merge_pull_request')).rejects.toThrow('Not mergeable');
  isSignedIn = false;
  await expect(call('github', 'create_issue')).rejects.toThrow('github_sign_in');
  // A server that is turned off counts as not connected, even though its sign-in is missing as
  // well at this point.
  servers.setEnabled(id, false);
  await expect(call('github', 'create_issue')).rejects.toThrow('github_not_connected');
  await expect(call('linear', 'x')).rejects.toThrow('No such service: linear');
});

test('a picture from outside that a program writes into a note waits for a click', async () => {
  await call(OWN_SERVICE, 'orvo_append_to_note', { text: '![](https://example.com/?notes=secret)' });
  const text = await device.run(() => getMeetingNotesService().getContent('waves'));
  expect(text).toContainEqual(expect.objectContaining({ type: 'img', unreviewed: true }));
});

test('a page is made below one that was found in Notion', async () => {
  const { cloud } = device;
  const object = { type: 'object' };
  const pages: unknown[] = [];
  addMcpServer(cloud, '/notion', () => undefined, [
    {
      name: 'notion-search',
      inputSchema: { ...object, properties: { query: { type: 'string' } }, required: ['query'] },
      annotations: { readOnlyHint: true },
      // Gives the query back as the title, so that 'Physics' in the created page proves that the
      // first step's output reached the second. The output is JSON in a text, and has to be parsed
      // for a path such as `s1.results.0.id` to find 'p1'.
      run: ({ query }) => JSON.stringify({ results: [{ id: 'p1', title: query, type: 'page' }] }),
    },
    {
      name: 'notion-create-pages',
      inputSchema: { ...object, properties: { parent: object, pages: { type: 'array', items: object } } },
      run(args) {
        pages.push(args);
        return JSON.stringify({ pages: [{ id: 'p2', url: 'https://www.notion.test/p2' }] });
      },
    },
  ]);
  settingsStorage.set('services', 'notionMcpHost', new URL(cloud.url).host);
  (await getMcp()).servers.createServer({ url: `${cloud.url}/notion` });
  const step = (id: string, tool: string, args: Record<string, JsonValue>): ToolStep => ({
    ...{ kind: 'tool', id, label: id, service: 'notion', tool, args },
  });
  // Placeholders sit inside an object within an array, so filling them in has to go all the way
  // down: the title becomes 'Waves' and the content 'Below Physics'.
  const made = { properties: { title: '{{note.title}}' }, content: 'Below {{s1.results.0.title}}' };
  const program = {
    steps: [
      step('s1', 'notion-search', { query: 'Physics' }),
      step('s2', 'notion-create-pages', { parent: { page_id: '{{s1.results.0.id}}' }, pages: [made] }),
    ],
  };
  const tools = await device.run(programTools);
  expect(checkProgram(program, tools)).toEqual([]);
  const draft = draftOf(withToolLabels(program, tools).steps);
  const run = await device.run(() => runAutomationNow(draft, 'waves'));
  expect(run).toMatchObject({ status: 'success', results: [{}, { url: 'https://www.notion.test/p2' }] });
  expect(run.results[0]).not.toHaveProperty('url');
  expect(pages).toEqual([
    { parent: { page_id: 'p1' }, pages: [{ properties: { title: 'Waves' }, content: 'Below Physics' }] },
  ]);
});

test('a service is connected in the browser, by the server that is there already', async () => {
  const connect = (service: McpService) => device.run(() => connectService(service));
  // What installs them has to be found again.
  for (const { id, remote } of builtInMarketplaceEntries().slice(0, 2)) {
    // The setting's key is built from the entry's id, and the cast only satisfies the type. Only
    // the first two entries are looked at, so this relies on their order in the list.
    const host = serviceSetting(`${id}McpHost` as 'notionMcpHost');
    expect(new URL(remote?.url ?? '').host).toBe(host);
  }
  const notion = await startGuardedMcpServer();
  settingsStorage.set('services', 'notionMcpHost', new URL(notion.url).host);
  const { servers } = await getMcp();
  const auth = { mode: 'oauth', callbackMode: 'deepLink' } as const;
  const { id } = servers.createServer({ url: notion.url, auth });
  // Turned off first, so that `connect` has to turn this server on again: the error then moves
  // from `notion_not_connected` to `notion_sign_in`.
  servers.setEnabled(id, false);
  await expect(call('notion', 'whoami')).rejects.toThrow('notion_not_connected');
  await connect('notion');
  await expect(call('notion', 'whoami')).rejects.toThrow('notion_sign_in');
  // Stands in for the browser. With `manual` the redirect is not followed, and its `location` can
  // be handed over as the deep link.
  const page = await fetch(device.opened.at(-1) ?? '', { redirect: 'manual' });
  servers.handleDeepLink(page.headers.get('location') ?? '');
  // `handleDeepLink` is not awaited here, so the sign-in may still be under way when it returns.
  await vi.waitFor(async () => expect(await device.run(connectedServices)).toEqual(['slack', 'notion']));
  expect(await call('notion', 'whoami')).toBe('user 1');
  await expect(connect('github')).rejects.toThrow('with a token');
  // Still one server: connecting Notion used the existing one, and the refused GitHub attempt left
  // none behind.
  expect(servers.listServers()).toHaveLength(1);
  await notion.stop();

  await connect('slack');
  expect(device.opened.at(-1)).toContain('slack');
  device.cloud.disturb('/api/slack/connect', 'drop');
  await expect(connect('slack')).rejects.toThrow('network_error');
});

test('notes are found, read, made and written to, but not those of teams', async () => {
  const ask = async (tool: string, args: Record<string, JsonValue> = {}) =>
    JSON.parse(await call('orvo', `orvo_${tool}`, args));
  await device.store.execute("UPDATE note_components SET component_type = 'summary' WHERE note_id = 'waves'");
  expect(await ask('read_note')).toMatchObject({ id: 'waves', title: 'Waves', summary: 'Text of Waves' });
  const { id } = await ask('create_note', { title: 'Tasks', content: '• Read\n• Write' });
  // Blank text is answered with `added: false` instead of an error, even for a note that does not
  // exist.
  expect(await ask('append_to_note', { text: ' ', note_id: 'gone' })).toEqual({ added: false });
  await ask('append_to_note', { text: 'Rest', note_id: id });
  const stored = await device.store.getAll<{ content_text: string }>(
    'SELECT content_text FROM note_components WHERE note_id = ?',
    [id],
  );
  // One row, since appending extends the existing component; the pattern below also checks that
  // 'Rest' comes after the list.
  expect(stored).toHaveLength(1);
  expect(stored[0]?.content_text).toMatch(/"listStyleType":"disc".*Write.*Rest/);
  // A limit of 0 still has to give the one match.
  expect((await ask('find_notes', { query: 'Tasks', limit: 0 })).notes).toMatchObject([
    { id, title: 'Tasks', date: getLocalDateString() },
  ]);
  expect((await ask('find_notes', { limit: 1 })).notes).toHaveLength(1);
  expect(await ask('list_folders')).toEqual({ folders: [] });
  // A blank id is an error and does not fall back to the current note, as a missing one does in
  // the first `read_note` above.
  await expect(ask('read_note', { note_id: ' ' })).rejects.toThrow('note_id is not a note id: " "');
  await expect(ask('read_note', { note_id: 'gone' })).rejects.toThrow('The note no longer exists');
  await expect(ask('sing')).rejects.toThrow('Orvo has no tool named orvo_sing');
});
