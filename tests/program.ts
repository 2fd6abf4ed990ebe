import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import type { Api } from '#bridge/client/api.ts';
import { DEBUGGING_ARGUMENT } from '#main/shell/constants.ts';
import type { DesktopSession } from './desktop-session.ts';

declare global {
  interface Window {
    api: Api;
    __orvoBootstrap: { theme: string; platform: string };
  }
}

const root = path.resolve(import.meta.dirname, '..');
const START_TIMEOUT_MS = 60_000;

export interface Program {
  /**
   * The main window's page, with all that Playwright can do to it but `reload`, which Orvo takes for a request to
   * close: `TestedProgram.reload` does it.
   */
  readonly page: Page;
  /** Every page that the program shows, windows beside the main one included. */
  pages(): Page[];
  readonly userData: string;
  readonly pid: number;
  /** What the core has logged so far. */
  log(): string;
  /** Ends it as a user's session does, and answers the exit code. */
  quit(): Promise<number | null>;
  /** Ends it as a crash or a power cut does. */
  kill(): Promise<void>;
  /** The exit code, once it ends by itself. */
  readonly ended: Promise<number | null>;
}

/** Where a program that starts with these variables keeps its user data. */
export const userDataOf = (env: NodeJS.ProcessEnv): string =>
  path.join(env.XDG_CONFIG_HOME ?? '', 'orvo-dev', env.ORVO_DEV_PROFILE ?? 'default');

/** Leads an Orvo that hasn't started yet to a test's own services, and answers where its user data is. */
export function writeServices(session: DesktopSession, services: object, profile?: string): string {
  const userData = userDataOf({ ...session.env, ORVO_DEV_PROFILE: profile });
  mkdirSync(userData, { recursive: true });
  writeFileSync(path.join(userData, 'storage-services.json'), JSON.stringify(services));
  return userData;
}

/** What would cover the window of a program that was never used: the first steps, and the cards that come once. */
function endOnboarding(userData: string): void {
  addSettings(userData, 'onboarding', { isComplete: true });
  addSettings(userData, 'settings', { recordingShortcutIntroSeen: true, agentAppsIntroSeen: true });
}

/** Beside those that are stored. */
function addSettings(userData: string, name: string, values: object): void {
  const file = path.join(userData, `storage-${name}.json`);
  const stored = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
  if (Object.keys(values).every((key) => key in stored)) return;
  mkdirSync(userData, { recursive: true });
  writeFileSync(file, JSON.stringify({ ...values, ...stored }));
}

export interface ProgramOptions {
  /** What runs, from the project's folder; what `npm start` runs when absent. */
  entry?: string;
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** Begins with the first steps, which else are behind. */
  isFirstUse?: boolean | undefined;
}

export interface Launch {
  readonly child: ChildProcess;
  readonly ended: Promise<number | null>;
  log(): string;
}

/** Starts Orvo in a desktop session of the test's own, without waiting for a window. */
export function launchProgram(
  session: DesktopSession,
  { entry = 'scripts/start.ts', args = [], env = {}, isFirstUse = false }: ProgramOptions = {},
): Launch {
  if (!isFirstUse) endOnboarding(userDataOf({ ...session.env, ...env }));
  // As `npm start` does: the start collects less rubbish, which saves a sixth of the core's work.
  const node = ['--disable-warning=ExperimentalWarning', '--max-semi-space-size=16', path.join(root, entry)];
  const child = spawn(process.execPath, [...node, DEBUGGING_ARGUMENT, ...args], {
    env: { ...session.env, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
    // A process group of its own, as a terminal gives it.
    detached: true,
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => (output += chunk));
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  return { child, ended, log: () => output };
}

/** Starts Orvo and waits until its main window is shown. The interface must be built; `npm test` does that. */
export async function startProgram(session: DesktopSession, options?: ProgramOptions): Promise<Program> {
  const userData = userDataOf({ ...session.env, ...options?.env });
  const portFile = path.join(userData, 'browser', 'DevToolsActivePort');
  // A killed browser leaves its file behind.
  rmSync(portFile, { force: true });

  const { child, ended, log } = launchProgram(session, options);
  let browser: Browser | undefined;
  const kill = async () => {
    child.kill('SIGKILL');
    await ended;
    await browser?.close().catch(() => {});
  };
  try {
    const deadline = Date.now() + START_TIMEOUT_MS;
    while (!log().includes('[MainWindow] shown')) {
      if (child.exitCode !== null) throw new Error(`Orvo ended with code ${child.exitCode}`);
      if (Date.now() > deadline) throw new Error('Orvo shows no window');
      await sleep(20);
    }
    const [port, address] = readFileSync(portFile, 'utf8').split('\n');
    // Playwright's own defaults would take the downloads away from Orvo.
    browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${address}`, { noDefaults: true });
    // Playwright would answer for the user when a page asks whether it may be left; that is the core's to answer.
    for (const context of browser.contexts()) context.on('dialog', () => {});
    const pages = () => (browser as Browser).contexts().flatMap((context) => context.pages());
    const page = pages().find((one) => new URL(one.url()).host === 'orvo.localhost');
    if (!page) throw new Error('Orvo shows another page than its own');
    // A busy machine shows the window before its page has run.
    await page.waitForFunction(() => 'api' in window && document.getElementById('root')?.hasChildNodes());
    return {
      page,
      pages,
      userData,
      pid: child.pid as number,
      log,
      async quit() {
        child.kill('SIGTERM');
        const code = await ended;
        await browser?.close().catch(() => {});
        return code;
      },
      kill,
      ended,
    };
  } catch (error) {
    await kill();
    throw new Error(`${(error as Error).message}. Its log:\n${log()}`, { cause: error });
  }
}
