/*
 * Runs the Slack service and its chat tools against a test device with a simulated cloud, and
 * checks what callers, windows and the Slack channel get to see. Each test starts with a fresh
 * device and service and with empty `opened` and `told` lists, which record the pages sent to the
 * browser and the events broadcast. Calls that need the device go through `device.run`, while
 * `device.cloud` sets up connections, disturbs single routes and shows what arrived.
 */
import { asSchema, type ToolSet } from 'ai';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { safeBroadcast } from '#bridge/server/events.ts';
import { createTestDevice, type TestDevice } from '#main/sync/service/test-device.ts';
import { apiRefusal, hotelLoginPage } from '#tests/services/cloud.ts';
import { updateShare } from '../note-shares.ts';
import { createSlackTools } from './slack-chat-tools.ts';
import { SLACK_FREE_PLAN_MESSAGE, SlackService } from './slack-service.ts';

// With `spy: true` the module keeps its own functions, only wrapped. That lets `beforeEach`
// replace `safeBroadcast` alone and leave the rest working.
vi.mock('#bridge/server/events.ts', { spy: true });

const ANN = 'ann@example.com';
let device: TestDevice;
let slack: SlackService;
let opened: string[];
let told: unknown[];

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  told = [];
  // `void` drops the new length that `push` returns, as the real function's callers expect no such
  // number.
  vi.mocked(safeBroadcast).mockImplementation((event, ...payload) => void told.push([event, ...payload]));
  device = await createTestDevice();
  opened = [];
  // Nothing opens for real: each address lands in `opened` in the order of the `connect` calls, so
  // the first call's page is `opened[0]`.
  slack = new SlackService({ openExternalHttps: async (address) => void opened.push(address) });
});
afterEach(async () => {
  // The device goes first, while the console is still silenced, so whatever its removal logs stays
  // out of the test output.
  await device.remove();
  vi.restoreAllMocks();
});

/** Clicks on the page, and answers where that leads back to. */
async function choose(page: string, choice: 'agree' | 'refuse'): Promise<string> {
  // The redirect must not be followed: it leads to an `orvo:` address, which `fetch` can't load.
  // Only its `location` header is wanted.
  const reply = await fetch(page.replace('consent', choice), { redirect: 'manual' });
  return reply.headers.get('location') ?? '';
}

test('Slack is connected in the browser, and only whoever waits for it hears of it', async () => {
  // No connection has been started yet, so a callback that merely looks right must not be
  // announced.
  slack.handleConnectCallback('orvo://slack/connected?team=Stranger');
  expect(told).toEqual([]);

  expect(await device.run(() => slack.connect())).toEqual({ success: true });
  // A refusal is announced but doesn't end the waiting: the agreement that follows from the same
  // page has to be announced too.
  slack.handleConnectCallback(await choose(opened[0] ?? '', 'refuse'));
  // Back in the browser, the user agrees after all.
  slack.handleConnectCallback(await choose(opened[0] ?? '', 'agree'));
  slack.handleConnectCallback('orvo://slack/connected?team=Stranger');
  // Nobody comes back from this one: the page was closed.
  await device.run(() => slack.connect());
  // This third call opens `opened[2]`. The second page, `opened[1]`, stays unanswered and must not
  // keep the third from being completed.
  await device.run(() => slack.connect());
  slack.handleConnectCallback(await choose(opened[2] ?? '', 'agree'));
  // Three events out of five callbacks: refusal, agreement and the agreement to the third page.
  // Both callbacks naming `Stranger` leave no trace, neither the one before a connection was asked
  // for nor the one after it was made.
  expect(told).toEqual([
    ['slack:connectResult', { success: false, reason: 'denied' }],
    ['slack:connectResult', { success: true, teamName: 'Physics' }],
    ['slack:connectResult', { success: true, teamName: 'Physics' }],
  ]);
  expect(await device.run(() => slack.getStatus())).toEqual({
    connected: true,
    teamId: 'T0PHYSICS',
    teamName: 'Physics',
  });

  // The status code becomes part of the error, so 503 has to show up as `connect_failed_503`.
  device.cloud.disturb('/api/slack/connect', apiRefusal(503));
  expect(await device.run(() => slack.connect())).toEqual({ success: false, error: 'connect_failed_503' });
  await device.run(() => slack.disconnect());
  expect(await device.run(() => slack.getStatus())).toMatchObject({ connected: false });
});

test('a note goes to a channel with its link, which is made only when there is none', async () => {
  const { cloud } = device;
  cloud.slack.connect(ANN);
  await device.addNote('waves');
  const post = (options: object = {}) =>
    device.run(() => slack.post('waves', { channelId: 'C0GENERAL', summary: 'On waves', ...options }));

  // Without the link wanted, posting must not create a share as a side effect.
  expect(await post({ withNoteLink: false })).toMatchObject({ success: true });
  expect(cloud.shares.notes).toHaveLength(0);

  // Whether there is a link nobody knows now: a new one might open up what a private one hides.
  for (const trouble of [apiRefusal(500), hotelLoginPage(), 'drop'] as const) {
    cloud.disturb('/api/share/by-note/waves', trouble);
    expect(await post()).toEqual({ success: false, error: 'share_failed' });
  }
  // All three failed posts gave up before creating a share. The disturbances are used up by now,
  // so the next post goes through.
  expect(cloud.shares.notes).toHaveLength(0);

  const posted = await post();
  // The text starts with a Slack link whose label ends in the note's title; the `>` closes it and
  // the summary follows on its own line.
  expect(cloud.slack.messages.at(-1)?.text).toContain('waves>\nOn waves');
  const [share] = cloud.shares.notes;
  await device.run(() => updateShare(share?.token ?? '', { visibility: 'private' }));
  await post();
  // The array has to match in length as well, so this proves both that no second share was made
  // and that the existing one stayed private.
  expect(cloud.shares.notes).toMatchObject([{ visibility: 'private' }]);

  // `ts` identifies the posted message, and the reply has to carry the same value as `thread_ts`
  // to end up in its thread.
  const ts = posted.success ? (posted.ts ?? '') : '';
  await device.run(() => slack.reply('C0GENERAL', ts, 'And more'));
  expect(cloud.slack.messages.at(-1)).toMatchObject({ thread_ts: ts, text: 'And more' });
});

test('what was refused is told by its code', async () => {
  const { cloud } = device;
  await device.addNote('waves');
  const post = (channelId: string, noteId = 'waves') =>
    device.run(() => slack.post(noteId, { channelId, summary: '' }));
  // Asked before `connect`, so this must stay the first case: afterwards the missing connection
  // can't be seen.
  expect(await post('C0GENERAL')).toEqual({ success: false, error: 'not_connected' });
  cloud.slack.connect(ANN);
  expect(await post('C0RANDOM')).toEqual({ success: false, error: 'not_in_channel' });
  expect(await post('C0GENERAL', 'gone')).toEqual({ success: false, error: 'note_not_found' });
  // Two kinds of trouble on the way: an answer of 400 or 403 becomes a code of its own, while a
  // login page in place of the cloud's answer counts as a network error.
  cloud.disturb('/api/slack/post', apiRefusal(400));
  expect(await post('C0GENERAL')).toEqual({ success: false, error: 'post_failed' });
  cloud.disturb('/api/slack/users', apiRefusal(403));
  expect(await device.run(() => slack.listUsers())).toEqual({
    success: false,
    users: [],
    error: 'missing_scope',
  });
  cloud.disturb('/api/slack/channels', hotelLoginPage());
  expect(await device.run(() => slack.listChannels())).toMatchObject({ error: 'network_error' });
});

test('the user’s own connection is asked for once, until it is forgotten', async () => {
  const { cloud } = device;
  const ask = () => device.run(() => slack.userConnection());
  const asked = () => cloud.received('GET', '/api/slack/user-connection').length;
  // This null must not be remembered, or the connection made on the next line would go unnoticed.
  expect(await ask()).toBeNull();
  cloud.slack.connect(ANN);
  expect(await ask()).toMatchObject({ team_id: 'T0PHYSICS', search: true });
  const connection = await ask();
  // Three questions, two requests: the null cost one, the first connection another, and the third
  // question was answered from what was kept.
  expect(asked()).toBe(2);
  const reply = await connection?.call('web-api/conversations.list');
  expect(await reply?.json()).toMatchObject({ ok: true, channels: [{ name: 'general' }, {}, {}] });

  // Without forgetting, the kept connection would answer and the disturbed route would never be
  // reached. The 500 further down shows that a failure isn't kept either.
  slack.forgetUserConnection();
  cloud.disturb('/api/slack/user-connection', apiRefusal(403));
  await expect(ask()).rejects.toThrow(SLACK_FREE_PLAN_MESSAGE);
  cloud.disturb('/api/slack/user-connection', apiRefusal(500));
  await expect(ask()).rejects.toThrow('Slack connection request failed: 500');
});

test('a chat isn’t held up by a cloud that hangs', async () => {
  const { cloud } = device;
  cloud.slack.connect(ANN);
  expect(await device.run(() => slack.isConnected())).toBe(true);
  cloud.disturb('/api/slack/status', 'stall');
  const begin = Date.now();
  // The status route hangs, yet the answer has to stay true and come within five seconds, rather
  // than turn into false or an error.
  expect(await device.run(() => slack.isConnected())).toBe(true);
  expect(Date.now() - begin).toBeLessThan(5000);
});

test('a chat sends the note that was named, else the one that it is about', async () => {
  device.cloud.slack.connect(ANN);
  await device.addNote('waves');
  // A null `noteId` stands for a chat that is about no note.
  const toolsOf = (noteId: string | null) =>
    createSlackTools(slack, {
      noteId,
      sessionId: 'chat',
      toolSearch: 'orvo',
      abortSignal: new AbortController().signal,
      answerSignal: new AbortController().signal,
    });
  const call = (tools: ToolSet, name: string, input: object) =>
    device.run(() => tools[name]?.execute?.(input as never, { toolCallId: '1', messages: [] }));
  const share = 'Slack__share_note_orvo';
  const message = { channelId: 'C0GENERAL', summary: 'On waves' };

  const { channels } = await call(toolsOf(null), 'Slack__list_channels_orvo', {});
  expect(channels[1]).toEqual({ id: 'C0LECTURES', name: 'lectures', isPrivate: true });
  expect(await call(toolsOf('waves'), share, message)).toEqual({ success: true, channelId: 'C0GENERAL' });
  await expect(call(toolsOf(null), share, message)).rejects.toThrow('slack_note_required');
  // `secret` doesn't exist while `waves` does. The failure shows that a named note takes
  // precedence and that the chat's own note isn't sent in its place.
  await expect(call(toolsOf('waves'), share, { ...message, noteId: 'secret' })).rejects.toThrow(
    'slack_note_not_found',
  );

  const schema = asSchema(toolsOf(null)[share]?.inputSchema as Parameters<typeof asSchema>[0]);
  const isTaken = async (input: object) => (await schema.validate?.(input))?.success;
  // The plain message has to pass first, so that each refusal below is due to the one field
  // changed: 3001 characters of summary, an empty channel or an unknown key.
  expect(await isTaken(message)).toBe(true);
  for (const wrong of [{ summary: 'x'.repeat(3001) }, { channelId: '' }, { text: 'more' }])
    expect(await isTaken({ ...message, ...wrong })).toBe(false);
});
