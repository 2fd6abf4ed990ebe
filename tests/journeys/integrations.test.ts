/*
 * Connects Slack, Notion and HubSpot one after another and sends the same lecture to each. A
 * script in place of xdg-open writes the address meant for the browser into a file; agree reads
 * it, gives consent over HTTP and launches the program with the link that comes back. The lecture
 * is made through window.api, with a note of many block types and a transcript of three hours.
 * What arrived is then read from the test cloud. The file holds one address at a time, so the test
 * waits for the right one before it agrees.
 */
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

/** The page that the user's browser was sent to. */
const opened = () => path.join(program.userData, 'opened');

const program = withProgram({
  cloud: true,
  // Each call replaces the file's content, and printf adds no line break that would end up in the
  // address.
  prepare: ({ session }) => session.install('xdg-open', `#!/bin/sh\nprintf '%s' "$1" > ${opened()}\n`),
});

const row = (name: string) => program.page.locator(`[role="treeitem"]:has-text("${name}")`);
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const dialog = () => program.page.getByRole('dialog');
const text = (words: string) => ({ text: words });
const block = (type: string, children: object[], more: object = {}) => ({ type, children, ...more });

const HOURS = 3;
/**
 * One sentence for ten seconds makes 360 an hour and 1080 in three. The wave emoji takes two
 * UTF-16 units, so text that is cut by length in the middle of it would no longer contain the
 * whole sentence.
 */
const said = Array.from({ length: HOURS * 360 }, (_, index) => `Sentence ${index} of the lecture 🌊.`);
/**
 * Lists are flat paragraphs with an indent, here four levels deep. The video has a path on this
 * computer, which must stay out of the export, and a caption, which must be in it.
 */
const NOTE = [
  block('p', [text('Waves carry energy.')]),
  block('p', [text('outer item')], { indent: 1, listStyleType: 'disc' }),
  block('p', [text('inner item')], { indent: 2, listStyleType: 'disc' }),
  block('p', [text('deep item')], { indent: 3, listStyleType: 'disc' }),
  block('p', [text('deepest item')], { indent: 4, listStyleType: 'disc' }),
  block('equation', [text('')], { texExpression: 'v = f\\lambda' }),
  block('table', [
    block('tr', [block('th', [block('p', [text('Medium')])]), block('th', [block('p', [text('Speed')])])]),
    block('tr', [block('td', [block('p', [text('Air')])]), block('td', [block('p', [text('343')])])]),
  ]),
  block('video', [text('')], { url: 'orvo-media://local/home/ann/waves.mp4', caption: [text('The film')] }),
];

async function addLecture(): Promise<void> {
  // Times are in milliseconds, with a second of silence after each sentence. The last one starts
  // at 10,790,000 and ends at 10,799,000, just short of three hours.
  const entries = said.map((line, index) => ({
    createdAt: index,
    relativeStart: index * 10_000,
    segments: [{ start: index * 10_000, end: index * 10_000 + 9000, text: line }],
  }));
  // The function runs in the window and can't see NOTE or said, so both are passed in, already as
  // the JSON text that content_text takes.
  await program.page.evaluate(
    async ([note, transcript]) => {
      const { lectureNotes, noteComponents } = window.api;
      const { id: note_id } = await lectureNotes.create({ title: 'Waves', lecture_date: '2026-03-02' });
      await noteComponents.create({
        note_id,
        component_type: 'meeting_notes',
        title: '',
        content_text: note,
      });
      await noteComponents.create({
        note_id,
        component_type: 'transcript',
        title: '',
        content_text: transcript,
      });
    },
    [JSON.stringify(NOTE), JSON.stringify(entries)] as const,
  );
}

async function choose(destination: string): Promise<void> {
  // The button may carry the name of any of the three services. Just one button may match, because
  // Playwright refuses to click when there are several.
  await program.page.getByRole('button', { name: /Slack|Notion|HubSpot/ }).click();
  await program.page.getByRole('menuitem', { name: destination }).click();
}

/** Says yes on the page that the browser was sent to, which leads back to Orvo. */
async function agree(): Promise<void> {
  // The browser script runs on its own time. Until the file exists the callback throws, and soon
  // tries again.
  const address = await soon(() => {
    if (!existsSync(opened())) throw new Error('No page was opened');
    return readFileSync(opened(), 'utf8');
  });
  // The location leads back to the program and not to a web page, so fetch must hand over the
  // redirect instead of following it.
  const reply = await fetch(address.replace('consent', 'agree'), { redirect: 'manual' });
  // The link goes to a launch of its own, as the desktop would open it. That launch has to end
  // before the test goes on.
  const launch = program.launch([reply.headers.get('location') ?? '']);
  await launch.ended;
}

test('a lecture goes to Slack, Notion and HubSpot, for somebody who has connected none of them', async () => {
  const { page, cloud } = program;
  await program.signIn();
  await addLecture();
  await row('Waves').first().click();
  // Set before the Slack dialog opens, since the summary there is filled from this answer.
  cloud.models.answer = () => 'Waves, in short.';

  await choose('Share to Slack');
  await button('Connect Slack').click();
  await page.getByText('Continue in your browser…').waitFor();
  // The browser's page was closed by mistake.
  await page.evaluate(() => {
    // To the page this looks like a user who went to the browser and came back without having
    // agreed. The connect button has to work a second time.
    window.dispatchEvent(new Event('blur'));
    window.dispatchEvent(new Event('focus'));
  });
  await button('Connect Slack').click();
  await agree();
  const summary = dialog().getByLabel('Summary');
  // The field is there before the answer is, so its value is polled. Filling it sooner could be
  // undone by the summary that arrives later.
  await soon(async () => expect(await summary.inputValue()).toBe('Waves, in short.'));
  await summary.fill('Read this before the exam.');
  await button('Send').click();
  await page.getByText('Sent to Slack').waitFor();
  const message = cloud.slack.messages.at(-1)?.text ?? '';
  expect(message).toContain('Read this before the exam.');
  // Slack writes a link as <address|words>. The expression takes the address in front of
  // “|Waves>”, and the shared page behind it must show the note's text.
  expect(await cloud.shares.read(/<([^|]+)\|Waves>/.exec(message)?.[1] ?? '')).toContain(
    'Waves carry energy.',
  );

  await choose('Export to Notion');
  await button('Connect Notion').click();
  // The file still holds the address from Slack until the new page is opened. Agreeing too soon
  // would answer the old request.
  await soon(() => expect(readFileSync(opened(), 'utf8')).toContain('/notion/'));
  await agree();
  await dialog().getByRole('radio', { name: 'Lectures' }).check();
  // Slows the writing down, so that the export is still running when the dialog is opened again.
  // Set back to 0 below, it lets the rest go through quickly.
  cloud.notion.pieceMs = 3000;
  await button('Export').click();
  // The dialog is left, and made anew, while the page is still being written.
  await page.keyboard.press('Escape');
  // Another destination comes in between, so that the Notion dialog has to learn anew that its
  // export is under way.
  await choose('Add to HubSpot');
  await button('Connect HubSpot').waitFor();
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'hidden' });
  await choose('Export to Notion');
  expect(await dialog().getByRole('button', { name: 'Exporting…' }).isDisabled()).toBe(true);
  cloud.notion.pieceMs = 0;
  await page.getByText('Exported to Notion').waitFor();
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'hidden' });
  expect(cloud.notion.lastFault).toBeUndefined();
  const exported = cloud.notion.read(cloud.notion.pages.at(-1)?.id ?? '');
  const words = [
    'energy',
    'outer item',
    'deepest item',
    'v = f\\lambda',
    'Medium',
    '343',
    'The film',
    ...said,
  ];
  // Collecting the words that are not found makes a failure name them. With the whole transcript
  // in the list, a single lost sentence is noticed.
  expect(words.filter((one) => !exported.includes(one))).toEqual([]);
  expect(exported).not.toContain('/home/ann');

  await choose('Add to HubSpot');
  await button('Connect HubSpot').click();
  await soon(() => expect(readFileSync(opened(), 'utf8')).toContain('/hubspot/'));
  await agree();
  await dialog().getByPlaceholder('Search contacts, companies, and deals...').fill('bea');
  await button('Search').click();
  await dialog().getByRole('checkbox', { name: 'Bea Berg' }).check();
  // A second search replaces the results, yet the contact ticked in the first has to stay chosen.
  await dialog().getByPlaceholder('Search contacts, companies, and deals...').fill('telescope');
  await button('Search').click();
  await dialog().getByRole('checkbox', { name: 'New telescope' }).waitFor();
  expect(await dialog().getByRole('checkbox', { name: 'Bea Berg' }).isChecked()).toBe(true);
  // The empty lines at the end must not become decisions: the meeting is expected to hold “Buy a
  // tank” alone.
  await dialog().getByLabel('Decisions').fill('Buy a tank\n\n');
  // One request is to fail, so the first attempt shows “Failed” and the second goes through.
  cloud.hubspot.failures = 1;
  await button('Add to HubSpot').last().click();
  await dialog().getByText('Failed').waitFor();
  await button('Try again').click();
  await dialog().getByText('Added', { exact: true }).waitFor();
  // The array has to match in length too, so the repeated attempt may not leave a second meeting
  // behind.
  expect(cloud.hubspot.meetings).toMatchObject([
    { title: 'Waves', decisions: ['Buy a tank'], recordSelection: { contactIds: ['contact-bea-berg'] } },
  ]);
});
