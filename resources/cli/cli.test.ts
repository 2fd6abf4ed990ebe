/*
 * Runs the command as a child process against a small HTTP server that takes Orvo's place, and
 * checks what reaches that server, what the command prints and which files it leaves. The tests
 * share one temporary folder, one server and the list `asked`, which only grows, so they look at
 * its last entry or compare its length before and after. Tests that point the port file elsewhere
 * put the right one back at their end, because the tests after them need it.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PORT_FILE, TOKEN_FILE } from '#shared/outside-api.ts';

/**
 * Rejects when the command exits with another code than 0; the error then carries `code` and
 * `stderr`, which the tests match.
 */
const run = promisify(execFile);
/**
 * Absolute, because the command is started in another working folder.
 */
const command = path.resolve(import.meta.dirname, 'orvo');

let folder: string;
let server: Server;
/** What the program in Orvo's place was asked. */
const asked: { path: string | undefined; account: unknown; client: unknown; body: unknown }[] = [];

/**
 * The default port is worked out at each call, so the server must be listening by then: before
 * that it has no address.
 */
const place = (process: number, port = (server.address() as AddressInfo).port) =>
  writeFileSync(path.join(folder, 'data', PORT_FILE), JSON.stringify({ port, process }));

// Port 0 lets the system choose a free port, so the port file can be written only after the server
// listens.
beforeAll(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-cli-'));
  // `work` is both the working folder and TMPDIR of the command, which puts `elsewhere` outside of
  // both places where --out may write.
  for (const name of ['data', 'work', 'elsewhere']) mkdirSync(path.join(folder, name));
  server = createServer(async (request, response) => {
    const { 'x-orvo-account-id': account, 'x-orvo-client': client, authorization } = request.headers;
    // A GET has an empty body, which becomes `null` here and later selects the guide as the
    // answer.
    const body = JSON.parse((await text(request)) || 'null');
    asked.push({ path: request.url, account, client, body });
    // Any successful answer therefore also shows that the right token was sent. A refusal keeps
    // status 200, as the command goes by `ok` alone.
    const isRefused = body?.channel === 'no:way' || authorization !== 'Bearer secret';
    const reply = isRefused
      ? { ok: false, error: 'Do it so' }
      : { ok: true, data: body ? [body] : 'The guide' };
    response.end(JSON.stringify(reply));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  writeFileSync(path.join(folder, 'data', TOKEN_FILE), 'secret');
  // This very process listens on the port, so the command's checks of process and port both pass.
  place(process.pid);
});

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

/** With no more variables than an MCP client gives. */
const orvo = (...args: string[]) =>
  run(command, ['--user-data', path.join(folder, 'data'), ...args], {
    cwd: path.join(folder, 'work'),
    env: { PATH: '/usr/bin:/bin', HOME: folder, TMPDIR: path.join(folder, 'work'), CLAUDECODE: '1' },
  });

test('calls reach Orvo as they are typed, and failures say what to do', async () => {
  // Compared exactly: the guide is printed without an added line break.
  expect((await orvo('guide')).stdout).toBe('The guide');
  // A word with a space stays one word, and one that looks like JSON stays a string.
  await orvo('call', 'a:b', 'Week 3', '{"x":1}', '--account', 'ann');
  expect(asked.at(-1)).toEqual({
    path: '/api/call',
    account: 'ann',
    client: 'claude-code',
    body: { channel: 'a:b', words: ['Week 3', '{"x":1}'] },
  });
  writeFileSync(path.join(folder, 'work/args.json'), '["text", null]');
  writeFileSync(path.join(folder, 'work/key'), 'very secret');
  await orvo('call', 'a:b', '--args', 'args.json');
  expect(asked.at(-1)?.body).toEqual({ channel: 'a:b', args: ['text', null] });
  await expect(orvo('call', 'no:way')).rejects.toMatchObject({ code: 1, stderr: 'Do it so\n' });
  // The whole of stderr is compared, so the content of the file can't have slipped into the
  // message.
  await expect(orvo('call', 'a:b', '--args', 'key')).rejects.toMatchObject({
    stderr: 'key holds no JSON.\n',
  });
});

test('the token goes to no program that has taken the place of an Orvo that crashed', async () => {
  const count = asked.length;
  // 4194305 is above the highest process number that Linux gives out, so no process can have it.
  // The port still answers, which leaves the process check as the one that refuses.
  place(2 ** 22 + 1);
  await expect(orvo('guide')).rejects.toMatchObject({
    stderr: expect.stringContaining("Orvo isn't running"),
  });
  expect(asked).toHaveLength(count);
  place(process.pid);
});

// Only root can start a program for another user.
test.runIf(process.getuid?.() === 0)('nor does it go to another user who has the port', async () => {
  // Prints its port first, and `heard` as soon as anybody sends it a byte.
  const script = `require('node:net').createServer((socket) => socket.on('data', () => console.log('heard')))
    .listen(0, '127.0.0.1', function () { console.log(this.address().port) })`;
  const thief = spawn(process.execPath, ['-e', script], { uid: 65534, cwd: '/', env: {} });
  const [port] = await once(thief.stdout, 'data');
  // The process number is that of a living process of this user, so only the owner of the port can
  // give the thief away.
  place(process.pid, Number(port));
  // Collecting starts after the port was read, so an empty text means that nothing was sent. It
  // ends only when the thief's output closes, hence the kill before the await.
  const heard = text(thief.stdout);
  await expect(orvo('guide')).rejects.toMatchObject({
    stderr: expect.stringContaining("Orvo isn't running"),
  });
  thief.kill();
  expect(await heard).toBe('');
  place(process.pid);
});

test('an answer goes into a new file among the agent’s own, and nowhere else', async () => {
  const work = path.join(folder, 'work');
  await orvo('call', 'a:b', '--out', 'answer.json');
  expect(JSON.parse(readFileSync(path.join(work, 'answer.json'), 'utf8'))).toEqual([
    { channel: 'a:b', words: [] },
  ]);
  mkdirSync(path.join(work, '.git'));
  symlinkSync(path.join(folder, 'elsewhere'), path.join(work, 'link'));
  // Its target doesn't exist, so a check that follows links would take the name for a free one.
  symlinkSync(path.join(folder, 'elsewhere/new'), path.join(work, 'dangling'));
  const count = asked.length;
  const forbidden = ['answer.json', '../elsewhere/a', '.bashrc', '.git/hook', 'link/a', 'dangling', 'none/a'];
  for (const name of [...forbidden, path.join(folder, 'elsewhere/a')]) {
    // The name is given as a message too, to tell which case of the loop failed.
    await expect(orvo('call', 'a:b', '--out', name), name).rejects.toMatchObject({
      stderr: expect.stringContaining('--out makes a new file'),
    });
  }
  // Refused before anything was changed.
  expect(asked).toHaveLength(count);
  // The file is made before Orvo is asked, so a refused call has to take it away again.
  await expect(orvo('call', 'no:way', '--out', 'none.json')).rejects.toThrow();
  expect(existsSync(path.join(work, 'none.json'))).toBe(false);
});

test('MCP clients get the same as tools', async () => {
  // The letters outside of printable ASCII must be gone by the time the name arrives in the
  // header, which leaves `claude-ai`.
  const client = new Client({ name: 'claude-ai助手', version: '1' });
  const args = [
    path.resolve(import.meta.dirname, 'orvo.js'),
    'mcp',
    '--user-data',
    path.join(folder, 'data'),
  ];
  await client.connect(new StdioClientTransport({ command: process.execPath, args, env: { HOME: folder } }));
  expect((await client.listTools()).tools.map(({ name }) => name)).toEqual(['orvo_guide', 'orvo_call']);
  const use = (name: string, given: Record<string, unknown>) => client.callTool({ name, arguments: given });
  expect((await use('orvo_guide', {})).content).toEqual([{ type: 'text', text: 'The guide' }]);
  const body = { channel: 'a:b', args: [1] };
  expect((await use('orvo_call', { operation: 'a:b', args: [1] })).content).toEqual([
    { type: 'text', text: JSON.stringify([body]) },
  ]);
  expect(asked.at(-1)).toMatchObject({ client: 'claude-ai', body });
  // A failed operation comes back as a result marked `isError`, so `callTool` resolves here
  // instead of rejecting.
  expect(await use('orvo_call', { operation: 'no:way' })).toMatchObject({
    isError: true,
    content: [{ text: 'Do it so' }],
  });
  await client.close();
});
