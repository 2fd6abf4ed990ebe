/*
 * Follows shared links from their creation to their end, against a cloud that runs with the test.
 * `addNote` fills the program through `window.api`, the clicks share the note or folder, and
 * `read` fetches what the link in the open dialog now gives. It is one long journey: the account,
 * the notes and the links made early on are used by the later steps. `cloud.disturb` and held-back
 * answers stage failures, so each of them is set up before the click it is meant to hit.
 */
import { expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true, hasSecureFiles: true });

/**
 * A CSS selector also finds rows that an open dialog hides from the accessibility tree. It matches
 * any row that contains the text, hence the `first()` in some calls.
 */
const row = (name: string) => program.page.locator(`[role="treeitem"]:has-text("${name}")`);
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const dialog = () => program.page.getByRole('dialog');

/**
 * The function runs inside the page and can't see variables of the test, so the values travel as
 * an array. The note is created first, as its parts need its id.
 */
const addNote = (title: string, text: string, line = '') =>
  program.page.evaluate(
    async ([name, words, said]) => {
      const { lectureNotes, noteComponents } = window.api;
      const { id: note_id } = await lectureNotes.create({ title: name, lecture_date: '2026-03-02' });
      const content_text = JSON.stringify([{ type: 'p', children: [{ text: words }] }]);
      await noteComponents.create({ note_id, component_type: 'meeting_notes', title: '', content_text });
      // Without a spoken line the note gets no transcript at all.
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

/**
 * Takes the address from the text box, so the share dialog must be open and already hold a link.
 */
const read = async () => program.cloud.shares.read(await dialog().getByRole('textbox').inputValue());

test('a link shows what was chosen, is brought up to date, and is dead once its note or folder is deleted', async () => {
  await addNote('Forces', 'Gravity pulls.', 'What the teacher said.');
  await row('Forces').click({ button: 'right' });
  await program.page.getByRole('menuitem', { name: 'Share note' }).click();
  await button('Move to another account').click();
  // Nobody is signed in yet: the move follows.
  await program.page.getByPlaceholder('Email address').fill('ann@example.com');
  await program.page.keyboard.press('Enter');
  await program.page.getByText('We sent a code to ann@example.com.').waitFor();
  await program.typeCode('ann@example.com');
  await dialog().getByRole('combobox', { name: 'Where to' }).click();
  await program.page.getByRole('option', { name: 'ann@example.com · Personal notes' }).click();
  await button('Move').click();
  await dialog().getByText('Moved', { exact: true }).waitFor();
  await dialog().getByRole('button', { name: 'Close' }).first().click();

  await row('Forces').first().click();
  await program.page.getByText('Gravity pulls.').first().click();
  await button('Share note').click();
  // This click takes the transcript out of the share. The word 'teacher' occurs nowhere but there,
  // so its absence below proves that the choice is kept.
  await button('Transcript').click();
  await button('Create link').click();
  await dialog().getByText('The link shows the latest version.').waitFor();
  expect(await read()).toContain('Gravity pulls.');
  expect(await read()).not.toContain('teacher');

  await program.page.keyboard.press('Escape');
  await program.page.getByText('Gravity pulls.').first().click();
  // End puts the cursor behind the existing sentence, so the new one is added and doesn't split
  // it.
  await program.page.keyboard.press('End');
  await program.page.keyboard.type(' Everything falls.');
  await button('Share note').click();
  await dialog().getByText('The note has changed since you shared it.').waitFor();
  await button('Update').click();
  await dialog().getByText('The link shows the latest version.').waitFor();
  await soon(async () => expect(await read()).toContain('Everything falls.'));
  // Bringing the link up to date must not bring back the transcript that was left out.
  expect(await read()).not.toContain('teacher');
  await program.page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'hidden' });

  // Nobody looks at the dialog any more when it turns out that the link stays public.
  const { cloud, page } = program;
  // The cloud's answer is held back until the dialog is closed; otherwise 'Updating…' might be
  // over before the test could leave it.
  const answer = Promise.withResolvers<Response>();
  cloud.on('PUT', '/api/share/:token', () => answer.promise);
  await button('Share note').click();
  await dialog().getByText('Only you').click();
  await button('Update').click();
  await dialog().getByText('Updating…').waitFor();
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'hidden' });
  // The refusal arrives after the dialog has gone, so its message has to appear elsewhere on the
  // page.
  answer.resolve(Response.json({ error: 'Too many changes' }, { status: 429 }));
  await page.getByText('Too many changes').waitFor();

  // Two of its notes don't get there at first.
  await page.evaluate(async () => {
    const { folders, lectureNotes, noteComponents } = window.api;
    const folder = await folders.create({ name: 'Physics' });
    for (const title of ['Waves', 'Light', 'Sound']) {
      const { id: note_id } = await lectureNotes.create({
        title,
        lecture_date: '2026-03-02',
        folder_id: folder.id,
      });
      const content_text = JSON.stringify([{ type: 'p', children: [{ text: `On ${title}` }] }]);
      await noteComponents.create({ note_id, component_type: 'meeting_notes', title: '', content_text });
    }
  });
  await row('Physics').first().click();
  // Two of the requests that share the three notes are lost, so one note gets through and the
  // message must speak of 2.
  cloud.disturb('/api/share/create', 'drop', 2);
  await button('Share folder').click();
  await button('Create link').click();
  await page.getByText("The folder is shared, but 2 notes couldn't be included.").waitFor();
  await button('Update').click();
  // The link to 'Forces' was made on its own and has no folder token, so the filter leaves just
  // the notes shared through the folder.
  await soon(() => expect(cloud.shares.notes.filter(({ folderToken }) => folderToken)).toHaveLength(3));
  await soon(async () => expect((await read())?.match(/<a /g)).toHaveLength(3));
  const folderUrl = await dialog().getByRole('textbox').inputValue();
  // Collects the folder's own address and the three `href` values on its page, four in all. They
  // are read now because the dialog and the folder are about to go.
  const urls = [folderUrl, ...((await read())?.match(/(?<=href=")[^"]+/g) ?? [])];
  await page.keyboard.press('Escape');

  const lookup = `/api/share/folder/by-folder/${cloud.shares.folders[0]?.folderId}`;
  // The count is set high so that repeated tries fail as well, until `calm` lifts it.
  cloud.disturb(lookup, 'drop', 100);
  await row('Physics').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await page.getByRole('alertdialog').getByRole('textbox').fill('Physics');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await soon(async () => expect(await row('Physics').count()).toBe(0));
  // The folder is gone from the program, but its link still works: the cloud couldn't be asked, so
  // the removal is still owed.
  expect(await cloud.shares.read(folderUrl)).not.toBeNull();

  cloud.calm(lookup);
  await page.getByRole('button', { name: 'Personal notes ann@example.com' }).click();
  await page.getByRole('menuitem', { name: 'Shared notes' }).click();
  // The checks that follow read each link once, without polling, so the list of shared notes has
  // to be there first. 'Forces' stays in it, as its link wasn't part of the folder.
  await page.getByRole('main').getByRole('button', { name: 'Forces' }).waitFor();
  for (const url of urls) expect(await cloud.shares.read(url)).toBeNull();
});
