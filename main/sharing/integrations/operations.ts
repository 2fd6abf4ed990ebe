/*
 * Registers the bridge handlers of three services and passes each call on, without the caller.
 * Calls that send or summarize a note by its ID first wait for saveTypedTexts, while the others go
 * straight through. Answers and failures return as the service gives them.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { saveTypedTexts } from '../typed-texts.ts';
import { integrations } from './integrations.ts';

/** What windows and other programs may ask of the services. */
export function setupIntegrationHandlers(app: Pick<App, 'flushPendingSaves'>): void {
  const { slack, notion, hubspot } = integrations();
  createDomainHandlers('slack', {
    // Wrapped in a function rather than handed over bare: the method reads private fields and
    // would throw without its own object as `this`.
    getStatus: () => slack.getStatus(),
    connect: () => slack.connect(),
    disconnect: () => slack.disconnect(),
    listChannels: () => slack.listChannels(),
    listUsers: () => slack.listUsers(),
    async generateSummary(_caller, noteId) {
      await saveTypedTexts(app);
      return slack.generateSummary(noteId);
    },
    async post(_caller, noteId, message) {
      // This must finish first, because post collects the note by ID and would otherwise miss what
      // hasn't been saved yet.
      await saveTypedTexts(app);
      return slack.post(noteId, message);
    },
  });
  createDomainHandlers('notion', {
    getStatus: () => notion.getStatus(),
    connect: () => notion.connect(),
    disconnect: () => notion.disconnect(),
    searchTargets: (_caller, search) => notion.searchTargets(search),
    async exportNote(_caller, noteId, options) {
      await saveTypedTexts(app);
      return notion.exportNote(noteId, options);
    },
  });
  createDomainHandlers('hubspot', {
    getStatus: () => hubspot.getStatus(),
    connect: () => hubspot.connect(),
    disconnect: () => hubspot.disconnect(),
    search: (_caller, search) => hubspot.search(search),
    async syncNote(_caller, noteId, options) {
      await saveTypedTexts(app);
      return hubspot.syncNote(noteId, options);
    },
    getHistory: (_caller, limit) => hubspot.getHistory(limit),
    retry: (_caller, syncId) => hubspot.retry(syncId),
    updateSettings: (_caller, settings) => hubspot.updateSettings(settings),
  });
}
