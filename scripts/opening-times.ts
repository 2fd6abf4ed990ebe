import type { Page } from 'playwright-core';

/** From the press on a note's row in the tree until that note and what the selector finds are drawn. */
export async function timeToOpenNote(page: Page, title: string, selector: string): Promise<number> {
  await page.evaluate(
    ({ title, selector }) => {
      const heading = () => document.querySelector<HTMLTextAreaElement>('article textarea')?.value;
      const timing = new Promise<number>((resolve) => {
        addEventListener(
          'pointerdown',
          ({ timeStamp }) => {
            const look = () => {
              const isThere = heading() === title && document.querySelector(selector);
              if (!isThere) return requestAnimationFrame(look);
              // The task after this frame, before the editor of a long note is made.
              const { port1, port2 } = new MessageChannel();
              port1.onmessage = () => resolve(performance.now() - timeStamp);
              port2.postMessage(null);
            };
            look();
          },
          { capture: true, once: true },
        );
      });
      Object.assign(window, { timing });
    },
    { title, selector },
  );
  await page.getByRole('treeitem', { name: title, exact: true }).click();
  return page.evaluate(() => (window as unknown as { timing: Promise<number> }).timing);
}
