/*
 * Runs the Linux clipboard against real programs in a desktop session of its own. Content goes
 * both ways: xclip copies something that our clipboard must read and keep, or our clipboard offers
 * something that xclip or a focused program must get. Under X11 the owner of a selection hands out
 * the content itself, so this process has to stay responsive while others paste, and whoever
 * copied must keep running. A fresh session and X connection are made for each test.
 */
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ClipboardOfProgram, createClipboard } from '#platform/desktop/linux/clipboard.ts';
import { createInput } from '#platform/desktop/linux/input.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { startHands, startOtherProgram } from '#tests/hands.ts';

let session: DesktopSession;
let x: X11;
let clipboard: ClipboardOfProgram;

beforeEach(async () => {
  session = await startDesktopSession();
  x = await connectX11();
  clipboard = createClipboard(x);
});
afterEach(async () => {
  x.close();
  await session.stop();
});

/** What another program may have left there, by its formats. */
const contentOf = (texts: Record<string, string>) => ({
  formats: new Map(Object.entries(texts).map(([format, text]) => [format, Buffer.from(text)])),
});

/** Copies a file as some other program does; that program keeps running, as the owner must. */
function copyElsewhere(format: string, content: Buffer): void {
  const file = join(session.folder, 'copied');
  writeFileSync(file, content);
  session.start('xclip', ['-quiet', '-selection', 'clipboard', '-t', format, file]);
}

/** Asynchronous, because this very process answers. */
function pasteElsewhere(format: string): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const reader = spawn('xclip', ['-o', '-selection', 'clipboard', '-t', format]);
    const parts: Buffer[] = [];
    reader.stdout.on('data', (part) => parts.push(part));
    reader.once('error', reject);
    // The close event comes after the output has ended, so no part is missing. The exit code isn't
    // looked at: a format that xclip can't get yields an empty buffer, not a rejection.
    reader.once('close', () => resolve(Buffer.concat(parts)));
  });
}

test('a text is pasted into the focused program, whatever keys the user still holds', async () => {
  const [hands, other] = [await startHands(), await startOtherProgram()];
  const input = createInput(x);
  await clipboard.writeText('grüße 한국어 👋 ');
  // Both keys stay down during the paste and would turn a plain paste shortcut into another one.
  await hands.press('Shift');
  await hands.press('Meta');
  expect(await input.paste()).toBe(true);
  // The program fetches the text on its own time; those of GTK 4 take longer.
  await new Promise((resolve) => setTimeout(resolve, 4000));
  await hands.release('Meta');
  // Shift counts as held again.
  await hands.type('A');
  await hands.release('Shift');
  // The same key as before, now without Shift: the two together give the "Aa" at the end of the
  // expected text.
  await hands.type('A');
  expect(await other.finish(hands)).toBe('grüße 한국어 👋 Aa');
  hands.leave();
});

test('what was in the clipboard comes back after a paste, large pictures included', async () => {
  // Far more than the 262,140 bytes that fit into one request of the core X11 protocol. Random
  // bytes make a lost or swapped part show up in the comparison.
  const picture = randomBytes(3_500_000);
  copyElsewhere('image/png', picture);
  await vi.waitFor(async () => expect((await clipboard.snapshot()).formats.size).toBe(1));
  // Has to be taken before writeText, which makes us the owner: xclip then gives up the selection,
  // and the picture with it.
  const before = await clipboard.snapshot();
  await clipboard.writeText('dictated');
  expect((await pasteElsewhere('UTF8_STRING')).toString()).toBe('dictated');
  await clipboard.restore(before);
  expect((await pasteElsewhere('image/png')).equals(picture)).toBe(true);

  copyElsewhere('UTF8_STRING', Buffer.from('newer'));
  await vi.waitFor(async () => expect(await clipboard.readText()).toBe('newer'));

  await clipboard.restore(contentOf({ UTF8_STRING: 'a → b', 'text/html': '<b>a</b>' }));
  expect((await pasteElsewhere('text/html')).toString()).toBe('<b>a</b>');
  // STRING is Latin-1 and wasn't among the restored formats, so it is derived from the UTF-8 text.
  // The arrow has no place in Latin-1 and becomes a question mark.
  expect((await pasteElsewhere('STRING')).toString('latin1')).toBe('a ? b');
  await clipboard.restore({ formats: new Map() });
  expect(await clipboard.readText()).toBe('');
});

test('a clipboard manager gets the content before Orvo goes', async () => {
  const manager = await connectX11();
  const kept = createClipboard(manager);
  const window = manager.client.AllocID();
  manager.client.CreateWindow(window, manager.root, 0, 0, 1, 1);
  manager.client.SetSelectionOwner(window, await manager.atom('CLIPBOARD_MANAGER'), 0);
  // Plays the clipboard manager. It fetches the content while the first owner can still answer,
  // takes the selection over, and only then sends the notice that it is done.
  manager.onEvent(async (event) => {
    if (event.name !== 'SelectionRequest' || event.owner !== window) return;
    await kept.restore(await kept.snapshot());
    manager.client.SendEvent(event.requestor ?? 0, 0, 0, { ...event, name: 'SelectionNotify', type: 31 });
  });
  // Makes sure that the server knows the manager before the other connection looks for one.
  await manager.client.sync();

  await clipboard.restore(contentOf({ UTF8_STRING: 'stays', 'text/html': '<i>stays</i>' }));
  await clipboard.close();
  // With this connection gone, the manager is the one left to answer the pastes below.
  x.close();
  expect((await pasteElsewhere('text/html')).toString()).toBe('<i>stays</i>');
  expect((await pasteElsewhere('UTF8_STRING')).toString()).toBe('stays');
  manager.close();
});
