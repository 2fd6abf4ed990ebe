import { runProgram } from './run-program.ts';

/**
 * Programs that the user has installed are found where the user's own shell finds them. A desktop starts Orvo without
 * what the shell's start files set.
 */

type Variables = Readonly<Record<string, string>>;

const TIME_LIMIT_MS = 5000;
/** Long enough for one start of a program to ask once, short enough to notice what the user installs. */
const LIFETIME_MS = 60_000;

const NETWORK_VARIABLE = /^((https?|all|no|ftp)_proxy|ssl_cert_(file|dir)|node_extra_ca_certs)$/i;

let lastRead: { at: number; variables: Promise<Variables | undefined> } | null = null;

export async function getLoginShellPath(): Promise<string | undefined> {
  return (await recentVariables())?.PATH;
}

/** Proxies and certificates, for a program that Orvo starts. */
export async function getLoginShellNetworkEnv(): Promise<Variables> {
  const variables = Object.entries((await recentVariables()) ?? {});
  return Object.fromEntries(variables.filter(([name]) => NETWORK_VARIABLE.test(name)));
}

/** Orvo's own environment, as the user's shell would have it. */
export async function getLoginShellProgramEnv(): Promise<NodeJS.ProcessEnv> {
  const PATH = await getLoginShellPath();
  return { ...process.env, ...(await getLoginShellNetworkEnv()), ...(PATH && { PATH }) };
}

function recentVariables(): Promise<Variables | undefined> {
  // There, every program has the user's environment.
  if (process.platform === 'win32') return Promise.resolve(undefined);
  if (!lastRead || Date.now() - lastRead.at >= LIFETIME_MS) {
    lastRead = { at: Date.now(), variables: readLoginShellEnv() };
  }
  return lastRead.variables;
}

export async function readLoginShellEnv(): Promise<Variables | undefined> {
  try {
    const shell = process.env.SHELL || '/bin/zsh';
    return parseLoginShellEnv(await runProgram(shell, ['-ilc', 'env'], { timeoutMs: TIME_LIMIT_MS }));
  } catch (error) {
    console.warn('[MCP] Failed to read login shell env:', (error as Error).message);
    return undefined;
  }
}

/** Start files may print lines of their own, and values may have several lines. */
export function parseLoginShellEnv(output: string): Variables {
  const variables: Record<string, string> = {};
  let last: string | undefined;
  for (const line of output.replace(/\n$/, '').split('\n')) {
    const [, name, value = ''] = /^([^\s=]+)=(.*)$/s.exec(line) ?? [];
    if (name !== undefined) {
      variables[name] = value;
      last = name;
    } else if (last !== undefined) variables[last] += `\n${line}`;
  }
  return variables;
}
