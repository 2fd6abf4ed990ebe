/*
 * Drives live automations from the spoken line to the posted message, against simulated services
 * that the test device provides. Each test saves an automation, speaks lines into recording 'r' of
 * the note 'waves', moves a fake clock past the wait between batches, and compares the Slack
 * messages and stored runs with what it expects. Only setTimeout and clearTimeout are faked, so
 * replies still need real time, and the helpers poll for an outcome instead of assuming it is
 * there once the clock has moved. The last test calls the text formatting directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AutomationStep } from '#shared/automations/program.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { LIVE_SEND_MS, MAX_LIVE_AI_CALLS } from '../constants.ts';
import { runAutomationNow } from '../runs/user-runs.ts';
import { saveAutomation, turnOffAutomation } from '../store/automations.ts';
import { listAutomationRuns } from '../store/runs.ts';
import { type AutomationsTest, createAutomationsTest, draftOf, post, write } from '../test-automations.ts';
import { endLiveSessions, liveAutomations } from './live-automations.ts';
import { liveText } from './live-text.ts';

let device: AutomationsTest;
/**
 * Taken before the fake timers are installed, so that a helper can still wait in real time while a
 * test's own setTimeout stands still.
 */
const realTimeout = globalThis.setTimeout;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createAutomationsTest();
  await device.addNote('waves');
  // The services answer in real time; only the waits between batches pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
// Sessions are ended first, while the device they save their runs to still exists and their timers
// are still the fake ones.
afterEach(async () => {
  endLiveSessions();
  vi.useRealTimers();
  await device.remove();
  vi.restoreAllMocks();
});

const POST = '/api/slack/web-api/chat.postMessage';
/**
 * Counts messages that arrived in the channel. A post that was refused is missing here but still
 * shows up in device.cloud.received, and the outage test uses that difference.
 */
const sent = () => device.cloud.slack.messages.map(({ text }) => text);
const save = (...steps: AutomationStep[]) =>
  device.run(() => saveAutomation(draftOf(steps, { trigger: 'recording.live' })));
/**
 * Lines carry no speaker, so each one becomes a paragraph of its own without a name: 'b' and 'c'
 * in one batch give 'b\nc'.
 */
const say = (...texts: string[]) =>
  device.run(() =>
    liveAutomations.appendLiveTranscript(
      'waves',
      'r',
      texts.map((text) => ({ text, speaker: undefined })),
    ),
  );
const end = () => device.run(() => liveAutomations.endLiveTranscript('r'));
const lastRun = async () => (await device.run(listAutomationRuns))[0];

/**
 * setImmediate isn't faked, so each round lets pending replies through. The limit of ten seconds
 * is real time too, and the error lists what was sent by then.
 */
async function until(condition: () => unknown): Promise<void> {
  const start = performance.now();
  while (!(await condition())) {
    if (performance.now() - start > 10_000) throw new Error(`It never happened; sent: ${sent()}`);
    await new Promise((resolve) => setImmediate(resolve));
  }
}
/** Time passes, and what was waiting for it gets through. */
async function pass(ms: number, condition: () => unknown): Promise<void> {
  // Advancing before the session has set its timer would fire nothing, and a timer set afterwards
  // would still wait its full delay.
  await until(() => vi.getTimerCount() > 0);
  vi.advanceTimersByTime(ms);
  await until(condition);
}
/**
 * For waits whose number isn't known beforehand: each round moves the fake clock by a second and
 * gives the services five real milliseconds to answer.
 */
const goOnUntil = (condition: () => unknown): Promise<void> =>
  until(async () => {
    vi.advanceTimersByTime(1000);
    await new Promise((resolve) => realTimeout(resolve, 5));
    return condition();
  });
/**
 * A run is saved when it starts and again after each batch that succeeds. Two events therefore
 * mean that the first batch is through, three that the second is.
 */
const reportedBatches = (count: number) => () =>
  device.events.filter(({ name }) => name === 'automations:runChanged').length >= count;

test('the first lines go out at once, later ones gather, and the end sends the rest', async () => {
  const { id } = await save(post('s1', '{{live}}'), { ...post('s2', 'once'), once: true } as AutomationStep);
  await say('a');
  await pass(0, reportedBatches(2));
  await say('b');
  // 'b' has set the timer, and 'c' neither restarts nor shortens it. The second half of the wait
  // is therefore enough to send both in one message.
  vi.advanceTimersByTime(LIVE_SEND_MS / 2);
  await say('c');
  expect(sent()).toEqual(['a', 'once']);
  await pass(LIVE_SEND_MS / 2, reportedBatches(3));
  expect(sent()).toEqual(['a', 'once', 'b\nc']);
  // Nobody moves the clock for 'd': the end clears the timer and sends what waits at once. The
  // second step stays at its single 'once' over all three batches.
  await say('d');
  await end();
  expect(sent().at(-1)).toBe('d');
  expect(await device.run(listAutomationRuns)).toMatchObject([
    { automationId: id, live: true, status: 'success' },
  ]);
});

test('an outage loses no line and repeats none that was sent, also beyond the end', async () => {
  await save(post('s1', '1 {{live}}'), post('s2', '2 {{live}}'));
  const postMessage = device.cloud.slack.webMethods.get('chat.postMessage');
  let isAway = true;
  device.cloud.slack.webMethods.set('chat.postMessage', (input) => {
    // Only the second step is refused, so the batch breaks off after its first message has gone
    // out. That is the case in which sending everything again would repeat '1 a'.
    if (isAway && String(input.markdown_text).startsWith('2')) return 'ratelimited';
    return postMessage?.(input) ?? 'fatal_error';
  });
  await say('a');
  // One message arrived but two were tried, so the refusal has happened before 'b' is said.
  await pass(0, () => sent().length === 1 && device.cloud.received('POST', POST).length === 2);
  await say('b');
  await end();
  // The attempt made by the end has failed as well, yet the run stays open because retries are
  // left.
  expect((await lastRun())?.status).toBe('running');
  isAway = false;
  await pass(LIVE_SEND_MS, () => sent().length === 4);
  await until(async () => (await lastRun())?.status === 'success');
  // The begun batch is finished first and alone, with '1 a' carried over from the earlier attempt.
  // Only then does 'b' get a batch of its own, so order is kept.
  expect(sent()).toEqual(['1 a', '2 a', '1 b', '2 b']);
});

test('lines wait for a model that is down, and a run that fails tells of the lines it failed on', async () => {
  const { models } = device.cloud;
  await save(post('s1', '{{live}}'), write('s2', 'Sum up'), post('s3', '{{s2}}'));
  models.answer = () => 'Sum';
  await say('a');
  await pass(0, reportedBatches(2));
  // A 500 counts as passing, so the lines are kept for another attempt. The 400 further down
  // doesn't, and ends the run at once.
  models.answer = modelRefusal(500, 'upstream_error');
  await say('b');
  await pass(LIVE_SEND_MS, () => models.calls.length === 2);
  models.answer = () => 'Sum';
  await goOnUntil(() => sent().length === 4);
  expect(sent()).toEqual(['a', 'Sum', 'b', 'Sum']);
  models.answer = modelRefusal(400, 'model_not_allowed');
  await say('c');
  await end();
  // The results list stops at 's2'. The 's3' that succeeded for 'a' and 'b' is gone, since a
  // failed run shows the steps of its last batch only.
  expect(await lastRun()).toMatchObject({
    status: 'failed',
    results: [
      { actionId: 's1', ok: true },
      { actionId: 's2', ok: false },
    ],
  });
});

test('Orvo waits two seconds for the last lines when it quits', async () => {
  await save(post('s1', '{{live}}'));
  device.cloud.disturb(POST, 'stall');
  await say('a');
  // Not awaited, because the stalled post would keep it pending until the sessions are ended
  // below.
  const ending = end();
  await until(() => device.cloud.received('POST', POST).length === 1);
  let isOver = false;
  const settled = liveAutomations.settleLiveTranscripts(2000).then(() => {
    isOver = true;
  });
  await until(() => vi.getTimerCount() > 0);
  // One millisecond short of the limit nothing may settle, and the next one must release it.
  // Together they pin the wait to exactly 2000.
  vi.advanceTimersByTime(1999);
  await new Promise((resolve) => setImmediate(resolve));
  expect(isOver).toBe(false);
  vi.advanceTimersByTime(1);
  await settled;
  endLiveSessions();
  await ending;
  expect((await lastRun())?.status).toBe('interrupted');
  // With no session left this has to return without a wait, as nobody advances the clock any more.
  await liveAutomations.settleLiveTranscripts(2000);
});

test('a service that stays away after the end fails the run at last', async () => {
  await save(post('s1', '{{live}}'));
  // Nine refusals are more than the five posts that are made, so the service never recovers within
  // the test.
  device.cloud.disturb(POST, () => new Response(null, { status: 503 }), 9);
  await say('a');
  // The end is marked before the first attempt, so every failure here uses up one of the retries
  // that are allowed after it.
  await end();
  await goOnUntil(async () => (await lastRun())?.status === 'failed');
  expect(device.cloud.received('POST', POST)).toHaveLength(5);
  expect((await lastRun())?.results).toMatchObject([{ actionId: 's1', ok: false }]);
});

test('what was read once serves all later batches, whole, though none of it is stored', async () => {
  // Borrows the shape of a post step and replaces its tool and arguments with a channel read.
  const read = { ...post('s1', ''), tool: 'slack_read_channel', args: { channel_id: 'C0GENERAL' } };
  device.cloud.slack.write({ channel: 'C0GENERAL', user: 'U0BEA', text: 'topic' });
  await save(
    { ...read, once: true, reads: true } as AutomationStep,
    post('s2', '{{s1.messages.0.text}} {{live}}'),
  );
  await say('a');
  await pass(0, reportedBatches(2));
  await say('b');
  await end();
  // The first 'topic' is the message written to the channel above; the other two come from the
  // automation. 'topic b' shows that the second batch still had the whole reply, though the stored
  // result leaves it out.
  expect(sent()).toEqual(['topic', 'topic a', 'topic b']);
  expect(JSON.stringify((await lastRun())?.results[0])).not.toContain('topic');
});

test('an automation ends when it is turned off, and when it has written too much', async () => {
  const off = await save(post('s1', '{{live}}'));
  await say('a');
  await pass(0, reportedBatches(2));
  // The session checks the store before each batch, so it ends on its next send. 'b' is dropped,
  // and the run succeeds with the results of 'a'.
  await device.run(() => turnOffAutomation(off.id));
  await say('b');
  await end();
  expect(sent()).toEqual(['a']);
  expect(await lastRun()).toMatchObject({ status: 'success', results: [{ actionId: 's1' }] });

  // Fifty lines; trim removes the last line break, which would otherwise leave an empty one at the
  // end.
  const items = 'x\n'.repeat(50).trim();
  const repeat = (id: string): AutomationStep => ({
    kind: 'repeat',
    id,
    label: id,
    over: items,
    steps: [write(`${id}w`, 'x')],
  });
  // Eight loops over fifty lines ask for up to 400 texts. The call that exceeds the limit is
  // stopped before it reaches the model, so the count below equals the limit exactly.
  await save(...Array.from({ length: 8 }, (_, number) => repeat(`r${number}`)));
  await say('c');
  await end();
  expect(await lastRun()).toMatchObject({ status: 'success', results: [{ skipped: 'ai_limit' }] });
  expect(device.cloud.models.calls).toHaveLength(MAX_LIVE_AI_CALLS);
});

test('a try works on the last lines of a note', async () => {
  const automation = await save(post('s1', '{{live}}'));
  const entries = Array.from({ length: 8 }, (_, number) => ({
    id: `e${number}`,
    segments: [{ start: number, end: number + 1, text: `line ${number}` }],
  }));
  await device.store.execute(
    "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES ('t', 'waves', 'transcript', '', ?)",
    [JSON.stringify(entries)],
  );
  const tryIt = () => runAutomationNow({ ...automation }, 'waves');
  // Whoever asks again while it runs gets the same run.
  const [run] = await device.run(() => Promise.all([tryIt(), tryIt()]));
  expect(run).toMatchObject({ source: 'test', live: true, status: 'success' });
  expect(sent()).toEqual(['line 2\nline 3\nline 4\nline 5\nline 6\nline 7']);
  await expect(device.run(() => runAutomationNow({ ...automation }, 'gone'))).rejects.toThrow(
    'no longer exists',
  );
});

test('each turn is a paragraph with its speaker', () => {
  const line = (text: string, speaker?: string) => ({ text, speaker });
  const lines = [
    line('a', 'SPEAKER_00'),
    line('b', 'speaker 0'),
    line('c', 'SPEAKER_01'),
    line('d'),
    line('e', 'SPEAKER_01'),
  ];
  // 'SPEAKER_00' and 'speaker 0' normalize to the same id, so 'a' and 'b' join; index 0 is shown
  // as 1. 'd' has no speaker and breaks the turn, so 'e' gets Bea's name again.
  expect(liveText(lines, { SPEAKER_01: 'Bea' }, 'en')).toBe('*Speaker 1*: a b\n*Bea*: c\nd\n*Bea*: e');
});
