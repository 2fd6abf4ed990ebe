/*
 * Makes a long lecture and a chat about it, fills the chat with a hundred questions, and then
 * times further ones. After a timed question, the request that the cloud has just received is sent
 * again from here by hand, so the difference between the two times is what the program adds. The
 * chat grows with each timed question, and both ways carry the same longer request.
 */
import type { Page } from 'playwright-core';
import { startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { type Benchmark, median } from './benchmark.ts';

const ROUNDS = 25;
const QUESTIONS = 100;
const HOURS = 3;

/** The first word of an answer in the window, beside the same request sent by hand; in turns. */
export const measure: Benchmark = async ({ session, print }) => {
  const cloud = await startCloud();
  writeServices(session, cloud.settings, 'chatting');
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'chatting' } });
  const { page } = program;
  const sessionId = await page.evaluate(makeLecture, HOURS);

  let isTalking = true;
  const words = 'And so we come to the next of our questions today. '.repeat(20);
  // While the chat is filled, a request whose number divides by 4 is answered with a tool call, so
  // the history isn't made of plain text alone. The check of toolResults keeps a request that
  // brings results from getting yet another call.
  cloud.models.answer = ({ toolResults }, number) =>
    isTalking && number % 4 === 0 && toolResults.length === 0
      ? { toolCalls: [{ name: 'searchNotes', input: { query: 'question' } }] }
      : words;
  for (let question = 0; question < QUESTIONS; question++) await timeFirstWord(page, sessionId, question);
  // From here on the answer is text at once. A tool call would put a second request before the
  // first word, which the bare request doesn't have.
  isTalking = false;

  const times = { window: [] as number[], bare: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    times.window.push(await timeFirstWord(page, sessionId, round));
    // Read before the fetch below, which reaches the cloud as well and would then be the last one.
    const sent = cloud.received('POST', '/ai/responses').at(-1);
    const headers = [...(sent?.headers ?? [])].filter(([name]) =>
      /^(authorization|content-type|x-)/.test(name),
    );
    const start = performance.now();
    const reply = await fetch(`${cloud.url}/ai/responses`, {
      method: 'POST',
      headers,
      body: sent?.body.toString() ?? '',
    });
    const decoder = new TextDecoder();
    // The first event with text ends the measured time, and leaving the loop cancels the rest of
    // the body.
    for await (const chunk of reply.body ?? [])
      if (decoder.decode(chunk).includes('output_text.delta')) break;
    times.bare.push(performance.now() - start);
  }
  print({
    name: 'First word of an answer',
    means: 'From the question until the answer begins, in a chat of 200 messages',
    value: median(times.window),
    unit: 'ms',
    beside: { what: 'the model asked without Orvo', value: median(times.bare) },
    atMostMore: 100,
  });
  await program.quit();
  await cloud.stop();
};

/** Runs in the window. Answers a new chat about a lecture of so many hours. */
async function makeLecture(hours: number): Promise<string> {
  const { api } = window;
  const note = await api.lectureNotes.create({ title: 'Lecture', lecture_date: '2026-03-02' });
  // An entry every 8 seconds makes 450 an hour, so three hours give 1,350.
  const entries = Array.from({ length: hours * 450 }, (_, index) => ({
    createdAt: 0,
    relativeStart: index * 8000,
    segments: [
      {
        text: `And so we come to question ${index} of today, which nobody has answered so far, as you will see.`,
        start: index * 8000,
        end: index * 8000 + 7000,
      },
    ],
  }));
  await api.noteComponents.create({
    note_id: note.id,
    component_type: 'transcript',
    title: 'Transcript',
    content_text: JSON.stringify(entries),
  });
  const chat = await api.chat.createSession(note.id, 'New chat', { availableContexts: [] });
  return chat.id;
}

/** From the question to the first word, once the answer has come to its end. */
function timeFirstWord(page: Page, sessionId: string, number: number): Promise<number> {
  return page.evaluate(
    async ([sessionId, number]) => {
      const { chat } = window.api;
      const messages = await chat.getUiMessages(sessionId);
      const requestId = crypto.randomUUID();
      const text = `Question ${number}`;
      messages.push({ id: requestId, role: 'user', parts: [{ type: 'text', text }] });
      // Starts once the history has been read, so that reading isn't counted.
      const start = performance.now();
      let firstWord = 0;
      const stop = chat.onStreamChunk(({ requestId: id, chunk }) => {
        // The first text sets the value, and later chunks leave it, as it is no longer 0. An
        // answer without text gives 0.
        if (id === requestId && chunk.type === 'text-delta') firstWord ||= performance.now() - start;
      });
      const end = new Promise<void>((resolve) => {
        chat.onStreamDone((event) => event.requestId === requestId && resolve());
      });
      await chat.streamUiMessage({
        requestId,
        sessionId,
        messages,
        modelId: 'openai/writer',
        trigger: 'submit-message',
      });
      // Waits for the whole answer, though the figure is known long before, so that the next
      // question finds a finished chat and the bare request doesn't run beside this one.
      await end;
      stop();
      return firstWord;
    },
    [sessionId, number] as const,
  );
}
