/*
 * Checks how `tokenizeWritten` carries colours over between keystrokes in slow code, and when it
 * asks for new ones.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { loadHighlighter, tokenizeWritten } from './highlighting.ts';

afterAll(() => vi.useRealTimers());

test('code that takes long to colour keeps its colours while it is written, and gets new ones after a pause', async () => {
  await loadHighlighter();
  // `performance.now` stays real, since the measured time is what marks the code as slow.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The long line has 9000 characters, which keeps the whole below the 10,000 where this grammar
  // is given up.
  const slow = (end: string) => `int first = 1;\n${'abcdefgh '.repeat(1000)}\n${end}\nint last = 2;`;
  const onPause = vi.fn();
  const colour = (end: string) => tokenizeWritten('cpp', slow(end), onPause);
  const before = colour('int a;');
  expect(before.filter((tokens) => tokens.length > 0)).toHaveLength(3);

  const typed = colour('int a;\nint b;');
  expect(typed).toEqual([...before.slice(0, 3), [], before[3]]);
  vi.advanceTimersByTime(300);
  colour('int a;\nint bc;');
  // 600 ms have passed, but the second edit at 300 restarted the pause of 500, which now ends at
  // 800.
  vi.advanceTimersByTime(300);
  expect(onPause).not.toHaveBeenCalled();
  vi.advanceTimersByTime(300);
  expect(onPause).toHaveBeenCalledOnce();
  expect(colour('int a;\nint bc;')[3]).toEqual(before[2]);
});
