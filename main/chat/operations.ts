/*
 * Connects the calls that come from the app's windows with the chat's own functions. Most handlers
 * drop the caller and pass their arguments on; an answer that streams needs the calling window, to
 * which its events go. Sessions, requests and answers are kept by the modules called here, so what
 * matters in this code is the order of the calls. The keys of web APIs and the allowed programs
 * are registered apart from the chat itself.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { failureAnswer, hasCode } from '#shared/coded-error.ts';
import { forbidProgram, listAllowedPrograms } from './programs/allowed-programs.ts';
import { forgetCodexThreads } from './routes/codex-threads.ts';
import { deleteLastAbortedMessages, getUiHistory } from './sessions/messages.ts';
import { createSession, deleteSession, getSessions, updateSession } from './sessions/sessions.ts';
import { endAnswerOfSession } from './turns/open-answers.ts';
import { abortRequest, abortRequestsOfSession, startRequest } from './turns/requests.ts';
import { createAnswerEvents, toWindowMessages } from './turns/window-chunks.ts';
import type { ApiKeyStore } from './web-apis/key-store.ts';

export function setupChatHandlers(): void {
  createDomainHandlers('chat', {
    createSession: (_caller, noteId, title, config) => createSession(noteId, title, config),
    getSessions: (_caller, noteId, workspaceId) => getSessions(noteId, workspaceId),
    updateSession: (_caller, sessionId, updates) => updateSession(sessionId, updates),
    async deleteSession(_caller, sessionId) {
      // What it writes last would else come after the deletion.
      await abortRequestsOfSession(sessionId);
      // Comes after the requests have ended, and before the session is removed.
      endAnswerOfSession(sessionId);
      await deleteSession(sessionId);
      // Not waited for: the deletion is answered without it.
      void forgetCodexThreads([sessionId]);
    },
    getUiMessages: async (_caller, sessionId) => toWindowMessages((await getUiHistory(sessionId)).messages),
    deleteLastAbortedMessages: (_caller, sessionId, abortedMessageId) =>
      deleteLastAbortedMessages(sessionId, abortedMessageId),
    streamUiMessage({ sender }, request) {
      const { requestId, sessionId } = request;
      // A window can close while its call is on the way, and then nobody is left to receive
      // events.
      if (sender.isDestroyed()) return failureAnswer('Window not found');
      if (!requestId) return failureAnswer('Missing requestId');
      // Made before the request starts, so that a failure at any point of the run, even while the
      // module is loading, can be reported through it.
      const events = createAnswerEvents(sender, requestId);
      return startRequest(requestId, sessionId, {
        async run(signal) {
          // Loaded with the first question, which keeps the code for turns out of the start of the
          // app.
          const { runTurn } = await import('./turns/turn.ts');
          // `signal` and `events` come after the spread, so they win over fields of the same name
          // in the request.
          await runTurn({ ...request, signal, events });
        },
        onFailure: (error) => events.error(error),
      });
    },
    async abortUiStream(_caller, requestId) {
      if (!requestId) return failureAnswer('Missing requestId');
      // False when there was nothing to abort, which isn't treated as an error.
      return (await abortRequest(requestId)) ? { success: true } : { success: false };
    },
  });
}

/** The store comes with the first call: to tell public names from others takes a long list of them. */
export function setupChatToolHandlers(keys: () => Promise<ApiKeyStore>): void {
  createDomainHandlers(
    'apiKeys',
    {
      // `keys` is called inside each handler and not during setup, so that registering them
      // doesn't load the store.
      list: async () => (await keys()).list(),
      save: async (_caller, serviceId, newService, key, expectedHost) =>
        (await keys()).save(serviceId, newService, key, expectedHost),
      remove: async (_caller, serviceId) => (await keys()).remove(serviceId),
    },
    {
      // Errors with these codes come from what the user has entered or from a service that has
      // changed, and are told apart from real failures.
      isExpectedError: (error) =>
        hasCode(error, 'api_key_invalid', 'api_service_invalid', 'api_service_changed'),
    },
  );
  createDomainHandlers('cliTools', {
    listAllowed: listAllowedPrograms,
    // Gives false when the program wasn't on the list.
    removeAllowed: (_caller, program) => forbidProgram(program),
  });
}
