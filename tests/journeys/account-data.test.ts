/*
 * Drives the program and its cloud through two journeys of an account: removing its data from the
 * device, and reading its remaining allowance. The page is used by its visible buttons and by
 * `window.api`, while `hands` types the keys for the confirming window. The first journey has to
 * see the note in the cloud before it signs out, since the same note must come back from there at
 * the end.
 */
import { existsSync, globSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { focusedWindow, type Hands, startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true });

let hands: Hands;
// One pair of hands serves both tests; it has to be started before the first and is given back
// after the last.
beforeAll(async () => {
  hands = await startHands();
});
afterAll(() => hands.leave());

const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const titles = () =>
  program.page.evaluate(async () => (await window.api.lectureNotes.getAll()).map(({ title }) => title));

test('what an account left on this device goes into the trash, and comes back from the cloud', async () => {
  await program.signIn();
  const ann = await program.page.evaluate(async () => {
    const { api } = window;
    await api.desktopSync.claimLocalData();
    await api.lectureNotes.create({ title: 'Forces', lecture_date: '2026-03-02' });
    return String((await api.accounts.list()).selectedAccountId);
  });
  // The row in the cloud alone is not enough: the upload queue must be empty too, so that signing
  // out leaves no change waiting on the device.
  await soon(() => expect(program.cloud.sync.rows('lecture_notes')).toHaveLength(1));
  await soon(async () => {
    const { uploadQueue } = await program.page.evaluate(() => window.api.desktopSync.getStatus());
    expect(uploadQueue?.count).toBe(0);
  });
  await program.page.evaluate((id) => window.api.auth.signOut(id), ann);

  await button('Settings').click();
  await button('Account').click();
  const remove = button('Remove from this device: ann@example.com');
  // Asked twice: Escape has to leave the data there, so that the same button can be pressed again;
  // Tab and Space then confirm. Each time the window is awaited before a key is typed.
  await remove.click();
  await focusedWindow('Account data on this device');
  await hands.type('Escape');
  await remove.click();
  await focusedWindow('Account data on this device');
  await hands.type('Tab', 'Space');
  expect(await button('Done: ann@example.com').isDisabled()).toBe(true);
  await button('About').click();
  await button('Account').click();
  // Waiting for this text first matters, because the count below is taken once and does not wait
  // for the page to change.
  await program.page.getByText('Sign in to sync your notes').waitFor();
  expect(await program.page.getByText('Account data on this device').count()).toBe(0);
  const stores = path.join(program.userData, 'data/storage/stores/*');
  // Asks again for each path found, so an entry that has vanished since the search does not count.
  expect(globSync(stores).filter(existsSync)).toEqual([]);

  await program.signIn();
  await soon(async () => expect(await titles()).toEqual(['Forces']));
});

test('tells what is left of the allowance, also after the cloud could not say it', async () => {
  const { page, cloud } = program;
  // 26.5 hours are 1 day and 2.5 hours, shown as `1d 2h`. The spare half hour keeps that text true
  // while the test runs.
  const resetAt = new Date(Date.now() + 26.5 * 3_600_000).toISOString();
  // Rounding gives 29, while cutting off the decimals would show 28.
  cloud.models.usage = { metered: true, llmRemainingPercentage: 28.999999999999996, resetAt };
  cloud.disturb('/ai/usage', () => new Response('', { status: 500 }), 99);
  await program.signIn();
  await button('Personal notes ann@example.com').click();
  const entry = page.getByRole('menuitem', { name: "Couldn't load your usage. Try again" });
  await entry.waitFor();
  // The cloud has to answer again before the entry is clicked, as that click is what asks anew.
  cloud.calm('/ai/usage');
  await entry.click();
  await page.getByRole('menuitem', { name: 'AI usage 29% left' }).click();
  const usage = page.getByRole('region', { name: 'Usage' });
  await usage.getByText('Resets in 1d 2h').waitFor();
  expect(await usage.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('29');
});
