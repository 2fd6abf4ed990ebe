import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import type { DesktopSession } from '../tests/desktop-session.ts';

/** Measures how soon a program shows its first window: Orvo, and beside it a Chromium with an empty page. */
export async function watchFirstWindow(session: DesktopSession) {
  const x = await connectX11(session.display);

  /** What a part of the screen shows, four bytes a pixel. */
  async function look(left: number, top: number, width: number, height: number): Promise<Buffer> {
    const image = await x.ask<{ data: Buffer }>((answer) =>
      x.client.GetImage(2, x.root, left, top, width, height, 0xffffff, answer),
    );
    return image?.data ?? Buffer.alloc(4);
  }

  /** The middle of the screen, where every window here opens; black as long as there is none. */
  const isDrawn = async () => (await look(640, 300, 1, 1)).readUIntLE(0, 3) !== 0;

  /** In the sidebar, two rows of names: dark letters on a light ground. */
  async function isTreeDrawn(): Promise<boolean> {
    const greens = [...(await look(240, 340, 80, 60)).filter((_value, index) => index % 4 === 1)];
    const light = greens.filter((green) => green > 200).length;
    return light > greens.length / 2 && greens.filter((green) => green < 90).length > 40;
  }

  async function timeToWindow(
    start: () => ChildProcess,
    isThere = isDrawn,
  ): Promise<{ time: number; child: ChildProcess }> {
    while (await isDrawn()) await sleep(50);
    const started = performance.now();
    const child = start();
    while (!(await isThere())) {
      if (child.exitCode !== null) throw new Error(`${child.spawnfile} ended without a window`);
      await sleep(2);
    }
    return { time: performance.now() - started, child };
  }

  const run = (command: string, args: string[]) => () =>
    spawn(command, args, { env: session.env, stdio: 'ignore' });
  const entry = path.resolve(import.meta.dirname, '../main/entry.js');
  return {
    timeToWindow,
    timeToTree: (start: () => ChildProcess) => timeToWindow(start, isTreeDrawn),
    startOrvo: run(process.execPath, ['--disable-warning=ExperimentalWarning', entry]),
    startChromium: run(chromiumProgram(), [
      `--user-data-dir=${path.join(session.folder, 'empty-chromium')}`,
      '--app=data:text/html,',
      '--window-size=900,670',
      '--window-position=190,65',
      '--no-first-run',
      // As root Chromium needs the first, and the second hides the warning of it.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ]),
    stop: () => x.close(),
  };
}

export async function end(child: ChildProcess): Promise<void> {
  const ended = once(child, 'exit');
  child.kill();
  await ended;
}

/** Debian's `chromium` is a script that starts this program; its own time is nobody's window. */
function chromiumProgram(): string {
  const program = '/usr/lib/chromium/chromium';
  return existsSync(program) ? program : 'chromium';
}
