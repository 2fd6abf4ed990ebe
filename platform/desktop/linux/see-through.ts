import { PNG } from 'pngjs';
import type { XEvent } from 'x11';
import type { CdpSession } from './cdp.ts';
import { eventMask, type X11 } from './x11.ts';

/**
 * The browser paints its windows on an opaque ground, whatever the page says. So a transparent window is one of our
 * own: the browser's window stays out of sight (see window-catcher.ts), its picture is put into ours, and the mouse is
 * passed on to the page. The keyboard is not; transparent windows are for floating buttons and notices.
 */
export interface SeeThroughWindow {
  readonly id: number;
  /** Resolves when there is a first picture. */
  start(): Promise<void>;
  stop(): void;
  close(): void;
}

interface Picture {
  width: number;
  height: number;
  /** Blue, green, red, alpha; the colours are already multiplied by alpha, which is how both sides want them. */
  data: Buffer;
}

/** Enough for a level meter; each picture is encoded, sent, decoded and painted. */
const MS_BETWEEN_PICTURES = 60;
const FIRST_PICTURE_PATIENCE_MS = 1000;

const PIXMAP_IN_DEPTH = 2;
const INPUT_OUTPUT = 1;
const TRUE_COLOR = 4;

const mouseMask =
  eventMask.ButtonPress | eventMask.ButtonRelease | eventMask.PointerMotion | eventMask.LeaveWindow;

export function createSeeThroughWindow(x: X11, page: CdpSession, scaleFactor: number): SeeThroughWindow {
  const { client } = x;
  const id = createWindow(x);
  const context = client.AllocID();
  client.CreateGC(context, id, {});
  let picture: Picture | undefined;
  let shape = '';
  let isComposited = true;
  let isRunning = false;
  let onFirstPicture = () => {};

  const paint = () => {
    if (!picture) return;
    const { width, height, data } = picture;
    client.PutImage(PIXMAP_IN_DEPTH, id, context, width, height, 0, 0, 0, 32, data);
  };

  /** Where nobody mixes the windows with what is below them, at least their outline is right. */
  const cutOut = async () => {
    if (!picture) return;
    const rectangles = isComposited ? null : opaqueRectangles(picture);
    const now = JSON.stringify(rectangles);
    if (now === shape) return;
    shape = now;
    const { Op, Kind, Rectangles, Mask } = await x.extension('shape');
    if (rectangles) Rectangles(Op.Set, Kind.Bounding, id, 0, 0, rectangles);
    else Mask(Op.Set, Kind.Bounding, id, 0, 0, 0);
  };

  const stopListening = [
    page.on('Page.screencastFrame', ({ data, sessionId }) => {
      setTimeout(() => {
        if (isRunning) page.tell('Page.screencastFrameAck', { sessionId });
      }, MS_BETWEEN_PICTURES);
      picture = readPicture(data);
      paint();
      void cutOut();
      onFirstPicture();
    }),
    x.watch(id, eventMask.Exposure, (event) => {
      if (event.name === 'Expose') paint();
    }),
    x.watch(id, mouseMask, passMouseOn(page, scaleFactor)),
  ];

  return {
    id,
    async start() {
      if (isRunning) return;
      isRunning = true;
      const owner = await x.ask<number>(
        (answer) => void x.atom('_NET_WM_CM_S0').then((atom) => client.GetSelectionOwner(atom, answer)),
      );
      isComposited = Boolean(owner);
      const first = new Promise<void>((resolve) => {
        onFirstPicture = resolve;
        setTimeout(resolve, FIRST_PICTURE_PATIENCE_MS).unref();
      });
      page.tell('Page.startScreencast', { format: 'png' });
      await first;
    },
    stop() {
      if (!isRunning) return;
      isRunning = false;
      page.tell('Page.stopScreencast');
    },
    close() {
      for (const stop of stopListening) stop();
      client.DestroyWindow(id);
    },
  };
}

/** A window whose pixels have an alpha value; every X server has a visual for that. */
function createWindow(x: X11): number {
  const { client, root, display } = x;
  const visuals = Object.entries(display.screen[0]?.depths[32] ?? {});
  const visual = Number(visuals.find(([, { class: kind }]) => kind === TRUE_COLOR)?.[0]);
  if (!visual) throw new Error('The X server has no transparent windows');
  const colormap = client.AllocID();
  client.CreateColormap(colormap, root, visual, 0);
  const id = client.AllocID();
  client.CreateWindow(id, root, 0, 0, 1, 1, 0, 32, INPUT_OUTPUT, visual, {
    backgroundPixel: 0,
    borderPixel: 0,
    colormap,
  });
  return id;
}

function readPicture(base64: string): Picture {
  const { width, height, data } = PNG.sync.read(Buffer.from(base64, 'base64'));
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at] as number;
    data[at] = data[at + 2] as number;
    data[at + 2] = red;
  }
  return { width, height, data };
}

/** The parts of the picture that are rather opaque than transparent, as few rectangles as rows allow. */
export function opaqueRectangles({ width, height, data }: Picture): number[][] {
  const done: number[][] = [];
  let open: number[][] = [];
  for (let y = 0; y < height; y++) {
    const runs: number[][] = [];
    for (let x = 0, start = -1; x <= width; x++) {
      const isOpaque = x < width && (data[(y * width + x) * 4 + 3] as number) >= 128;
      if (isOpaque && start === -1) start = x;
      if (isOpaque || start === -1) continue;
      runs.push([start, y, x - start, 1]);
      start = -1;
    }
    const isSame =
      runs.length === open.length && runs.every(([x, , w], i) => x === open[i]?.[0] && w === open[i]?.[2]);
    if (isSame) {
      for (const rectangle of open) rectangle[3] = (rectangle[3] as number) + 1;
    } else {
      done.push(...open);
      open = runs;
    }
  }
  return [...done, ...open];
}

const buttonNames = { 1: 'left', 2: 'middle', 3: 'right' } as const;

interface Move {
  type: 'mouseMoved';
  x: number;
  y: number;
  modifiers?: number;
  button?: 'none' | 'left' | 'middle' | 'right';
  buttons?: number;
}

export function passMouseOn(
  page: Pick<CdpSession, 'send' | 'tell'>,
  scaleFactor: number,
): (event: XEvent) => void {
  let isMoving = false;
  let nextMove: Move | undefined;
  /** The page takes part in a drag only while it is told which button drags. */
  let held: 'left' | 'middle' | 'right' | undefined;

  /** Only the last place counts when the page is slower than the mouse. */
  const move = (to: Move) => {
    if (isMoving) {
      nextMove = to;
      return;
    }
    isMoving = true;
    const done = () => {
      isMoving = false;
      const next = nextMove;
      nextMove = undefined;
      if (next) move(next);
    };
    page.send('Input.dispatchMouseEvent', to).then(done, done);
  };

  return (event) => {
    const state = event.buttons ?? 0;
    const modifiers = (state & 8 ? 1 : 0) | (state & 4 ? 2 : 0) | (state & 64 ? 4 : 0) | (state & 1 ? 8 : 0);
    const buttons = (state & 256 ? 1 : 0) | (state & 1024 ? 2 : 0) | (state & 512 ? 4 : 0);
    const place = { x: (event.x ?? 0) / scaleFactor, y: (event.y ?? 0) / scaleFactor, modifiers };
    const number = event.keycode ?? 0;
    if (event.name === 'MotionNotify') {
      move({ type: 'mouseMoved', ...place, button: held ?? 'none', buttons });
    } else if (event.name === 'LeaveNotify') {
      // A quick hand is faster than the window that it drags. The page would take the drag for ended.
      if (held) return;
      move({ type: 'mouseMoved', x: -1, y: -1 });
    } else if (number === 1 || number === 2 || number === 3) {
      const type = event.name === 'ButtonPress' ? 'mousePressed' : 'mouseReleased';
      held = type === 'mousePressed' ? buttonNames[number] : undefined;
      // It was made with the button in its former state. A page that never heard of it would take a drag for a click.
      if (nextMove) page.tell('Input.dispatchMouseEvent', nextMove);
      nextMove = undefined;
      page.tell('Input.dispatchMouseEvent', { type, ...place, button: buttonNames[number], clickCount: 1 });
    } else if (event.name === 'ButtonPress' && (number === 4 || number === 5)) {
      const deltaY = number === 4 ? -100 : 100;
      page.tell('Input.dispatchMouseEvent', { type: 'mouseWheel', ...place, deltaX: 0, deltaY });
    }
  };
}
