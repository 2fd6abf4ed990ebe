import { expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({
  cloud: true,
  microphone: true,
  isShared: true,
  prepare: ({ store }) => store('settings', { language: 'de' }),
});

const button = (name: string) => program.page.getByRole('button', { name, exact: true });

/** The name of what has the keyboard. */
const focused = () =>
  program.page.evaluate(() => {
    const { activeElement: element } = document;
    return element && element !== document.body ? element.ariaLabel || element.textContent : null;
  });

/** As somebody without a mouse does, who comes to a button with Tab. */
async function press(name: string): Promise<void> {
  await button(name).focus();
  await program.page.keyboard.press('Enter');
}

test('the keyboard goes on from its place when the pressed button goes away', async () => {
  const { page } = program;
  await press('Wiki');
  await page.getByRole('heading', { name: 'Wiki erstellen' }).waitFor();
  // Drawn anew with the rest of the sidebar.
  await soon(async () => expect(await focused()).toBe('Wiki'));

  await press('Start');
  await press('Aufnahme starten');
  await page.getByRole('textbox', { name: 'Titel' }).waitFor();
  await button('Aufnahme beenden').waitFor();
  await press('Aufnahme beenden');
  await soon(async () => expect(await focused()).toMatch(/^Aufnahme (abspielen|fortsetzen)$/));
  await page.getByRole('status').filter({ hasText: 'Aufnahme beendet' }).waitFor();
});

test('Escape leaves a field of the settings, then the settings', async () => {
  const { page } = program;
  await press('Einstellungen');
  await press('Automationen');
  await page.locator('textarea:focus').waitFor();
  await page.keyboard.press('Escape');
  await soon(async () => expect(await focused()).toBe('Automationen'));
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await soon(async () => expect(await focused()).toBe('Einstellungen'));
});
