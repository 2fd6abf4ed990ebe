import type { Sender } from '#bridge/server/caller.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getDevProfileName } from '#main/foundation/process/user-data.ts';
import { allowPickedFile } from '#main/notes/files/own-files.ts';

interface Needs extends Pick<App, 'program' | 'windowOf' | 'openExternal'> {
  readonly signalReady: (sender: Sender) => void;
}

/** What every window may ask of the program itself. */
export function setupAppHandlers({ program, windowOf, openExternal, signalReady }: Needs): void {
  createDomainHandlers('app', {
    ready: ({ sender }) => signalReady(sender),
    openExternal: (_caller, url) => openExternal(url),
    getFilePath: async ({ sender }, key) => {
      const window = windowOf(sender);
      const path = (await window?.filePath(`__orvoPickedFiles[${JSON.stringify(key)}]`)) ?? null;
      if (path) await allowPickedFile(path);
      return path;
    },
    getVersion: () => program.version,
    getDevProfileName: () => getDevProfileName(),
  });
}
