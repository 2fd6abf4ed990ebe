import type { Page } from 'playwright-core';

/** Presses keys one after the other, and answers how long each took until the frame that shows what it did. */
export async function timeKeys(page: Page, keys: readonly string[]): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = [];
    const press = ({ timeStamp }: KeyboardEvent) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => times.push(performance.now() - timeStamp);
        port2.postMessage(null);
      });
    addEventListener('keydown', press, true);
    const takeTimes = () => {
      removeEventListener('keydown', press, true);
      return times;
    };
    Object.assign(window, { takeTimes });
  });
  for (const key of keys) {
    await page.keyboard.press(key);
    await page.waitForTimeout(80);
  }
  return page.evaluate(() => (window as unknown as { takeTimes: () => number[] }).takeTimes());
}
