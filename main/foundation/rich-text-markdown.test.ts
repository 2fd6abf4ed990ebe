import { expect, test } from 'vitest';
import { lettersOf } from '#shared/rich-text/value.ts';
import { StayingThread } from './process/staying-thread.ts';
import { readMarkdown } from './rich-text-markdown.ts';

test('the core goes on while a long text is read', async () => {
  const start = process.threadCpuUsage();
  const blocks = await readMarkdown(`${'a\n=\n'.repeat(10_000)}\n\nA **good** end`);
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(500);
  expect(blocks.at(-1)?.children).toContainEqual({ text: 'good', bold: true });
  expect(blocks.map(lettersOf).join('')).toMatch(/^(?:a=?){10000}A good end$/);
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
