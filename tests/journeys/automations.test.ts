/*
 * Checks what arrives in Slack when the program ends in the middle of its work, once by being
 * killed and once by being quit. Both tests connect Slack, save automations and then record a
 * lecture, in this order, so that the automations are there when the recording starts. What was
 * sent lives in the cloud's list and outlasts the restart, after which the stored runs are
 * compared with it.
 */
import path from 'node:path';
import { expect, test } from 'vitest';
import type { AutomationStep, AutomationTrigger } from '#shared/automations/program.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { getOriginalText } from '#shared/transcript/text.ts';
import { cutLecture } from '#tests/lecture.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const EMAIL = 'ann@example.com';
const program = withProgram({ cloud: true, microphone: true });

/**
 * The id serves as label as well, so the question about a step that may have arrived names it
 * `“s2”`.
 */
const post = (id: string, message: string): AutomationStep => ({
  kind: 'tool',
  id,
  label: id,
  service: 'slack',
  tool: 'slack_send_message',
  args: { channel_id: 'C0GENERAL', message },
});

const sent = () => program.cloud.slack.messages.map(({ text }) => text);

/**
 * Signing in comes first, since the connection belongs to the account with this address.
 */
async function connectSlack(): Promise<void> {
  await program.signIn(EMAIL);
  program.cloud.slack.connect(EMAIL);
}

/**
 * The draft crosses into the page as JSON text. The saved automation comes back, and its `id` is
 * what finds its runs later.
 */
const save = (name: string, trigger: AutomationTrigger, steps: AutomationStep[]) =>
  program.page.evaluate(
    (draft) => window.api.automations.save(JSON.parse(draft)),
    JSON.stringify({ name, trigger, enabled: true, program: { steps } }),
  );

/** Answers the note. */
const record = () =>
  program.page.evaluate(async () => {
    await window.api.storage.set('settings', 'cloudTranscriptionEnabled', true);
    await window.api.storage.set('settings', 'transcription.useTranscriptionApi', true);
    const { id } = await window.api.lectureNotes.create({ title: 'Leaves', lecture_date: '2026-03-02' });
    await window.api.transcription.startRecording({ noteId: id });
    return id;
  });

test('what a lecture sends to Slack gets there once, though Orvo is killed in the middle of it', async () => {
  const { cloud, microphone } = program;
  const speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 28.2);
  await connectSlack();
  await save('Tell along', 'recording.live', [post('s1', 'Live: {{live}}')]);
  const after = await save('Tell afterwards', 'recording.ended', [post('s1', 'first'), post('s2', 'second')]);

  // The former method is kept and still called, because it is what puts messages into the list
  // that `sent` reads.
  const postMessage = cloud.slack.webMethods.get('chat.postMessage');
  cloud.slack.webMethods.set('chat.postMessage', (input) => {
    // Nobody hears of the second one.
    if (input.markdown_text === 'first') cloud.disturb('/api/slack/web-api/chat.postMessage', 'stall');
    return postMessage?.(input) ?? 'fatal_error';
  });
  const noteId = await record();
  await microphone.play(speech);
  await soon(() => expect(sent()[0]).toContain('Live: '));
  await program.page.evaluate(() => window.api.transcription.stopRecording());
  // Looks for the id, because the live automation leaves runs of its own in the same list.
  const lastRun = () =>
    program.page.evaluate(
      async (id) => (await window.api.automations.listRuns()).find((run) => run.automationId === id),
      after.id,
    );
  // The list must have exactly this one result: the first step is done and the second has none
  // yet. Killing earlier or later would not leave a step in doubt.
  await soon(async () => expect((await lastRun())?.results).toMatchObject([{ actionId: 's1', ok: true }]));
  await program.kill();
  // Before the restart, so that the retry gets its answer.
  cloud.calm('/api/slack/web-api/chat.postMessage');

  await program.start();
  expect(await lastRun()).toMatchObject({ status: 'interrupted', noteId });
  const { page } = program;
  await page.locator('[role="treeitem"]:has-text("Leaves")').first().click();
  await page.getByRole('button', { name: 'Automations', exact: true }).click();
  await page.getByRole('listitem').filter({ hasText: 'Tell afterwards' }).getByLabel('More').click();
  await page.getByRole('menuitem', { name: 'Try again' }).click();
  // It may have got there before Orvo was killed.
  const question = page.getByRole('alertdialog', { name: 'Send it again?' });
  await question.getByText('“s2” may already have arrived').waitFor();
  await question.getByRole('button', { name: 'Try again' }).click();
  await soon(async () => expect(await lastRun()).toMatchObject({ status: 'success', source: 'retry' }));
  // The retry goes on from the step in doubt: a second `first` here would mean that finished steps
  // are sent again. Live messages are left out, as their number depends on the speech.
  expect(sent().filter((text) => !text.startsWith('Live'))).toEqual(['first', 'second']);
});

test('what was said last still gets to Slack when Orvo is quit while it records', async () => {
  const speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 38.2);
  await connectSlack();
  await save('Tell along', 'recording.live', [post('s1', '{{live}}')]);
  const noteId = await record();
  await program.microphone.play(speech);
  // Proves that live sending has begun. What is said after this message has to be sent while the
  // program quits.
  await soon(() => expect(sent()).toHaveLength(1));
  expect(await program.quit()).toBe(0);
  await program.start();
  const [run] = await program.page.evaluate(() => window.api.automations.listRuns());
  expect(run).toMatchObject({ status: 'success', live: true });
  // A missing or unchanged transcript becomes an empty text, on which `JSON.parse` throws, so the
  // test cannot pass without the words.
  const said = await program.page.evaluate(async (id) => {
    const transcript = await window.api.transcripts.read(id);
    return transcript && transcript !== 'unchanged' ? String(transcript.content) : '';
  }, noteId);
  const entries: TranscriptEntry[] = JSON.parse(said);
  // Compares word by word, so it does not matter where one message ends and the next begins:
  // `*Speaker 1*: Waves carry` and `energy` give `Waves`, `carry`, `energy`. The speaker labels
  // exist in the messages alone and are removed. A word that is lost, doubled or out of order
  // makes the lists differ.
  const words = (texts: readonly string[]) =>
    texts
      .join(' ')
      .replaceAll(/\*Speaker \d\*:/g, '')
      .match(/\S+/g);
  expect(words(sent())).toEqual(words(entries.map(getOriginalText)));
});
