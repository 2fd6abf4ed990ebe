/*
 * Walks through the first steps by keyboard alone, with a model hub at an address where nobody
 * answers. Midway the program is killed and begins again at the first step, where the language is
 * changed to German. A failed download must not block the way to a recording, and the German
 * speech played then has to appear as German text. A last restart shows that the steps do not come
 * back.
 */
import path from 'node:path';
import { expect, test } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const LONG = { timeout: 120_000 };
const NOTHING_LISTENS = 'http://127.0.0.1:9';

const alone = withProgram({
  microphone: true,
  isFirstUse: true,
  prepare: (program) => program.store('services', { modelHubUrl: NOTHING_LISTENS }),
});

test('with nothing but a keyboard and no network, a new user comes to the first sentence in their language', async () => {
  // Each step is awaited by its heading before the next keys, which would otherwise reach the step
  // before it.
  const step = (name: string | RegExp) => alone.page.getByRole('group', { name }).waitFor(LONG);
  const keys = async (...names: string[]) => {
    for (const name of names) await alone.page.keyboard.press(name);
  };
  await step('You talk, Orvo takes notes');
  // Nothing but its end closes it.
  await keys('Escape', 'Enter');
  await step('Transcribe right on your computer');

  await alone.kill();
  await alone.start();
  await step('You talk, Orvo takes notes');
  // Shift+Tab goes back from the button to the choice of language, where "d" picks German by its
  // first letter.
  await keys('Shift+Tab', 'd');
  await step('Du sprichst, Orvo schreibt mit');
  await keys('Tab', 'Enter');
  await step('Transkribiere direkt auf deinem Computer');
  await keys('Enter');
  // The refused connection ends the download with this message, and the next keys pass on without
  // a model.
  await step('Der Download wurde nicht fertig');
  await keys('Shift+Tab', 'Enter');
  await step('KI, die auch offline funktioniert');
  await keys('Enter');
  await step('Nimm von überall aus auf');
  await keys('Shift+Tab', 'Enter');
  await step('Alles bereit');
  await keys('Enter');
  await alone.page.getByRole('dialog').waitFor({ state: 'detached' });

  const isOnButton = () =>
    alone.page.evaluate(() => document.activeElement?.getAttribute('aria-label') === 'Aufnahme starten');
  // Tabs until the record button has the focus, 60 times at most. If it is not reached, Enter
  // falls on something else and the wait for the stop button fails.
  for (let press = 0; press < 60 && !(await isOnButton()); press++) await keys('Tab');
  await keys('Enter');
  await alone.page.getByRole('button', { name: 'Aufnahme beenden' }).waitFor(LONG);
  const said = alone.microphone.play(path.resolve('tests/fixtures/german/lecture.ogg'));
  // Common German words as whole words; "der" inside "wieder" does not count.
  await alone.page
    .getByText(/\b(die|der|und|ist)\b/)
    .first()
    .waitFor(LONG);
  await said;
  expect(await alone.page.evaluate(() => window.api.transcription.getRecordingStatus())).toMatchObject({
    lectureLanguage: 'de',
  });

  await alone.quit();
  await alone.start();
  // With this answer the page opens the first steps, if any are left.
  await alone.page.evaluate(() => window.api.models.areSpeechInstalled());
  // An absence cannot be waited for, so the dialog is given time to appear before it is counted.
  await alone.page.waitForTimeout(1500);
  expect(await alone.page.getByRole('dialog').count()).toBe(0);
});
