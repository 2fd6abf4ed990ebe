import { accessSync, constants, existsSync } from 'node:fs';
import path from 'node:path';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import type { AgentApp } from '#shared/agent-apps.ts';

/** Where the programs of other makers keep their settings. */
export interface AgentFolders {
  readonly home: string;
  readonly apps: Readonly<Record<AgentApp, string>>;
}

export function agentAppFolders(
  { paths }: Pick<DesktopProcess, 'paths'>,
  environment: NodeJS.ProcessEnv = process.env,
): AgentFolders {
  const { home, appData } = paths;
  return {
    home,
    apps: {
      'claude-code': environment.CLAUDE_CONFIG_DIR || path.join(home, '.claude'),
      codex: environment.CODEX_HOME || path.join(home, '.codex'),
      cursor: path.join(home, '.cursor'),
      antigravity: path.join(home, '.gemini'),
      'claude-desktop': path.join(appData, 'Claude'),
    },
  };
}

export function agentAppList({ apps }: AgentFolders): [AgentApp, folder: string][] {
  return Object.entries(apps) as [AgentApp, string][];
}

/** Each makes its folder when it is first started. */
export function isInstalled(app: AgentApp, folder: string): boolean {
  // It shares its folder with another program.
  return existsSync(app === 'antigravity' ? path.join(folder, 'antigravity') : folder);
}

export function installedAgentApps(folders: AgentFolders): AgentApp[] {
  return agentAppList(folders)
    .filter(([app, folder]) => isInstalled(app, folder))
    .map(([app]) => app);
}

/** From there what is written into other programs would soon lead nowhere. */
export function isTemporaryAppLocation(executable: string): boolean {
  if (executable.includes('/AppTranslocation/')) return true;
  const volume = /^\/Volumes\/(?:[^/]+\/)*?(?=[^/]+\.app\/)/.exec(executable)?.[0];
  if (!volume) return false;
  try {
    accessSync(volume, constants.W_OK);
    return false;
  } catch {
    return true;
  }
}
