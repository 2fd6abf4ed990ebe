/*
 * Drives the desktop program through its settings and out into other programs, with key presses
 * sent from outside the page and sound played into its microphone. The setup opens the X11
 * connection, the hands and a local server that poses as model hub and model endpoint, and the
 * tests share these. Locators are functions or lazy Playwright locators, so they find the current
 * page again after a reload or restart. A test adds its server routes before it opens the screen
 * that asks for them. Checks go through polling wherever the program answers in its own time.
 */
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { closeAndAnswer } from '#tests/closing-question.ts';
import { type Hands, startHands, startOtherProgram } from '#tests/hands.ts';
import { cutLecture, readLecture, wordErrorRate } from '#tests/lecture.ts';
import { addModelEndpoint, type ModelEndpoint } from '#tests/services/model-endpoint.ts';
import { type ServiceServer, startServiceServer, streamOf } from '#tests/services/server.ts';
import { soon, withProgram } from '#tests/with-program.ts';

/**
 * Playwright's waits and clicks and Vitest's `expect.poll` both take a `timeout` in milliseconds,
 * so one object serves them all. These two minutes go to steps that wait for speech, a model or
 * the start of a recording.
 */
const LONG = { timeout: 120_000 };

/** Somebody without an account, with nothing behind Orvo but a model server of their own. */
const program = withProgram({
  microphone: true,
  // `server` is read when this callback runs, not when the module loads. It must therefore not be
  // called before `beforeAll` has assigned the server.
  prepare: ({ store }) => store('services', { modelHubUrl: server.url }),
});
let x: X11;
let hands: Hands;
let server: ServiceServer;
let models: ModelEndpoint;

beforeAll(async () => {
  x = await connectX11();
  hands = await startHands();
  server = await startServiceServer();
  // The endpoint lists one model. The summary test picks it in the menu by this id, and `/v1` is
  // the address it has to enter; no list is registered under `/v2`.
  server.on('GET', '/v1/models', () => Response.json({ object: 'list', data: [{ id: 'home-model' }] }));
  models = addModelEndpoint(server, '/v1', () => 'somebody');
});
afterAll(async () => {
  // If the setup failed halfway, the later variables are still undefined. The optional calls let
  // what did start be shut down all the same.
  hands?.leave();
  x?.close();
  await server?.stop();
});

/**
 * Without `exact`, Playwright matches a string as a part of the name and in any case. 'Dr Reed'
 * also fits 'Dr Reed: More', which is why several callers add `first()`.
 */
const button = (name: string | RegExp) => program.page.getByRole('button', { name });
const row = (name: string) => program.page.getByRole('treeitem', { name, exact: true });

async function openSettings(section: string): Promise<void> {
  await button('Settings').click();
  // Exact, because a short section name such as 'AI' would otherwise match any button with those
  // two letters in its name.
  await program.page.getByRole('dialog').getByRole('button', { name: section, exact: true }).click();
}

async function closeSettings(): Promise<void> {
  await program.page.keyboard.press('Escape');
  // Waiting for the dialog to go keeps the next keys from landing in it.
  await program.page.getByRole('dialog').waitFor({ state: 'hidden' });
}

test('dictation writes into another program, with keys of one’s own and without an account', async () => {
  const { page } = program;
  await openSettings('Quick dictation');
  await page.getByLabel('Dictate into any app').click();
  expect(await page.getByLabel('Dictate on this device only').isChecked()).toBe(true);

  // Matches the fixed start of the name, so the locator still finds the button after the keys
  // behind it have changed.
  const keys = page.getByRole('button', { name: /^Shortcut: / });
  const expectKeys = (text: string) => soon(async () => expect(await keys.innerText()).toBe(text));
  await keys.click();
  await expectKeys('Press the keys…');
  // Nobody could write this letter any more, or copy, anywhere.
  await hands.type('Shift+D');
  await page.getByText('Press another key along with this one').waitFor();
  // `keys` isn't clicked again between the tries: a refused combination must leave the capture
  // running for the next one.
  await hands.type('Control+C');
  await page.getByText('Your system already uses this shortcut').waitFor();
  // Until now it was the shortcut itself, and would have begun to listen.
  await hands.type('Control+Alt+Space');
  await expectKeys('Ctrl + Alt + Space');
  await keys.click();
  await hands.type('Control+Alt+D');
  await expectKeys('Ctrl + Alt + D');
  await closeSettings();

  // The third turn of the lecture supplies both the span of sound to play and the text that the
  // result is measured against.
  const turn = readLecture().turns[2];
  const sentence = cutLecture(path.join(program.session.folder, 'one.wav'), turn?.from ?? 0, turn?.to ?? 0);
  const other = await startOtherProgram();
  // Runs when the test fails too, so the other program doesn't outlive it.
  onTestFinished(() => void other.process.kill());
  // The pill is a page of its own with a `data:` address. It may not exist yet, so it is looked up
  // on each poll, and `stage` gives undefined until then.
  const pill = () => program.pages().find((one) => one.url().startsWith('data:'));
  const stage = () => pill()?.evaluate(() => document.getElementById('pill')?.className);
  // The keys are pressed and held, not typed. The recording has to last while the sentence plays,
  // and letting go of them ends it: the class goes from 'shown recording' to 'shown copied'.
  for (const key of ['Control', 'Alt', 'D']) await hands.press(key);
  await expect.poll(stage, LONG).toBe('shown recording');
  await program.microphone.play(sentence);
  for (const key of ['D', 'Alt', 'Control']) await hands.release(key);
  await expect.poll(stage, LONG).toBe('shown copied');
  // The share of wrong words must stay below 0.15. For a sentence of 20 words, 2 errors give 0.10
  // and pass, while 3 give 0.15 and fail.
  expect(wordErrorRate(turn?.text ?? '', await other.finish(hands))).toBeLessThan(0.15);
});

test('a shortcut that can’t be heard says why, and recording other keys takes nothing away', async () => {
  const { page } = program;
  // X11 modifiers are bits, so Control and Alt together are 4 | 8 = 12. The R is given as a key
  // code, not as a letter.
  const [control, alt, keyR] = [4, 8, 27];
  // X11 lets one client hold a given key combination on a window. This test's own connection takes
  // it first, and the answer is awaited so that the grab stands before the program tries.
  await x.ask((answer) => x.client.GrabKey(x.root, 0, control | alt, keyR, 1, 1, answer));
  // `UngrabKey` takes the key before the modifiers, the other way round from `GrabKey`.
  onTestFinished(() => void x.client.UngrabKey(x.root, keyR, control | alt));
  const shortcut = { enabled: false, shortcut: 'Control+Alt+R' };
  // Stored as switched off, so the click on the switch below is what makes the program ask for the
  // taken keys.
  await page.evaluate((value) => window.api.storage.set('settings', 'recordingShortcut', value), shortcut);
  await openSettings('General');
  const isOn = page.getByLabel('Start recording from any app');
  await isOn.click();
  const keys = page.getByRole('button', { name: /^Recording shortcut: / });
  const expectKeys = (text: string) => soon(async () => expect(await keys.innerText()).toBe(text));
  await page.getByText('Another program uses these keys').waitFor();
  // The switch has to fall back to off by itself, since the shortcut doesn't work.
  await soon(async () => expect(await isOn.isChecked()).toBe(false));

  await keys.click();
  // Alone, a tap on Alt opens the menu of the application.
  await hands.type('Alt');
  await hands.type('Alt');
  await expectKeys('Alt + Alt');
  // Nobody has clicked the switch again: recording keys that can be had turns the shortcut on.
  await soon(async () => expect(await isOn.isChecked()).toBe(true));
  expect(await page.getByText('Another program uses these keys').count()).toBe(0);

  // Whoever leaves in the middle has the shortcut back.
  await keys.click();
  await expectKeys('Press the keys…');
  // Leaves the section while the capture is still waiting for keys. The two taps on Alt further
  // down must then start a recording, which shows that the capture was dropped and the old
  // shortcut is active again.
  await page.getByRole('dialog').getByRole('button', { name: 'About' }).click();
  await closeSettings();
  await hands.type('Alt');
  await hands.type('Alt');
  await button('Stop recording').waitFor(LONG);
});

test('a server of one’s own writes the summary, and old notes follow the new name of a person', async () => {
  const { page } = program;
  await openSettings('AI');
  await page.getByLabel('Summarize after recording').click();
  await page.getByText('This needs a model').waitFor();
  await page.getByLabel('Summarize after recording').click();
  const address = page.getByLabel('OpenAI-compatible server');
  // This address has no model list, so the alert must appear.
  await address.fill(`${server.url}/v2`);
  await address.press('Enter');
  await page.getByRole('alert').getByText("Couldn't load this server's models").waitFor(LONG);
  // The spaces around the address must not matter. This time no Enter is pressed: moving on to the
  // next field has to be enough to make the alert go.
  await address.fill(` ${server.url}/v1 `);
  await page.getByLabel('API key').click();
  await page.getByRole('alert').waitFor({ state: 'hidden' });
  // The first Escape belongs to the field.
  await page.keyboard.press('Escape');
  await button('Close').click();

  await button('Start recording').click();
  await button('Stop recording').waitFor(LONG);
  // This piece has to contain the words 'the leaf' and a voice that is shown as 'Speaker 2', as
  // the next steps look for both.
  await program.microphone.play(cutLecture(path.join(program.session.folder, 'two.wav'), 18.2, 28.2));
  await page
    .getByText(/the leaf/)
    .first()
    .waitFor(LONG);
  await button('Stop recording').click();
  await button('Speaker 2').first().click();
  await page.keyboard.type('Ms Reed');
  await page.getByRole('option', { name: 'Create a speaker profile for Ms Reed' }).click();
  await button('Ms Reed').first().click();
  await button('Manage speaker profiles').click();
  await button('Ms Reed: More').click();
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  const name = page.getByRole('textbox', { name: 'Rename' });
  await name.fill('Dr Reed');
  await name.press('Enter');
  await button('Dr Reed: More').waitFor();
  await closeSettings();
  // The rename was made in the list of profiles, not in the note, yet the note has to show the new
  // name.
  await button('Dr Reed').first().waitFor();

  // Replaces the answer set up in `beforeAll`, before the summary is asked for, so that the text
  // on screen can be told apart.
  models.answer = () => 'Leaves take in light.';
  // No model has been chosen yet, so the first click leads to the menu of models. After the
  // choice, the second click makes the summary.
  await button('Generate summary').click(LONG);
  await page.getByRole('menuitemradio', { name: 'home-model' }).click();
  await button('Generate summary').click();
  await page.getByText('Leaves take in light.').waitFor(LONG);
});

test('the large speech model’s download is found again, and says when it fails', async () => {
  const { page } = program;
  const files = ['turbo-decoder.int8.onnx', 'turbo-encoder.int8.onnx', 'turbo-tokens.txt'];
  // Three files of 1000 bytes each make a download of 3000 bytes.
  server.on('GET', '/api/models/:maker/:model/tree/:revision', () =>
    Response.json(files.map((name) => ({ path: name, type: 'file', size: 1000 }))),
  );
  const end = Promise.withResolvers<void>();
  // Each file sends 600 of its announced 1000 bytes, then hangs until `end` is resolved, and
  // breaks off. That holds the download still for as long as the test needs.
  server.on('GET', '/:maker/:model/resolve/:revision/:file', () => {
    const half = async function* () {
      yield 'x'.repeat(600);
      await end.promise;
      throw new Error('The line was cut');
    };
    return new Response(streamOf(half()), { headers: { 'content-length': '1000' } });
  });

  await openSettings('AI');
  await page.getByText('a small model turns speech into text').waitFor();
  await button('Download now').click();
  const progress = page.getByRole('progressbar', { name: 'Downloading the speech model...' });
  // 600 of 3000 bytes are 20 percent: the first file hangs and the others haven't added anything.
  // Three files at once would give 60.
  await soon(async () => expect(await progress.getAttribute('aria-valuenow')).toBe('20'));
  await closeSettings();
  await program.reload();
  await openSettings('AI');
  // Not polled: the bar must show the old progress as soon as it is drawn. The download has
  // therefore gone on outside the page that was reloaded.
  expect(await progress.getAttribute('aria-valuenow')).toBe('20');
  end.resolve();
  await page.getByText("Couldn't download the speech model").waitFor();
  await button('Download now').waitFor();
});

test('a deleted note comes back, and opens', async () => {
  const { page } = program;
  // As on a slow computer: the note is deleted before its page is there.
  await page.route(/note-layout/, async (route) => {
    // Long enough for the note to be written and deleted while its page is still loading.
    await sleep(5000);
    await route.continue();
  });
  await program.reload();
  await button('New note').first().click();
  // Playwright types the line break as Enter, which leads from the title into the text.
  await page.keyboard.type('Old ideas\nStill good');
  await row('Old ideas').click();
  // The click opens the note, so the focus is put back on the row; Delete must reach the row and
  // not the text.
  await row('Old ideas').focus();
  await page.keyboard.press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await row('Old ideas').waitFor({ state: 'hidden' });
  await openSettings('About');
  await page.getByRole('dialog').getByRole('button', { name: 'Show' }).click();
  await page.getByRole('listitem', { name: 'Old ideas' }).getByRole('button', { name: 'Restore' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await row('Old ideas').waitFor();
  expect(await page.getByRole('textbox', { name: 'Title' }).inputValue()).toBe('Old ideas');
  await page.locator('[data-slate-editor]').getByText('Still good', { exact: true }).waitFor();
});

test('closing the window doesn’t end a recording unasked', async () => {
  await button('Start recording').click();
  await button('Stop recording').waitFor(LONG);
  await closeAndAnswer(x, hands, 'Escape');
  // A trial click checks that the button is visible, enabled and not covered, without pressing it,
  // so the recording goes on.
  await button('Stop recording').click({ trial: true });
  const isRecording = () =>
    program.page.evaluate(async () => (await window.api.transcription.getRecordingStatus()).isRecording);
  expect(await isRecording()).toBe(true);

  // Tab moves to the other answer and Enter takes it. This time the program has to end, with exit
  // code 0.
  await closeAndAnswer(x, hands, 'Tab', 'Enter');
  expect(await program.ended).toBe(0);
  await program.start();
  await program.page.getByRole('treeitem').first().click();
  // After the restart the recording must be in the note, so it was kept when the program closed.
  await button('Play recording').waitFor(LONG);
});
