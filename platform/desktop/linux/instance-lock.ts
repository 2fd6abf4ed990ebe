import { closeSync, constants, openSync, rmSync, truncateSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import type { Stop } from '#shared/emitter.ts';

/**
 * One running program for each user-data folder.
 *
 * The lock is an exclusive SQLite transaction on an empty file: the kernel gives it to one process only and takes
 * it back when that process ends, however it ends. A Unix socket beside it carries the arguments of later launches.
 */

export interface Launch {
  commandLine: string[];
  workingDirectory: string;
}

/** Answers whether the launch was taken on; one that wasn't tries for the lock itself. */
type OnLaunch = (launch: Launch) => Promise<boolean>;

const LOCK_FILE = 'instance.lock';
const SOCKET_FILE = 'instance.sock';

/** Longer than an ending program needs for its clean-up, so that quitting and starting at once works. */
const PATIENCE_MS = 20_000;
const RETRY_MS = 100;
const LONGEST_LAUNCH_BYTES = 4 * 1024 * 1024;

/**
 * Takes the lock and answers later launches until the returned function is called (the lock itself stays until the
 * process ends). Null when another program holds it; that one then has this launch's arguments.
 */
export async function takeInstanceLock(
  folder: string,
  launch: Launch,
  onLaunch: OnLaunch,
): Promise<Stop | null> {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    if (lock(join(folder, LOCK_FILE))) return answerLaunches(folder, onLaunch);
    // The holder may be starting (it doesn't listen yet) or ending (it doesn't any more): ask again.
    if (await handOver(folder, launch, deadline - Date.now())) return null;
    if (Date.now() >= deadline) {
      console.warn('[Process] Orvo is running but does not answer; this launch was not handed over.');
      return null;
    }
    await wait(RETRY_MS);
  }
}

// Held here for the life of the process: a collected database would let go of the lock.
const held: DatabaseSync[] = [];

/**
 * Right before the end. Node may wait for ever while it exits, when V8 is just compiling and needs memory for it: the next
 * start must not wait for that process.
 */
export function releaseInstanceLock(): void {
  for (const database of held.splice(0)) database.close();
}

function lock(file: string): boolean {
  const database = new DatabaseSync(file, { timeout: 0 });
  try {
    // Nothing is ever written, so the journal needs no file.
    database.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
  } catch (error) {
    database.close();
    const { errcode } = error as { errcode?: number };
    if (errcode === 5 /* SQLITE_BUSY */) return false;
    if (errcode !== 26 /* SQLITE_NOTADB */ && errcode !== 11 /* SQLITE_CORRUPT */) throw error;
    // Something wrote into the file. Emptied it is the lock again, also for others that try at this moment: a new file
    // in its place would give each of them a lock of its own.
    console.warn('[Process] The lock is damaged and is emptied:', file);
    truncateSync(file);
    return lock(file);
  }
  held.push(database);
  return true;
}

/**
 * The socket's path by way of the open folder: a socket address has room for 107 bytes only, and a user-data folder
 * may be longer.
 */
function withSocketPath<T>(folder: string, use: (path: string) => T): { result: T; close: Stop } {
  const descriptor = openSync(folder, constants.O_RDONLY | constants.O_DIRECTORY);
  return {
    result: use(`/proc/self/fd/${descriptor}/${SOCKET_FILE}`),
    close: () => closeSync(descriptor),
  };
}

function answerLaunches(folder: string, onLaunch: OnLaunch): Promise<Stop> {
  // Left by a program that crashed; nobody else can be listening, as the lock is ours.
  rmSync(join(folder, SOCKET_FILE), { force: true });
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    const parts: Buffer[] = [];
    let size = 0;
    socket.setTimeout(PATIENCE_MS, () => socket.destroy());
    socket.on('error', () => socket.destroy());
    socket.on('data', (part) => {
      size += part.length;
      if (size > LONGEST_LAUNCH_BYTES) socket.destroy();
      else parts.push(part);
    });
    socket.on('end', async () => {
      const launch = readLaunch(Buffer.concat(parts).toString('utf8'));
      socket.end(launch && (await onLaunch(launch)) ? 'ok' : 'refused');
    });
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    const { close } = withSocketPath(folder, (path) => listenPrivately(server, path));
    server.once('listening', () => {
      // The lock and its socket never keep the program alive.
      server.unref();
      let open = true;
      resolve(() => {
        if (!open) return;
        open = false;
        // Closing removes the socket's file, by the path through the descriptor.
        server.close();
        close();
      });
    });
  });
}

/** The file gets its rights as the socket is bound, at once: only this user may connect. */
function listenPrivately(server: Server, path: string): void {
  const usual = process.umask(0o177);
  try {
    server.listen(path);
  } finally {
    process.umask(usual);
  }
}

function readLaunch(text: string): Launch | null {
  try {
    const launch = JSON.parse(text) as Partial<Launch> | null;
    if (!Array.isArray(launch?.commandLine) || typeof launch.workingDirectory !== 'string') return null;
    return { commandLine: launch.commandLine.map(String), workingDirectory: launch.workingDirectory };
  } catch {
    return null;
  }
}

async function handOver(folder: string, launch: Launch, timeoutMs: number): Promise<boolean> {
  const { result: socket, close } = withSocketPath(folder, (path) => connect({ path, allowHalfOpen: true }));
  try {
    return await new Promise<boolean>((resolve) => {
      let answer = '';
      socket.setTimeout(Math.max(timeoutMs, 1), () => resolve(false));
      socket.on('error', () => resolve(false));
      socket.on('data', (part) => {
        answer += part.toString('utf8');
      });
      socket.on('end', () => resolve(answer === 'ok'));
      socket.end(JSON.stringify(launch));
    });
  } finally {
    socket.destroy();
    close();
  }
}
