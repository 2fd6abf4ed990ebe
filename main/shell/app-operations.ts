import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getDesktopProcess } from '#main/foundation/process/running.ts';
import { getDevProfileName } from '#main/foundation/process/user-data.ts';
import { allowPickedFile } from '#main/notes/files/own-files.ts';
import { openExternal } from './links/external-links.ts';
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
