/*
 * Fills three chats through the program's own chat calls, with the test cloud answering as the
 * model, and then measures in two stages. First it reloads the window in each round and times how
 * long the chats take to open. Then it starts an answer that has no end and, while that is
 * written, times typing in a long note and in the chat, and scrolling. The second stage relies on
 * the first: it asks its question in the chat that was opened last.
 */
import type { Page } from 'playwright-core';
import { startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { longestFrameOfScroll } from '../frame-times.ts';
import { someKeys, timeKeys } from '../key-times.ts';
import { type Benchmark, median, percentile } from './benchmark.ts';
import { addNote } from './writing.ts';

const LONG_CHAT = 500;
const SHORT_CHAT = 20;
const NOTE_BLOCKS = 2000;
/**
 * Must stay odd: the last round then has an even index and opens Long last, and that is the chat
 * in which the endless answer is written. With 4 rounds, Short would be the last.
 */
const ROUNDS = 5;
const KEYS = 40;
const PIXELS_A_TURN = 500;

/**
 * The table matters beyond its looks: timeToOpenChat takes a table in the log as the sign that a
 * chat is drawn, and would look for it without end if there were none.
 */
const ANSWER = `The exam covers **three topics**, as the lecture of March says:

1. How plants take up water, with the \`osmosis\` formula \\(p = cRT\\)
2. What leaves do with light
3. The names of all parts

| Topic | Points |
| --- | --- |
| Water | 20 |
| Light | 30 |

It begins at nine in room Kestrel. Bring a pencil, and nothing else: there are calculators on the tables. `;

/** Typing and scrolling in a long chat while an answer is written into it, and opening one. */
export const measure: Benchmark = async ({ session, print }) => {
  const cloud = await startCloud();
  writeServices(session, cloud.settings, 'chat-screens');
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'chat-screens' } });
  const { page } = program;
  cloud.models.answer = ({ purpose }) => (purpose === 'chat' ? ANSWER : 'Exams');
  await addNote(page, 'Long', NOTE_BLOCKS);
  for (const [title, messages] of [
    ['First', SHORT_CHAT],
    ['Short', SHORT_CHAT],
    ['Long', LONG_CHAT],
  ] as const) {
    // A turn is a question with its answer, so 500 messages take 250 turns.
    await page.evaluate(fillChat, [`${title} chat`, messages / 2] as const);
  }

  const openChats = () => page.getByRole('button', { name: 'Chat', exact: true }).first().click();
  const openings = { First: [] as number[], Short: [] as number[], Long: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    // The window still holds a chat that it has shown.
    await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
    await openChats();
    // The first one also loads what draws formulas and code. The others take turns in who is next.
    const others = round % 2 ? (['Long', 'Short'] as const) : (['Short', 'Long'] as const);
    for (const name of ['First', ...others] as const) {
      openings[name].push(await timeToOpenChat(page, `${name} chat`));
    }
  }
  print({
    name: 'Opening a long chat',
    means: `From the press on a chat of ${LONG_CHAT} messages until it is drawn`,
    value: median(openings.Long),
    unit: 'ms',
    beside: { what: `one of ${SHORT_CHAT} messages`, value: median(openings.Short) },
    atMostTimes: 1.5,
  });

  // Yields a word about every 20 ms and never returns, so the answer still runs while typing and
  // scrolling are measured. Words 0, 40, 80 and so on end a paragraph.
  cloud.models.answer = async function* () {
    for (let word = 0; ; word++) {
      yield `word ${word}${word % 40 === 0 ? '.\n\n' : ' '}`;
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  };
  const field = page.getByPlaceholder('Ask about your notes...');
  await field.fill('Tell me all of it');
  await field.press('Enter');
  await page.getByRole('log').getByText('word 40').waitFor();

  const keys = { note: [] as number[], chat: [] as number[] };
  const frames: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.getByRole('treeitem', { name: 'Long', exact: true }).click();
    await page.locator('[data-slate-editor] [data-slate-node="element"]').nth(3).click();
    // The note is typed into while the same answer runs, so both kinds of typing bear the same
    // load.
    keys.note.push(...(await timeKeys(page, someKeys(KEYS))));
    await openChats();
    await field.click();
    keys.chat.push(...(await timeKeys(page, someKeys(KEYS))));
    await page.getByRole('log').hover();
    frames.push(await longestFrameOfScroll(page, -PIXELS_A_TURN));
    frames.push(await longestFrameOfScroll(page, PIXELS_A_TURN));
  }
  print({
    name: 'Typing while a chat answers',
    means: 'From a key press in the question until its letter is drawn, while an answer is being written',
    value: median(keys.chat),
    unit: 'ms',
    beside: { what: `in a note of ${NOTE_BLOCKS} paragraphs`, value: median(keys.note) },
    atMostTimes: 2,
  });
  // Of 200 times, the percentile takes index 190 of the sorted ones, so ten of them are this long
  // or longer.
  print({
    name: '  its slowest letters',
    means: 'One letter in twenty takes this long or longer',
    value: percentile(keys.chat, 0.95),
    unit: 'ms',
    beside: { what: 'in that note', value: percentile(keys.note, 0.95) },
  });
  print({
    name: 'Scrolling while a chat answers',
    means: 'The longest time for which the picture stands still',
    value: median(frames),
    unit: 'ms',
    beside: { what: 'in the calmest try', value: Math.min(...frames) },
    atMost: 50,
  });
  await program.quit();
  await cloud.stop();
};

/** Runs in the window. */
async function fillChat([title, turns]: readonly [string, number]): Promise<void> {
  // Playwright sends this function to the window as text: constants and imports of the module
  // don't exist there, so what it needs comes as its argument.
  const { chat } = window.api;
  const { id: sessionId } = await chat.createSession(null, title, { availableContexts: [] });
  for (let turn = 0; turn < turns; turn++) {
    const requestId = crypto.randomUUID();
    // Listens before the request is sent, or a quick answer could end unheard. The listener takes
    // itself off, so that 250 turns don't pile up as many, and waiting for it keeps the turns in
    // order.
    const end = new Promise<void>((resolve) => {
      const stop = chat.onStreamDone((event) => {
        if (event.requestId !== requestId) return;
        stop();
        resolve();
      });
    });
    const text = `What about question ${turn} of the exam?`;
    const messages = [{ id: requestId, role: 'user' as const, parts: [{ type: 'text' as const, text }] }];
    await chat.streamUiMessage({
      requestId,
      sessionId,
      messages,
      modelId: 'openai/writer',
      trigger: 'submit-message',
    });
    await end;
  }
}

/** From the press on its row until its last answer is drawn. */
async function timeToOpenChat(page: Page, title: string): Promise<number> {
  await page.getByRole('button', { name: 'New chat', exact: true }).first().click();
  // The table of the chat shown before must be gone, or the look below would find it at once.
  await page.getByRole('log').waitFor({ state: 'detached' });
  const list = page.getByRole('button', { name: 'Recent chats' });
  if (await list.isVisible()) await list.hover();
  const row = page.getByRole('button', { name: new RegExp(`^${title}`) }).first();
  await row.waitFor();
  await page.evaluate(() => {
    const timing = new Promise<number>((resolve) => {
      // Counts from the time stamp of the event, so the time that the press waits for a busy
      // window is included.
      const press = ({ timeStamp }: MouseEvent) => {
        const look = () => {
          if (!document.querySelector('[role="log"] table')) return requestAnimationFrame(look);
          // A frame callback runs before its frame is painted. The message posted from it is
          // handled later as a task of its own, so the work of drawing the table is counted, too.
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve(performance.now() - timeStamp);
          port2.postMessage(null);
        };
        look();
      };
      addEventListener('pointerdown', press, { capture: true, once: true });
    });
    // Kept on the window and not returned: evaluate would wait for a returned promise, and the
    // click that resolves it comes only afterwards.
    Object.assign(window, { timing });
  });
  await row.click();
  return page.evaluate(() => (window as unknown as { timing: Promise<number> }).timing);
}
