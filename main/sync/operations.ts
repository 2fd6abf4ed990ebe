/*
 * Binds the calls of the `desktopSync` domain to the sync service. Each handler asks
 * `services.current()` anew, so a call reaches whichever service is current at that moment, not
 * the one of the time of setup. The service's results go back unchanged, and nothing is kept here
 * between calls.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { SyncServices } from './service/sync-services.ts';

/** Each answers for the account that the call is for. */
export function setupDesktopSyncHandlers(services: SyncServices): void {
  createDomainHandlers('desktopSync', {
    getStatus: async () => (await services.current()).getStatus(),
    connect: async () => (await services.current()).connect({ retryUploads: true }),
    disconnect: async () => (await services.current()).disconnect(),
    claimLocalData: async () => (await services.current()).claimLocalData(),
    pausePersonalSync: async () => (await services.current()).pausePersonalSync(),
    async disconnectAndDelete() {
      const result = await (await services.current()).disconnectAndDeleteCloud();
      // Both events are sent only once the result is ok; otherwise it goes back to the caller
      // without them.
      if (result.ok) for (const event of ['sync_cloud_wipe', 'sync_disabled']) trackEvent(event);
      return result;
    },
    retryPersonalSync: async () => (await services.current()).retryPersonalSync(),
    listUnappliedWrites: async (_caller, cursor) => (await services.current()).listUnappliedWrites(cursor),
    previewUnappliedWrite: async (_caller, id) => (await services.current()).previewUnappliedWrite(id),
    recoverUnappliedWrite: async (_caller, id, title) =>
      (await services.current()).recoverUnappliedWrite(id, title),
  });
}
