/*
 * Uses the program in German by keyboard and checks where the focus goes and what screen readers
 * are told. The press helper focuses a button and sends Enter, and focused reads back the name of
 * what has the keyboard afterwards. The last test visits the main screens and the sections of the
 * settings, takes the accessibility tree of each and gathers controls without a name. Screens are
 * drawn some time after a key, so focus is polled with soon, and other changes are waited for.
 */
import { expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({
  cloud: true,
  microphone: true,
  isShared: true,
  prepare: ({ store }) => store('settings', { language: 'de' }),
});

/**
 * Names match whole, or “Start” would also find “Aufnahme starten”.
 */
const button = (name: string) => program.page.getByRole('button', { name, exact: true });

/** The name of what has the keyboard. */
const focused = () =>
  program.page.evaluate(() => {
    const { activeElement: element } = document;
    // The browser falls back to the body when the focused element is removed. That counts as no
    // focus, so losing one's place gives null.
    return element && element !== document.body ? element.ariaLabel || element.textContent : null;
  });

/** As somebody without a mouse does, who comes to a button with Tab. */
async function press(name: string): Promise<void> {
  // Focus is set directly, so the order in which Tab reaches the buttons plays no part here.
  await button(name).focus();
  await program.page.keyboard.press('Enter');
}

async function openSettings(): Promise<void> {
  await press('Einstellungen');
  // The screen behind has buttons of the same names until the dialog lies over it.
  await soon(async () => expect(await focused()).toBe('Allgemein'));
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
  // Ended sooner, it would leave nothing to play.
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // Ten reports of the sound level stand for enough sound. Later reports count on without
        // effect, as a promise resolves once.
        let heard = 0;
        window.api.transcription.onAudioLevel(() => {
          if (++heard === 10) resolve();
        });
      }),
  );
  await press('Aufnahme beenden');
  // The button that ended the recording is gone, and the focus should be on what took its place.
  // Playing or continuing may be offered, and both will do.
  await soon(async () => expect(await focused()).toMatch(/^Aufnahme (abspielen|fortsetzen)$/));
  await page.getByRole('status').filter({ hasText: 'Aufnahme beendet' }).waitFor();
});

test('Escape leaves a field of the settings, then the settings', async () => {
  const { page } = program;
  await openSettings();
  await press('KI');
  await page.getByLabel('OpenAI-kompatibler Server').focus();
  // The first Escape only leaves the field, for the button of its section. The second closes the
  // dialog and gives the focus back to the button that opened it.
  await page.keyboard.press('Escape');
  await soon(async () => expect(await focused()).toBe('KI'));
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await soon(async () => expect(await focused()).toBe('Einstellungen'));
});

/** By role, what has no name, or an icon's, in the tree that screen readers get. */
async function namelessControls(): Promise<string[]> {
  // The tree comes from Chromium's own protocol, and so holds the names as computed for screen
  // readers, whichever attribute or text they come from. The session is detached again, since this
  // runs once for each screen.
  const client = await program.page.context().newCDPSession(program.page);
  const { nodes } = await client.send('Accessibility.getFullAXTree');
  await client.detach();
  return nodes
    .filter(({ ignored, role }) => !ignored && CONTROLS.test(role?.value))
    .filter(({ name }) => !String(name?.value ?? '').trim())
    .map(({ role }) => role?.value);
}
/**
 * The expression covers whole role names; “menuitem.*” takes in menuitemcheckbox and menuitemradio
 * as well. A node without a role is tested as “undefined” and falls out.
 */
const CONTROLS =
  /^(button|link|textbox|searchbox|checkbox|switch|combobox|slider|spinbutton|menuitem.*|tab|treeitem|option|radio|dialog|alertdialog|listbox|image)$/;

test('every control has a name for those who hear it', async () => {
  const { page } = program;
  // A transcript with one speaker gives the tree a note to open and a speaker to name: SPEAKER_00
  // is shown as “Sprecher 1”.
  await page.evaluate(async () => {
    const { lectureNotes, noteComponents } = window.api;
    const { id: note_id } = await lectureNotes.create({ title: 'Biologie', lecture_date: '2026-03-02' });
    const segments = [{ text: 'Guten Morgen.', start: 0, end: 2000 }];
    const entry = {
      id: '1',
      text: 'Guten Morgen.',
      timestamp: 1,
      relativeStart: 0,
      speaker: 'SPEAKER_00',
      segments,
    };
    const transcript = {
      component_type: 'transcript',
      title: '',
      content_text: JSON.stringify([entry]),
    } as const;
    await noteComponents.create({ note_id, ...transcript });
  });
  // Faults are kept by screen and compared at the end, so one run reports them together, for
  // example { home: ['button'] }.
  const faults: Record<string, string[]> = {};
  const look = async (screen: string) => {
    const nameless = await namelessControls();
    if (nameless.length > 0) faults[screen] = nameless;
  };

  await press('Start');
  await page.getByRole('heading', { name: 'Schnellstart' }).waitFor();
  await look('home');
  for (const screen of ['Plugins', 'Chat', 'Wiki']) {
    await press(screen);
    // Without a heading to wait for, the tree could be read before the new screen has been drawn.
    await page.locator('main').getByRole('heading').first().waitFor();
    await look(screen);
  }
  await press('Start');
  await page.getByRole('treeitem', { name: 'Biologie' }).first().press('Enter');
  await press('Sprecher 1');
  await page.getByRole('listbox').waitFor();
  await look('naming a speaker');
  await page.keyboard.press('Escape');

  await openSettings();
  const sections = page.getByRole('dialog').getByRole('navigation').getByRole('button');
  // The names are read once, before the loop moves through the sections, and serve both for the
  // button and for the heading that shows its section is open.
  for (const name of await sections.allTextContents()) {
    await press(name);
    await page.getByRole('dialog').getByRole('heading', { name, level: 3 }).waitFor();
    await look(`settings: ${name}`);
  }
  expect(faults).toEqual({});
});
