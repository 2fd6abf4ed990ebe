import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { lettersOf } from '#shared/rich-text/value.ts';
import { StayingThread } from './process/staying-thread.ts';
import { readMarkdown } from './rich-text-markdown.ts';

test('the core goes on while a long text is read', async () => {
  let isRead = false;
  // Takes some seconds.
  const reading = readMarkdown(`${'a\n=\n'.repeat(2000)}\n\nA **good** end`).finally(() => (isRead = true));
  let longest = 0;
  while (!isRead) {
    const start = performance.now();
    await wait(10);
    longest = Math.max(longest, performance.now() - start);
  }
  expect(longest).toBeLessThan(1500);
  const blocks = await reading;
  expect(blocks.at(-1)?.children).toContainEqual({ text: 'good', bold: true });
  expect(blocks.map(lettersOf).join('')).toMatch(/^(?:a=?){2000}A good end$/);
}, 30_000);

test('a thread that hangs costs only its own question', async () => {
  const program = `import { parentPort } from 'node:worker_threads';
    parentPort.on('message', (number) => { while (number === 0); parentPort.postMessage(number); });`;
  const thread = new StayingThread<number, number>(
    new URL(`data:text/javascript,${encodeURIComponent(program)}`),
  );
  const answers = await Promise.allSettled([1, 0, 2].map((number) => thread.ask(number, 2000)));
  expect(answers).toMatchObject([{ value: 1 }, { reason: { name: 'AbortError' } }, { value: 2 }]);
});
