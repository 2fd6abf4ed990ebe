/*
 * Keeps a snapshot of the displays read from the X server and answers questions about them from
 * it; only the pointer is asked for anew each time. Sizes and places arrive in the server's pixels
 * and are divided by one scale factor for all displays before they leave. Events of the root
 * window cause a new reading, and listeners hear of it only if the result differs.
 */
import type { RandrCrtc } from 'x11';
import type { Stop } from '#shared/emitter.ts';
import type { Display, Displays, Point, Rectangle } from '../desktop.ts';
import { eventMask, type X11 } from './x11.ts';

export interface DisplaysAdapter extends Displays {
  close(): void;
}

export async function createDisplays(x: X11, scaleFactor: number): Promise<DisplaysAdapter> {
  let displays = await readDisplays(x, scaleFactor);
  const listeners = new Set<() => void>();
  const workAreaAtom = await x.atom('_NET_WORKAREA');

  // The same events also come for things that leave the displays as they were, so the old and new
  // snapshots are compared as text. The new one is in place before listeners run.
  const refresh = async () => {
    const before = JSON.stringify(displays);
    displays = await readDisplays(x, scaleFactor);
    if (JSON.stringify(displays) !== before) for (const listener of listeners) listener();
  };
  // The root window changes its size with the displays, and its work area with the panels.
  const mask = eventMask.StructureNotify | eventMask.PropertyChange;
  const stopWatching = x.watch(x.root, mask, (event) => {
    const isWorkArea = event.name === 'PropertyNotify' && event.atom === workAreaAtom;
    if (isWorkArea || (event.name === 'ConfigureNotify' && event.wid1 === x.root)) void refresh();
  });

  // No display is marked when the primary output was skipped as a mirror, so the first one stands
  // in. There is one in every case, as `readDisplays` never returns an empty list.
  const primary = () => displays.find((display) => display.isPrimary) ?? (displays[0] as Display);
  return {
    all: () => [...displays],
    primary,
    nearestTo: (place) => nearestDisplay(displays, place) ?? primary(),
    pointer: async () => {
      const pointer = await x.ask<{ rootX: number; rootY: number; child: number }>((answer) =>
        x.client.QueryPointer(x.root, answer),
      );
      // `child` is the root's child window under the pointer, 0 over the bare root.
      return {
        x: Math.round((pointer?.rootX ?? 0) / scaleFactor),
        y: Math.round((pointer?.rootY ?? 0) / scaleFactor),
        isOnWindow: Boolean(pointer?.child),
      };
    },
    onChanged: (listener): Stop => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    close: stopWatching,
  };
}

async function readDisplays(x: X11, scaleFactor: number): Promise<Display[]> {
  const { root, client } = x;
  const randr = await x.extension('randr').catch(() => null);
  const outputs: { id: number; bounds: Rectangle }[] = [];
  let primaryOutput = 0;
  if (randr) {
    const resources = await x.ask<{ crtcs: number[]; config_timestamp: number }>((answer) =>
      randr.GetScreenResourcesCurrent(root, answer),
    );
    // 0 means that no output is primary; the first display then counts as such.
    primaryOutput = (await x.ask<number>((answer) => randr.GetOutputPrimary(root, answer))) ?? 0;
    for (const crtc of resources?.crtcs ?? []) {
      const info = await x.ask<RandrCrtc>((answer) =>
        randr.GetCrtcInfo(crtc, resources?.config_timestamp ?? 0, answer),
      );
      // A display that mirrors another one has the same place.
      const isNew = !outputs.some(({ bounds }) => bounds.x === info?.x && bounds.y === info?.y);
      // The primary output is told by output, not by CRTC, so the output's id has to serve here. A
      // CRTC that is switched off has no output and is left out.
      const id = info?.output[0];
      if (info && id && info.width > 0 && isNew) outputs.push({ id, bounds: toRectangle(info) });
    }
  }
  // Without RandR, or with nothing usable from it, the whole root window counts as one display.
  if (outputs.length === 0) {
    const size = await x.ask<{ width: number; height: number }>((answer) => client.GetGeometry(root, answer));
    outputs.push({ id: 1, bounds: { x: 0, y: 0, width: size?.width ?? 1280, height: size?.height ?? 800 } });
  }
  // Still in the server's pixels, so it is cut to each display before scaling. A display wholly
  // outside it keeps its full bounds.
  const workArea = await readWorkArea(x);
  return outputs.map(({ id, bounds }, index) => ({
    id,
    bounds: scaled(bounds, scaleFactor),
    workArea: scaled((workArea && intersection(bounds, workArea)) ?? bounds, scaleFactor),
    scaleFactor,
    isPrimary: primaryOutput ? id === primaryOutput : index === 0,
  }));
}

/** The window manager tells one area for each workspace, over all displays together. */
async function readWorkArea(x: X11): Promise<Rectangle | null> {
  const workspace = (await x.numbers(x.root, '_NET_CURRENT_DESKTOP'))[0] ?? 0;
  const areas = await x.numbers(x.root, '_NET_WORKAREA');
  // Four numbers belong to each workspace: workspace 2 has those at 8 to 11.
  const [left, top, width, height] = areas.slice(workspace * 4, workspace * 4 + 4);
  // A left or top of 0 is valid, a width or height of 0 is not.
  if (left === undefined || top === undefined || !width || !height) return null;
  return { x: left, y: top, width, height };
}

function toRectangle({ x, y, width, height }: Rectangle): Rectangle {
  return { x, y, width, height };
}

function scaled(area: Rectangle, factor: number): Rectangle {
  return {
    x: Math.round(area.x / factor),
    y: Math.round(area.y / factor),
    width: Math.round(area.width / factor),
    height: Math.round(area.height / factor),
  };
}

/**
 * Areas that merely touch share nothing: the width or height is 0 then, and the result null.
 */
function intersection(a: Rectangle, b: Rectangle): Rectangle | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

/** The display that holds most of a rectangle; when none does, or for a point, the one at the least distance. */
export function nearestDisplay(displays: readonly Display[], place: Point | Rectangle): Display | undefined {
  // A point becomes an area without size, which shares nothing with any display, so distance alone
  // decides.
  const area = { width: 0, height: 0, ...place };
  const shared = (display: Display) => {
    const common = intersection(display.bounds, area);
    return common ? common.width * common.height : 0;
  };
  const distance = ({ bounds }: Display) => {
    // The last column is x + width - 1. Without the 1 subtracted, a point at x 1000 would be as
    // near to a display from 0 to 999 as to its neighbour that starts at 1000.
    const across = Math.max(bounds.x - (area.x + area.width), area.x - (bounds.x + bounds.width - 1), 0);
    const down = Math.max(bounds.y - (area.y + area.height), area.y - (bounds.y + bounds.height - 1), 0);
    return Math.hypot(across, down);
  };
  // Distance counts only between equal shares, and remaining ties keep the order of the list. An
  // empty list gives undefined.
  return displays.toSorted((a, b) => shared(b) - shared(a) || distance(a) - distance(b))[0];
}
