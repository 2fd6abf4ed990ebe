/*
 * Films a real window while it is resized, moved over the edge and hidden, and then reads the time
 * of each frame back with ffprobe. The pieces that filming delivers are joined into one file, and
 * its times are compared with the wall clock noted around the start and the stop. Displays and
 * filming are built on one X connection, so they are closed before it.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { createDisplays, type DisplaysAdapter } from '#platform/desktop/linux/displays.ts';
import { createFilming, type FilmingAdapter } from '#platform/desktop/linux/filming.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';

let session: DesktopSession;
let x: X11;
let displays: DisplaysAdapter;
let filming: FilmingAdapter;

beforeAll(async () => {
  session = await startDesktopSession({ size: '800x600' });
  x = await connectX11();
  displays = await createDisplays(x, 1);
  filming = createFilming(x, displays);
});
afterAll(async () => {
  filming?.close();
  displays?.close();
  x?.close();
  await session?.stop();
});

async function openWindow(name: string): Promise<number> {
  const window = x.client.AllocID();
  // The background lets the X server paint the window by itself, as no program stands behind it to
  // draw.
  x.client.CreateWindow(window, x.root, 50, 50, 400, 300, 0, 0, 0, 0, { backgroundPixel: 0xff0000 });
  await x.setText(window, '_NET_WM_NAME', name);
  x.client.MapWindow(window);
  return window;
}

/** Seconds of each frame, by the wall clock. */
function framesOf(film: Buffer): number[] {
  const file = join(session.folder, 'film.ts');
  writeFileSync(file, film);
  // Asks for the presentation time of the packets alone, one to a line and without a section name.
  const asked = ['-v', 'error', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', file];
  return execFileSync('ffprobe', asked, { encoding: 'utf8' }).trim().split(/\s+/).map(Number.parseFloat);
}

test('a film goes on at its right time after its window was smaller, hidden or off the screen', async () => {
  const window = await openWindow('회의');
  onTestFinished(() => x.client.DestroyWindow(window));
  const sources = await vi.waitFor(async () => {
    const found = await filming.sources();
    expect(found).toMatchObject([{ kind: 'screen' }, { kind: 'window', name: '회의' }]);
    return found;
  }, 20_000);
  // A JPEG picture starts with these two bytes.
  expect([...(sources[0]?.picture.subarray(0, 2) ?? [])]).toEqual([0xff, 0xd8]);

  const pieces: Uint8Array[] = [];
  // The film begins somewhere between this moment and the one noted after the call, so the two
  // bound the time of its first frame.
  const began = Date.now();
  const film = await filming.film(sources[1]?.id ?? '', (piece) => pieces.push(piece));
  const running = Date.now();
  await wait(1500);
  x.client.MoveResizeWindow(window, 50, 50, 300, 200);
  await wait(1500);
  // From 700 the window reaches to 1000 on a screen 800 wide, so 200 of its 300 columns lie
  // outside.
  x.client.MoveResizeWindow(window, 700, 50, 300, 200);
  await wait(1000);
  x.client.MoveResizeWindow(window, 50, 50, 300, 200);
  await wait(1000);
  x.client.UnmapWindow(window);
  await wait(2000);
  // Counted while the window is hidden; more pieces than this show that the film went on after it
  // came back.
  const before = pieces.length;
  x.client.MapWindow(window);
  await vi.waitFor(() => expect(pieces.length).toBeGreaterThan(before), 20_000);
  await wait(1000);
  await film.stop();
  const ended = Date.now();

  const frames = framesOf(Buffer.concat(pieces));
  const [first = 0, last = 0] = [frames[0], frames.at(-1)];
  // The film may miss up to a second of the time it surely ran, but it can't be longer than the
  // time from before the call until after the stop.
  expect(last - first).toBeGreaterThan((ended - running) / 1000 - 1);
  expect(last - first).toBeLessThan((ended - began) / 1000);
  // A transport stream counts time anew every 2^33 ticks of 90 kHz.
  const inStream = (time: number) => (time / 1000) % (2 ** 33 / 90_000);
  // The stream starts over after about 95,443.7 seconds, so a clock at 100,000 reads as about
  // 4,556.3 there.
  expect(first).toBeGreaterThan(inStream(began) - 0.1);
  expect(first).toBeLessThan(inStream(running) + 0.1);
  // The two hidden seconds must remain as a gap rather than be closed up. The first frame is
  // compared with itself and counts as 0.
  expect(frames.some((time, index) => time - (frames[index - 1] ?? time) > 1.5)).toBe(true);

  x.client.DestroyWindow(window);
  await expect(filming.film(sources[1]?.id ?? '', () => {})).rejects.toThrow('can’t be filmed');
});
