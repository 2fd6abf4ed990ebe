/*
 * Starts the program under a scale factor of 2, given once by an environment variable and once by
 * the X11 desktop settings, and checks the page's pixel ratio and width. For the second case the
 * test acts as the settings service itself. Each test takes its setting back, so it does not reach
 * a later start.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isStarted: false });
let x: X11;

beforeAll(async () => {
  x = await connectX11();
});
afterAll(() => x?.close());

/** Does what the settings service of a desktop does: every program finds its numbers by their names. */
async function tellSettings(settings: Record<string, number>): Promise<() => void> {
  const number = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
  const records = Object.entries(settings).map(([name, value]) => {
    // Names are filled up to a multiple of four bytes: "Xft/DPI" has 7 and gets 1,
    // "Gtk/ButtonImages" has 16 and gets none.
    const padding = Buffer.alloc((4 - (name.length % 4)) % 4);
    const kindAndLength = Buffer.from([0, 0, name.length, 0]);
    return Buffer.concat([kindAndLength, Buffer.from(name), padding, number(0), number(value)]);
  });
  const data = Buffer.concat([number(0), number(1), number(records.length), ...records]);

  const service = x.client.AllocID();
  x.client.CreateWindow(service, x.root, 0, 0, 1, 1);
  const [property, selection] = [await x.atom('_XSETTINGS_SETTINGS'), await x.atom('_XSETTINGS_S0')];
  // The data is in place before the selection is taken, so whoever finds the owner finds the
  // settings too.
  x.client.ChangeProperty(0, service, property, property, 8, data);
  x.client.SetSelectionOwner(service, selection);
  return () => x.client.DestroyWindow(service);
}

async function startsTwiceAsLarge(): Promise<void> {
  await program.start();
  const [scale, width] = await program.page.evaluate(() => [devicePixelRatio, innerWidth]);
  expect(scale).toBe(2);
  // The screen has 1280 dots.
  expect(width).toBeLessThanOrEqual(640);
  expect(await program.quit()).toBe(0);
}

test('Orvo starts, twice as large, where a variable scales every window', async () => {
  program.session.env.GDK_SCALE = '2';
  try {
    await startsTwiceAsLarge();
  } finally {
    delete program.session.env.GDK_SCALE;
  }
});

test('Orvo starts, twice as large, where the desktop’s settings do, whose texts have the factor in them', async () => {
  const stop = await tellSettings({
    'Gtk/ButtonImages': 0,
    'Gdk/WindowScalingFactor': 2,
    'Xft/DPI': 196_608,
  });
  // Xft/DPI counts in 1024ths, so 196608 is the same 192.
  await x.setText(x.root, 'RESOURCE_MANAGER', 'Xft.dpi:\t192\n');
  try {
    await startsTwiceAsLarge();
  } finally {
    stop();
    await x.removeProperty(x.root, 'RESOURCE_MANAGER');
  }
});
