import { createDomainHandlers } from '#bridge/server/registry.ts';
import { allowPickedFile } from '#main/notes/own-files.ts';
import { openExternal } from './links.ts';
import { signalMainWindowReady } from './main-window.ts';
import { getDesktopProcess } from './running.ts';
import { getDevProfileName } from './user-data.ts';
import { windowOf } from './windows.ts';

/** What every window may ask of the program itself. */
export function setupAppHandlers(): void {
  createDomainHandlers('app', {
    ready: ({ sender }) => signalMainWindowReady(sender),
    openExternal: (_caller, url) => openExternal(url),
    getFilePath: async ({ sender }, key) => {
      const window = windowOf(sender);
      const path = (await window?.filePath(`__orvoPickedFiles[${JSON.stringify(key)}]`)) ?? null;
      if (path) await allowPickedFile(path);
      return path;
    },
    getVersion: () => getDesktopProcess().version,
    getDevProfileName: () => getDevProfileName(),
  });
}
