import { realpath } from 'node:fs/promises';
import path from 'node:path';
import { getLoginShellProgramEnv } from '#main/foundation/process/login-shell.ts';
import { runProgram, runToExit } from '#main/foundation/process/run-program.ts';
import { findCliTool } from '#shared/chat/tools/built-in-programs.ts';
import { isNeverRunCli } from './never-run.ts';

/** Where a program is that a chat may run. Fails in words for the model. */
export async function locateProgram(program: string): Promise<string> {
  const isBuiltIn = findCliTool(program) !== undefined;
  if (!isBuiltIn && isNeverRunCli(program)) throw new Error(neverRuns(program));
  const found = await findProgram(program);
  if (!found) {
    throw new Error(
      `${program} is not installed on this computer. Don't try it again; use another route if one fits: a connected tool, the MCP marketplace, or callApi with an API key.`,
    );
  }
  if (isBuiltIn) return found;
  // Links give programs other names: "sh" is "dash".
  const file = await realpath(found).catch(() => found);
  if (isNeverRunCli(file)) throw new Error(neverRuns(program));
  if (await isPartOfSystem([found, file])) {
    throw new Error(
      `${program} is part of the operating system (${file}), not a CLI the user installed, so chat doesn't run it.`,
    );
  }
  return found;
}

const neverRuns = (program: string) =>
  `${program} never runs from chat, because it can run anything or can't be undone. Don't try it again; use another route, or tell the user how to do it in their own terminal.`;

const isWindows = process.platform === 'win32';

/** Where the user's own shell finds it. */
async function findProgram(program: string): Promise<string | undefined> {
  const env = await getLoginShellProgramEnv();
  const output = await runProgram(isWindows ? 'where' : 'which', [program], { env }).catch(() => '');
  const lines = output.split('\n').map((line) => line.trim());
  // There, scripts need an interpreter.
  return (isWindows ? lines.find((line) => /\.exe$/i.test(line)) : lines[0]) || undefined;
}

/** Folders that hold nothing else. */
const SYSTEM_FOLDERS: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  darwin: ['/bin', '/sbin', '/usr/bin', '/usr/sbin', '/System'],
  win32: [process.env.SystemRoot ?? 'C:\\Windows'],
};

async function isPartOfSystem(files: readonly string[]): Promise<boolean> {
  const folders = SYSTEM_FOLDERS[process.platform];
  if (!folders) return isInBasePackage(files);
  return files.some((file) => folders.some((folder) => !path.relative(folder, file).startsWith('..')));
}

/** What every installation has; all that the user adds is "optional", though it lies in the same folder. */
const BASE_PRIORITIES: ReadonlySet<string> = new Set(['required', 'important', 'standard']);

/** On other systems than Debian and its kin nobody can tell, and the user, who is asked each time, decides. */
async function isInBasePackage(files: readonly string[]): Promise<boolean> {
  // Packages may still know a file by its place from before "/bin" became a link.
  const places = new Set(files.flatMap((file) => [file, file.replace(/^\/usr(?=\/s?bin\/)/, '')]));
  const owners = await askDpkg(['-S', ...places]);
  const packages = owners.flatMap((line) => /^(?!diversion )([^/]+): \//.exec(line)?.[1]?.split(', ') ?? []);
  if (packages.length === 0) return false;
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the program fills it in
  const priorities = await askDpkg(['-W', '-f', '${Priority}\\n', ...packages]);
  return priorities.some((priority) => BASE_PRIORITIES.has(priority));
}

/** It answers what it knows, and fails when that isn't all. */
async function askDpkg(args: readonly string[]): Promise<string[]> {
  const { stdout } = await runToExit('dpkg-query', args).catch(() => ({ stdout: '' }));
  return stdout.split('\n').filter(Boolean);
}
