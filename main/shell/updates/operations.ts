import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAppUpdater } from './app-updater.ts';
import { fetchReleaseNotes } from './release-notes.ts';

export function setupUpdateHandlers(): void {
  createDomainHandlers('update', {
    getState: () => getAppUpdater().getState(),
    check: () => getAppUpdater().checkNow(),
    restartAndInstall: () => getAppUpdater().restartAndInstall(),
    getReleaseNotes: () => fetchReleaseNotes(),
  });
}
