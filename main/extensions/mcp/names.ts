import path from 'node:path';
import { isRemote, type StoredServer } from './records.ts';

/** What a server is called until it says its own name, or the user gives it one. */

/** Programs that run others: what they run says more. */
const RUNNERS = new Set([
  'npx',
  'bunx',
  'uvx',
  'uv',
  'pipx',
  'pnpm',
  'yarn',
  'bun',
  'deno',
  'node',
  'python',
  'python3',
]);
const RUNNER_WORDS = new Set(['run', 'dlx', 'exec', 'tool', 'x']);

/** "npx -y @scope/server-files@1.2 /home" is called "server-files". */
export function nameOfCommand({ command, args }: { command: string; args: readonly string[] }): string {
  const program = lastPart(command).replace(/\.(exe|cmd|bat)$/i, '');
  if (!RUNNERS.has(program)) return program;
  const run = args.find((arg) => !arg.startsWith('-') && !RUNNER_WORDS.has(arg));
  return (run && lastPart(run).replace(/(?<=.)@.*$|\.[cm]?[jt]s$|\.py$/, '')) || program;
}

const lastPart = (text: string) => path.posix.basename(text.replaceAll('\\', '/'));

/** "https://docs.mcp.example.com/sse" is called "Example". */
export function nameOfAddress(url: string): string {
  const { hostname, host } = URL.parse(url) ?? { hostname: '', host: '' };
  const labels = hostname.split('.');
  if (labels.length < 2 || /^[\d.]+$|:/.test(hostname)) return host;
  // "example.co.uk"
  const isShared = labels.length > 2 && /^(co|com|org|net|ac|go|or)$/.test(labels.at(-2) ?? '');
  const name = labels.at(isShared ? -3 : -2) ?? host;
  return name.charAt(0).toUpperCase() + name.slice(1);
}

const nameOfServer = (server: StoredServer): string =>
  isRemote(server) ? nameOfAddress(server.url) : nameOfCommand(server.stdio);

/** Nobody has chosen it. */
export const hasDerivedName = (server: StoredServer): boolean =>
  server.name === 'MCP Server' || server.name === nameOfServer(server);
