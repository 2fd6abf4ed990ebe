/*
 * Answers what the windows ask of the program itself: opening its data folders, showing the
 * language menu, restarting, and giving the feedback address.
 */
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { showLanguageMenu } from './menus/language-menu.ts';
import { restartApp } from './process/restart.ts';

export function setupActionHandlers(app: Pick<App, 'program' | 'desktop' | 'windowOf'>): void {
  const { program, desktop, windowOf } = app;

  /** A folder of the user's data; one that nothing was stored in yet is made. */
  async function openFolder(...names: string[]): Promise<void> {
    const folder = path.join(program.userData(), ...names);
    // With `recursive`, a folder that exists already is no error.
    await mkdir(folder, { recursive: true });
    // A refusal comes back as a value; thrown, it reaches the window that asked as a failure.
    if (!(await desktop.system.openPath(folder))) throw new Error('No program opened the folder');
  }

  createDomainHandlers('actions', {
    openStorageFolder: () => openFolder('data', 'storage'),
    openModelFolder: () => openFolder('models'),
    async showLanguageMenu({ sender }, position) {
      const window = windowOf(sender);
      // The sender may belong to no window, and then no menu is shown.
      if (window) await showLanguageMenu(desktop, window, position);
    },
    restartApp: () => restartApp(program),
    getFeedbackUrl: () => serviceSetting('feedbackUrl'),
  });
  console.log('[Actions] IPC handlers registered');
}
