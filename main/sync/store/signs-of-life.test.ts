/*
 * Sends lines through the wrapped control method of a stub, which answers with the count of lines
 * it has got so far; a line that is held back gets an empty list instead.
 */
import type { PowerSyncDatabase } from '@powersync/node';
import { expect, test } from 'vitest';
import { passOverSignsOfLife } from './signs-of-life.ts';

const binary = (seconds: number) => {
  const line = Buffer.from('\x1b\0\0\0\x10token_expires_in\0....\0', 'latin1');
  // The number follows 4 bytes of length, 1 of type, 16 of name and a zero, so it starts at 22.
  line.writeInt32LE(seconds, 22);
  return new Uint8Array(line);
};

test('the engine gets all that the cloud says, but of its signs of life only the first and those of a sign-in that ends', async () => {
  const taken: unknown[] = [];
  const adapter = { control: async (_command: string, line: unknown) => `[${taken.push(line)}]` };
  passOverSignsOfLife({ bucketStorageAdapter: adapter } as unknown as PowerSyncDatabase);
  const lines = ['{"token_expires_in":3600}', '{"checkpoint":{"last_op_id":"1"}}', '{"token_expires_in":20}'];
  const all = [...lines, binary(20), new Uint8Array(binary(3600).toReversed()), null];
  const answers: unknown[] = [];
  for (const line of [...all, lines[0], binary(3580)]) answers.push(await adapter.control('line', line));
  expect(taken).toEqual(all);
  expect(answers.slice(-3)).toEqual(['[6]', '[]', '[]']);
});
