import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

export interface DesktopSession {
  /** `:NN` */
  readonly display: string;
  /** A temporary folder with the session's home and XDG folders; gone after `stop`. */
  readonly folder: string;
  /** What a program started into the session needs; this process has it too until `stop`. */
  readonly env: NodeJS.ProcessEnv;
  /** Starts a program that ends with the session at the latest. */
  start(command: string, args?: string[]): ChildProcess;
  /** Installs a program of the test's own, which comes before the machine's one of the same name. */
  install(name: string, script: string): void;
  /** File dialogs answer with these files from now on, without being seen; the real ones have tests of their own. */
  chooseFiles(...files: string[]): void;
  stop(): Promise<void>;
}

export interface DesktopSessionOptions {
  size?: `${number}x${number}`;
  /** Off: a bare X server, on which nobody manages windows. */
  windowManager?: boolean;
  /** Off: no message bus, so neither tray nor notifications. */
  bus?: boolean;
  /** It stands beside the one that this process works in, whose variables stay. */
  isSecond?: boolean;
}

/**
 * A desktop of the test's own: X server on a free display, window manager, message bus, home folder. The variables
 * of this process are set to it, so that code under test which reads `DISPLAY` or `XDG_CONFIG_HOME` finds it.
 */
export async function startDesktopSession(options: DesktopSessionOptions = {}): Promise<DesktopSession> {
  const { size = '1280x800', windowManager = true, bus = true, isSecond = false } = options;
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-desktop-'));
  const before = { ...process.env };
  const env = { ...process.env };
  const children: ChildProcess[] = [];

  const start = (command: string, args?: string[]): ChildProcess => {
    const child = startServer(command, args, env);
    children.push(child);
    return child;
  };

  const stop = async () => {
    for (const child of children.reverse()) await endProcess(child);
    if (!isSecond) setVariables(before);
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  };

  try {
    for (const name of ['WAYLAND_DISPLAY', 'XDG_CURRENT_DESKTOP', 'XAUTHORITY']) delete env[name];
    const folders = {
      HOME: 'home',
      XDG_CONFIG_HOME: 'config',
      XDG_DATA_HOME: 'data',
      XDG_STATE_HOME: 'state',
      XDG_CACHE_HOME: 'cache',
      XDG_RUNTIME_DIR: 'run',
    };
    for (const [name, place] of Object.entries(folders)) {
      const full = path.join(folder, place);
      mkdirSync(full, { mode: 0o700 });
      env[name] = full;
    }
    const programs = path.join(folder, 'programs');
    mkdirSync(programs);
    env.PATH = `${programs}${path.delimiter}${env.PATH}`;

    const server = start('Xvfb', ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp']);
    const display = `:${await firstLine(server)}`;
    env.DISPLAY = display;

    if (bus) {
      const daemon = startBus(folder, env);
      children.push(daemon);
      env.DBUS_SESSION_BUS_ADDRESS = await firstLine(daemon);
    } else {
      // Without an address libraries would start a bus by themselves.
      env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nonexistent';
    }
    if (windowManager) {
      start('openbox', ['--sm-disable']);
      await windowManagerIsThere(display);
    }
    if (!isSecond) setVariables(env);
    const install = (name: string, script: string) =>
      writeFileSync(path.join(programs, name), script, { mode: 0o755 });
    const chooseFiles = (...files: string[]) => install('zenity', `#!/bin/sh\necho '${files.join('//')}'\n`);
    return { display, folder, env, start, install, chooseFiles, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}

function setVariables(wanted: NodeJS.ProcessEnv): void {
  for (const name of Object.keys(process.env)) if (!(name in wanted)) delete process.env[name];
  Object.assign(process.env, wanted);
}

/** Ends with this process at the latest, even when that is killed. Descriptor 3 is for what `firstLine` reads. */
export function startServer(command: string, args: string[] = [], env = process.env): ChildProcess {
  const child = spawn('setpriv', ['--pdeathsig', 'TERM', '--', command, ...args], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    env,
  });
  child.on('error', (error) => console.error(`[Test] ${command}:`, error));
  return child;
}

/**
 * A message bus that says its address in its first line. The usual one would start what is installed on this machine,
 * such as a notification service, in the middle of a test that has its own.
 */
export function startBus(folder: string, env: NodeJS.ProcessEnv): ChildProcess {
  const configuration = path.join(folder, 'bus.conf');
  writeFileSync(
    configuration,
    `<!DOCTYPE busconfig PUBLIC "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
      "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
    <busconfig>
      <type>session</type>
      <listen>unix:tmpdir=/tmp</listen>
      <auth>EXTERNAL</auth>
      <policy context="default">
        <allow send_destination="*" eavesdrop="true"/>
        <allow eavesdrop="true"/>
        <allow own="*"/>
      </policy>
    </busconfig>`,
  );
  return startServer('dbus-daemon', [`--config-file=${configuration}`, '--nofork', '--print-address=3'], env);
}

export async function endProcess(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null || child.pid === undefined) return;
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  child.kill('SIGTERM');
  await Promise.race([ended, sleep(3000, undefined, { ref: false })]);
  if (child.exitCode !== null || child.signalCode !== null) return;
  child.kill('SIGKILL');
  await ended;
}

/** What a server writes to its descriptor 3 once it is ready. */
export function firstLine(child: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = '';
    child.once('exit', (code) =>
      reject(new Error(`${child.spawnfile} ended with code ${code} at its start`)),
    );
    child.stdio[3]?.on('data', (chunk: Buffer) => {
      text += chunk.toString();
      if (text.includes('\n')) resolve(text.slice(0, text.indexOf('\n')).trim());
    });
  });
}

async function windowManagerIsThere(display: string): Promise<void> {
  const { connectX11 } = await import('#platform/desktop/linux/x11.ts');
  const x = await connectX11(display);
  try {
    for (let attempt = 0; attempt < 1200; attempt++) {
      // It says its name earlier, but then still overhears windows that want to be shown.
      if (await x.property(x.root, '_NET_CLIENT_LIST')) return;
      await sleep(25);
    }
    throw new Error('No window manager after 30 s');
  } finally {
    x.close();
  }
}

/** The processes of the browsers that keep their data below a folder, each browser's own before those of its helpers. */
export function browsersBelow(folder: string): number[] {
  const browsers: number[] = [];
  const helpers: number[] = [];
  for (const entry of readdirSync('/proc')) {
    try {
      const command = readFileSync(path.join('/proc', entry, 'cmdline'), 'utf8');
      // Numbers say nothing of who was first: the system begins anew when it has used them up.
      if (command.includes(`--user-data-dir=${folder}`))
        (command.includes('--type=') ? helpers : browsers).push(Number(entry));
    } catch {
      // No process, or one that has just ended.
    }
  }
  return [...browsers, ...helpers];
}
