import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getSlackService } from '#main/sharing/integrations/integrations.ts';
import { MAX_SLACK_FILE_CHARS } from '../constants.ts';
import { programTools } from '../services/program-services.ts';
import { type AutomationsTest, createAutomationsTest } from '../test-automations.ts';
import { slackToolList, withSlackTools } from './slack-tools.ts';

/**
 * Replaced before each test, so nothing written into its cloud carries over.
 */
let device: AutomationsTest;

beforeEach(async () => {
  // Keeps expected warnings and errors out of the test output; restoreAllMocks undoes it.
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createAutomationsTest();
});
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Opens the connection anew for each call, as withSlackTools does it, and parses the JSON text
 * that the runner returns. The slack_ prefix is added here.
 */
const call = (name: string, args: object = {}) =>
  device.run(() =>
    withSlackTools(getSlackService(), async (_tools, run) =>
      JSON.parse(await run(`slack_${name}`, { ...args })),
    ),
  );
const general = { channel_id: 'C0GENERAL' };

test('only tools that the user has allowed are offered', async () => {
  const names = (scopes: string[], search?: boolean) => slackToolList(scopes, search).map(({ name }) => name);
  // chat:write covers exactly sending, scheduling, editing and deleting, and none of them may pass
  // as read-only.
  expect(slackToolList(['chat:write']).map(({ annotations }) => annotations.readOnlyHint)).toEqual(
    Array(4).fill(false),
  );
  expect(names(['search:read.public', 'search:read.private'])).toHaveLength(2);
  // With search switched off, the granted search scopes no longer count.
  expect(names(['search:read.public', 'search:read.private'], false)).toEqual([]);
  const listed = await device.run(programTools);
  expect(new Set(listed.map(({ service }) => service))).toEqual(new Set(['slack', 'orvo']));
  // Both sides have to let go: the cloud of the connected account, and the service of any
  // connection it holds.
  device.cloud.slack.connected.clear();
  getSlackService().forgetUserConnection();
  expect((await device.run(programTools)).every(({ service }) => service === 'orvo')).toBe(true);
  // The error text joins the service and the reason.
  await expect(call('list_user_groups')).rejects.toThrow('slack_not_connected');
});

test('messages are sent, read, changed and found', async () => {
  const { slack } = device.cloud;
  // Put straight into the fake workspace, so that there is an older post than the one sent next.
  slack.write({ channel: 'C0GENERAL', user: 'U0BEA', text: 'Hello' });
  // Has both spellings of a broadcast, the markup and the plain @; the text read back below shows
  // what is left of them.
  const { ts, permalink } = await call('send_message', {
    ...general,
    message: '<!channel> and @here: waves',
  });
  expect(permalink).toContain('physics.slack.test');
  // From here on no permalink can be had, and sending must still succeed without one.
  slack.webMethods.set('chat.getPermalink', () => 'fatal_error');
  const reply = await call('send_message', { ...general, message: 'more', thread_ts: ts });
  expect(reply).toEqual({ channel_id: 'C0GENERAL', ts: expect.any(String) });

  // Somebody has joined since: that is no post.
  const history = slack.webMethods.get('conversations.history');
  // Wraps the original method instead of replacing it, so the real posts follow the join notice.
  slack.webMethods.set('conversations.history', (input) => {
    const page = history?.(input) as { messages: object[] };
    return { ...page, messages: [{ ts: '9', subtype: 'channel_join', text: 'joined' }, ...page.messages] };
  });
  const { messages } = await call('read_channel', general);
  // Newest first, without the join notice and without the thread reply.
  expect(messages.map(({ text }: { text: string }) => text)).toEqual(['channel and here: waves', 'Hello']);
  // The parent and its one reply.
  expect((await call('read_thread', { ...general, message_ts: ts })).messages).toHaveLength(2);
  await call('edit_message', { ...general, message_ts: ts, message: 'light' });
  expect((await call('search_public', { query: 'more', after: '2026-03-02' })).messages).toMatchObject([
    { text: 'more', reply_to: ts },
  ]);
  // The day went out as midnight UTC in seconds.
  expect(
    device.cloud.received('POST', '/api/slack/web-api/assistant.search.context')[0]?.json(),
  ).toMatchObject({
    after: 1772409600,
    content_types: ['messages', 'files'],
  });
  await call('delete_message', { ...general, message_ts: ts });
  // Proves the deletion: the ts no longer leads to a message.
  await expect(call('edit_message', { ...general, message_ts: ts, message: 'x' })).rejects.toThrow(
    'Slack error message_not_found',
  );
});

test('a message that is too long for Slack goes on in its thread', async () => {
  const { slack } = device.cloud;
  // About 27,000 characters, which makes three parts.
  const lines = Array.from({ length: 1500 }, (_, number) => `line ${number} was said`);
  const { ts } = await call('send_message', { ...general, message: lines.join('\n') });
  const sent = slack.messages.slice(-3);
  // The first part stands in the channel; the other two hang on its ts.
  expect(sent.map(({ thread_ts }) => thread_ts)).toEqual([undefined, ts, ts]);
  // Each cut falls on a line end, and that line end is dropped, so splitting the parts gives back
  // every line whole and in order.
  expect(sent.flatMap(({ text }) => text.split('\n'))).toEqual(lines);
});

test('channels and people are found over pages, up to a limit', async () => {
  const { slack } = device.cloud;
  // More channels than findPaged looks through, which the search for course-1199 relies on.
  for (let number = 0; number < 1200; number++) {
    slack.channels.push({ id: `C${number}`, name: `course-${number}`, isPrivate: false, hasOrvo: true });
  }
  expect((await call('search_channels', { query: ' #General' })).channels).toEqual([
    { id: 'C0GENERAL', name: 'general', is_private: false },
  ]);
  // 111 names contain course-9: the number 9 itself, 90 to 99 and 900 to 999. The limit cuts them
  // to five.
  expect((await call('search_channels', { query: 'course-9', limit: 5 })).channels).toHaveLength(5);
  // The channel exists but lies beyond the last page looked at.
  expect((await call('search_channels', { query: 'course-1199' })).channels).toEqual([]);
  slack.people.push({ id: 'U0CY', name: 'cy@example.com', real_name: 'Cy' });
  // Only a leading @ is a sign to strip; the one inside an address belongs to the query.
  for (const [query, id] of [
    ['@BEA', 'U0BEA'],
    ['cy@example', 'U0CY'],
  ]) {
    expect((await call('search_users', { query })).users).toMatchObject([{ id }]);
  }
  // No user_id, so it is the connected person.
  expect(await call('read_user_profile')).toMatchObject({ id: 'U0ANN', name: 'ann' });
  const page = await call('list_user_channels', { name_prefix: '#course-300', limit: 100 });
  // A page without a match still hands out a cursor, so the caller can go on looking.
  expect(page).toEqual({ channels: [], next_cursor: '100' });
});

test('canvases, files and lists', async () => {
  const { slack } = device.cloud;
  // The entity in the content comes back as a plain ampersand, below the title.
  const { canvas_id } = await call('create_canvas', { title: 'Plan', content: 'Read &amp; write' });
  expect(await call('read_canvas', { canvas_id })).toEqual({
    canvas_id,
    title: 'Plan',
    content: 'Plan\nRead & write',
  });
  const change = { canvas_id, action: 'replace', content: 'x', title: 'New' };
  // One call makes two changes: the heading is resolved to a section id for the replacement, and
  // the title becomes a rename.
  await call('update_canvas', { ...change, section_heading: 'Tasks' });
  expect(device.cloud.received('POST', '/api/slack/web-api/canvases.edit')[0]?.json()).toMatchObject({
    changes: [{ operation: 'replace', section_id: 'temp:C:tasks' }, { operation: 'rename' }],
  });
  await expect(call('update_canvas', { ...change, section_heading: 'Other' })).rejects.toThrow(
    'section_not_found',
  );

  const address = 'https://files.slack.test/data';
  slack.files.set(address, 'x'.repeat(60_000));
  // Describes the same address anew for each case, so only the size or type under test differs.
  const read = (file: object) => {
    slack.webMethods.set('files.info', () => ({
      file: { mimetype: 'text/csv', url_private: address, ...file },
    }));
    return call('read_file', { file_id: 'F1' });
  };
  const { content, truncated } = await read({ size: 60_000 });
  // Longer than the limit, so the text is cut and says so.
  expect([content.length, truncated]).toEqual([MAX_SLACK_FILE_CHARS, true]);
  // Too big or not text: the file is described, but content is null.
  expect(await read({ size: 2_000_000 })).toMatchObject({ content: null, mimetype: 'text/csv', name: null });
  expect(await read({ mimetype: 'image/png' })).toMatchObject({ content: null });

  const { list_id, columns } = await call('create_list', { name: ' Tasks ' });
  // Cells are written by column id, while read_list returns them by column name.
  const cells = [{ column_id: columns[0].id, text: 'Read' }];
  const { record_id } = await call('add_list_record', { list_id, cells });
  await call('update_list_record', { list_id, record_id, cells });
  expect(await call('read_list', { list_id })).toMatchObject({
    title: 'Tasks',
    columns: [{ name: 'Name', type: 'text' }],
    records: [{ id: record_id, fields: { Name: 'Read' } }],
  });
});

test('the other tools ask Slack for what they say', async () => {
  // With user_ids instead of a name, a direct message is opened, and only its id comes back.
  const bea = { user_ids: ['U0BEA'] };
  expect(await call('create_conversation', { name: 'exam' })).toMatchObject({ name: 'exam' });
  expect(await call('create_conversation', bea)).toEqual({ channel_id: 'D0BEA' });
  expect(await call('join_conversation', { channel_id: 'C0RANDOM' })).toMatchObject({ name: 'random' });
  expect(await call('leave_conversation', general)).toMatchObject({ left: true });
  expect(await call('invite_to_conversation', { ...general, ...bea })).toMatchObject({ invited: ['U0BEA'] });
  expect((await call('list_channel_members', general)).members).toEqual(['U0ANN', 'U0BEA']);
  expect((await call('list_user_conversations')).channels[1]).toMatchObject({ type: 'private_channel' });
  const message = { ...general, message_ts: '1' };
  expect(await call('add_reaction', { ...message, emoji: ':thumbsup:' })).toMatchObject({
    emoji: 'thumbsup',
  });
  expect((await call('get_reactions', message)).reactions).toHaveLength(1);
  expect((await call('search_emojis', { query: ':HELLO:' })).emojis).toEqual([
    { name: 'hello', alias_of: 'wave' },
  ]);
  expect((await call('list_user_groups')).usergroups).toMatchObject([{ mention: '<!subteam^S0TUTORS>' }]);
  // An empty text is a given field: it passes the check for at least one and is reported as
  // cleared.
  expect(await call('update_user_profile', { status_text: '' })).toEqual({ status_text: '' });
  expect(await call('schedule_message', { ...general, message: 'x', post_at: 5 })).toMatchObject({
    post_at: 5,
  });
});

test('wrong arguments are refused with what is wrong', async () => {
  const both = 'Give either name (channel) or user_ids (DM), not both';
  // A check on the whole object has only its message; a problem with one field is preceded by its
  // path, as with channel_id. toThrow looks for a part of the text, so what follows the path is
  // left open.
  for (const [name, args, problem] of [
    ['create_conversation', { name: 'a', user_ids: ['U1'] }, both],
    ['update_list', { list_id: 'F1' }, 'Nothing to change'],
    ['update_user_profile', {}, 'Give at least one field'],
    ['send_message', { message: 'x' }, 'channel_id: '],
  ] as const) {
    await expect(call(name, args)).rejects.toThrow(`Invalid arguments: ${problem}`);
  }
});

test('a connection that was taken back is asked for anew', async () => {
  const path = '/api/slack/web-api/usergroups.list';
  // Disturbs one request only: the call after the failed one goes through.
  device.cloud.disturb(path, () => new Response(null, { status: 409 }));
  await expect(call('list_user_groups')).rejects.toThrow('slack_sign_in');
  await call('list_user_groups');
  // Once for the first call and once more because the revoked connection was forgotten.
  expect(device.cloud.received('GET', '/api/slack/user-connection')).toHaveLength(2);
  device.cloud.disturb(path, () => new Response(null, { status: 500 }));
  // Any other failure passes through as it is, without asking the user to sign in.
  await expect(call('list_user_groups')).rejects.toThrow('Slack usergroups.list failed: 500');
});
