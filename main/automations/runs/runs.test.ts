/*
 * Tests how runs go from an event or a user's request through the queue to Slack messages and the
 * stored history. Each test gets a new device with a simulated cloud and one note, "waves";
 * helpers save automations, make an event happen or let Slack refuse. Then the messages sent, the
 * events told and the stored runs are compared. Killing the program is played by putting settings
 * back as they were and calling repairAutomations. The queue is shared by the whole module, so
 * runs have to end before their device is removed.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { CUSTOM_PROMPTS } from '#main/note-ai/settings.ts';
import { createRecordingNeeds } from '#main/transcription/live-recording.ts';
import { recordings } from '#main/transcription/recorded-note.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import type { AutomationStep } from '#shared/automations/program.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import type { WebMethod } from '#tests/services/slack.ts';
import { FAILING_ASK_AFTER, MAX_OUTPUT_CHARS, RETRY_DELAYS_MS } from '../constants.ts';
import { liveAutomations } from '../live/live-automations.ts';
import {
  deleteAutomation,
  listAutomations,
  saveAutomation,
  turnOffAutomation,
} from '../store/automations.ts';
import { listAutomationRuns } from '../store/runs.ts';
import { forgetRunsOf, repairAutomations } from '../store/start.ts';
import { type AutomationsTest, createAutomationsTest, draftOf, post, write } from '../test-automations.ts';
import { endRuns, enqueueRun, pendingRun } from './run-queue.ts';
import { emitAutomationEvent } from './trigger-events.ts';
import { resendAutomation, retryAutomationRun, runAutomationNow } from './user-runs.ts';

let device: AutomationsTest;
/**
 * Slack's own handler, taken before a test replaces it, so that refuseText can still pass other
 * messages on to it.
 */
let postMessage: WebMethod | undefined;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  // Changed in place, because withRetry reads this same array at each call. With two delays of 1
  // ms a step gets up to three attempts without slowing the test.
  RETRY_DELAYS_MS.splice(0, 2, 1, 1);
  device = await createAutomationsTest();
  postMessage = device.cloud.slack.webMethods.get('chat.postMessage');
  await device.addNote('waves');
});
afterEach(async () => {
  // Aborts what still runs or waits and lets it settle first, or a stalled run would go on into a
  // device that is gone.
  await endRuns();
  await device.remove();
  vi.restoreAllMocks();
});

const sent = () => device.cloud.slack.messages.map(({ text }) => text);
const told = (event: string) => device.events.filter(({ name }) => name === `automations:${event}`);
const save = (steps: AutomationStep[], more = {}) => device.run(() => saveAutomation(draftOf(steps, more)));
/** Something happens to the note, and all runs that come of it end. */
const happen = (noteId = 'waves') =>
  device.run(async () => {
    // Once the event has been handled its runs are in the queue, and pendingRun finds them. For an
    // automation with nothing pending it gives undefined, which Promise.all accepts.
    await emitAutomationEvent('summary.saved', noteId);
    await Promise.all(listAutomations().map(({ id }) => pendingRun(id, noteId)));
  });
/**
 * Takes the place of the method's handler until the next refuse or refuseText for it. The error
 * comes back in the step's result, as in "Slack error is_archived".
 */
const refuse = (method: string, error: string) => device.cloud.slack.webMethods.set(method, () => error);
/** Messages with this text don't get through. */
const refuseText = (text: string) => {
  const { webMethods } = device.cloud.slack;
  webMethods.set('chat.postMessage', (input) =>
    input.markdown_text === text ? 'is_archived' : (postMessage?.(input) ?? 'fatal_error'),
  );
};
/**
 * Stops a run on "waves", since that title isn't "other". Spread with another condition it serves
 * as a plain filter as well.
 */
const never: AutomationStep = {
  kind: 'filter',
  id: 'f',
  label: 'f',
  when: { value: '{{note.title}}', test: 'equals', text: 'other' },
};

test('an automation runs once for a note by itself; after that the user is asked', async () => {
  const { id } = await save([post('s1', '{{note.title}} on {{note.date}}')]);
  // None of these three may answer a saved summary of this note: one has another trigger, one is
  // off, and one is for another workspace.
  await save([post('s1', 'live')], { trigger: 'recording.ended' });
  await save([post('s1', 'off')], { enabled: false });
  await save([post('s1', 'team')], { scope: { kind: 'workspace', workspaceId: 'w' } });
  // Two summaries at the same time.
  await device.run(() => Promise.all([happen(), happen()]));
  expect(sent()).toEqual(['waves on 2026-03-02']);
  expect(told('resendOffer')).toEqual([]);
  const [run] = await device.run(listAutomationRuns);
  expect(run).toMatchObject({ automationId: id, status: 'success', source: 'auto', noteTitle: 'waves' });
  expect(run?.results).toMatchObject([
    { actionId: 's1', url: expect.stringContaining('/archives/C0GENERAL/') },
  ]);

  // The run has finished by now, so there is no pending one to join. The note counts as done, and
  // the event brings an offer in place of a second message.
  await happen();
  expect(sent()).toHaveLength(1);
  expect(told('resendOffer')).toMatchObject([{ payload: { automationId: id, noteId: 'waves' } }]);
  await device.run(() => resendAutomation(id, 'waves'));
  expect(sent()).toHaveLength(2);
});

test('a note that was just recorded is sent with the title that it gets', async () => {
  settingsStorage.registerNamespace(CUSTOM_PROMPTS);
  await save([post('s1', '{{note.title}}')], { trigger: 'recording.ended' });
  await device.addNote('new', 'New note');
  await device.store.execute(
    "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES ('t', 'new', 'transcript', '', ?)",
    [JSON.stringify([{ id: 'e', segments: [{ start: 0, end: 1, text: 'Heat flows.' }] }])],
  );
  // The title takes half a second to come. executeRun waits for it before it reads the note; if it
  // read first, the message would say "New note".
  device.cloud.models.answer = async () => {
    await sleep(500);
    return 'Physics: heat';
  };
  const events: Promise<void>[] = [];
  // Stands in for the room's own listener, and keeps the promises so that the number of events can
  // be checked: one for two ended recordings.
  recordings.on('ended', (noteId) => void events.push(emitAutomationEvent('recording.ended', noteId)));
  const { onRecordingEnded } = createRecordingNeeds({} as Desktop, liveAutomations);
  // Nothing was said in the first one.
  await device.run(() => onRecordingEnded('waves', { isComplete: true, addedText: false }));
  await device.run(() => onRecordingEnded('new', { isComplete: true, addedText: true }));
  await vi.waitFor(() => expect(sent()).toEqual(['Physics: heat']), 5000);
  expect(events).toHaveLength(1);
});

test('a run that its first filter stops leaves no trace, and the next event runs it again', async () => {
  const { id } = await save([never, post('s1', 'x')]);
  await happen();
  await happen();
  expect(await device.run(listAutomationRuns)).toEqual([]);
  expect(told('resendOffer')).toEqual([]);
  // The same filter stops this run too, but the user asked for it. That makes isWanted true, so it
  // is stored, marked as having sent nothing.
  await device.run(() => runAutomationNow({ ...draftOf([never]), id }, 'waves'));
  expect(await device.run(listAutomationRuns)).toMatchObject([{ source: 'test', sentNothing: true }]);
});

test('what was turned off or deleted while it waited is not sent, unless the user asked for it since', async () => {
  const [first, off, gone, asked] = [
    await save([post('s1', 'first')]),
    await save([post('s1', 'off')]),
    await save([post('s1', 'gone')]),
    await save([post('s1', 'asked')]),
  ];
  // All four are queued by the event before anything is turned off. When its turn comes, a run
  // that nobody asked for is checked against the saved automation by isStillDue.
  await device.run(async () => {
    await emitAutomationEvent('summary.saved', 'waves');
    turnOffAutomation(off.id);
    deleteAutomation(gone.id);
    turnOffAutomation(asked.id);
    // Its program equals that of the waiting run, so enqueueRun marks that one as wanted instead
    // of adding another, and isStillDue is no longer asked. It is the last in the queue: once it
    // is done, so are the others.
    await runAutomationNow({ ...draftOf(asked.program.steps), id: asked.id }, 'waves');
  });
  expect(sent()).toEqual(['first', 'asked']);
  // It ran by itself for this note already, so the user is asked; the other one has never run.
  device.events.length = 0;
  await save(first.program.steps as AutomationStep[], { id: first.id });
  await save(off.program.steps as AutomationStep[], { id: off.id });
  // "gone" is deleted and "asked" is still off, so this event reaches just "first" and "off".
  await happen();
  expect(sent()).toEqual(['first', 'asked', 'off']);
  expect(told('resendOffer')).toMatchObject([{ payload: { automationId: first.id } }]);
});

test('a changed program is tried for itself while a run of the old one waits', async () => {
  const { id } = await save([post('s1', 'old')], { enabled: false });
  const tryIt = (text: string) => runAutomationNow({ ...draftOf([post('s1', text)]), id }, 'waves');
  // Runs are joined by automation, note and program. The two tries of "old" share one promise,
  // hence the same object below; "new" has the same id but other steps, and gets a run of its own.
  const runs = await device.run(() => Promise.all([tryIt('old'), tryIt('old'), tryIt('new')]));
  expect(sent()).toEqual(['old', 'new']);
  expect(runs[0]).toBe(runs[1]);
});

test('a try that sent some items before it failed counts as sent when its trigger comes', async () => {
  const each: AutomationStep = {
    kind: 'repeat',
    id: 'r',
    label: 'r',
    over: 'a\nb',
    steps: [post('s1', '{{item}}')],
  };
  const { id, program } = await save([each]);
  refuseText('b');
  const tried = await device.run(() => runAutomationNow({ ...draftOf([each]), id }, 'waves'));
  expect(tried).toMatchObject({ status: 'failed', program });
  // A failure doesn't push out what the step did before, so s1 stands here twice: "a" was sent,
  // then "b" was refused. Without the first entry the run would look as if nothing had left.
  expect(tried.results).toMatchObject([
    { actionId: 's1', ok: true },
    { actionId: 'r' },
    { actionId: 's1', ok: false },
  ]);
  await happen();
  expect(sent()).toEqual(['a']);
  expect(told('resendOffer')).toHaveLength(1);
});

test('a draft that is saved while it is tried takes over what the try sends', async () => {
  const answer = Promise.withResolvers<string>();
  device.cloud.models.answer = () => answer.promise;
  const draft = draftOf([write('s1', 'Write'), post('s2', '{{s1}}')], { tryId: 'draft' });
  const tried = device.run(() => runAutomationNow(draft, 'waves'));
  // The open answer holds the run at s1. Only when the model has been called is it certain that
  // the run began before the draft is saved.
  await vi.waitFor(() => expect(device.cloud.models.calls).toHaveLength(1), 20_000);
  const { id } = await device.run(() => saveAutomation({ ...draft, name: 'Saved' }));
  const happened = happen();
  answer.resolve('waves');
  expect(await tried).toMatchObject({ automationId: id, automationName: 'Saved', status: 'success' });
  await happened;
  await happen();
  // Neither the event during the try nor the one after it sends the text again; together they
  // bring a single offer.
  expect(sent()).toEqual(['waves']);
  expect(told('resendOffer')).toHaveLength(1);
});

test('what waits runs as the automation was changed meanwhile, and so does a retry, without what is other now', async () => {
  // Goes first in the queue, so that the run of the second automation is still waiting when its
  // steps are saved anew.
  const first = await save([post('s1', 'first')]);
  const steps = (second: string, more: object) => [
    { ...post('s1', 'same'), ...more },
    post('s2', second),
    post('s3', 'last'),
  ];
  const { id } = await save(steps('old', {}));
  refuseText('last');
  await device.run(async () => {
    await emitAutomationEvent('summary.saved', 'waves');
    saveAutomation({ ...draftOf(steps('new', {})), id });
    await Promise.all([first.id, id].map((one) => pendingRun(one, 'waves')));
  });
  expect(sent()).toEqual(['first', 'same', 'new']);
  // The label isn't part of a step's version, so s1 counts as the same and isn't sent again. The
  // text of s2 is, so its result is dropped and "newer" goes out; s3 had failed and is due anyway.
  await save(steps('newer', { label: 'Renamed' }), { id });
  refuseText('');
  const [failed] = await device.run(listAutomationRuns);
  await device.run(() => retryAutomationRun(failed?.id ?? ''));
  expect(sent()).toEqual(['first', 'same', 'new', 'newer', 'last']);
});

test('a retry goes on where a run ended, with whole texts, also after a crash', async () => {
  // Five times as long as a stored output may be. The result in the history is cut, so s3 can only
  // be sent in full on a retry if the whole text was kept beside it.
  const long = 'wave '.repeat(MAX_OUTPUT_CHARS);
  device.cloud.models.answer = () => long;
  const { id } = await save([write('s1', 'List'), post('s2', 'one'), post('s3', '{{s1}}')]);
  refuseText(long.trim());
  await happen();
  const [failed] = await device.run(listAutomationRuns);
  expect(failed).toMatchObject({ status: 'failed', results: [{}, {}, { error: 'Slack error is_archived' }] });

  // As if the program had been killed in the middle of it.
  settingsStorage.set('automations', 'runs', [{ ...failed, status: 'running' } as never]);
  repairAutomations();
  expect(await device.run(listAutomationRuns)).toMatchObject([{ status: 'interrupted' }]);
  refuseText('');
  // s1 is carried over with its text, so the retry must not add a call to the model.
  const calls = device.cloud.models.calls.length;
  const retried = await device.run(() => retryAutomationRun(failed?.id ?? ''));
  expect(retried).toMatchObject({ source: 'retry', status: 'success', automationId: id });
  expect(sent()).toEqual(['one', long.trim()]);
  expect(device.cloud.models.calls).toHaveLength(calls);
  expect(settingsStorage.get('automationTexts', 'texts')).toEqual({});
  // An older run has nothing to add.
  expect(await device.run(() => retryAutomationRun(failed?.id ?? ''))).toEqual(retried);
});

test('a call is repeated when it surely sent nothing, and when it only reads', async () => {
  const path = '/api/slack/web-api/chat.postMessage';
  const run = async (steps: AutomationStep[]) => {
    const { status, results } = await device.run(() => runAutomationNow(draftOf(steps), 'waves'));
    return [status, results.at(-1)?.error];
  };
  // Two refusals use up both delays, and the third attempt gets through. A 429 means that the
  // message was not taken, so repeating it can't send it twice.
  device.cloud.disturb(path, () => new Response(null, { status: 429 }), 2);
  expect(await run([post('s1', 'slow')])).toEqual(['success', undefined]);
  // After a 502 the message may have arrived all the same. A step that sends is not repeated then,
  // and the run fails.
  device.cloud.disturb(path, () => new Response(null, { status: 502 }));
  expect(await run([post('s1', 'lost?')])).toEqual(['failed', 'Slack chat.postMessage failed: 502']);
  // A dropped connection leaves it just as open what happened, but reading twice does no harm, so
  // a step that reads is called again.
  device.cloud.disturb('/api/slack/web-api/conversations.history', 'drop');
  const read = {
    ...post('s1', ''),
    tool: 'slack_read_channel',
    args: { channel_id: 'C0GENERAL' },
    reads: true,
  };
  expect(await run([read as AutomationStep])).toEqual(['success', undefined]);
  expect(sent()).toEqual(['slow']);
  refuse('chat.postMessage', 'token_revoked');
  expect(await run([post('s1', 'x')])).toEqual(['failed', 'slack_sign_in']);
});

test('a reply that freezes ends its own step, and the next run gets its turn', async () => {
  // Kept before the spy is set, since the mock needs the real function. Limits become 200 times
  // shorter: one of 60 seconds would end after 0.3.
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => timeout(ms / 200));
  device.cloud.models.answer = () => 'Written';
  for (const [path, step] of [
    ['/api/slack/user-connection', post('s1', 'x')],
    ['/api/slack/web-api/chat.postMessage', post('s1', 'x')],
    ['/ai/chat/completions', write('s1', 'Write')],
  ] as const) {
    device.cloud.disturb(path, 'freeze');
    const frozen = device.run(() => runAutomationNow(draftOf([step]), 'waves'));
    // Its text is the path, so its program differs from the frozen one. With equal steps
    // enqueueRun would join the two, and nothing would wait behind the first.
    const next = device.run(() => runAutomationNow(draftOf([post('s1', path)]), 'waves'));
    expect(await frozen).toMatchObject({ status: 'failed', results: [{ actionId: 's1', ok: false }] });
    expect(await next).toMatchObject({ status: 'success' });
  }
});

test('a run tells what may have arrived without an answer, also when Orvo is killed and the next run fails', async () => {
  const path = '/api/slack/web-api/chat.postMessage';
  const { id } = await save([post('s1', 'one')]);
  const last = async () => (await device.run(listAutomationRuns))[0] ?? expect.fail();
  device.cloud.disturb(path, 'stall');
  await device.run(() => emitAutomationEvent('summary.saved', 'waves'));
  // The call has reached Slack but gets no answer. By then onSend must have stored the step as
  // unsure, which the history shows while the run is still going.
  await vi.waitFor(() => expect(device.cloud.received('POST', path)).toHaveLength(1));
  expect(await last()).toMatchObject({ status: 'running', source: 'auto', unsure: ['s1'] });

  // As if the program had been killed here.
  const killed = settingsStorage.get('automations', 'runs');
  // Copied before endRuns, which lets the run write its own end. A killed program gets no chance
  // to do that, so these copies are put back below.
  const due = settingsStorage.get('automationsDue', 'due');
  await endRuns();
  expect(await last()).toMatchObject({ status: 'interrupted', unsure: ['s1'] });
  settingsStorage.set('automations', 'runs', killed);
  settingsStorage.set('automationsDue', 'due', due);
  repairAutomations();
  expect(await device.run(listAutomationRuns)).toMatchObject([{ status: 'interrupted', unsure: ['s1'] }]);

  const retry = async () => {
    await device.run(async () => retryAutomationRun((await last()).id));
    const { status, unsure } = await last();
    return [status, unsure];
  };
  // A refusal normally settles that nothing was sent. Here an earlier attempt may have arrived, so
  // s1 stays unsure until a call succeeds.
  refuse('chat.postMessage', 'is_archived');
  expect(await retry()).toEqual(['failed', ['s1']]);
  refuseText('');
  expect(await retry()).toEqual(['success', undefined]);

  await save([post('s1', 'one'), post('s2', 'two')], { id });
  // The first attempt at s2 is plainly refused, with no open one before it, so nothing is left
  // unsure. The 502 on the retry does leave it open.
  refuseText('two');
  await device.run(() => resendAutomation(id, 'waves'));
  expect(await last()).not.toHaveProperty('unsure');
  device.cloud.disturb(path, () => new Response(null, { status: 502 }));
  expect(await retry()).toEqual(['failed', ['s2']]);
});

test('an automation that keeps failing is first asked about, then turned off', async () => {
  const { id } = await save([post('s1', 'x')]);
  const notices = () => told('failing').map(({ payload }) => payload.turnedOff);
  const fail = async (note: string, error: string) => {
    refuse('chat.postMessage', error);
    // Each failure needs a new note: by itself an automation runs once for a note, and a second
    // event would only bring an offer.
    await device.addNote(note);
    await happen(note);
  };
  for (const note of ['a', 'b']) await fail(note, 'is_archived');
  await fail('c', 'token_revoked');
  expect(notices()).toEqual([]);
  // Brings the first notice, with turnedOff false: the user is asked while the automation stays
  // on.
  await fail('d', 'is_archived');
  expect(notices()).toEqual([false]);
  // Failed retries count, and here they pass the limit unseen.
  for (let retries = 0; retries < 2; retries++) {
    await device.run(() => retryAutomationRun(listAutomationRuns()[0]?.id ?? ''));
  }
  expect(notices()).toEqual([false]);
  await fail('e', 'is_archived');
  expect(notices()).toEqual([false, true]);
  expect(await device.run(listAutomations)).toMatchObject([{ id, enabled: false, offForFailing: true }]);
});

test('a night without a network or allowance, or with a busy service, turns no automation off', async () => {
  const { id } = await save([write('s1', 'Sum up'), post('s2', '{{s1}}')]);
  const { models } = device.cloud;
  models.answer = modelRefusal(429, 'rate_limit_exceeded');
  // By the text expected in the step's error: what brings it about. The model refuses in the same
  // way in the first two, and only the usage differs.
  const nights = {
    RATE_LIMIT_EXCEEDED: () => (models.usage = { metered: true, llmRemainingPercentage: 0 }),
    'Rate limit exceeded': () => (models.usage = { metered: false }),
    'Cannot connect': () => device.cloud.disturb('/ai/chat/completions', 'drop', FAILING_ASK_AFTER),
  };
  for (const [error, fall] of Object.entries(nights)) {
    fall();
    // As many failures in a row as would otherwise bring a notice. A written step makes one
    // request, without retries, so the number of dropped connections matches the number of runs.
    for (let count = 0; count < FAILING_ASK_AFTER; count++) {
      await device.addNote(`${error} ${count}`);
      await happen(`${error} ${count}`);
      const [run] = await device.run(listAutomationRuns);
      expect(run?.results[0]?.error).toContain(error);
    }
  }
  expect(told('failing')).toEqual([]);
  expect(await device.run(listAutomations)).toMatchObject([{ id, enabled: true }]);
});

test('a written step has just its fields, whatever the model puts around them', async () => {
  const fields = write('s1', 'Sum up', { fields: { title: 'Title', body: 'Body' } });
  const run = () =>
    device.run(() => runAutomationNow(draftOf([fields, post('s2', '{{s1.title}}!')]), 'waves'));
  // readFields takes what lies between the first and the last brace. "body" is no string and
  // becomes empty, "more" wasn't asked for and is left out, and the order is that of the step's
  // fields.
  device.cloud.models.answer = () => 'Here: {"body": 5, "title": "Waves", "more": ""} Bye';
  expect((await run()).results[0]).toMatchObject({ output: '{"title":"Waves","body":""}' });
  expect(sent()).toEqual(['Waves!']);
  // Without braces there is nothing to parse, so the step fails rather than passing on empty
  // fields.
  device.cloud.models.answer = () => 'no';
  expect((await run()).results.at(-1)).toMatchObject({ error: 'The AI did not write its fields' });
  device.cloud.models.answer = modelRefusal(429, 'RATE_LIMIT_EXCEEDED');
  expect(await run()).toMatchObject({ status: 'failed' });
});

test('a disk that fills up leaves no message unsent', async () => {
  // biome-ignore lint/suspicious/noThenProperty: a check step has one
  const once: AutomationStep = { kind: 'check', id: 'c', label: 'c', key: 'k', then: [post('s3', 'two')] };
  const { id, program } = await save([post('s1', 'one'), write('s2', 'Sum up'), once]);
  // Long enough that its whole text has to be stored apart, so that this write fails too, besides
  // those of the run.
  device.cloud.models.answer = () => 'long '.repeat(MAX_OUTPUT_CHARS);
  const full = (['set', 'setAll'] as const).map((name) =>
    vi.spyOn(settingsStorage, name).mockImplementation(() => {
      // Both ways of writing settings fail from here on. The run must go on without them, and what
      // it did is then known in memory only.
      throw new Error('ENOSPC: no space left on device');
    }),
  );
  await happen();
  expect(sent()).toEqual(['one', 'two']);
  expect(await device.run(listAutomationRuns)).toMatchObject([{ status: 'success' }]);
  // Nor is any sent twice, whether there is room again or not.
  await happen();
  expect(told('resendOffer')).toHaveLength(1);
  await device.addNote('other');
  const tried = await device.run(() => runAutomationNow({ ...draftOf(program.steps), id }, 'other'));
  expect(tried).toMatchObject({ status: 'success' });
  // "two" isn't sent for this note: the check step has handled its key "k" in the first run, and
  // that is remembered though it couldn't be written.
  expect(sent()).toEqual(['one', 'two', 'one']);
  for (const spy of full) spy.mockRestore();
  await device.addNote('third');
  // With room again, the writes of this run also bring to disk what was only in memory: the keys
  // of all three notes and their three runs.
  await happen('third');
  expect(settingsStorage.get('automations', 'firedKeys')).toEqual(
    ['waves', 'other', 'third'].map((note) => `${id}:${note}`),
  );
  expect(settingsStorage.get('automations', 'runs')).toHaveLength(3);
});

test('what still waited when Orvo ended says so in the history, and can be made up for', async () => {
  const ids = [(await save([post('s1', 'x')])).id, (await save([post('s1', 'y')])).id];
  device.cloud.disturb('/api/slack/web-api/chat.postMessage', 'stall');
  await device.run(() => emitAutomationEvent('summary.saved', 'waves'));
  await vi.waitFor(() =>
    expect(device.cloud.received('POST', '/api/slack/web-api/chat.postMessage')).toHaveLength(1),
  );
  const statuses = async () =>
    (await device.run(listAutomationRuns)).map(({ automationId, status }) => [
      ids.indexOf(automationId),
      status,
    ]);
  // Killed, the second stands in no history yet.
  const due = settingsStorage.get('automationsDue', 'due');
  // The list of what is due holds both runs, while the history knows only the one that has begun.
  // After a kill that list is the only trace of the second.
  expect([due.length, await statuses()]).toEqual([2, [[0, 'running']]]);
  // Quit in order.
  await endRuns();
  const ended = [
    [0, 'interrupted'],
    [1, 'interrupted'],
  ];
  // Waits, because the line for the run that never started may come a moment after endRuns has
  // returned.
  await vi.waitFor(async () => expect((await statuses()).sort()).toEqual(ended));
  expect(settingsStorage.get('automationsDue', 'due')).toEqual([]);

  // Back to a kill before anything was written: an empty history and two runs due. The repair
  // makes an interrupted run of each, and a second repair must not add them again.
  settingsStorage.set('automations', 'runs', []);
  settingsStorage.set('automationsDue', 'due', due);
  repairAutomations();
  expect((await statuses()).sort()).toEqual(ended);
  repairAutomations();
  const runs = await device.run(listAutomationRuns);
  expect(runs).toHaveLength(2);
  await device.run(() => Promise.all(runs.map(({ id }) => retryAutomationRun(id))));
  expect(sent().sort()).toEqual(['x', 'y']);
});

test('leaving the account ends its runs at once, and removing its data takes them away', async () => {
  const { id } = await save([post('s1', 'x')]);
  device.cloud.disturb('/api/slack/web-api/chat.postMessage', 'stall');
  // The promises come back inside an array, so device.run doesn't wait for them; the first would
  // hang on the stalled call. The second gets its catch at once, as it is going to be rejected.
  const [running, waiting] = await device.run(async () => [
    enqueueRun(listAutomations()[0] as never, 'waves', 'auto'),
    runAutomationNow(draftOf([post('s1', 'y')]), 'waves').catch((error) => error.message),
  ]);
  await vi.waitFor(() =>
    expect(device.cloud.received('POST', '/api/slack/web-api/chat.postMessage')).toHaveLength(1),
  );
  await endRuns(device.accountId);
  // A run that has begun resolves and tells how far it got. One that waits never starts, and
  // rejects with the reason it was aborted for.
  expect(await running).toMatchObject({ status: 'interrupted', automationId: id });
  expect(await waiting).toBe('The account is being left');
  forgetRunsOf(device.accountId);
  expect(settingsStorage.get('automations', 'runs')).toEqual([]);
  expect(await device.run(listAutomations)).toHaveLength(1);
});

test('a written list has its items counted, however the model marks them', async () => {
  const list = write('s1', 'List the tasks', { output: 'list' });
  const when = { value: '{{s1}}', test: 'greater_than', text: '1' } as const;
  // The empty line is dropped and the marks "-" and "*" become bullets. "3." isn't taken for a
  // mark and stays in the text. That makes three items, more than 1, so the filter lets the
  // message through.
  device.cloud.models.answer = () => '- Read\n\n* Write\n3. March: test';
  await device.run(() =>
    runAutomationNow(draftOf([list, { ...never, when } as AutomationStep, post('s2', '{{s1}}')]), 'waves'),
  );
  expect(sent()).toEqual(['• Read\n• Write\n• 3. March: test']);
});
