/*
 * Signs in, loses the session, switches accounts and signs out, and checks each time that text and
 * recordings stay with the notes they belong to. `writeNote` and `enterCode` go through the real
 * page; the cloud that runs with the test can drop requests or end sessions. The program often
 * learns of an ended session through `refreshProfile`, so the tests call it at a chosen moment.
 * Two tests go below the page, to the database and the key file on disk, and answer the questions
 * that follow with `startHands`.
 */
import { globSync, mkdirSync, renameSync, rmdirSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { focusedWindow, startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

/**
 * This one address is used for the mail, the session and the names of buttons, so it has to stay
 * the same in all of them.
 */
const EMAIL = 'ann@example.com';

const program = withProgram({ cloud: true, microphone: true });

/** Also behind a dialog, which hides it from assistive technology. */
const row = (name: string) => program.page.locator(`[role="treeitem"]:has-text("${name}")`);
/** The picture of the account before stays for a moment. */
const gone = (name: string) => soon(async () => expect(await row(name).count()).toBe(0));
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
/** The button that says whose notes are on screen. */
const ownNotes = () => button(`Personal notes ${EMAIL}`);
const item = (name: string) => program.page.getByRole('menuitem', { name, exact: true });
const body = () => program.page.locator('[data-slate-editor]');

async function writeNote(name: string, text: string): Promise<void> {
  const { keyboard } = program.page;
  await button('New note').first().click();
  const title = program.page.getByRole('textbox', { name: 'Title' });
  // A new note puts the cursor into its title by itself. Typing earlier would lose the first
  // letters.
  await soon(async () =>
    expect(await title.evaluate((field) => field === document.activeElement)).toBe(true),
  );
  await keyboard.type(name);
  // Enter closes the title and moves on to the text, so what is typed after it lands in the body.
  await keyboard.press('Enter');
  await row(name).waitFor();
  await keyboard.type(text);
}

/** Types a wrong code, then the one from the mail; the last digit signs in. */
async function enterCode(): Promise<void> {
  const { page } = program;
  await page.getByText(`We sent a code to ${EMAIL}.`).waitFor();
  // The wrong code comes first: it must leave the form usable for the right one.
  await program.typeCode(EMAIL, '000000');
  await page.getByText("That code didn't work").waitFor();
  await program.typeCode(EMAIL);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await ownNotes().waitFor();
}

test('no letter is lost when the session ends, and no note lands in the wrong account', async () => {
  const { page } = program;
  await writeNote('At home', 'Only on this device');

  await button('This device').click();
  await item('Sign in or sign up').click();
  await page.getByPlaceholder('Email address').fill(EMAIL);
  await page.keyboard.press('Enter');
  await enterCode();
  // A new account starts empty. The note of the device must not slip into it.
  await page.getByText('No notes yet').waitFor();
  await gone('At home');

  await writeNote('Lecture', 'Written online. ');
  // Without a network everything goes on.
  program.cloud.disturb('/api/user/me', 'drop');
  await page.evaluate(() => window.api.auth.refreshProfile());
  // The text parts end in a space, so that the final check can compare one unbroken line and
  // notice any missing piece.
  await page.keyboard.type('Written offline. ');
  // The cloud has thrown the session away, and says so while the last letters are still on their way to the disk.
  program.cloud.accounts.endSessions(EMAIL);
  await page.keyboard.type('The last words.');
  // This request meets the ended session, and that is how the program finds out.
  await page.evaluate(() => window.api.auth.refreshProfile());

  await page.getByText(`The session for ${EMAIL} has expired`).waitFor();
  // Without a session the notes of the device take over the screen, and those of the account must
  // go.
  await row('At home').waitFor();
  await gone('Lecture');
  // Who puts the form away still finds the way back to these notes, and the form knows who it was.
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const notice = page.getByRole('status').filter({ hasText: 'Sign in again' });
  await notice.getByText(EMAIL).waitFor();
  await notice.getByRole('button', { name: 'Sign in' }).click();
  await button('Get code').click();
  await enterCode();
  await notice.waitFor({ state: 'detached' });
  await row('Lecture').click();
  await soon(async () =>
    expect(await body().innerText()).toBe('Written online. Written offline. The last words.'),
  );
  await gone('At home');

  // Signed in for good, with both places side by side.
  await program.quit();
  // No code is typed after this start, so the session must have been kept on disk.
  await program.start();
  await row('Lecture').waitFor();
  await ownNotes().click();
  await item('This device').click();
  await row('At home').waitFor();
  await gone('Lecture');
  await button('This device').click();
  await item('Personal notes').click();
  await row('Lecture').waitFor();

  await ownNotes().click();
  await item(`${EMAIL} · More`).click();
  await item('Sign out').click();
  await button('This device').waitFor();
  await row('At home').waitFor();
  // Signing out has to end the session in the cloud too. That can take a moment longer than the
  // change on screen, so it is polled.
  await soon(() => expect(program.cloud.accounts.sessionsOf(EMAIL)).toBe(0));
});

test('a recording goes on when the session ends, and everything is there after the next sign-in', async () => {
  const { page } = program;
  await program.signIn(EMAIL);
  await writeNote('Talk', 'Before. ');
  const recording = await page.evaluate(async () => {
    // The account has one note at this point, so the first in the list is 'Talk'.
    const [note] = await window.api.lectureNotes.getAll();
    return window.api.transcription.startRecording({ noteId: note?.id ?? '' });
  });
  expect(recording).toMatchObject({ success: true });
  program.cloud.accounts.endSessions(EMAIL);
  // The word is cut in two by the end of the session. If a form took the focus in between,
  // 'Meanwhile.' would never be complete.
  await page.keyboard.type('Mean');
  await page.evaluate(() => window.api.auth.refreshProfile());
  // Nobody has asked for the form: it neither takes the keyboard nor covers the way to end the recording.
  await page.waitForTimeout(1500);
  await page.keyboard.type('while.');
  await page.getByText('Meanwhile.').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  // Once the recording is stopped, the form that was held back may come.
  await page.getByRole('button', { name: 'Stop' }).first().click();

  await page.getByText(`The session for ${EMAIL} has expired`).waitFor();
  await gone('Talk');
  await button('Get code').click();
  await enterCode();
  await row('Talk').click();
  await soon(async () => expect(await body().innerText()).toBe('Before. Meanwhile.'));
  const files = await page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    return window.api.noteComponents.getByType(note?.id ?? '', 'recording');
  });
  // The sound recorded while the session was over has to be in the account's note, and exactly
  // once.
  expect(files).toHaveLength(1);
});

test('whoever steps back into other notes while recording comes back to the recording', async () => {
  const { page } = program;
  const create = (title: string) =>
    page.evaluate(
      (name) => window.api.lectureNotes.create({ title: name, lecture_date: '2026-01-01' }),
      title,
    );
  // Made before the sign-in, so it belongs to the device; 'Lecture' is made after it and belongs
  // to the account.
  await create('At home');
  await program.signIn(EMAIL);
  const { id: noteId } = await create('Lecture');
  // Going to the device's notes and back lays down the history that the Back button walks through
  // later.
  await ownNotes().click();
  await item('This device').click();
  await row('At home').waitFor();
  await button('This device').click();
  await item('Personal notes').click();
  await row('Lecture').click();
  const recording = await page.evaluate(
    (id) => window.api.transcription.startRecording({ noteId: id }),
    noteId,
  );
  expect(recording).toMatchObject({ success: true });

  // Past the home screen, to the notes of the device.
  await button('Back').click();
  await button('Go to the note being recorded').waitFor();
  // This step would lead into the device's notes. It has to be refused, as the recording belongs
  // to a note of the account.
  await button('Back').click();
  await page.getByText('Stop the recording before you switch accounts.').waitFor();
  // A further step back must not get past the refusal either; the way to the recorded note stays
  // on screen.
  await button('Back').click();
  await button('Go to the note being recorded').waitFor();
  await button('Go to the note being recorded').click();
  await soon(async () => expect(await row('Lecture').getAttribute('aria-selected')).toBe('true'));
});

test('signing out asks about a text that can not be saved', async () => {
  const { page, userData } = program;
  await program.signIn(EMAIL);
  // The account's database is looked up after the sign-in, when the program has its file.
  const [file = ''] = globSync(path.join(userData, '**/synced_notes.account-*.db'));
  const changeStore = (...statements: string[]) => {
    // A second connection to the file that the program has open. The timeout lets it wait up to
    // five seconds for a lock, and `using` closes it even if a statement throws.
    using notes = new DatabaseSync(file, { timeout: 5000 });
    for (const statement of statements) notes.exec(statement);
  };
  await writeNote('Lecture', 'Early words. ');
  changeStore(
    ...['INSERT', 'UPDATE'].map(
      (change) => `CREATE TRIGGER full_${change} BEFORE ${change} ON note_components
        BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`,
    ),
  );
  await page.keyboard.type('Last words.');
  let answer: unknown;
  // Not awaited: signing out waits for an answer to its question, and the test has to give that
  // answer itself. The result is put aside in `answer`.
  void page
    .evaluate(() => window.api.auth.signOut())
    .then((result) => {
      answer = result;
    });
  const hands = await startHands();
  // It isn't known when the question appears, so Escape is pressed again on each round until the
  // sign-out has returned its refusal.
  await soon(async () => {
    // Back to the note, once the question is there.
    await hands.type('Escape');
    expect(answer).toMatchObject({ success: false, errorCode: 'unsaved_text' });
  });
  hands.leave();
  expect(await body().innerText()).toBe('Early words. Last words.');
  // The sign-out was called off, so the session must still exist as well as the text.
  expect(program.cloud.accounts.sessionsOf(EMAIL)).toBe(1);

  // With the triggers gone the text can be saved, and the same sign-out must now pass without a
  // question.
  changeStore('DROP TRIGGER full_INSERT', 'DROP TRIGGER full_UPDATE');
  await ownNotes().click();
  await item(`${EMAIL} · More`).click();
  await item('Sign out').click();
  await button('This device').waitFor();
  await program.signIn(EMAIL);
  await row('Lecture').click();
  await soon(async () => expect(await body().innerText()).toBe('Early words. Last words.'));
});

test('sessions that can not be unlocked for the moment are waited for', async () => {
  const { userData } = program;
  await program.signIn(EMAIL);
  await program.quit();

  const key = path.join(userData, 'secrets.key');
  renameSync(key, `${key}.away`);
  // A folder in place of the key file makes reading fail with an error other than a missing file,
  // so the program can't take it for a first start.
  mkdirSync(key);
  // Not awaited yet, since the start doesn't finish while the question about the sign-in is open.
  const starting = program.start();
  await soon(() => focusedWindow("Orvo can't open your sign-in"));
  // The folder has to go first, as a file can't be renamed onto a folder.
  rmdirSync(key);
  renameSync(`${key}.away`, key);
  const hands = await startHands();
  // Enter accepts the question's default answer, and the start then finds the key in its place.
  await hands.type('Enter');
  hands.leave();
  await starting;
  // The account is back without a new code, so the stored session wasn't thrown away while it was
  // locked.
  await ownNotes().waitFor();
});
