import type { Stop } from '#shared/emitter.ts';
import { processOf } from './stray-windows.ts';
import { eventMask, type X11 } from './x11.ts';

/**
 * Has the window manager keep what a process opens in front of the window `owner`, as a dialog should be. `zenity` says
 * so itself only for messages, and from its fourth version on for none.
 */
export function keepInFrontOf(x: X11, owner: number, pid: number): Stop {
  return x.watch(x.root, eventMask.SubstructureNotify, async (event) => {
    if (event.name !== 'CreateNotify' || event.overrideRedirect) return;
    if ((await processOf(x, event.wid)) !== pid) return;
    // What a file dialog asks itself, such as whether to replace a file, belongs to that dialog.
    const [known] = await x.numbers(event.wid, 'WM_TRANSIENT_FOR');
    if (!known) await x.setNumbers(event.wid, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]);
  });
}
