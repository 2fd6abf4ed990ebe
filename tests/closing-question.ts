import { setTimeout as sleep } from 'node:timers/promises';
import type { X11 } from '#platform/desktop/linux/x11.ts';
import type { Hands } from './hands.ts';
import { soon } from './with-program.ts';

/** Closes Orvo's windows as their crosses do, and answers the question that comes then with these keys. */
export async function closeAndAnswer(x: X11, hands: Hands, ...keys: string[]): Promise<void> {
  const windows = () => x.numbers(x.root, '_NET_CLIENT_LIST');
  const before = await windows();
  for (const window of before) {
    const name = (await x.property(window, '_NET_WM_NAME'))?.data.toString();
    if (name?.includes('Orvo')) await x.askWindowManager(window, '_NET_CLOSE_WINDOW', []);
  }
  const question = await soon(async () => {
    const [active = 0] = await x.numbers(x.root, '_NET_ACTIVE_WINDOW');
    // For a moment a window that is gone is still called the active one.
    if (before.includes(active) || !(await windows()).includes(active)) throw new Error('Nothing is asked');
    return active;
  });
  await sleep(200);
  await hands.type(...keys);
  await soon(async () => {
    if ((await windows()).includes(question)) throw new Error(`The question stays after ${keys}`);
  });
}
