/*
 * Answers the window's two ways to import notes, with files picked in a dialog or with files it
 * hands over itself. Both end in importFiles, which is loaded on demand.
 */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { IMPORTABLE_EXTENSIONS } from '#shared/notes/importable-files.ts';

// Loaded with the first import: a start has no time for it.
const importing = () => import('./import-notes.ts');

export function setupMigrationHandlers({ desktop, mainWindow }: Pick<App, 'desktop' | 'mainWindow'>): void {
  createDomainHandlers('migration', {
    async pickAndImport() {
      const parent = mainWindow.get();
      const chosen = await desktop.dialogs.openFiles({
        // Large exports come as several numbered files.
        multiple: true,
        filters: [
          { name: 'Notes', extensions: IMPORTABLE_EXTENSIONS },
          { name: 'All files', extensions: ['*'] },
        ],
        ...(parent && { parent }),
      });
      // A closed dialog is no failure, so there is no answer at all.
      if (!chosen?.length) return undefined;
      // Only the base name goes on, since it may become a title and is shown in notices. One file
      // that can't be read rejects the whole call before anything is imported.
      const files = chosen.map(async (file) => ({ name: path.basename(file), data: await readFile(file) }));
      return (await importing()).importFiles(await Promise.all(files));
    },
    importFiles: async (_caller, files) => (await importing()).importFiles(files),
  });
}
