import { createDomainHandlers } from '#bridge/server/registry.ts';
import { allowPickedFile } from '#main/notes/own-files.ts';
import { openExternal } from './links/external-links.ts';
import { getDesktopProcess } from './process/running.ts';
import { getDevProfileName } from './process/user-data.ts';
import { signalMainWindowReady } from './windows/main-window.ts';
import { windowOf } from './windows/windows.ts';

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
