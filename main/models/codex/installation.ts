import { existsSync } from 'node:fs';
import { getLoginShellPath, getLoginShellProgramEnv } from '#main/foundation/process/login-shell.ts';
import { runProgram } from '#main/foundation/process/run-program.ts';
import { CODEX_UPDATE_TIMEOUT_MS } from '../constants.ts';

/** The Codex program is the user's own: it is found where their shell finds it, and brings its own updates. */

export interface CodexCommand {
  readonly executable: string;
  /** They come before Orvo's own. */
  readonly prefixArgs: readonly string[];
}

export interface CodexInstall {
  installed: boolean;
  /** Null when the program doesn't tell. */
  version: string | null;
}

let found: CodexCommand | null = null;
let lookup: Promise<CodexCommand | null> | null = null;

/** What isn't there is looked for again: the user may just be installing it, or have moved on to another Node.js. */
export async function resolveCodexBinary(): Promise<CodexCommand | null> {
  if (found && (process.platform === 'win32' || existsSync(found.executable))) return found;
  lookup ??= findCommand().finally(() => {
    lookup = null;
  });
  found = await lookup;
  return found;
}

async function findCommand(): Promise<CodexCommand | null> {
  const isWindows = process.platform === 'win32';
  const PATH = await getLoginShellPath();
  const env = { ...process.env, ...(PATH && { PATH }) };
  const output = await runProgram(isWindows ? 'where' : 'which', ['codex'], { env }).catch(() => '');
  const executable = output.split('\n', 1)[0]?.trim();
  if (!executable) return null;
  // There it is a script, which only the command interpreter can run.
  if (isWindows)
    return { executable: process.env.ComSpec || 'cmd.exe', prefixArgs: ['/d', '/s', '/c', 'codex'] };
  return { executable, prefixArgs: [] };
}

export async function detectCodexInstall(): Promise<CodexInstall> {
  const command = await resolveCodexBinary();
  if (!command) return { installed: false, version: null };
  const version = await runCodex(command, '--version').catch(() => '');
  return { installed: true, version: version.trim() || null };
}

export async function updateCodexInstall(): Promise<void> {
  const command = await resolveCodexBinary();
  if (!command) throw new Error('Codex CLI not found.');
  await runCodex(command, 'update', CODEX_UPDATE_TIMEOUT_MS);
}

async function runCodex(
  { executable, prefixArgs }: CodexCommand,
  argument: string,
  timeoutMs?: number,
): Promise<string> {
  const env = await getLoginShellProgramEnv();
  return runProgram(executable, [...prefixArgs, argument], { env, ...(timeoutMs && { timeoutMs }) });
}
