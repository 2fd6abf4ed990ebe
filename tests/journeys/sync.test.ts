/*
 * Writes on two computers that share one cloud and expects the same text on both, after
 * simultaneous typing, a stalled upload and a loss of power. `writeNote` and `turnOn` work through
 * the window as a user would, while `countWaiting` and the storage calls look behind it. Most
 * checks go through `soon`, since a change needs time to travel. A disturbance of the cloud
 * touches both programs, so it is lifted before the other one has something to send.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { soon, type TestedProgram, withProgram } from '#tests/with-program.ts';

const here = withProgram({ cloud: true });
const there = withProgram({ cloud: here });

const row = (page: Page, name: string) => page.locator(`[role="treeitem"]:has-text("${name}")`);
/**
 * Text of the first editor in the window, so the note in question has to be open.
 */
const text = ({ page }: TestedProgram) => page.locator('[data-slate-editor]').first().innerText();

async function writeNote({ page }: TestedProgram, name: string, words: string): Promise<void> {
  await page.getByRole('button', { name: 'New note', exact: true }).first().click();
  const title = page.getByRole('textbox', { name: 'Title' });
  // Typing goes to whatever has the focus; before the title has it, the first letters would land
  // elsewhere.
  await soon(async () =>
    expect(await title.evaluate((field) => field === document.activeElement)).toBe(true),
  );
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
  // The note is in the sidebar before its text is begun, so later steps can find it by name.
  await row(page, name).waitFor();
  await page.keyboard.type(words);
}

/**
 * `undefined` if the status has no queue. That isn't 0, so a check for an empty queue doesn't pass
 * by mistake.
 */
async function countWaiting({ page }: TestedProgram): Promise<number | undefined> {
  const { uploadQueue } = await page.evaluate(() => window.api.desktopSync.getStatus());
  return uploadQueue?.count;
}

async function turnOn({ page }: TestedProgram): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Settings').click();
  await button('Sync').click();
  await button('Start syncing').click();
  // Turning sync on ends only when everything has gone through, so the next computer finds these
  // notes in the cloud already.
  await page.getByText('Everything is synced').waitFor();
  await page.keyboard.press('Escape');
}

test('what is written on one computer is on the other, whatever happens on the way', async () => {
  for (const program of [here, there]) await program.signIn();
  await writeNote(here, 'Before', 'Written before there was sync.');
  for (const program of [here, there]) await turnOn(program);
  await row(there.page, 'Before').click();
  await soon(async () => expect(await text(there)).toBe('Written before there was sync.'));

  // Both have it open: what comes joins what stands there.
  await here.page.locator('[data-slate-editor]').first().click();
  await here.page.keyboard.press('Control+End');
  await here.page.keyboard.type(' And after.');
  await soon(async () => expect(await text(there)).toBe('Written before there was sync. And after.'));
  await there.page.locator('[data-slate-editor]').first().click();
  await there.page.keyboard.press('Control+Home');
  // The carets stand at opposite ends of the text, and the delay of 40 ms between keys makes the
  // two writers overlap. Neither may push out the other's letters, as `joined` shows.
  await Promise.all([
    there.page.keyboard.type('From the other side: ', { delay: 40 }),
    here.page.keyboard.type(' At the same time.', { delay: 40 }),
  ]);
  const joined = 'From the other side: Written before there was sync. And after. At the same time.';
  for (const program of [here, there]) {
    await soon(async () => expect(await text(program)).toBe(joined));
    // An empty queue on both sides also gives the next part a quiet start, in which new uploads
    // can be counted.
    await soon(async () => expect(await countWaiting(program)).toBe(0));
  }

  // The other computer loses the network, and then its power, while it sends.
  const uploads = () => here.cloud.received('POST', '/sync/upload-data').length;
  // A starting point: a count above it means that a request sent after this line has reached the
  // cloud.
  const before = uploads();
  here.cloud.disturb('/sync/upload-data', 'stall', 100);
  await writeNote(there, 'Offline', 'Nobody has seen this yet.');
  // Both must hold before the power ends: something is still waiting, and sending it has begun.
  await soon(async () => {
    expect(await countWaiting(there)).toBeGreaterThan(0);
    expect(uploads()).toBeGreaterThan(before);
  });
  await soon(async () => {
    const notes = await there.page.evaluate(() => window.api.sidebar.getTree());
    expect(notes.notes.map(({ title }) => title)).toContain('Offline');
  });
  // The tree shows just the title. The words typed last get this moment to be stored, as they have
  // to survive the kill.
  await there.page.waitForTimeout(1500);
  await there.kill();
  here.cloud.calm('/sync/upload-data');
  await writeNote(here, 'Meanwhile', 'Written while the other was off.');
  await there.start();
  await row(there.page, 'Meanwhile').click();
  await soon(async () => expect(await text(there)).toBe('Written while the other was off.'));
  // This note never got through before the kill, so it can only come from what the other computer
  // kept and sent after its start.
  await row(here.page, 'Offline').click();
  await soon(async () => expect(await text(here)).toBe('Nobody has seen this yet.'));

  // Deleted here, in the trash there.
  await here.page.evaluate(async () => {
    const note = (await window.api.lectureNotes.getAll()).find(({ title }) => title === 'Meanwhile');
    await window.api.lectureNotes.delete(note?.id ?? '');
  });
  await soon(async () => expect(await row(there.page, 'Meanwhile').count()).toBe(0));
  // The list must hold this one title exactly: gone from the sidebar isn't enough, and nothing
  // else may have been thrown away.
  await soon(async () => {
    const trash = await there.page.evaluate(() => window.api.noteTrash.list());
    expect(trash.map((entry) => entry.title)).toEqual(['Meanwhile']);
  });
});

test('two people who write in one summary at once both go on writing, and all of it is there', async () => {
  for (const program of [here, there]) await program.signIn();
  await writeNote(here, 'Leaves', 'Green.');
  // The summary is made before sync is turned on, so both receive the same two paragraphs instead
  // of each making its own.
  await here.page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    const line = (text: string) => ({ type: 'p', children: [{ text }] });
    const content_text = JSON.stringify([line('Here:'), line('There:')]);
    await window.api.noteComponents.create({
      note_id: note?.id ?? '',
      component_type: 'summary',
      title: 'Summary',
      content_text,
    });
  });
  for (const program of [here, there]) await turnOn(program);
  const summary = ({ page }: TestedProgram) => page.locator('[data-slate-editor]:visible').last();
  const lines = ['Here:', 'There:'];
  for (const [index, program] of [here, there].entries()) {
    // The two clicks are repeated together, because the summary may not have arrived when the note
    // is first opened. The short timeout lets an attempt fail soon enough for another.
    await soon(async () => {
      await row(program.page, 'Leaves').click();
      await program.page.getByRole('button', { name: /^Summary$/ }).click({ timeout: 5000 });
    });
    // Each takes a line of its own and stays at its end. The caret must hold its place while the
    // other's words come in.
    await summary(program).getByText(String(lines[index]), { exact: true }).click();
    await program.page.keyboard.press('End');
  }
  // With pauses in which each sees what the other has written, and without another click.
  for (const word of [' one', ' two', ' three']) {
    // Both type the same word at once, then wait 2.5 seconds for each other's change to arrive
    // before the next round.
    await Promise.all(
      [here, there].map(({ page }) =>
        page.keyboard.type(word, { delay: 60 }).then(() => page.waitForTimeout(2500)),
      ),
    );
  }
  // Anchored at both ends, so a lost or doubled word fails. The number of line breaks between the
  // paragraphs is left open.
  for (const program of [here, there])
    await soon(async () =>
      expect(await summary(program).innerText()).toMatch(/^Here: one two three\n+There: one two three$/),
    );
});
