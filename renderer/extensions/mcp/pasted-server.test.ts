/*
 * Checks how text from a clipboard or a stored server becomes the input that is sent for saving.
 * Each case runs through the draft in between, so reading, filling the form and trimming are
 * tested together.
 */
import { expect, test } from 'vitest';
import type { McpServerInput } from '#bridge/contract/mcp.ts';
import type { McpServerView } from '#shared/mcp/servers.ts';
import { readPastedServer } from './pasted-server.ts';
import { toDraft, toServerInput } from './server-draft.ts';

/**
 * The expected input of a local program. It has no name key, since a blank name is left out of the
 * input.
 */
const program = (command: string, args: string[], env = {}): McpServerInput => ({
  transport: 'stdio',
  stdio: { command, args, env },
});
/**
 * Both the path and the value hold a space, which must come through JSON unsplit.
 */
const settings = `{
  "mcpServers": {
    "files": { "command": "npx", "args": ["-y", "server-files", "/My notes"], "env": { "KEY": "a b" } }
  }
}`;

// Undefined stands for text that is pasted as usual: a single word, a path with a slash in its
// first word, and JSON without a server in it.
test.each<[string, McpServerInput | undefined]>([
  ["$ npx -y server-files '/My notes'", program('npx', ['-y', 'server-files', '/My notes'])],
  ['KEY="a b" uvx \\\n  notes --all', program('uvx', ['notes', '--all'], { KEY: 'a b' })],
  [settings, { name: 'files', ...program('npx', ['-y', 'server-files', '/My notes'], { KEY: 'a b' }) }],
  [
    '"notes": { "url": "https://notes.example.com/mcp", "headers": { "X-Key": "1" } },',
    {
      name: 'notes',
      url: 'https://notes.example.com/mcp',
      auth: { mode: 'headers' },
      headers: [{ name: 'X-Key', value: '1' }],
    },
  ],
  [
    ' https://notes.example.com/mcp\n',
    { url: 'https://notes.example.com/mcp', auth: { mode: 'none' }, headers: [] },
  ],
  ['npx', undefined],
  ['/opt/My Server/run', undefined],
  ['{ "theme": "dark" }', undefined],
])('%s fills the form', (text, expected) => {
  // Pasted fields lie over an empty draft, as they do in a new form.
  const pasted = readPastedServer(text);
  expect(pasted && toServerInput({ ...toDraft(undefined), ...pasted })).toEqual(expected);
});

test('a command that is typed whole is taken apart, and one with arguments stays as it is', () => {
  const draft = { ...toDraft(undefined), command: ' npx -y server ' };
  expect(toServerInput(draft)).toEqual(program('npx', ['-y', 'server']));
  expect(toServerInput({ ...draft, argsText: 'a\n\n b' })).toEqual(program('npx -y server', ['a', 'b']));
});

test('a key that is stored stays when its field is left empty', () => {
  const server: McpServerView = {
    id: '1',
    name: 'Notes',
    enabled: true,
    status: 'connected',
    transport: 'http',
    url: 'https://notes.example.com/mcp',
    headers: [{ id: 'h1', name: 'X-Key' }],
    auth: { mode: 'headers' },
  };
  expect(toServerInput(toDraft(server))).toMatchObject({
    name: 'Notes',
    headers: [{ id: 'h1', name: 'X-Key' }],
  });
  // The match above ignores additional properties, so the missing value needs a check of its own.
  expect(toServerInput(toDraft(server))).not.toHaveProperty('headers.0.value');
});
