import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import type { DesktopSession } from '../tests/desktop-session.ts';

/** What the script of the bare page gives it; no empty window has this colour. */
const PAGE_COLOUR = 0x205080;
const PAGE = '<!doctype html><title>Bare</title><script type="module" src="/page.js"></script>';
const SCRIPT = `document.documentElement.style.background = '#${PAGE_COLOUR.toString(16)}'`;
const START_TIMEOUT_MS = 60_000;

/** Measures how soon a program shows what it is for: Orvo its notes, and others one page. */
export async function watchFirstWindow(session: DesktopSession) {
  const x = await connectX11(session.display);
  const server = createServer(({ url }, response) => {
    const isScript = url === '/page.js';
    response.setHeader('Content-Type', isScript ? 'text/javascript' : 'text/html');
    response.end(isScript ? SCRIPT : PAGE);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;

  /** What a part of the screen shows, four bytes a pixel. */
  async function look(left: number, top: number, width: number, height: number): Promise<Buffer> {
    const image = await x.ask<{ data: Buffer }>((answer) =>
      x.client.GetImage(2, x.root, left, top, width, height, 0xffffff, answer),
    );
    return image?.data ?? Buffer.alloc(4);
  }

  /** The middle of the screen, where every window here opens; black as long as there is none. */
  const middle = async () => (await look(640, 300, 1, 1)).readUIntLE(0, 3);

  /** In the sidebar, two rows of names: dark letters on a light ground. */
  async function isTreeDrawn(): Promise<boolean> {
    const greens = [...(await look(240, 340, 80, 60)).filter((_value, index) => index % 4 === 1)];
    const light = greens.filter((green) => green > 200).length;
    return light > greens.length / 2 && greens.filter((green) => green < 90).length > 40;
  }

  async function timeTo(
    isThere: () => Promise<boolean>,
    start: () => ChildProcess,
  ): Promise<{ time: number; child: ChildProcess }> {
    while ((await middle()) !== 0) await sleep(50);
    const started = performance.now();
    const child = start();
    while (!(await isThere())) {
      if (child.exitCode !== null) throw new Error(`${child.spawnfile} ended without a window`);
      if (performance.now() - started > START_TIMEOUT_MS) {
        await end(child);
        throw new Error(`${child.spawnfile} did not draw what was waited for`);
      }
      await sleep(2);
    }
    return { time: performance.now() - started, child };
  }

  const chromium = [
    chromiumProgram(),
    `--user-data-dir=${path.join(session.folder, 'bare-chromium')}`,
    `--app=http://127.0.0.1:${port}/`,
    '--window-size=900,670',
    '--window-position=190,65',
    '--no-first-run',
    // Hides the warning of the next, which Chromium needs as root.
    '--test-type',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
  const project = path.resolve(import.meta.dirname, '..');
  const bareProject = path.join(session.folder, 'bare-project');
  makeBareProject(bareProject, chromium);

  // A process group each, so that all that they start ends with them.
  const run = ([command = '', ...args]: string[], cwd = project, env: NodeJS.ProcessEnv = {}) =>
    spawn(command, args, {
      cwd,
      env: { ...session.env, ...env },
      stdio: 'ignore',
      detached: true,
    });
  return {
    timeToTree: (start: () => ChildProcess) => timeTo(isTreeDrawn, start),
    timeToPage: (start: () => ChildProcess) => timeTo(async () => (await middle()) === PAGE_COLOUR, start),
    /** As a user does it. */
    startOrvo: (profile: string) => () => run(['npm', 'start'], project, { ORVO_DEV_PROFILE: profile }),
    startChromium: () => run(chromium),
    /** What no program that is started in this way can do without. */
    startBareProject: () => run(['npm', 'start'], bareProject),
    stop() {
      server.close();
      x.close();
    },
  };
}

/** Its `npm start` has Node.js start the browser, and does nothing else. */
function makeBareProject(folder: string, [program, ...args]: string[]): void {
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    path.join(folder, 'package.json'),
    '{ "type": "module", "scripts": { "start": "node start.js" } }',
  );
  const start = `spawn(${JSON.stringify(program)}, ${JSON.stringify(args)}, { stdio: 'ignore' });`;
  writeFileSync(path.join(folder, 'start.js'), `import { spawn } from 'node:child_process';\n${start}\n`);
}

/** As Ctrl+C does in a terminal. */
export async function end(child: ChildProcess): Promise<void> {
  const ended = once(child, 'exit');
  process.kill(-(child.pid as number), 'SIGINT');
  await ended;
}

/** Debian's `chromium` is a script that starts this program; its own time is nobody's window. */
function chromiumProgram(): string {
  const program = '/usr/lib/chromium/chromium';
  return existsSync(program) ? program : 'chromium';
}
