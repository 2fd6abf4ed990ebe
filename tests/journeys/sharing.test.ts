import { expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true, hasSecureFiles: true });

const row = (name: string) => program.page.locator(`[role="treeitem"]:has-text("${name}")`);
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const dialog = () => program.page.getByRole('dialog');
const show = (accountId: string | null) =>
  program.page.evaluate((wanted) => window.api.accounts.select(wanted), accountId);

const addNote = (title: string, text: string, line = '') =>
  program.page.evaluate(
    async ([name, words, said]) => {
      const { lectureNotes, noteComponents } = window.api;
      const { id: note_id } = await lectureNotes.create({ title: name, lecture_date: '2026-03-02' });
      const content_text = JSON.stringify([{ type: 'p', children: [{ text: words }] }]);
      await noteComponents.create({ note_id, component_type: 'meeting_notes', title: '', content_text });
      if (!said) return;
      const segments = [{ start: 0, end: 900, text: said }];
      await noteComponents.create({
        note_id,
        component_type: 'transcript',
        title: '',
        content_text: JSON.stringify([{ createdAt: 1, relativeStart: 0, segments }]),
      });
    },
    [title, text, line] as const,
  );

const read = async () => program.cloud.shares.read(await dialog().getByRole('textbox').inputValue());

test('a link shows a note as it was chosen, and is brought up to date', async () => {
  await addNote('Forces', 'Gravity pulls.', 'What the teacher said.');
  await program.signIn();
  const [ann] = (await program.page.evaluate(() => window.api.accounts.list())).accounts;
  await show(null);
  await row('Forces').click({ button: 'right' });
  await program.page.getByRole('menuitem', { name: 'Share note' }).click();
  await button('Move to another account').click();
  await dialog().getByRole('combobox', { name: 'Where to' }).click();
  await program.page.getByRole('option', { name: 'ann@example.com · Personal notes' }).click();
  await button('Move').click();
  await dialog().getByText('Moved', { exact: true }).waitFor();
  await dialog().getByRole('button', { name: 'Close' }).first().click();

  await show(ann?.id ?? '');
  await row('Forces').first().click();
  await program.page.getByText('Gravity pulls.').first().click();
  await button('Share note').click();
  await button('Transcript').click();
  await button('Create link').click();
  await dialog().getByText('The link shows the latest version.').waitFor();
  expect(await read()).toContain('Gravity pulls.');
  expect(await read()).not.toContain('teacher');

  await program.page.keyboard.press('Escape');
  await program.page.getByText('Gravity pulls.').first().click();
  await program.page.keyboard.press('End');
  await program.page.keyboard.type(' Everything falls.');
  await button('Share note').click();
  await dialog().getByText('The note has changed since you shared it.').waitFor();
  await button('Update').click();
  await dialog().getByText('The link shows the latest version.').waitFor();
  await soon(async () => expect(await read()).toContain('Everything falls.'));
  expect(await read()).not.toContain('teacher');
});
