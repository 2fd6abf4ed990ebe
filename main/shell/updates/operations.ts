/*
 * Connects the 'update' requests of the pages with the given updater; release notes come from
 * their own module and need no updater.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { AppUpdater } from './app-updater.ts';
import { fetchReleaseNotes } from './release-notes.ts';

export function setupUpdateHandlers(updater: AppUpdater): void {
  createDomainHandlers('update', {
    getState: () => updater.getState(),
    check: () => updater.checkNow(),
    restartAndInstall: () => updater.restartAndInstall(),
    getReleaseNotes: () => fetchReleaseNotes(),
  });
}
