/*
 * Opens real dialogs and works at them with simulated keys, then compares what their promises
 * resolve to. The dialog is started first and its promise is handed to a helper, which waits for
 * the focus, types and returns the answer. Session, keyboard and dialogs are shared by all tests,
 * so a dialog or a key left over from one would disturb the next.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createDialogs } from '#platform/desktop/linux/dialogs.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { focusedWindow, type Hands, startHands } from '#tests/hands.ts';

let session: DesktopSession;
let hands: Hands;
const dialogs = createDialogs();

beforeAll(async () => {
  session = await startDesktopSession();
  hands = await startHands();
});
afterAll(async () => {
  dialogs.close();
  hands.leave();
  await session.stop();
});

/** Works at the dialog as soon as it has the focus, and a file dialog has read its folder. */
async function answer<T>(title: string, dialog: Promise<T>, ...keys: string[]): Promise<T> {
  await focusedWindow(title);
  if (keys.includes('Control+A')) await sleep(2000);
  await hands.type(...keys);
  return dialog;
}

test('a message box answers the pressed button, or the cancelling one', async () => {
  // The underscore, the tags, the ampersand and the leading dashes could be taken for an access
  // key, markup or an option if they were passed on as they are.
  const buttons = ['Sa_ve', 'Don’t save', 'Cancel'];
  const text = { title: 'Box', message: '<b>Unsaved</b> & --help', detail: 'x', buttons };
  // Options, keys and the index of the expected button. Without further options Enter gives button
  // 0 and Escape the last one, here 2; defaultButton and cancelButton move these. Without any
  // buttons Enter still answers 0.
  const cases = [
    [{ kind: 'warning' }, ['Enter'], 0],
    [{ kind: 'warning' }, ['Tab', 'Space'], 1],
    [{ kind: 'warning' }, ['Escape'], 2],
    [{ kind: 'error', defaultButton: 1, cancelButton: 0 }, ['Enter'], 1],
    [{ kind: 'error', defaultButton: 1, cancelButton: 0 }, ['Escape'], 0],
    [{ kind: 'question' }, ['Enter'], 0],
    [{ kind: 'question' }, ['Tab', 'Tab', 'Space'], 1],
    [{ kind: 'question', defaultButton: 2 }, ['Enter'], 2],
    [{ buttons: [] }, ['Enter'], 0],
  ] as const;
  for (const [options, keys, pressed] of cases) {
    const box = dialogs.messageBox({ ...text, ...options, buttons: 'buttons' in options ? [] : buttons });
    expect(await answer('Box', box, ...keys), JSON.stringify([options, keys])).toBe(pressed);
  }
});

test('files and folders are chosen, or the choice is cancelled', async () => {
  // The names hold what is easily lost on the way: an extension in capitals, letters outside
  // Latin, and a line break that would split a list written line by line.
  const folder = join(session.folder, 'lectures');
  mkdirSync(folder, { recursive: true });
  for (const name of ['a 한.MP3', 'line\nbreak.mp3', 'notes.txt', 'old.pdf'])
    writeFileSync(join(folder, name), '');
  const audio = [{ name: 'Audio | sound', extensions: ['mp3'] }];

  // Control+A selects what the filter lets through, so two of the four files come back. The bar in
  // the filter's name is also the sign that zenity puts between a name and its patterns.
  const several = dialogs.openFiles({ title: 'Open', folder, filters: audio, multiple: true });
  expect(await answer('Open', several, 'Control+A', 'Enter')).toEqual([
    join(folder, 'a 한.MP3'),
    join(folder, 'line\nbreak.mp3'),
  ]);
  expect(await answer('Open', dialogs.openFiles({ title: 'Open', folder, folders: true }), 'Enter')).toEqual([
    folder,
  ]);
  expect(await answer('Open', dialogs.openFiles({ title: 'Open', folder }), 'Escape')).toBeNull();

  const pdf = [{ name: 'PDF', extensions: ['pdf'] }];
  const save = (name: string) =>
    dialogs.saveFile({ title: 'Save', suggestedPath: join(folder, name), filters: pdf });
  // The ".03" doesn't count as an extension, so the one of the filter is added.
  expect(await answer('Save', save('new 12.03'), 'Enter')).toBe(join(folder, 'new 12.03.pdf'));
  expect(await answer('Save', save('new.pdf'), 'Escape')).toBeNull();

  // "old" means old.pdf, which is there: nothing is answered before the user has agreed to replace it.
  const replaced = save('old');
  // An already resolved promise is passed so that this returns after the typing; waiting for the
  // real answer would block, since the question about replacing is still open.
  await answer('Save', Promise.resolve(), 'Enter');
  // Escape is repeated because one press may close just the question and leave the file dialog
  // open. Had "old" been accepted unasked, a path would come back instead of null.
  const givingUp = setInterval(() => void hands.type('Escape'), 500);
  expect(await replaced.finally(() => clearInterval(givingUp))).toBeNull();
});

test('a dialog is there also in a language that the system was never set up for', async () => {
  const { LC_ALL } = process.env;
  process.env.LC_ALL = 'tlh_QO.UTF-8';
  const box = dialogs.messageBox({ title: 'Box', message: '녹음 중입니다', buttons: ['계속'] });
  // The variable is put back before the dialog is awaited, so messageBox has to take it during the
  // call. Deleting matters: assigning undefined would store the text "undefined".
  if (LC_ALL === undefined) delete process.env.LC_ALL;
  else process.env.LC_ALL = LC_ALL;
  expect(await answer('Box', box, 'Enter')).toBe(0);
});

test('a dialog that can’t be drawn is told, and one that Orvo closes counts as cancelled', async () => {
  const open = dialogs.openFiles({ title: 'Open' });
  await focusedWindow('Open');
  dialogs.close();
  expect(await open).toBeNull();

  const { DISPLAY } = process.env;
  process.env.DISPLAY = ':nowhere';
  await expect(dialogs.messageBox({ message: 'x' })).rejects.toThrow('No dialog can be shown');
  process.env.DISPLAY = DISPLAY;

  // A program that crashes must not pass for a user who cancelled. This replacement stays in the
  // shared session, so no test that needs real dialogs can follow.
  session.install('zenity', '#!/bin/sh\nkill -SEGV $$\n');
  await expect(dialogs.messageBox({ message: 'x' })).rejects.toThrow('No dialog can be shown');
});
