import type { DesktopProcess } from '#platform/desktop/desktop.ts';

/** Puts a downloaded version in the place of the running one. The file was verified: it may run. */
export interface UpdateInstaller {
  /**
   * Has the package installed as soon as this process has ended, and the new version started when `restart` says so.
   * Throws when that can't be arranged.
   */
  installAfterExit(packageFile: string, options: { restart: boolean }): void | Promise<void>;
}

/** Null where nothing installs updates for us: on Linux that is the system's own package manager. */
export function findUpdateInstaller(_platform: DesktopProcess['platform']): UpdateInstaller | null {
  return null;
}
