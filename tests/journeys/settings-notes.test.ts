/*
 * Uses the settings dialog and checks what becomes of notes: a renamed speaker in a note that is
 * open, and exported files that turn into new notes. The first test stores a note with a
 * transcript and a speaker profile through window.api and then renames by menu and keyboard. The
 * second gives the import area a wrong kind of file, a broken one and a good one in turn.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { dropFiles } from '#tests/drop-files.ts';
import { withProgram } from '#tests/with-program.ts';

/** What the settings do to notes that are there, and to those that come. */

const program = withProgram();

const settings = () => program.page.getByRole('dialog', { name: 'Settings' });
const button = (name: string | RegExp) => program.page.getByRole('button', { name });
const item = (name: string) => program.page.getByRole('menuitem', { name, exact: true });

test('who is renamed in the settings has the new name in the note behind them', async () => {
  const { page } = program;
  await page.evaluate(async () => {
    const { lectureNotes, noteComponents, speakerProfiles } = window.api;
    const { id } = await lectureNotes.create({ title: 'Biology', lecture_date: '2026-03-02' });
    const line = { start: 0, end: 4000, text: 'A leaf has tiny pores.' };
    const transcript = [{ createdAt: 1, relativeStart: 0, speaker: 'SPEAKER_01', segments: [line] }];
    await noteComponents.create({
      note_id: id,
      component_type: 'transcript',
      title: '',
      content_text: JSON.stringify(transcript),
    });
    // The profile has to exist first, as the assignment needs its id; it ties the label in the
    // stored transcript to a name.
    await speakerProfiles.assignToSpeaker(id, 'SPEAKER_01', (await speakerProfiles.create('Ms Reed')).id);
  });
  await page.getByRole('treeitem', { name: 'Biology' }).click();
  const speaker = (name: string) => page.locator('[data-transcript-row]').getByText(name, { exact: true });
  await speaker('Ms Reed').click();
  await button('Manage speaker profiles').click();

  // The key decides the outcome: Enter keeps the typed name, Escape drops it. The old name is not
  // cleared first, so typing has to replace it.
  const rename = async (name: string, key: string) => {
    await button('Ms Reed: More').click();
    await item('Rename').click();
    const field = page.getByRole('textbox', { name: 'Rename' });
    await expect.poll(() => field.evaluate((it) => it === document.activeElement)).toBe(true);
    await page.keyboard.type(name);
    await page.keyboard.press(key);
    await field.waitFor({ state: 'detached' });
  };
  // The next call looks for "Ms Reed: More" again and would not find it if Escape had saved the
  // name.
  await rename('Nobody', 'Escape');
  await rename('Dr Reed', 'Enter');
  await button('Dr Reed: More').waitFor();
  await speaker('Dr Reed').waitFor();

  const mine = page.getByRole('textbox', { name: 'Your name' });
  await mine.fill('Ann');
  await mine.press('Enter');
  // A blank name is not taken: on leaving the field, the last one comes back.
  await mine.fill(' ');
  await page.keyboard.press('Tab');
  await expect.poll(() => mine.inputValue()).toBe('Ann');
});

test('notes of another program come in, also after a file that could not be read', async () => {
  const { page, session } = program;
  const file = (name: string, text: string) => {
    const folder = path.join(session.folder, 'exported');
    mkdirSync(folder, { recursive: true });
    writeFileSync(path.join(folder, name), text);
    return path.join(folder, name);
  };
  await button('Settings').click();
  await button('Import notes').click();
  const area = settings().getByText('Drop exported notes or text files here');
  await dropFiles(area, [file('picture.png', '')]);
  await settings().getByText("These files can't be imported", { exact: false }).waitFor();

  // The answer to the file chooser is set before the click that opens it.
  session.chooseFiles(file('broken.csv', 'nothing,known\n1,2\n'));
  await button('Choose files').click();
  await settings().getByText("This file can't be read as exported notes.").waitFor();

  // The upper-case ending must be accepted as well. The empty file counts as empty, not as failed,
  // and does not hold up the other.
  await dropFiles(area, [file('Waves.MD', '# Waves\n\nThey carry energy.'), file('empty.txt', '')]);
  await settings().getByText('Notes imported: 1').waitFor();
  await settings().getByText('Empty: 1 · Failed: 0').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('treeitem', { name: 'Waves' }).waitFor();
});
