/*
 * Binds the operations of the 'automations' domain to the functions that carry them out, in a
 * single registration call. Each handler gets the caller as its first argument; those written out
 * here drop it and pass on the rest, except the two for turns, which hand on its sender so that a
 * turn is started and stopped by the same one. Functions given by name receive the caller
 * themselves.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { validScope } from '#shared/automations/program-schema.ts';
import { buildTurn, stopTurn } from './builder/running-turns.ts';
import { resendAutomation, retryAutomationRun, runAutomationNow } from './runs/user-runs.ts';
import { connectedServices, connectService } from './services/program-services.ts';
import { deleteAutomation, listAutomations, saveAutomation, turnOffAutomation } from './store/automations.ts';
import { deleteBuilderDraft, listBuilderDrafts, saveBuilderDraft } from './store/builder-drafts.ts';
import { automationsForNote, scopeNotes, testNotes } from './store/covered-notes.ts';
import { listAutomationRuns } from './store/runs.ts';

export function setupAutomationHandlers(): void {
  createDomainHandlers('automations', {
    list: listAutomations,
    save: (_caller, draft) => saveAutomation(draft),
    delete: (_caller, id) => deleteAutomation(id),
    turnOff: (_caller, id) => turnOffAutomation(id),
    forNote: (_caller, noteId) => automationsForNote(noteId),
    listBuilderDrafts,
    saveBuilderDraft: (_caller, draft) => saveBuilderDraft(draft),
    deleteBuilderDraft: (_caller, id) => deleteBuilderDraft(id),
    listRuns: listAutomationRuns,
    runNow: (_caller, draft, noteId, retryOf) => runAutomationNow(draft, noteId, retryOf),
    retry: (_caller, runId) => retryAutomationRun(runId),
    resend: (_caller, automationId, noteId) => resendAutomation(automationId, noteId),
    buildTurn: ({ sender }, messages, context) => buildTurn(sender, messages, context),
    stopTurn: ({ sender }) => stopTurn(sender),
    connectService: (_caller, service) => connectService(service),
    connectedServices,
    // The scope comes from the caller, so it goes through validScope before notes are looked up
    // with it, here and in testNotes.
    scopeNotes: (_caller, scope, limit) => scopeNotes(validScope(scope), limit),
    testNotes: (_caller, scope) => testNotes(validScope(scope)),
  });
}
