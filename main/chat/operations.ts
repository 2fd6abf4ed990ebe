import { createDomainHandlers } from '#bridge/server/registry.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import { forgetCodexThreads } from './routes/codex-threads.ts';
import { deleteLastAbortedMessages, getUiHistory } from './sessions/messages.ts';
import { createSession, deleteSession, getSessions, updateSession } from './sessions/sessions.ts';
import { abortRequest, abortRequestsOfSession, startRequest } from './turns/requests.ts';
import { createAnswerEvents, toWindowMessages } from './turns/window-chunks.ts';

export function setupChatHandlers(): void {
  createDomainHandlers('chat', {
    createSession: (_caller, noteId, title, config) => createSession(noteId, title, config),
    getSessions: (_caller, noteId, workspaceId) => getSessions(noteId, workspaceId),
    updateSession: (_caller, sessionId, updates) => updateSession(sessionId, updates),
    async deleteSession(_caller, sessionId) {
      // What it writes last would else come after the deletion.
      await abortRequestsOfSession(sessionId);
      await deleteSession(sessionId);
      void forgetCodexThreads([sessionId]);
    },
    getUiMessages: async (_caller, sessionId) => toWindowMessages((await getUiHistory(sessionId)).messages),
    deleteLastAbortedMessages: (_caller, sessionId, abortedMessageId) =>
      deleteLastAbortedMessages(sessionId, abortedMessageId),
    streamUiMessage({ sender }, request) {
      const { requestId, sessionId } = request;
      if (sender.isDestroyed()) return failureAnswer('Window not found');
      if (!requestId) return failureAnswer('Missing requestId');
      const events = createAnswerEvents(sender, requestId);
      return startRequest(requestId, sessionId, {
        async run(signal) {
          const { runTurn } = await import('./turns/turn.ts');
          await runTurn({ ...request, signal, events });
        },
        onFailure: (error) => events.error(error),
      });
    },
    async abortUiStream(_caller, requestId) {
      if (!requestId) return failureAnswer('Missing requestId');
      return (await abortRequest(requestId)) ? { success: true } : { success: false };
    },
  });
}
