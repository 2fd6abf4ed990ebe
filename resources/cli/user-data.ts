import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';
import { DEFAULT_PROFILE, DEVELOPMENT_FOLDER, USER_DATA_FOLDER } from '#shared/user-data-folders.ts';

/** Where the Orvo of this user keeps its data, when it was started with the same variables as this command. */
export function usualUserData(environment: NodeJS.ProcessEnv = process.env): string {
  const { XDG_CONFIG_HOME, ORVO_DEV_PROFILE, ORVO_USE_PROD_PROFILE } = environment;
  const appData = XDG_CONFIG_HOME?.startsWith('/') ? XDG_CONFIG_HOME : path.join(homedir(), '.config');
  const program = JSON.parse(readFileSync(path.join(import.meta.dirname, '../../package.json'), 'utf8'));
  if (program.packaged || ORVO_USE_PROD_PROFILE === 'true') return path.join(appData, USER_DATA_FOLDER);
  return path.join(appData, DEVELOPMENT_FOLDER, ORVO_DEV_PROFILE?.trim() || DEFAULT_PROFILE);
}
