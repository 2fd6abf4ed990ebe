import type { Page } from 'playwright-core';

const WHEEL_TURNS = 80;

/** In milliseconds, while `act` runs. */
export async function longestFrame(page: Page, act: () => Promise<void>): Promise<number> {
  await page.evaluate(() => {
    const frameTimes: number[] = [];
    let last = performance.now();
    const next = (now: number) => {
      frameTimes.push(now - last);
      last = now;
      if ((window as unknown as { frameTimes?: number[] }).frameTimes === frameTimes)
        requestAnimationFrame(next);
    };
    Object.assign(window, { frameTimes });
    requestAnimationFrame(next);
  });
  await act();
  return page.evaluate(() => {
    const { frameTimes } = window as unknown as { frameTimes: number[] };
    Object.assign(window, { frameTimes: undefined });
    return Math.max(...frameTimes.slice(1));
  });
}

/** While the wheel turns over what the pointer rests on; with no pixels it only stands there. */
export function longestFrameOfScroll(page: Page, pixelsATurn: number): Promise<number> {
  return longestFrame(page, async () => {
    for (let turn = 0; turn < WHEEL_TURNS; turn++) {
      await page.mouse.wheel(0, pixelsATurn);
      await page.waitForTimeout(16);
    }
  });
}
