import path from 'node:path';
import type { McpServerEntry } from '#bridge/contract/agent-connections.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';

/** How other programs start Orvo's command-line tool. */
export interface OrvoCommand {
  /** What agents type. */
  readonly cliPath: string;
  /** What runs the script where there is no shell. */
  readonly executable: string;
  readonly scriptPath: string;
  readonly userData: string;
}

export function orvoCommand(program: Pick<DesktopProcess, 'paths' | 'platform' | 'userData'>): OrvoCommand {
  const folder = path.join(program.paths.resources, 'cli');
  const isWindows = program.platform === 'win32';
  const cliPath = path.join(folder, isWindows ? 'orvo.exe' : 'orvo');
  return {
    // Every shell there takes these slashes; to some the others are escapes.
    cliPath: isWindows ? cliPath.replaceAll('\\', '/') : cliPath,
    executable: process.execPath,
    scriptPath: path.join(folder, 'orvo.js'),
    userData: program.userData(),
  };
}

/** Of the first argument of a server that is Orvo's, wherever it is or was installed. */
export const OWN_MCP_SCRIPT = /[\\/]cli[\\/]orvo\.js$/;

/** Programs start it with few variables, which don't tell where the user's data is. */
export function orvoMcpServer({ executable, scriptPath, userData }: OrvoCommand): McpServerEntry {
  return { command: executable, args: [scriptPath, 'mcp', '--user-data', userData] };
}
