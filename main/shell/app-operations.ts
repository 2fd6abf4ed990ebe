/*
 * Answers what pages ask of the program as a whole: its version, its tray, notifications, links to
 * open and the paths of picked files. Most answers are handed straight to the program or the
 * desktop; those that depend on the asking page find its window through the sender.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getDevProfileName } from '#main/foundation/process/user-data.ts';
import { allowPickedFile } from '#main/notes/files/own-files.ts';

interface Needs extends Pick<App, 'program' | 'desktop' | 'mainWindow' | 'windowOf' | 'openExternal'> {
  readonly signalReady: (sender: Sender) => void;
}

/** What every window may ask of the program itself. */
export function setupAppHandlers(needs: Needs): void {
  const { program, desktop, mainWindow, windowOf, openExternal, signalReady } = needs;
  createDomainHandlers('app', {
    ready: ({ sender }) => signalReady(sender),
    openExternal: (_caller, url) => openExternal(url),
    getFilePath: async ({ sender }, key) => {
      const window = windowOf(sender);
      // Quoting makes the key a string within the expression: a"b becomes
      // __orvoPickedFiles["a\"b"]. Without a window or a path the answer is null.
      const path = (await window?.filePath(`__orvoPickedFiles[${JSON.stringify(key)}]`)) ?? null;
      // Allowed before the page learns the path, so it can use the file at once; if this fails,
      // the page gets no path.
      if (path) await allowPickedFile(path);
      return path;
    },
    async notify(_caller, { title, body }) {
      const { notifications } = desktop;
      if (!(await notifications.isSupported())) return;
      await notifications.show({ title, body, silent: true, onClick: () => void mainWindow.showOrCreate() });
    },
    getVersion: () => program.version,
    hasTray: () => desktop.tray.isAvailable(),
    getDevProfileName: () => getDevProfileName(),
  });
}
