import { setTimeout as sleep } from 'node:timers/promises';
import { eventMask, type X11 } from './x11.ts';

/** The browser's helper windows are this small. */
export const HELPER_SIZE = 10;
/** Deeper than any window manager puts a program's window into its frames. */
const DEEPEST_FRAME = 4;
const RELEASE_PATIENCE_MS = 1000;

/**
 * The windows of a process that stand on the screen: in the window manager's frames, or on their own. Its helpers, menus
 * and dialogs are left out, and so is what stands inside `except`.
 */
export async function findWindowsOf(x: X11, pid: number, except: number): Promise<number[]> {
  const resources = await x.extension('res');
  const mask = resources.ClientIdMask.LocalClientPID;
  const everybody = 0;
  const clients = await x.ask<{ client: number; value: number[] }[]>((answer) =>
    resources.QueryClientIds([{ client: everybody, mask }], answer),
  );
  const clientOf = (id: number) => id & ~x.display.resource_mask;
  const own = new Set(clients?.filter(({ value }) => value[0] === pid).map(({ client }) => clientOf(client)));
  if (own.size === 0) return [];

  const found: number[] = [];
  const look = async (parent: number, depth: number): Promise<void> => {
    for (const window of await childrenOf(x, parent)) {
      if (window === except) continue;
      if (!own.has(clientOf(window))) {
        if (depth < DEEPEST_FRAME) await look(window, depth + 1);
      } else if (await isOrdinary(x, window)) found.push(window);
    }
  };
  await look(x.root, 1);
  return found;
}

async function childrenOf(x: X11, window: number): Promise<number[]> {
  const tree = await x.ask<{ children: number[] }>((answer) => x.client.QueryTree(window, answer));
  return tree?.children ?? [];
}

async function isOrdinary(x: X11, window: number): Promise<boolean> {
  const [size, attributes, owner] = await Promise.all([
    x.ask<{ width: number }>((answer) => x.client.GetGeometry(window, answer)),
    x.ask<{ overrideRedirect: number }>((answer) => x.client.GetWindowAttributes(window, answer)),
    x.numbers(window, 'WM_TRANSIENT_FOR'),
  ]);
  return Boolean(size && size.width > HELPER_SIZE && !attributes?.overrideRedirect && !owner[0]);
}

/** The process whose window it is. */
export async function processOf(x: X11, window: number): Promise<number | undefined> {
  const resources = await x.extension('res');
  const mask = resources.ClientIdMask.LocalClientPID;
  const ids = await x.ask<{ value: number[] }[]>((answer) =>
    resources.QueryClientIds([{ client: window, mask }], answer),
  );
  return ids?.[0]?.value[0];
}

/** Also when something else covers it, or hides what it stands in. */
export async function isShown(x: X11, window: number): Promise<boolean> {
  const attributes = await x.ask<{ mapState: number }>((answer) =>
    x.client.GetWindowAttributes(window, answer),
  );
  return Boolean(attributes?.mapState);
}

export async function parentOf(x: X11, window: number): Promise<number | undefined> {
  return (await x.ask<{ parent: number }>((answer) => x.client.QueryTree(window, answer)))?.parent;
}

/** Has the window manager let go of a window: it takes its frame away once the window is no longer shown. */
export async function withdraw(x: X11, window: number): Promise<void> {
  const { client, root } = x;
  client.UnmapWindow(window);
  const mask = eventMask.SubstructureNotify | eventMask.SubstructureRedirect;
  client.SendEvent(root, 0, mask, { name: 'UnmapNotify', event: root, wid: window, fromConfigure: false });
  const end = Date.now() + RELEASE_PATIENCE_MS;
  while ((await parentOf(x, window)) !== root && Date.now() < end) await sleep(5);
}
