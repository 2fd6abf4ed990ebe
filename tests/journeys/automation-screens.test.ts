/*
 * Follows automations through the screens, from a request in plain words to a message in Slack,
 * and through failures that the user mends. The model's answers are laid out in advance, and the
 * pages meant for the browser are caught in a file, from which `takePage` and `agree` go on. What
 * reached Slack is read from `cloud.slack.messages`, which grows over a test, so each check names
 * all messages so far. The order of clicks has to follow the order of the prepared answers.
 */
import { readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { cutLecture } from '#tests/lecture.ts';
import type { ModelAnswer } from '#tests/services/model-endpoint.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const EMAIL = 'ann@example.com';

/** The page that the user's browser was sent to. */
const opened = () => path.join(program.userData, 'opened');

const program = withProgram({
  cloud: true,
  microphone: true,
  // Replaces the command that opens the browser with one that writes down the address. It writes
  // to a second file and then renames it, so a reader finds either no file or a whole address.
  // `opened()` reads `program`, so this may run only once `withProgram` has returned.
  prepare: ({ session }) =>
    session.install(
      'xdg-open',
      `#!/bin/sh\nprintf '%s' "$1" > ${opened()}.new\nmv ${opened()}.new ${opened()}\n`,
    ),
});

const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const row = (name: string) => program.page.locator(`[role="treeitem"]:has-text("${name}")`);
/**
 * The last one, as dialogs can lie on top of each other and the newest comes last in the page.
 */
const dialog = () => program.page.getByRole('dialog').last();
const call = (name: string, input: object): ModelAnswer => ({ toolCalls: [{ name, input }] });

/** The address of the page to which the browser was sent since the last time. */
const takePage = () =>
  soon(() => {
    // Throws as long as no page was opened, which makes `soon` try again.
    const address = readFileSync(opened(), 'utf8');
    // Without this, the next call would get the old address instead of waiting for a new page.
    rmSync(opened());
    return address;
  });

/** Says yes on that page, which leads back to Orvo. */
async function agree(): Promise<void> {
  const page = await takePage();
  // The redirect is not followed, because its address is meant for Orvo: it is read from the
  // `location` header and handed over as an argument of a new launch, as a system does with a
  // link.
  const reply = await fetch(page.replace('consent', 'agree'), { redirect: 'manual' });
  const launch = program.launch([reply.headers.get('location') ?? '']);
  await launch.ended;
}

/**
 * The values are passed as an argument because the function runs in the page and cannot see
 * variables of this file.
 */
const addNote = (title: string, summary: string) =>
  program.page.evaluate(
    async ([name, text]) => {
      const { lectureNotes, noteComponents } = window.api;
      const { id: note_id } = await lectureNotes.create({ title: name, lecture_date: '2026-03-02' });
      await noteComponents.create({ note_id, component_type: 'summary', title: '', content_text: text });
    },
    [title, summary] as const,
  );

/**
 * The title in the message tells which note a run was for: for a note `Waves`, Slack gets `New:
 * Waves`.
 */
const PROGRAM = {
  steps: [
    {
      kind: 'tool',
      id: 's1',
      label: 'Tell the class',
      service: 'slack',
      tool: 'slack_send_message',
      args: { channel_id: 'C0GENERAL', message: 'New: {{note.title}}' },
      argLabels: { channel_id: '#general' },
    },
  ],
};

test('a request becomes an automation that tells Slack of each recording, is mended and changed', async () => {
  const { page, cloud, microphone } = program;
  const speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 28.2);
  const sent = () => cloud.slack.messages.map(({ text }) => text);
  await program.signIn(EMAIL);
  await addNote('Waves', 'Waves carry energy.');
  // One answer is used up by each planning request, in this order. The reply `No, in Slack` leads
  // from the first to the second, and the channel's choice comes before the proposal; `lookup`
  // needs nothing from the user. Adding an answer means adding the matching step below.
  const answers: ModelAnswer[] = [
    call('ask_connection', { service: 'github' }),
    call('ask_connection', { service: 'slack' }),
    call('lookup', { tool: 'slack_search_channels', args: { query: 'general' }, label: 'Channels in Slack' }),
    call('ask_user', {
      question: 'Which channel should it go to?',
      options: [{ label: '#general', value: 'C0GENERAL' }, { label: '#random' }],
      recommended: '#general',
    }),
    call('propose_automation', {
      name: 'Tell the class',
      trigger: 'recording.ended',
      summary: 'Tells the class in Slack of each new lecture.',
      program_json: JSON.stringify(PROGRAM),
    }),
  ];
  // Other purposes also ask the model, and must not use up an answer of the plan, so they get a
  // fixed text.
  cloud.models.answer = ({ purpose }) =>
    purpose === 'automation_plan' ? (answers.shift() ?? 'Anything else?') : 'Leaves';

  await button('Settings').click();
  await button('Automations').click();
  // The keys go to whatever has the focus, so typing has to wait for the field.
  await page.locator('textarea:focus').waitFor();
  await page.keyboard.type('Tell my class in Slack after each lecture');
  await button('Dictate').click();
  await page.getByPlaceholder('Listening…').waitFor();
  // There is nothing to add.
  await page.keyboard.press('Enter');
  // Nobody can sign in to GitHub from here: it takes a key.
  await button('Connect GitHub').click();
  await page.getByLabel('Personal access token').waitFor();
  await page.keyboard.press('Escape');
  // Turning down GitHub takes a reply in words; closing the form for the key alone gives the model
  // nothing to answer.
  await page.getByPlaceholder('Reply').fill('No, in Slack');
  await page.keyboard.press('Enter');
  await button('Connect Slack').click();
  await page.getByText('Finish connecting Slack').waitFor();
  // The browser's page is closed by mistake.
  await takePage();
  // Coming back without having agreed has to offer the button again. The first address was taken
  // away above, so `agree` gets the one from the second press.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await button('Connect Slack').click();
  await agree();
  await page.getByRole('button', { name: /#general/ }).click();
  // Picks the note to try the automation with. The message arrives before anything is saved, so
  // the check below is about the trial alone.
  await page.getByRole('button', { name: /^Waves/ }).click();
  await page.getByText('It works.').waitFor();
  expect(sent()).toEqual(['New: Waves']);
  await button('Save and turn on').first().click();
  await page.getByText(/Last run just now/).waitFor();
  await button('Close').click();

  // Both settings have to be in place before the recording starts. The note has the title
  // `Leaves`, by which its message is told from the trial's.
  await page.evaluate(async () => {
    await window.api.storage.set('settings', 'cloudTranscriptionEnabled', true);
    await window.api.storage.set('settings', 'transcription.useTranscriptionApi', true);
    const { id } = await window.api.lectureNotes.create({ title: 'Leaves', lecture_date: '2026-03-02' });
    await window.api.transcription.startRecording({ noteId: id });
  });
  await microphone.play(speech);
  await page.evaluate(() => window.api.transcription.stopRecording());
  await page.getByText('“Tell the class” is done').waitFor();
  expect(sent()).toEqual(['New: Waves', 'New: Leaves']);

  // Slack is taken away.
  cloud.slack.connected.delete(EMAIL);
  await row('Leaves').first().click();
  await button('Automations').click();
  await button('Tell the class').hover();
  await dialog().getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Run again' }).click();
  await page.getByText(/Sign in to Slack again/).waitFor();
  await button('Fix').click();
  await page.getByText('Tell the class · Sign in to Slack again').waitFor();
  // Matches the button only while it is enabled. The click therefore waits until it can be
  // pressed, and `detached` below is also reached when the button merely becomes disabled.
  const connect = page.locator('button:enabled', { hasText: 'Connect Slack' });
  await connect.click();
  await agree();
  await connect.waitFor({ state: 'detached' });
  await button('Try again').first().click();
  // Just one message more: the run that failed for want of a connection sent nothing, and trying
  // again sends it once.
  await soon(() => expect(sent()).toEqual(['New: Waves', 'New: Leaves', 'New: Leaves']));
  await page.getByText('Tell the class · Sign in to Slack again').waitFor({ state: 'detached' });

  // Each change is kept in the conversation, saved or not.
  const steps = () =>
    page.evaluate(async () => {
      const [chat] = await window.api.automations.listBuilderDrafts();
      // Each change adds to the conversation, so the last proposal is the current one.
      const proposal = chat?.messages.findLast(
        (one) => one.role === 'assistant' && one.kind === 'automation',
      );
      const shown = proposal && 'automation' in proposal ? proposal.automation.program.steps : [];
      // Gives each outer step as a list of its id and the ids inside it: `['s3', 's1']` is a
      // repeat `s3` that holds `s1`, and `['s2']` a step on its own.
      return shown.map((step) => [
        step.id,
        ...(step.kind === 'repeat' ? step.steps.map(({ id }) => id) : []),
      ]);
    });
  // The proposal has `s1`, so these two become `s2` and `s3`, in this order.
  for (const kind of ['Write with AI', 'Repeat for each item']) {
    await button('Add a step').last().click();
    await page.getByRole('menuitem', { name: kind }).click();
  }
  const drag = async (onto: Locator) => {
    const grip = await page.getByRole('button', { name: 'Move “Tell the class”' }).boundingBox();
    // Both places are measured before the press, and the pointer is let go in the middle of the
    // target.
    const target = await onto.boundingBox();
    if (!grip || !target) throw new Error('The steps are out of sight');
    await page.mouse.move(grip.x + grip.width / 2, grip.y + grip.height / 2);
    await page.mouse.down();
    await page.mouse.move(target.x + target.width / 2, target.y + target.height / 2, { steps: 8 });
    await page.mouse.up();
  };
  // With the empty repeat on the screen there are two such buttons: the first belongs to the
  // repeat, the last to the whole program. Dropping on the first puts `s1` into `s3`, on the last
  // takes it out again to the end.
  await drag(button('Add a step').first());
  await soon(async () => expect(await steps()).toEqual([['s2'], ['s3', 's1']]));
  await drag(button('Add a step').last());
  await soon(async () => expect(await steps()).toEqual([['s2'], ['s3'], ['s1']]));
});

test('a new summary offers to run an automation again, and a run that fails leads to what is wrong', async () => {
  const { page, cloud } = program;
  await program.signIn(EMAIL);
  cloud.slack.connect(EMAIL);
  const said = [
    { start: 0, end: 9000, text: 'Waves carry energy through the water and the air, again and again.' },
  ];
  await page.evaluate(
    async ([lines, steps]) => {
      const { lectureNotes, noteComponents, automations } = window.api;
      const { id: note_id } = await lectureNotes.create({ title: 'Waves', lecture_date: '2026-03-02' });
      // The note needs a transcript before a summary can be generated from it; the content is
      // stored as JSON text, hence the string.
      await noteComponents.create({ note_id, component_type: 'transcript', title: '', content_text: lines });
      await automations.save({
        name: 'Tell all',
        trigger: 'summary.saved',
        enabled: true,
        program: JSON.parse(steps),
      });
    },
    [JSON.stringify([{ createdAt: 1, relativeStart: 0, segments: said }]), JSON.stringify(PROGRAM)] as const,
  );
  await row('Waves').first().click();
  await button('Generate summary').click();
  await page.getByText('“Tell all” is done').waitFor();

  // Set after the first run is done, so that one succeeds and the next is refused.
  cloud.slack.webMethods.set('chat.postMessage', () => 'is_archived');
  await button('Summary options').click();
  await button('Regenerate summary').click();
  await button('Run again').click();
  await button('Fix').click();
  await dialog().getByText('Tell the class · This Slack channel is archived').waitFor();
  // Still the one message of the first run: the method put in its place refuses without keeping
  // anything.
  expect(cloud.slack.messages).toHaveLength(1);
});
