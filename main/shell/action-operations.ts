import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getDesktop, getDesktopProcess } from '#main/foundation/process/running.ts';
import { showLanguageMenu } from './menus/language-menu.ts';
import { restartApp } from './process/restart.ts';
import { windowOf } from './windows/windows.ts';

export function setupActionHandlers(): void {
  createDomainHandlers('actions', {
    openStorageFolder: () => openFolder('data', 'storage'),
    openModelFolder: () => openFolder('models'),
    async showLanguageMenu({ sender }, position) {
      const window = windowOf(sender);
      if (window) await showLanguageMenu(window, position);
    },
    restartApp: () => restartApp(getDesktopProcess()),
  });
  console.log('[Actions] IPC handlers registered');
}

/** A folder of the user's data; one that nothing was stored in yet is made. */
async function openFolder(...names: string[]): Promise<void> {
  const folder = path.join(getDesktopProcess().userData(), ...names);
  await mkdir(folder, { recursive: true });
  if (!(await getDesktop().system.openPath(folder))) throw new Error('No program opened the folder');
}
