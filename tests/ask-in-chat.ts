/*
 * Asks a question through the window's own `window.api` and gathers the streamed answer. The
 * callback runs inside the page, so it sees nothing of this module but the `question` handed over.
 */
import type { Page } from 'playwright-core';

export interface Question {
  sessionId: string;
  /** Absent: the user says yes to what waits for it. */
  text?: string;
  modelId?: string;
  again?: boolean;
  /** Stops once the answer says this. */
  stopAt?: string;
}

/** Answers what the window gets to read, and how it ended. */
export const askInChat = (page: Page, question: Question): Promise<[text: string, end: string]> =>
  page.evaluate(async ({ sessionId, text, modelId = 'openai/writer', again, stopAt }) => {
    const { chat } = window.api;
    const messages = await chat.getUiMessages(sessionId);
    const requestId = crypto.randomUUID();
    if (text) {
      // Cuts off the last question with all that followed; the new text takes its place.
      if (again) messages.splice(messages.findLastIndex(({ role }) => role === 'user'));
      messages.push({ id: requestId, role: 'user', parts: [{ type: 'text', text }] });
    } else {
      // Approves every waiting part of the last message and sends it back without a new one.
      for (const part of messages.at(-1)?.parts ?? []) {
        if ('approval' in part && part.approval) Object.assign(part.approval, { approved: true });
      }
    }
    let answer = '';
    // Listens before the request goes out, so that no early chunk is missed. An error resolves
    // too, with its text as the end.
    const end = new Promise<string>((resolve) => {
      chat.onStreamChunk(({ requestId: id, chunk }) => {
        if (id !== requestId || chunk.type !== 'text-delta') return;
        answer += chunk.delta;
        // Compared only at the end of a chunk: a `stopAt` in the middle of one goes unnoticed.
        if (stopAt && answer.endsWith(stopAt)) void chat.abortUiStream(requestId);
      });
      chat.onStreamDone((event) => event.requestId === requestId && resolve('done'));
      chat.onStreamError((event) => event.requestId === requestId && resolve(event.error));
    });
    const trigger = again ? 'regenerate-message' : 'submit-message';
    await chat.streamUiMessage({ requestId, sessionId, modelId, messages, trigger });
    const ended = await end;
    return [answer, ended];
  }, question);
