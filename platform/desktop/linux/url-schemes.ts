import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Which program opens the addresses of a scheme: `.desktop` entries, chosen through `xdg-mime`. */

const run = promisify(execFile);
const TOOL_TIMEOUT_MS = 10_000;

export interface HandlerEntry {
  name: string;
  /** Program and arguments; the address follows as the last argument. */
  command: readonly string[];
  icon: string;
}

export async function registerUrlScheme(scheme: string, entry: HandlerEntry): Promise<boolean> {
  if (!isScheme(scheme)) return false;
  const file = entryFile(scheme);
  const folder = applicationsFolder();
  try {
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, launcherFile(scheme)), launcher(entry.command), { mode: 0o755 });
    await writeFile(join(folder, file), desktopEntry(scheme, entry));
    await refreshDatabase();
    await run('xdg-mime', ['default', file, mimeType(scheme)], { timeout: TOOL_TIMEOUT_MS });
    return (await handlerOf(scheme)) === file;
  } catch (error) {
    console.warn(`[Desktop] ${scheme}: addresses could not be registered:`, (error as Error).message);
    return false;
  }
}

export async function hasHandler(scheme: string): Promise<boolean> {
  return isScheme(scheme) && (await handlerOf(scheme)) !== '';
}

async function handlerOf(scheme: string): Promise<string> {
  try {
    const { stdout } = await run('xdg-mime', ['query', 'default', mimeType(scheme)], {
      timeout: TOOL_TIMEOUT_MS,
    });
    return stdout.trim();
  } catch {
    return '';
  }
}

/** File managers and browsers look schemes up in a cache; where the tool is missing they read the entries. */
async function refreshDatabase(): Promise<void> {
  await run('update-desktop-database', [applicationsFolder()], { timeout: TOOL_TIMEOUT_MS }).catch(() => {});
}

function applicationsFolder(): string {
  const data = process.env.XDG_DATA_HOME;
  return join(data?.startsWith('/') ? data : join(homedir(), '.local/share'), 'applications');
}

const isScheme = (scheme: string) => /^[a-z][a-z0-9+.-]*$/.test(scheme);
const entryFile = (scheme: string) => `orvo-opens-${scheme}.desktop`;
const launcherFile = (scheme: string) => `orvo-opens-${scheme}.sh`;
const mimeType = (scheme: string) => `x-scheme-handler/${scheme}`;

function desktopEntry(scheme: string, entry: HandlerEntry): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${entry.name}`,
    `Icon=${escapeValue(entry.icon)}`,
    `Exec=${plainOrQuoted(join(applicationsFolder(), launcherFile(scheme)))} %u`,
    'NoDisplay=true',
    'Terminal=false',
    `MimeType=${mimeType(scheme)};`,
    '',
  ].join('\n');
}

/**
 * Paths with blanks stand in this script and not in the entry: outside the large desktops `xdg-open` takes an entry's
 * command apart at every blank, quoted or not.
 */
function launcher(command: readonly string[]): string {
  const quoted = command.map((part) => `'${part.replaceAll("'", `'\\''`)}'`);
  return `#!/bin/sh\nexec ${quoted.join(' ')} "$@"\n`;
}

function plainOrQuoted(path: string): string {
  if (/^[\w/.+:@-]+$/.test(path)) return path;
  return escapeValue(`"${path.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`);
}

function escapeValue(value: string): string {
  return value.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');
}
