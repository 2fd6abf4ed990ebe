import { chmodSync, mkdirSync, statSync } from 'node:fs';
import path from 'node:path';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { DEFAULT_PROFILE, DEVELOPMENT_FOLDER, USER_DATA_FOLDER } from '#shared/user-data-folders.ts';

let readUserDataPath: (() => string) | null = null;

/** The core tells once where the user's data lies, before anybody asks for a path in it. */
export function locateUserData(userData: () => string): void {
  readUserDataPath = userData;
}

export function userDataPath(): string {
  if (!readUserDataPath) throw new Error('The folder of user data is not known yet');
  return readUserDataPath();
}

/** Developers keep several sets of notes apart by name. */
export function getDevProfileName(environment: NodeJS.ProcessEnv = process.env): string | null {
  const name = environment.ORVO_DEV_PROFILE?.trim();
  if (!name) return null;
  if (!/^[\w.-]+$/.test(name) || name === '.' || name === '..') {
    throw new Error(
      'ORVO_DEV_PROFILE may only contain letters, numbers, dots, underscores, and hyphens, and cannot be "." or "..".',
    );
  }
  return name;
}

export function configureUserDataPath(
  program: DesktopProcess,
  environment: NodeJS.ProcessEnv = process.env,
): void {
  const profile = getDevProfileName(environment);
  const usesProductionProfile = !program.isPackaged && environment.ORVO_USE_PROD_PROFILE === 'true';
  if (usesProductionProfile && profile !== null) {
    throw new Error('ORVO_USE_PROD_PROFILE=true cannot be combined with ORVO_DEV_PROFILE.');
  }
  const { appData } = program.paths;
  const isDevelopment = !program.isPackaged && !usesProductionProfile;
  const folder = isDevelopment
    ? path.join(appData, DEVELOPMENT_FOLDER, profile ?? DEFAULT_PROFILE)
    : path.join(appData, USER_DATA_FOLDER);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  closeToOthers(folder);
  program.setUserData(folder);
  if (isDevelopment) program.setSessionData(folder);
  locateUserData(() => program.userData());
}

/** A folder that was copied, restored or made by hand lets other users of the computer read the notes. */
function closeToOthers(folder: string): void {
  try {
    if (statSync(folder).mode & 0o077) chmodSync(folder, 0o700);
  } catch (error) {
    // Some file systems know no rights.
    console.warn('[Startup] Other users may be able to read the notes:', error);
  }
}
