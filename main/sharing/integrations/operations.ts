import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { integrations } from './integrations.ts';

/** What windows and other programs may ask of the services. Whatever reads a note has the windows say first what was typed last. */
export function setupIntegrationHandlers({ flushPendingSaves }: Pick<App, 'flushPendingSaves'>): void {
  const { slack, notion, hubspot } = integrations();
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
  createDomainHandlers('notion', {
    getStatus: () => notion.getStatus(),
    connect: () => notion.connect(),
    disconnect: () => notion.disconnect(),
    searchTargets: (_caller, search) => notion.searchTargets(search),
    async exportNote(_caller, noteId, options) {
      await flushPendingSaves();
      return notion.exportNote(noteId, options);
    },
  });
  createDomainHandlers('hubspot', {
    getStatus: () => hubspot.getStatus(),
    connect: () => hubspot.connect(),
    disconnect: () => hubspot.disconnect(),
    search: (_caller, search) => hubspot.search(search),
    async syncNote(_caller, noteId, options) {
      await flushPendingSaves();
      return hubspot.syncNote(noteId, options);
    },
    getHistory: (_caller, limit) => hubspot.getHistory(limit),
    retry: (_caller, syncId) => hubspot.retry(syncId),
    updateSettings: (_caller, settings) => hubspot.updateSettings(settings),
  });
}
