/*
 * Checks that a `TextModel` lets its caller go on an abort, both for a whole answer and for a
 * stream, even if `write` never settles.
 */
import { generateText, streamText } from 'ai';
import { expect, test } from 'vitest';
import { TextModel } from './text-model.ts';

class HangingModel extends TextModel {
  readonly provider = 'test';

  protected write(): Promise<string> {
    return new Promise(() => {});
  }
}

test('whoever gives up is free at once, whatever the model is doing', async () => {
  const model = new HangingModel('hanging', 'The test model');
  // A function, so that each call gets its own 20 ms: a shared signal would have run out before
  // the stream begins.
  const options = () => ({ model, prompt: 'Hi', abortSignal: AbortSignal.timeout(20) });
  await expect(generateText(options())).rejects.toMatchObject({ name: 'AbortError' });
  const types: string[] = [];
  for await (const { type } of streamText(options()).fullStream) types.push(type);
  expect(types.at(-1)).toBe('abort');
});
