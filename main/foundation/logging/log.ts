import { closeSync, existsSync, fstatSync, mkdirSync, openSync, renameSync, writeSync } from 'node:fs';
import path from 'node:path';
import { inspect } from 'node:util';
import { LOG_FILE_BYTES } from '../constants.ts';
import { redactLogCredentials } from './redaction.ts';

type Level = 'debug' | 'info' | 'warn' | 'error';

const LEVELS = { debug: 'debug', log: 'info', info: 'info', warn: 'warn', error: 'error' } as const;

interface LogFile {
  readonly path: string;
  descriptor: number;
  size: number;
}

const terminal = { ...console };
let isInstalled = false;
let showsInTerminal = true;
let isTerminalGone = false;
let file: LogFile | null = null;

/** Getters and inspection hooks of logged objects are other people's code; they don't run here. */
function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return inspect(value, { depth: 6, customInspect: false, getters: false });
}

/** Writes one line to wherever the log goes now. */
export function writeLog(level: Level, values: readonly unknown[]): void {
  const text = values.map((value) => redactLogCredentials(textOf(value))).join(' ');
  if (showsInTerminal && !isTerminalGone) terminal[level](text);
  if (!file || level === 'debug') return;
  const time = new Date().toISOString().replace('T', ' ').replace('Z', '');
  const line = Buffer.from(`[${time}] [${level}] ${text}\n`);
  try {
    if (file.size + line.length > LOG_FILE_BYTES) rotate(file);
    writeSync(file.descriptor, line);
    file.size += line.length;
  } catch {
    // A full disk must not stop the program from saying so elsewhere.
  }
}

/** From now on nothing is logged before its credentials were taken out. */
export function installLogRedaction(): void {
  if (isInstalled) return;
  isInstalled = true;
  for (const stream of [process.stdout, process.stderr]) {
    // The terminal was closed, and Orvo goes on without it. Said there, this failure would cause itself again.
    stream.on('error', () => {
      isTerminalGone = true;
    });
  }
  for (const [method, level] of Object.entries(LEVELS)) {
    console[method as keyof typeof LEVELS] = (...values: unknown[]) => writeLog(level, values);
  }
}

/** The log goes on in `main.log`; the one before stays beside it as `main.old.log`. */
export function startLogFile(folder: string, options: { showInTerminal: boolean }): void {
  showsInTerminal = options.showInTerminal;
  if (file) return;
  const place = path.join(folder, 'main.log');
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const descriptor = openSync(place, 'a', 0o600);
    file = { path: place, descriptor, size: fstatSync(descriptor).size };
  } catch (error) {
    console.error('[Log] The log file could not be opened:', error);
  }
}

/**
 * The old file is closed once there is a new one. Otherwise, where none can be made, the next line would close it again,
 * and with it whatever file has got its number meanwhile.
 */
function rotate(full: LogFile): void {
  // The user may have deleted it.
  mkdirSync(path.dirname(full.path), { recursive: true, mode: 0o700 });
  if (existsSync(full.path)) renameSync(full.path, full.path.replace(/\.log$/, '.old.log'));
  const descriptor = openSync(full.path, 'a', 0o600);
  closeSync(full.descriptor);
  full.descriptor = descriptor;
  full.size = 0;
}
