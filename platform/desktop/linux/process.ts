import { mkdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Stop } from '#shared/emitter.ts';
import type { DesktopProcess } from '../desktop.ts';
import { localeFromEnvironment, preferredLanguagesFromEnvironment } from './languages.ts';

// Everything here is on the start-up path: what only some launches need is imported when they need it.

const PROGRAM_FOLDER = resolve(import.meta.dirname, '../../..');

/** A terminal that closes sends SIGHUP, a session that ends SIGTERM. */
const QUIT_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;

export function createProcess(environment: NodeJS.ProcessEnv = process.env): DesktopProcess {
  const home = environment.HOME || homedir();
  const appData = absoluteOr(environment.XDG_CONFIG_HOME, join(home, '.config'));
  // A release carries `"packaged": true` in its package.json; a checkout doesn't.
  const program = JSON.parse(readFileSync(join(PROGRAM_FOLDER, 'package.json'), 'utf8')) as {
    version: string;
    packaged?: boolean;
  };

  let userData = join(appData, 'orvo');
  let sessionData: string | null = null;
  let userFolders: Record<string, string> | null = null;
  const userFolder = (name: string, usual: string) => {
    userFolders ??= readUserFolders(join(appData, 'user-dirs.dirs'), home);
    return userFolders[name] ?? join(home, usual);
  };

  const quitListeners = new Set<(event: { hold(): void }) => void>();
  const secondInstanceListeners = new Set<(commandLine: string[], workingDirectory: string) => void>();
  // A launch may hand over its arguments before anybody listens; they wait here.
  const waitingLaunches: { commandLine: string[]; workingDirectory: string }[] = [];
  let stopAnsweringLaunches: Stop | null = null;
  let releaseLock = () => {};
  let quitting = false;
  let isLeaving = Promise.resolve(false);
  let restartArguments: string[] | null = null;

  function quit(): void {
    // The clean-up of the first request is under way and ends with an exit.
    if (quitting) return;
    quitting = true;
    // From now on a new launch waits for the lock instead of handing its arguments to a program that ends.
    stopAnsweringLaunches?.();
    let held = false;
    for (const listener of [...quitListeners]) {
      try {
        listener({
          hold() {
            held = true;
          },
        });
      } catch (error) {
        console.error('[Process] A before-quit listener failed:', error);
      }
    }
    if (!held) exit(0);
  }

  function exit(code: number): never {
    stopAnsweringLaunches?.();
    if (restartArguments) startAgain(restartArguments);
    releaseLock();
    process.exit(code);
  }

  return {
    paths: {
      home,
      appData,
      get logs() {
        return join(userData, 'logs');
      },
      resources: join(PROGRAM_FOLDER, 'resources'),
      get documents() {
        return userFolder('DOCUMENTS', 'Documents');
      },
      get desktop() {
        return userFolder('DESKTOP', 'Desktop');
      },
      get downloads() {
        return userFolder('DOWNLOAD', 'Downloads');
      },
    },
    version: program.version,
    isPackaged: program.packaged === true,
    platform: 'linux',
    locale: () => localeFromEnvironment(environment),
    preferredLanguages: () => preferredLanguagesFromEnvironment(environment),

    userData: () => userData,
    setUserData(path) {
      userData = resolve(path);
    },
    sessionData: () => sessionData ?? userData,
    setSessionData(path) {
      sessionData = resolve(path);
    },

    async takeSingleInstanceLock() {
      if (stopAnsweringLaunches) return true;
      mkdirSync(userData, { recursive: true, mode: 0o700 });
      const { takeInstanceLock, releaseInstanceLock } = await import('./instance-lock.ts');
      releaseLock = releaseInstanceLock;
      const stop = await takeInstanceLock(
        userData,
        { commandLine: process.argv, workingDirectory: process.cwd() },
        async (launch) => {
          if ((await isLeaving) || quitting) return false;
          if (secondInstanceListeners.size === 0) waitingLaunches.push(launch);
          for (const listener of [...secondInstanceListeners]) {
            listener(launch.commandLine, launch.workingDirectory);
          }
          return true;
        },
      );
      if (!stop) return false;
      stopAnsweringLaunches = stop;
      return true;
    },
    onSecondInstance(listener) {
      secondInstanceListeners.add(listener);
      for (const launch of waitingLaunches.splice(0)) listener(launch.commandLine, launch.workingDirectory);
      return () => secondInstanceListeners.delete(listener);
    },

    mayQuit(decision) {
      isLeaving = Promise.all([isLeaving, decision]).then(
        (answers) => answers.includes(true),
        () => false,
      );
    },
    quit,
    onBeforeQuit(listener) {
      if (quitListeners.size === 0) for (const signal of QUIT_SIGNALS) process.on(signal, quit);
      quitListeners.add(listener);
      return () => {
        quitListeners.delete(listener);
        if (quitListeners.size === 0) for (const signal of QUIT_SIGNALS) process.off(signal, quit);
      };
    },
    exit,
    relaunch(args) {
      restartArguments = args ?? process.argv.slice(2);
    },
  };
}

function absoluteOr(path: string | undefined, usual: string): string {
  // The XDG rules tell programs to ignore relative paths.
  return path?.startsWith('/') ? path : usual;
}

/** The user's own names for Documents, Downloads …: lines like `XDG_DOWNLOAD_DIR="$HOME/Downloads"`. */
function readUserFolders(file: string, home: string): Record<string, string> {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    return {};
  }
  const folders: Record<string, string> = {};
  for (const [, name, value] of text.matchAll(/^\s*XDG_(\w+)_DIR="((?:[^"\\]|\\.)*)"/gm)) {
    const path = value?.replace(/\\(.)/g, '$1').replace(/^\$HOME(?=\/|$)/, home);
    if (name && path?.startsWith('/')) folders[name] = path;
  }
  return folders;
}

function startAgain(args: string[]): void {
  const { spawn } = process.getBuiltinModule('node:child_process');
  const script = process.argv[1];
  // Its output goes nowhere: a closed terminal or pipe would otherwise end the new program at its first line.
  spawn(process.execPath, [...process.execArgv, ...(script ? [script] : []), ...args], {
    detached: true,
    stdio: 'ignore',
  }).unref();
}
