/*
 * Checks that window bounds, page coordinates, display sizes and the pointer agree on a display
 * where one unit is two pixels. The desktop API and the pages speak in units, while the simulated
 * hands and the raw X connection speak in pixels, so the numbers for the latter are twice as
 * large. All tests share one desktop, and the last one leaves its panel standing.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { type DesktopWithPages, startDesktopWithPages } from '#tests/desktop-with-pages.ts';
import { type Hands, startHands } from '#tests/hands.ts';

let running: DesktopWithPages;
let x: X11;
let hands: Hands;

beforeAll(async () => {
  const page = `<body style="margin: 0; background: #eee">
    <script>addEventListener('click', ({ screenX, screenY }) => (window.clicked = [screenX, screenY]))</script>`;
  // 192 dots per inch are twice the usual 96, hence the scale factor 2 and the 640 by 400 units
  // for 1280 by 800 pixels.
  running = await startDesktopWithPages({ '/': page }, { dotsPerInch: 192 });
  [x, hands] = await Promise.all([connectX11(), startHands()]);
});
afterAll(async () => {
  hands?.leave();
  x?.close();
  await running?.stop();
});

test('on a display of double density windows, pages, displays and the pointer have one unit', async () => {
  const { displays } = running.desktop;
  const bounds = { x: 0, y: 0, width: 640, height: 400 };
  expect(displays.all()).toEqual([expect.objectContaining({ bounds, scaleFactor: 2, isPrimary: true })]);

  const place = { x: 60, y: 50, width: 300, height: 200 };
  for (const kind of [{}, { frameless: true, transparent: true, alwaysOnTop: 'status' }] as const) {
    const window = await running.open({ bounds: place, ...kind });
    expect(window.bounds()).toEqual(place);
    // A page takes no click before its first picture stands.
    const click = async () => {
      // Pixels: they are (100, 80) in units, which lies within the window from (60, 50) to (360,
      // 250).
      await hands.click(200, 160);
      expect(await window.run('window.clicked')).toEqual([100, 80]);
    };
    await vi.waitFor(click, { timeout: 10_000 });
    expect(await displays.pointer()).toEqual({ x: 100, y: 80, isOnWindow: true });
    const seen = (await window.run('[screenX, screenY, innerWidth, innerHeight]')) as number[];
    // Its border can put a window on an odd pixel, and the browser rounds up from there.
    const isThere = Object.values(place).map((wanted, index) =>
      [wanted, wanted + 1].includes(seen[index] ?? 0),
    );
    expect(isThere).toEqual([true, true, true, true]);
    await window.destroy();
    // The pointer hasn't moved, so the next round could find the old window under it if this
    // didn't wait.
    await vi.waitFor(async () => expect((await displays.pointer()).isOnWindow).toBe(false));
  }
});

test('a panel takes its room from the work area', async () => {
  const { displays } = running.desktop;
  // Listens before the panel exists, so that the change can't be missed.
  const changed = new Promise<void>((resolve) => displays.onChanged(resolve));
  const panel = x.client.AllocID();
  x.client.CreateWindow(panel, x.root, 0, 0, 1280, 60);
  await x.setNumbers(panel, '_NET_WM_WINDOW_TYPE', 'ATOM', [await x.atom('_NET_WM_WINDOW_TYPE_DOCK')]);
  // Reserves 60 pixels at the top, from column 0 to 1279. In units that is 30, which leaves 370 of
  // the 400. It is set before the window is mapped, when a window manager reads it.
  await x.setNumbers(panel, '_NET_WM_STRUT_PARTIAL', 'CARDINAL', [0, 0, 60, 0, 0, 0, 0, 0, 0, 1279, 0, 0]);
  x.client.MapWindow(panel);
  await changed;
  expect(displays.primary().workArea).toEqual({ x: 0, y: 30, width: 640, height: 370 });
});
