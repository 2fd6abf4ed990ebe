/*
 * Works the small windows that float above other programs: the start card, the recording chip with
 * its preview, and the meeting alert. Each is looked up in two ways, on the X server by its size
 * to learn where it is on the screen, and among the program's pages by the view in its address to
 * read what it shows. Clicks inside the alert add the two together. Meanwhile another program
 * collects the typed letters, which shows whether a floating window has taken the keyboard. The
 * second test starts without the notes of the first.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Rectangle } from '#platform/desktop/desktop.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import {
  PREVIEW_SIZE,
  RECORDING_CHIP_SIZE,
  START_CARD_SHADOW_MARGIN,
  START_CARD_SIZE,
} from '#shared/recording/floating-windows.ts';
import { endProcess } from '#tests/desktop-session.ts';
import { findFloating } from '#tests/floating-windows.ts';
import { type Hands, startHands, startOtherProgram } from '#tests/hands.ts';
import { cutLecture } from '#tests/lecture.ts';
import { makeMeeting } from '#tests/services/calendar.ts';
import { soon, withProgram } from '#tests/with-program.ts';

/**
 * The window is larger than the card by the shadow on both sides: a card 300 wide with a margin of
 * 20 would need a window of 340.
 */
const CARD = {
  width: START_CARD_SIZE.width + 2 * START_CARD_SHADOW_MARGIN,
  height: START_CARD_SIZE.height + 2 * START_CARD_SHADOW_MARGIN,
};
const ALERT = { width: 372, height: 132 };

const program = withProgram({
  cloud: true,
  microphone: true,
  prepare({ session }) {
    // Stands in for the user's browser, and only writes down what it is to open.
    const browser = `#!/bin/sh\necho "$1" > ${openedPage()}\n`;
    // It has to be executable, or the search through PATH passes over it.
    writeFileSync(path.join(session.folder, 'xdg-open'), browser, { mode: 0o755 });
    // The session's folder stands first, so this xdg-open is found before that of the system.
    session.env.PATH = `${session.folder}:${process.env.PATH}`;
  },
});
/**
 * Both this and the program are constants that prepare uses from further up. That works because
 * prepare is called after the module has been evaluated, not within withProgram.
 */
const openedPage = () => path.join(program.session.folder, 'opened-page');

let speech: string;
let x: X11;
let hands: Hands;

beforeAll(async () => {
  // The first test waits for the words "the leaf" in the preview, so another piece of the lecture
  // would need other words there.
  speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 28.2);
  x = await connectX11();
  hands = await startHands();
});
afterAll(() => {
  hands?.leave();
  x?.close();
});

/**
 * Size is all that tells the windows apart here, so two that float at the same time must not share
 * one.
 */
const isGone = (size: typeof CARD) => soon(async () => expect(await findFloating(x, size)).toBeNull());
const placeOf = (size: typeof CARD) =>
  soon(async () => {
    const place = await findFloating(x, size);
    expect(place).not.toBeNull();
    // The expectation above has ruled out null, but the compiler doesn't learn that from it, hence
    // the cast.
    return place as Rectangle;
  });
const centreOf = async (size: typeof CARD): Promise<[number, number]> => {
  const { x: left, y: top, width, height } = await placeOf(size);
  return [left + width / 2, top + height / 2];
};
const floatingPage = (view: string) =>
  soon(() => {
    const page = program.pages().find((one) => one.url().includes(`view=${view}`));
    expect(page).toBeDefined();
    return page as NonNullable<typeof page>;
  });
/**
 * With a regular expression as the name, exact has no effect, and a part of the name is enough.
 */
const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true });
/** It comes with the first card, and on a busy machine later than a recording waits for its card. */
async function makeCardWindow(): Promise<void> {
  await soon(async () => {
    await program.page.evaluate(() =>
      window.api.recordingChip.showMeetingStartCard({ title: 'Seminar', countdownMs: 60_000 }),
    );
    expect(await findFloating(x, CARD)).not.toBeNull();
  });
  // The countdown of a minute is ended long before it could run out. Waiting until the card is
  // gone keeps it from being taken for the one that the shortcut brings later.
  await program.page.evaluate(() => window.api.recordingChip.endMeetingStartCard());
  await isGone(CARD);
}
const notes = () => program.page.evaluate(() => window.api.lectureNotes.getAll());

test('a recording is started, watched and found again from another program, which keeps every letter', async () => {
  const isHeard = await program.page.evaluate(async () => {
    const shortcut = { enabled: true, shortcut: 'Ctrl+Alt+R' };
    await window.api.storage.set('settings', 'recordingShortcut', shortcut);
    return window.api.shortcuts.isRecordingShortcutOn();
  });
  // Checked first, since a shortcut that could not be registered would otherwise show up as a card
  // that doesn't come.
  expect(isHeard).toBe(true);
  const other = await startOtherProgram();
  await makeCardWindow();
  await other.hasFocus();
  await hands.type('A', 'Control+Alt+R');
  await placeOf(CARD);
  // The shortcut pressed again while the card is up calls the recording off, so there is no note
  // afterwards. B and C are typed around it and belong to the other program.
  await hands.type('B', 'Control+Alt+R', 'C');
  await isGone(CARD);
  expect(await notes()).toEqual([]);

  // This time the countdown is left to run out, and the recording begins by itself.
  await hands.type('Control+Alt+R', 'D');
  // The same page shows the countdown now and the words heard later, which is why it is used again
  // after the drag.
  const card = await floatingPage('recording-preview');
  await card.getByText(/Recording starts in \ds/).waitFor();
  await button('Stop recording').waitFor();
  await placeOf(RECORDING_CHIP_SIZE);
  // On a machine as busy as that of the tests a new window may have the keyboard for a moment before it is caught.
  await other.hasFocus();
  await hands.type('E');
  // Not awaited yet: the chip is dragged and the preview read while the speech is playing.
  const said = program.microphone.play(speech);

  // A page that is too busy to notice the press isn't moved by the rest of it.
  await soon(async () => {
    await hands.drag(await centreOf(RECORDING_CHIP_SIZE), [600, 400]);
    await sleep(1000);
    const [x, y] = await centreOf(RECORDING_CHIP_SIZE);
    // Being off by 2 and 3 pixels gives about 3.6 and passes, 3 and 3 give about 4.2 and lead to
    // another drag, from wherever the chip is by then.
    expect(Math.hypot(x - 600, y - 400)).toBeLessThan(4);
  });
  await placeOf(PREVIEW_SIZE);
  await card.getByText(/the leaf/).waitFor();
  await said;
  await hands.type('F');
  // One letter was typed at each stage, so a missing one tells during which stage the keyboard was
  // elsewhere.
  expect(await other.finish(hands)).toBe('abcdef');

  await program.page.evaluate(() =>
    window.api.lectureNotes.create({ title: 'Other', lecture_date: '2026-03-02' }),
  );
  // Another page is opened and another program started, so the click on the chip has to bring back
  // both the window and the page of the recording.
  await button('Home').click();
  const between = await startOtherProgram();
  await hands.click(...(await centreOf(RECORDING_CHIP_SIZE)));
  await isGone(RECORDING_CHIP_SIZE);
  await button('Stop recording').click();
  await button('Continue recording').waitFor();
  await endProcess(between.process);
});

test('a calendar is connected, and its meeting recorded from the call that has just begun', async () => {
  const { page } = program;
  await program.signIn();
  await button('Connect').click();
  // Reading fails until the script has written its file, and soon tries again. The trim takes off
  // the line end that echo adds.
  const address = await soon(() => readFileSync(openedPage(), 'utf8').trim());
  await button(/Finish in your browser/).waitFor();

  // The page in the browser was closed by mistake. (One that a test is connected to doesn't notice where the keyboard is.)
  await page.evaluate(() => ['blur', 'focus'].map((type) => dispatchEvent(new Event(type))));
  await button('Connect').waitFor();

  program.cloud.calendar.events.push(makeMeeting('Physics seminar on waves and optics', 50_000));
  // The redirect isn't followed, because its target is needed as an address to hand to the
  // program.
  const agreed = await fetch(address.replace('consent', 'agree'), { redirect: 'manual' });
  // A second start gets the address as its argument and has to end with 0, while the program that
  // already runs goes on to show the meeting.
  expect(await program.launch([agreed.headers.get('location') ?? '']).ended).toBe(0);
  await button(/Physics seminar on waves and optics/).waitFor();

  const call = await startCall();
  await soon(() => expect(program.log()).toContain('Mic active: [chromium]'));
  const alert = await floatingPage('meeting-alert');
  await alert.getByText('Physics seminar on waves and optics').waitFor();
  const record = await alert.getByRole('button', { name: 'Record' }).boundingBox();
  // The button's box counts from the corner of the page, the window's from that of the screen.
  // With the window at 1000 and the button at 250, the click goes to 1270.
  const { x: left, y: top } = await placeOf(ALERT);
  await hands.click(left + (record?.x ?? 0) + 20, top + (record?.y ?? 0) + 10);
  await isGone(ALERT);
  await button('Stop recording').waitFor();
  expect((await notes()).map(({ title }) => title)).toEqual(['Physics seminar on waves and optics']);
  await endProcess(call);
  // The call went on while the recording was started, and that must not have brought a second
  // alert.
  expect(program.log().match(/Showing alert/g)).toHaveLength(1);
});

test('whoever wants no such alert finds the settings from it', async () => {
  const call = await startCall();
  const alert = await floatingPage('meeting-alert');
  // No calendar is connected in this test, so the alert has no title to show and asks in general.
  await alert.getByText('In a meeting?').waitFor();
  const settings = await alert.getByRole('button', { name: 'Settings' }).boundingBox();
  const { x: left, y: top } = await placeOf(ALERT);
  await hands.click(left + (settings?.x ?? 0) + 11, top + (settings?.y ?? 0) + 11);
  await isGone(ALERT);
  await program.page.getByRole('dialog', { name: 'Settings' }).getByText('Meeting alerts').waitFor();
  await endProcess(call);
});

/** A real browser on a page that takes the microphone. */
async function startCall(): Promise<ChildProcess> {
  const server = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html');
    // Browsers give the microphone to secure origins, and localhost counts as one even over plain
    // http.
    response.end('<title>Call</title><script>navigator.mediaDevices.getUserMedia({ audio: true })</script>');
  });
  // Port 0 lets the system pick a free one, which can be read once the server is listening.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Nobody closes the server, and this way it doesn't keep the test process alive.
  server.unref();
  const { port } = server.address() as AddressInfo;
  // The flag for the fake UI grants the microphone without a prompt that somebody would have to
  // answer.
  const flags = ['--no-first-run', '--use-fake-ui-for-media-stream', '--no-sandbox', '--test-type'];
  return spawn(
    '/usr/lib/chromium/chromium',
    [...flags, `--user-data-dir=${path.join(program.session.folder, 'call')}`, `http://localhost:${port}`],
    { env: program.session.env, stdio: 'ignore' },
  );
}
