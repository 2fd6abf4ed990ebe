/*
 * Lists the screens and windows that can be filmed, each with a small picture, and films one of
 * them as a stream of MPEG-TS pieces. Both go from a source's id to a view, looked up afresh each
 * time, and start ffmpeg on it. A film is a loop of such runs: look up the view, encode until
 * ffmpeg ends, pause, look again, until it is stopped. The first view fixes the frame for all
 * later runs.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Displays, Film, Filming, FilmSource } from '../desktop.ts';
import { isOnWayland } from './wayland.ts';
import type { X11 } from './x11.ts';

/**
 * Filming with ffmpeg's `x11grab`. It ends by itself when a window is made smaller, hidden or moved over the screen's
 * edge, and misses what a window gains when it grows; then another one goes on in the same stream.
 */

export interface FilmingAdapter extends Filming {
  close(): void;
}

const FRAMES_PER_SECOND = 15;
const LARGEST = { width: 1920, height: 1080 };
const PICTURE = { width: 320, height: 180 };
/**
 * The pause between two runs as well as between two looks at the source's size.
 */
const LOOK_AGAIN_MS = 500;
const FIRST_PIECE_MS = 5000;
/** For writing the last frames. */
const PATIENCE_MS = 2000;

/** What `x11grab` is told to look at. */
interface View {
  readonly args: readonly string[];
  readonly width: number;
  readonly height: number;
}

export function createFilming(x: X11, displays: Displays): FilmingAdapter {
  // A film is in here from before its first piece until its loop has ended, so `close` also
  // reaches one that is still beginning.
  const films = new Set<RunningFilm>();
  const viewOf = (sourceId: string) => findView(x, displays, sourceId);
  return {
    async sources() {
      // There the X server has nothing but an empty screen.
      const screens = isOnWayland()
        ? []
        : displays.all().map(({ id }, index) => ({
            id: `screen:${id}`,
            kind: 'screen' as const,
            name: `Screen ${index + 1}`,
          }));
      const windows = (await listWindows(x)).toSorted((a, b) => a.name.localeCompare(b.name));
      const sources = await Promise.all(
        [...screens, ...windows].map(async (source) => {
          const view = await viewOf(source.id);
          const picture = view && (await takePicture(view));
          return picture?.length ? [{ ...source, picture }] : [];
        }),
      );
      return sources.flat();
    },

    // Answers once the first piece has come, so `onPiece` is called before the caller holds the
    // film. Without a piece the film is stopped before the error is thrown.
    async film(sourceId, onPiece) {
      const film = new RunningFilm(() => viewOf(sourceId), onPiece);
      films.add(film);
      void film.ended.then(() => films.delete(film));
      if (await film.hasBegun()) return film;
      await film.stop();
      throw new Error('The screen or window can’t be filmed');
    },

    close() {
      for (const film of films) void film.stop();
    },
  };
}

async function listWindows(x: X11): Promise<Pick<FilmSource, 'id' | 'kind' | 'name'>[]> {
  const windows = await x.numbers(x.root, '_NET_CLIENT_LIST');
  const kinds = await Promise.all(['DESKTOP', 'DOCK'].map((kind) => x.atom(`_NET_WM_WINDOW_TYPE_${kind}`)));
  const listed = await Promise.all(
    windows.map(async (window) => {
      const [types, title, oldTitle] = await Promise.all([
        x.numbers(window, '_NET_WM_WINDOW_TYPE'),
        x.property(window, '_NET_WM_NAME'),
        x.property(window, 'WM_NAME'),
      ]);
      // The newer title is read as UTF-8, the old one as Latin-1. The old one counts where the
      // newer is missing, not where that is empty.
      const name = (title?.data.toString() ?? oldTitle?.data.toString('latin1') ?? '').trim();
      if (!name || types.some((type) => kinds.includes(type))) return [];
      return [{ id: `window:${window}`, kind: 'window' as const, name }];
    }),
  );
  return listed.flat();
}

/** Null when the source is gone. */
async function findView(x: X11, displays: Displays, sourceId: string): Promise<View | null> {
  const [kind, number] = sourceId.split(':');
  const display = process.env.DISPLAY ?? '';
  if (kind === 'window') {
    const size = await x.ask<{ width: number; height: number }>((answer) =>
      x.client.GetGeometry(Number(number), answer),
    );
    if (!size) return null;
    const { width, height } = size;
    return { args: ['-window_id', `${Number(number)}`, '-i', display], width, height };
  }
  const screen = displays.all().find(({ id }) => id === Number(number));
  if (!screen) return null;
  // The scale turns bounds into the X server's pixels: 1280 by 720 at 1280,0 with a scale of 1.5
  // is grabbed as `1920x1080` at `+1920,0`.
  const [left, top, width, height] = [
    screen.bounds.x,
    screen.bounds.y,
    screen.bounds.width,
    screen.bounds.height,
  ].map((length) => Math.round(length * screen.scaleFactor)) as [number, number, number, number];
  return { args: ['-video_size', `${width}x${height}`, '-i', `${display}+${left},${top}`], width, height };
}

function grab(view: View, rate: number, args: readonly string[]): ChildProcess {
  const input = ['-v', 'error', '-nostdin', '-f', 'x11grab', '-framerate', `${rate}`, ...view.args];
  return spawn('ffmpeg', [...input, ...args, 'pipe:1'], { stdio: ['ignore', 'pipe', 'ignore'] });
}

/** Empty when the window can't be seen. */
async function takePicture(view: View): Promise<Uint8Array | null> {
  const size = `${PICTURE.width}:${PICTURE.height}:force_original_aspect_ratio=decrease`;
  const program = grab(view, FRAMES_PER_SECOND, ['-frames:v', '1', '-vf', `scale=${size}`, '-f', 'mjpeg']);
  program.on('error', (error) => console.warn('[Desktop] No picture of the screen:', error.message));
  return program.stdout ? buffer(program.stdout) : null;
}

class RunningFilm implements Film {
  readonly #findView: () => Promise<View | null>;
  readonly #onPiece: (piece: Uint8Array) => void;
  /**
   * Settles once: a piece that comes after `false` changes nothing.
   */
  readonly #firstPiece = Promise.withResolvers<boolean>();
  readonly ended: Promise<void>;
  #program: ChildProcess | null = null;
  #isStopped = false;

  constructor(findView: () => Promise<View | null>, onPiece: (piece: Uint8Array) => void) {
    this.#findView = findView;
    this.#onPiece = onPiece;
    this.ended = this.#run();
  }

  hasBegun(): Promise<boolean> {
    return Promise.race([this.#firstPiece.promise, sleep(FIRST_PIECE_MS, false, { ref: false })]);
  }

  async stop(): Promise<void> {
    // Set before the signal, or the loop would start the next run. On SIGINT ffmpeg can still
    // finish its stream; between two runs there is no program, and only the loop is waited for.
    this.#isStopped = true;
    const program = this.#program;
    program?.kill('SIGINT');
    const patience = setTimeout(() => program?.kill('SIGKILL'), PATIENCE_MS);
    await this.ended;
    clearTimeout(patience);
  }

  async #run(): Promise<void> {
    let frame: Frame | null = null;
    while (!this.#isStopped) {
      const view = await this.#findView();
      // A source that isn't there at the start fails at once instead of after five seconds. One
      // that vanishes later is looked for until `stop`.
      if (!view && !frame) this.#firstPiece.resolve(false);
      // `stop` may have come during the lookup. From here to the start of ffmpeg nothing is
      // awaited, so no program slips past it.
      if (view && !this.#isStopped) {
        // The first size is that of the whole film.
        frame ??= frameFor(view);
        await this.#film(view, frame);
      }
      if (!this.#isStopped) await sleep(LOOK_AGAIN_MS);
    }
  }

  async #film(view: View, frame: Frame): Promise<void> {
    const program = grab(view, FRAMES_PER_SECOND, encoderArgs(frame));
    this.#program = program;
    program.stdout?.on('data', (piece: Buffer) => {
      this.#firstPiece.resolve(true);
      this.#onPiece(piece);
    });
    const watching = setInterval(async () => {
      const now = await this.#findView();
      // A source that is gone gives `undefined` here and ends the run too; the loop then looks for
      // it again.
      if (now?.width !== view.width || now.height !== view.height) program.kill('SIGINT');
    }, LOOK_AGAIN_MS);
    // `close` comes after stdout has ended, so this run's last pieces are through before the next
    // run adds its own. `error` covers a program that couldn't be started.
    await new Promise<void>((resolve) => {
      program.once('close', () => resolve());
      program.once('error', (error) => {
        console.error('[Desktop] Filming failed:', error);
        resolve();
      });
    });
    clearInterval(watching);
    this.#program = null;
  }
}

interface Frame {
  readonly width: number;
  readonly height: number;
}

/** Encoders want even numbers. */
function frameFor({ width, height }: View): Frame {
  // Shrinks but doesn't enlarge: 2560 by 1440 gets 0.75 and becomes 1920 by 1080, while 1001 by
  // 601 keeps its scale and becomes 1000 by 600.
  const scale = Math.min(1, LARGEST.width / width, LARGEST.height / height);
  const even = (length: number) => Math.max(2, Math.floor((length * scale) / 2) * 2);
  return { width: even(width), height: even(height) };
}

/**
 * A view of another shape is centred between bars: in a frame of 1000 by 600, a window of 1000 by
 * 1200 becomes 500 by 600 with 250 at each side. `-g` allows 60 frames, four seconds, from one key
 * frame to the next.
 */
function encoderArgs({ width, height }: Frame): string[] {
  const size = `${width}:${height}`;
  return [
    // The grabber's times are those of the wall clock; they stay.
    ...[
      '-copyts',
      '-vf',
      `scale=${size}:force_original_aspect_ratio=decrease,pad=${size}:-1:-1,format=yuv420p`,
    ],
    ...[
      '-c:v',
      'libx264',
      '-preset',
      'ultrafast',
      '-tune',
      'zerolatency',
      '-b:v',
      '1500k',
      '-maxrate',
      '3000k',
    ],
    ...[
      '-bufsize',
      '3000k',
      '-g',
      `${4 * FRAMES_PER_SECOND}`,
      '-f',
      'mpegts',
      '-muxdelay',
      '0',
      '-muxpreload',
      '0',
    ],
  ];
}
