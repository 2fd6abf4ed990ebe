/**
 * Installs the latest version at once, for a start that only an update can help. True once the installer runs, which
 * then ends this process. Nothing can install updates yet.
 */
export async function installAppUpdateNow(): Promise<boolean> {
  return false;
}
