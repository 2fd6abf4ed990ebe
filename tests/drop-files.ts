import type { Locator } from 'playwright-core';

/** Drops files into the middle of an element, as from the file manager, which lets go of them only where they are taken. */
export async function dropFiles(area: Locator, files: string[]): Promise<void> {
  const box = await area.boundingBox();
  if (!box) throw new Error('There is no such place on the screen');
  const place = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  const page = area.page();
  const answer = await page.evaluateHandle(() => {
    const taken = { isTaken: false };
    const listen = (event: DragEvent) => {
      taken.isTaken = event.defaultPrevented && event.dataTransfer?.dropEffect !== 'none';
    };
    addEventListener('dragover', listen, { once: true });
    return taken;
  });
  const browser = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    if (type === 'drop' && !(await answer.evaluate(({ isTaken }) => isTaken)))
      throw new Error('Nobody takes files there');
    await browser.send('Input.dispatchDragEvent', { type, ...place, data });
  }
  await browser.detach();
}
