import type { Page } from 'playwright-core';

/** Letters and blanks, as somebody types them. */
export const someKeys = (count: number): string[] =>
  Array.from({ length: count }, (_, key) => 'abcdefgh '[key % 9] as string);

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

/** What this machine can do now: the same keys in it show how much of the time isn't the program's. */
export function addBareField(page: Page): Promise<void> {
  return page.evaluate(() => {
    const field = document.createElement('textarea');
    field.id = 'bare-field';
    Object.assign(field.style, { position: 'fixed', right: '0', bottom: '0', zIndex: '99' });
    document.body.append(field);
  });
}
