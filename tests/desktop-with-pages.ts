import { mkdirSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Desktop, DesktopWindow, WindowEvents, WindowOptions } from '#platform/desktop/desktop.ts';
import { connectToScreen, startDesktop } from '#platform/desktop/linux/adapter.ts';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import { type DesktopSession, startDesktopSession } from './desktop-session.ts';
import { startHands } from './hands.ts';

/** The desktop layer with a session around it and a server of small pages behind it, but without Orvo's core. */
export interface DesktopWithPages {
  readonly session: DesktopSession;
  readonly desktop: Desktop;
  readonly port: number;
  /** Host and path of every request that reached the server. */
  readonly requests: string[];
  /** Opens a window and waits until its page has loaded and drawn. */
  open(options?: Partial<WindowOptions>): Promise<DesktopWindow>;
  stop(): Promise<void>;
}

interface DesktopTrouble {
  dotsPerInch?: number;
  networkLog?: string;
  /**
   * The machine lets the browser run, but not us: for so long nobody watches what windows it opens. What a user types goes
   * to them, meanwhile or right after.
   */
  busy?: { ms: number; typing: 'meanwhile' | 'after' };
}

const resources = path.resolve(import.meta.dirname, '../resources');

/** `pages` holds the page of each path; its body is enough. Texts have 96 dots an inch if nothing else is said. */
export async function startDesktopWithPages(
  pages: Record<string, string>,
  { dotsPerInch, networkLog, busy }: DesktopTrouble = {},
): Promise<DesktopWithPages> {
  const session = await startDesktopSession();
  if (dotsPerInch) {
    const x = await connectX11();
    await x.setText(x.root, 'RESOURCE_MANAGER', `Xft.antialias:\t1\nXft.dpi:\t${dotsPerInch}\n`);
    await x.client.sync();
    x.close();
  }
  const requests: string[] = [];
  const server = http.createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost');
    requests.push(`${request.headers.host}${request.url}`);
    response.setHeader('content-type', 'text/html');
    response.setHeader('access-control-allow-origin', '*');
    if (!(pathname in pages)) response.statusCode = 404;
    response.end(
      `<!doctype html><meta charset="utf-8"><title>Page ${pathname}</title>${pages[pathname] ?? ''}`,
    );
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const browserData = path.join(session.folder, 'browser');
  if (busy) {
    mkdirSync(browserData);
    // As at every start but the first: the browser doesn't wait for what the X server knows.
    writeFileSync(path.join(browserData, 'scale-factor'), '1');
  }
  const desktop = await startDesktop({
    ...(busy && {
      screen: (busy.typing === 'meanwhile' ? typeFor(busy.ms) : sleep(busy.ms)).then(connectToScreen),
    }),
    browserData,
    loopbackPort: port,
    languages: ['en-GB', 'ko'],
    resources,
    ...(networkLog && { networkLog }),
  });
  if (busy?.typing === 'after') await typeFor(1);
  return {
    session,
    desktop,
    port,
    requests,
    async open(options = {}) {
      const bounds = { x: 100, y: 100, width: 500, height: 400 };
      const window = await desktop.windows.create({ url: 'http://orvo.localhost/', bounds, ...options });
      // Before its first picture a page gets no keys and clicks.
      await Promise.all([next(window, 'loaded'), next(window, 'readyToShow')]);
      return window;
    },
    async stop() {
      await desktop.close();
      server.closeAllConnections();
      server.close();
      await session.stop();
    },
  };
}

async function typeFor(milliseconds: number): Promise<void> {
  const hands = await startHands();
  const end = Date.now() + milliseconds;
  while (Date.now() < end) {
    await hands.type('Control+Q');
    await sleep(200);
  }
  hands.leave();
}

/** The next event of that kind; the test's own time limit watches over it. */
export function next<E extends keyof WindowEvents>(
  window: DesktopWindow,
  event: E,
): Promise<WindowEvents[E]> {
  return new Promise((resolve) => {
    const stop = window.on(event, (payload) => {
      stop();
      resolve(payload);
    });
  });
}
