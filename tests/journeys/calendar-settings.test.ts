/*
 * Takes one user from no account to a connected calendar and back, through the settings dialog and
 * a test cloud. A script installed as xdg-open writes the address it is given to a file, so the
 * test finds the consent page there and answers it in place of a browser. Afterwards the cloud
 * refuses a change and then a disconnection, to see what the dialog shows.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

/** The page that the user's browser was sent to. */
const opened = () => path.join(program.userData, 'opened');

const program = withProgram({
  cloud: true,
  // The script's text needs program.userData, so prepare has to run after withProgram has
  // returned.
  prepare: ({ session }) => session.install('xdg-open', `#!/bin/sh\nprintf '%s' "$1" > ${opened()}\n`),
});

const settings = () => program.page.getByRole('dialog', { name: 'Settings' });
const button = (name: string) => settings().getByRole('button', { name });
const toggle = (name: string) => settings().getByRole('switch', { name });
const refusal = () => new Response('', { status: 500 });

test('whoever has no account yet signs in on the way to a calendar, chooses what shows, and lets go of it', async () => {
  const { page, cloud } = program;
  const email = 'ann@example.com';
  cloud.calendar.calendars.push({ id: 'home', name: 'Home', color: null });
  await page.getByRole('button', { name: 'Settings' }).click();
  await button('Calendar').click();
  await button('Connect').click();
  await page.getByPlaceholder('Email address').fill(email);
  await page.keyboard.press('Enter');
  const code = await soon(() => cloud.accounts.codeFor(email) ?? Promise.reject(new Error('No mail yet')));
  await program.typeCode(email, code);
  const address = await soon(() => readFileSync(opened(), 'utf8'));
  // Left unfollowed, the redirect still has its location header, which the next launch takes as
  // its argument.
  const agreed = await fetch(address.replace('consent', 'agree'), { redirect: 'manual' });
  await program.launch([agreed.headers.get('location') ?? '']).ended;

  await toggle('Work').click();
  const visible = () => cloud.calendar.connections.get(email)?.preferences.visibleCalendarIds;
  await soon(() => expect(visible()).toEqual(['home']));
  cloud.disturb('/api/google/preferences', refusal, 9);
  await toggle('Home').click();
  await page.getByText('Something went wrong').waitFor();
  // The refused click must not leave the switch off, as the cloud still counts Home as visible.
  expect(await toggle('Home').isChecked()).toBe(true);

  cloud.disturb('/api/google/disconnect', refusal, 9);
  await button('Disconnect').click();
  await page.getByText("Couldn't disconnect your calendar").waitFor();
  cloud.calm('/api/google/disconnect');
  await button('Disconnect').click();
  await button('Connect').waitFor();
  expect(cloud.calendar.connections.size).toBe(0);
});
