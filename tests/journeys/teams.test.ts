/*
 * Plays two people, each on a computer of their own, who share a workspace until one removes the
 * other. Ann creates and invites; Ben learns of it from a notification, joins, writes and records.
 * The later part depends on the earlier one: what Ben could open, play and find is looked at again
 * after his removal, and has to be gone. `panel` gathers the notifications, and is started before
 * the first invitation and stopped even if a step fails.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type Panel, startPanel } from '#tests/panel.ts';
import { soon, type TestedProgram, withProgram } from '#tests/with-program.ts';

const ANN = 'ann@example.com';
const BEN = 'ben@example.com';

/** The first computer is the one that has a panel for notifications. */
const ben = withProgram({ cloud: true, microphone: true });
const ann = withProgram({ cloud: ben });

/**
 * `exact` counts for plain names; a regular expression is matched as it stands.
 */
const button = ({ page }: TestedProgram, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
const item = ({ page }: TestedProgram, name: string) => page.getByRole('menuitem', { name, exact: true });
const heading = ({ page }: TestedProgram, name: string) => page.getByRole('heading', { name, exact: true });
const text = ({ page }: TestedProgram) => page.locator('[data-slate-editor]').first().innerText();

/**
 * Minimising isn't something a page can do, so the browser's own protocol is asked for the window
 * of this page.
 */
async function minimize(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const { windowId } = await browser.send('Browser.getWindowForTarget');
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
}

async function invite(program: TestedProgram, email: string): Promise<void> {
  await button(program, 'Manage workspace').click();
  await item(program, 'Members').click();
  await program.page.getByPlaceholder('Email address').fill(email);
  await program.page.keyboard.press('Enter');
  // Waits for the confirmation, so that closing the dialog doesn't come before the invitation is
  // sent.
  await program.page.getByText('Invitation sent').first().waitFor();
  await program.page.keyboard.press('Escape');
}

async function createWorkspace(program: TestedProgram, email: string, name: string): Promise<void> {
  // The button is found by the end of its name, since what stands before the address changes with
  // the workspace that is open.
  await button(program, new RegExp(`${email}$`)).click();
  await item(program, `${email} · More`).hover();
  await item(program, 'Create team workspace').click();
  await program.page.getByLabel('Team workspace name').fill(name);
  await program.page.keyboard.press('Enter');
  await heading(program, 'General').waitFor();
}

async function writeNote(program: TestedProgram, title: string, words: string): Promise<void> {
  const { keyboard } = program.page;
  await button(program, 'New note').first().click();
  await program.page.getByPlaceholder('New note').waitFor();
  await keyboard.type(title);
  await keyboard.press('Enter');
  await keyboard.type(words);
}

test('two people work in a channel, until one of them is taken out of it', async () => {
  await ann.signIn(ANN);
  await ben.signIn(BEN);
  const panel: Panel = await startPanel();
  try {
    await button(ben, 'Collapse sidebar').click();
    await minimize(ben.page);
    await createWorkspace(ann, ANN, 'Lab');
    await invite(ann, BEN);
    // Compares the whole list, so exactly one notification may be there. The same holds for Choir
    // below, by which time Lab's must be gone.
    await soon(() => expect(panel.notifications).toMatchObject([{ title: `${ANN} invited you to Lab` }]));
    panel.clickNotification(panel.notifications[0]?.id ?? 0);
    await button(ben, 'Accept').click();
    await heading(ben, 'General').waitFor();

    await writeNote(ben, 'Minutes', 'We met.');
    await ann.page.getByText('Minutes').click();
    // Ann has the note open from here on, and Ben's next words have to appear without her opening
    // it again.
    await soon(async () => expect(await text(ann)).toBe('We met.'));
    await ben.page.keyboard.type(' We agreed.');
    await soon(async () => expect(await text(ann)).toBe('We met. We agreed.'));

    // Without the feed it takes a little longer.
    ben.cloud.workspaces.feed.lose();
    // Minimised anew, because answering the first invitation was done in the window.
    await minimize(ben.page);
    await createWorkspace(ann, ANN, 'Choir');
    await invite(ann, BEN);
    await soon(() => expect(panel.notifications).toMatchObject([{ title: `${ANN} invited you to Choir` }]));
    panel.clickNotification(panel.notifications[0]?.id ?? 0);
    await button(ben, 'Decline').click();
    await ben.page.keyboard.press('Escape');
  } finally {
    await panel.stop();
  }

  // Two seconds of recording, run from inside the window, give the note something that can be
  // played.
  const recorded = await ben.page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    await window.api.transcription.startRecording({ noteId: note?.id ?? '' });
    await new Promise((resolve) => setTimeout(resolve, 2000));
    return window.api.transcription.stopRecording();
  });
  expect(recorded).toMatchObject({ success: true });
  await button(ben, 'Play recording').click();
  // Takes the address of the recording which the window last loaded and asks for its first two
  // bytes. The answer tells whether the file can still be had, whatever the player shows.
  const playing = () =>
    ben.page.evaluate(async () => {
      const address = performance
        .getEntriesByType('resource')
        .findLast(({ name }) => name.includes('/recording/'));
      return (await fetch(address?.name ?? '', { headers: { range: 'bytes=0-1' } })).ok;
    });
  await soon(async () => expect(await playing()).toBe(true));

  // A note of Ann's own is for everybody now.
  await button(ann, new RegExp(`${ANN}$`)).click();
  await item(ann, 'Personal notes').click();
  await writeNote(ann, 'Agenda', 'First things first.');
  // The note starts among Ann's personal ones and is moved into the channel, where Ben should be
  // able to find it.
  await ann.page.getByRole('treeitem', { name: 'Agenda' }).click({ button: 'right' });
  await item(ann, 'Move to').hover();
  await item(ann, 'Lab / General').click();
  await button(ann, 'General').click();

  // A locator looks anew each time. The search stays open on Ben's side, so the same one shows
  // later that the result has disappeared.
  const found = ben.page.getByRole('option', { name: /Agenda/ });
  await ben.page.keyboard.press('Control+k');
  await ben.page.keyboard.type('Agenda');
  await found.waitFor();

  await button(ann, 'Members').click();
  // The row is chosen by Ben's address, so that it isn't Ann herself who is taken out.
  await ann.page.getByRole('listitem').filter({ hasText: BEN }).hover();
  await button(ann, 'Remove member').click();

  await soon(async () => expect(await ben.page.locator('[data-slate-editor]').count()).toBe(0));
  // Asked once and without a second try: when the note has left the screen, its recording must be
  // out of reach already.
  expect(await playing()).toBe(false);
  await soon(async () => expect(await found.count()).toBe(0));

  // Whoever deletes a channel goes on in its workspace.
  await ann.page.keyboard.press('Escape');
  await button(ann, 'General More').first().click();
  await item(ann, 'Delete').click();
  // The second Delete confirms the first, which was chosen in the channel's menu.
  await button(ann, 'Delete').click();
  await button(ann, 'Create channel').waitFor();
});
