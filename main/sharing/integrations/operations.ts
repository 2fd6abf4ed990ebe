import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getSlackService } from './integrations.ts';

/** What windows and other programs may ask of the services. Whatever reads a note has the windows say first what was typed last. */
export function setupIntegrationHandlers({ flushPendingSaves }: Pick<App, 'flushPendingSaves'>): void {
  const slack = getSlackService();
  createDomainHandlers('slack', {
    getStatus: () => slack.getStatus(),
    connect: () => slack.connect(),
    disconnect: () => slack.disconnect(),
    listChannels: () => slack.listChannels(),
    listUsers: () => slack.listUsers(),
    async generateSummary(_caller, noteId) {
      await flushPendingSaves();
      return slack.generateSummary(noteId);
    },
    async post(_caller, noteId, message) {
      await flushPendingSaves();
      return slack.post(noteId, message);
    },
  });
}
