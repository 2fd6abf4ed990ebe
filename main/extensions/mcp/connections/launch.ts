import { homedir } from 'node:os';
import { getLoginShellNetworkEnv, getLoginShellPath } from '#main/foundation/process/login-shell.ts';
import type { ProgramLaunch } from './program-transport.ts';

type Variables = Readonly<Record<string, string>>;

/** All that programs get of Orvo's own environment, which may hold what is none of their business. */
const BASIC = ['HOME', 'LOGNAME', 'PATH', 'SHELL', 'TERM', 'USER'];
const BASIC_ON_WINDOWS = [
  'APPDATA',
  'HOMEDRIVE',
  'HOMEPATH',
  'LOCALAPPDATA',
  'PATH',
  'PROCESSOR_ARCHITECTURE',
  'SYSTEMDRIVE',
  'SYSTEMROOT',
  'TEMP',
  'USERNAME',
  'USERPROFILE',
];

/** `env` with the basic variables that it doesn't set. */
export function withBasicVariables(
  env: Variables,
  platform: NodeJS.Platform = process.platform,
  own: NodeJS.ProcessEnv = process.env,
): Record<string, string> {
  const basic = (platform === 'win32' ? BASIC_ON_WINDOWS : BASIC).flatMap((name) => {
    const value = own[name];
    // The functions of a shell look so.
    return value === undefined || value.startsWith('()') ? [] : [[name, value] as const];
  });
  return { ...Object.fromEntries(basic), ...env };
}

export interface Command {
  command: string;
  args: readonly string[];
  env: Variables;
  cwd?: string | undefined;
}

/** A command as the user's own terminal would run it. */
export async function resolveStdioLaunch(command: Command): Promise<ProgramLaunch> {
  const path = await getLoginShellPath();
  // What it downloads at its first start has to come through the proxy.
  const env = { ...(await getLoginShellNetworkEnv()), ...(path && { PATH: path }), ...command.env };
  const args = command.args.map(fromHome);
  return {
    ...runnable({ command: fromHome(command.command), args }),
    kind: 'MCP server',
    env: withBasicVariables(env),
    cwd: command.cwd && fromHome(command.cwd),
  };
}

/** In a terminal it is the shell that knows what "~/notes" is. */
const fromHome = (text: string) => text.replace(/^~(?=\/|$)/, homedir());

/** There, most commands of the kind of `npx` are scripts, which only its shell finds. */
export function runnable(
  { command, args }: Pick<Command, 'command' | 'args'>,
  platform: NodeJS.Platform = process.platform,
): Pick<Command, 'command' | 'args'> {
  const isBare = !/[\\/]/.test(command);
  if (platform !== 'win32' || !isBare || /\.exe$/i.test(command)) return { command, args };
  return { command: 'cmd.exe', args: ['/c', command, ...args] };
}
