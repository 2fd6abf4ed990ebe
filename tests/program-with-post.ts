/**
 * The program, with a service whose tool sends letters once the user has agreed. They end up in a file, a line each:
 * what ran twice stands there twice.
 */
import { appendFile } from 'node:fs/promises';
import * as v from 'valibot';
import { toolInput } from '#main/chat/tools/tool-input.ts';
import { addChatToolSource } from '#main/chat/tools/tool-source.ts';

/** Where the letters go. */
export const LETTERS_FILE = 'ORVO_LETTERS_FILE';

const file = process.env[LETTERS_FILE];
if (file) {
  const sendLetter = {
    description: 'Sends a letter',
    inputSchema: toolInput(v.strictObject({ text: v.string() })),
    needsApproval: true,
    async execute({ text }: { text: string }) {
      await appendFile(file, `${text}\n`);
      return `Sent: ${text}`;
    },
  };
  addChatToolSource({ name: 'Post', open: () => ({ tools: { sendLetter }, toolMetadata: [] }) });
  const entry = '../main/entry.js';
  await import(entry);
}
