import { existsSync, globSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { focusedWindow, type Hands, startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true });

let hands: Hands;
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
  await soon(() => expect(program.cloud.sync.rows('lecture_notes')).toHaveLength(1));
  await soon(async () => {
    const { uploadQueue } = await program.page.evaluate(() => window.api.desktopSync.getStatus());
    expect(uploadQueue?.count).toBe(0);
  });
  await program.page.evaluate((id) => window.api.auth.signOut(id), ann);

  await button('Settings').click();
  await button('Account').click();
  const remove = button('Remove from this device: ann@example.com');
  await remove.click();
  await focusedWindow('Account data on this device');
  await hands.type('Escape');
  await remove.click();
  await focusedWindow('Account data on this device');
  await hands.type('Tab', 'Space');
  expect(await button('Done: ann@example.com').isDisabled()).toBe(true);
  const stores = path.join(program.userData, 'data/storage/stores/*');
  expect(globSync(stores).filter(existsSync)).toEqual([]);

  await program.signIn();
  await soon(async () => expect(await titles()).toEqual(['Forces']));
});
