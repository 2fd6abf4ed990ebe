/*
 * Puts a scripted `codex` program into a temporary folder and speaks for it from the test's own
 * process. Each `codex app-server` connects to a socket in that folder and relays its stdin and
 * stdout, so `serve` sees what the program under test writes. Requests are answered from `answers`
 * first, then from `usual`; an accepted `turn/start` also hands a `ScriptedTurn` to `act`. Threads
 * and the id counter are shared by all connections, while turns and open questions belong to one.
 */
import { once } from 'node:events';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { nodeProgram } from '../node-program.ts';

/**
 * The fields tell the kind: `method` with `id` is a request, `method` alone a notification, and
 * `id` without `method` the reply to an `ask`.
 */
interface Message {
  id?: number;
  method?: string;
  // biome-ignore lint/suspicious/noExplicitAny: whatever the program under test sends
  params?: any;
  result?: unknown;
  error?: { code?: number; message?: string };
}

/** A turn that the program under test has started; the test speaks as the agent. */
export interface ScriptedTurn {
  readonly threadId: string;
  readonly text: string;
  readonly params: Message['params'];
  notify(method: string, params?: object): void;
  say(text: string, itemId?: string): void;
  /** Answers what the program answered. */
  ask(method: string, params?: object): Promise<Pick<Message, 'result' | 'error'>>;
  finish(status?: 'completed' | 'interrupted' | 'failed', message?: string): void;
}

/**
 * `turn` is the latest one of the thread that the params name, or undefined if this connection has
 * started none there.
 */
type Answer = (params: Message['params'], turn?: ScriptedTurn) => unknown;

export interface ScriptedCodex {
  /** Holds the program `codex` and the user's login shell, `shell`. */
  readonly folder: string;
  readonly shell: string;
  version: string;
  authMethod: string | null;
  models: object[];
  /** What the agent does in a turn. */
  act: (turn: ScriptedTurn) => unknown;
  /** In place of the usual answers; an error refuses, `SILENCE` never answers. */
  answers: Record<string, Answer | undefined>;
  readonly received: { method: string; params: Message['params'] }[];
  /** The running app-servers. */
  readonly servers: ScriptedServer[];
  /** How often `codex update` ran. */
  updates(): number;
  remove(): Promise<void>;
}

export interface ScriptedServer {
  readonly pid: number;
  /** The variables that it was started with. */
  readonly env: Record<string, string>;
  write(bytes: string | Uint8Array): void;
  kill(signal?: NodeJS.Signals): void;
  readonly ended: Promise<unknown>;
}

export const SILENCE = Symbol('silence');

/**
 * A `codex` program that a test scripts: a real process, whose every line comes from the test. It looks for threads
 * that it knows, and tells who it is, as the real one does.
 */
export async function startCodex(): Promise<ScriptedCodex> {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-codex-'));
  const versionFile = path.join(folder, 'version');
  const updatesFile = path.join(folder, 'updates');
  const socketFile = path.join(folder, 'socket');
  const shell = path.join(folder, 'shell');
  writeFileSync(versionFile, '1.0.0');
  writeFileSync(updatesFile, '');
  // The folder is written into the script now, but `$PATH` is expanded when the shell runs. The
  // folder comes first, so this `codex` is found before an installed one. The greeting is a line
  // that is no variable, which readers of the output have to cope with.
  writeProgram(
    shell,
    `#!/bin/sh\necho "Welcome!"; echo "PATH=${folder}:$PATH"; echo "HTTPS_PROXY=http://proxy"\n`,
  );
  writeProgram(path.join(folder, 'codex'), nodeProgram(PROGRAM));

  const threads = new Set<string>();
  // One counter for threads, turns and questions: after `thread-1` the first turn is `turn-2`, and
  // a question then gets id 3.
  let nextId = 1;
  const codex: ScriptedCodex = {
    folder,
    shell,
    // Kept in a file because `codex --version` runs as a process of its own; a new value shows at
    // its next run.
    get version() {
      return readFileSync(versionFile, 'utf8');
    },
    set version(version) {
      writeFileSync(versionFile, version);
    },
    authMethod: 'chatgpt',
    models: [{ id: 'gpt-large', displayName: 'GPT Large', description: 'Thinks long' }],
    act: (turn) => {
      turn.say(`You said: ${turn.text}`);
      turn.finish();
    },
    answers: {},
    received: [],
    servers: [],
    // Each `codex update` appends one character, so the length is the count: "+++" means three.
    updates: () => readFileSync(updatesFile, 'utf8').length,
    async remove() {
      // The list also holds servers that have ended; `kill` swallows the error for those.
      for (const server of codex.servers) server.kill('SIGKILL');
      listener.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };

  const usual: Record<string, Answer> = {
    initialize: () => ({}),
    getAuthStatus: () => ({ authMethod: codex.authMethod }),
    'model/list': () => ({ data: codex.models }),
    'thread/start': () => {
      const id = `thread-${nextId++}`;
      threads.add(id);
      return { thread: { id } };
    },
    'thread/resume': ({ threadId }) => {
      // What is thrown here becomes an error reply in `handle`.
      if (!threads.has(threadId)) throw new Error(`no rollout found for thread id ${threadId}`);
      return {};
    },
    'thread/unsubscribe': () => ({}),
    'thread/delete': ({ threadId }) =>
      threads.delete(threadId) ? {} : Promise.reject(new Error('thread not found')),
    'turn/start': () => ({ turn: { id: `turn-${nextId++}` } }),
    'turn/interrupt': (_params, turn) => {
      // Writes `turn/completed` at once, so the program hears of the end before it gets the reply
      // to its interrupt.
      turn?.finish('interrupted');
      return {};
    },
    'thread/backgroundTerminals/list': () => ({ data: [] }),
    'thread/backgroundTerminals/terminate': () => ({ terminated: true }),
  };

  function serve(socket: Socket): void {
    const waiting = new Map<number, (message: Message) => void>();
    const turns = new Map<string, ScriptedTurn>();
    const write = (message: object) => socket.write(`${JSON.stringify(message)}\n`);
    // A killed server takes its end of the socket with it; the lines repeat the socket's error.
    socket.on('error', () => {});
    const lines = createInterface({ input: socket }).on('error', () => {});
    // The first line is the relay's own greeting with pid and environment, not a protocol message.
    // The listener for messages is added while that line is being emitted and so does not receive
    // it.
    lines.once('line', (hello) => {
      const { pid, env } = JSON.parse(hello);
      codex.servers.push({
        pid,
        env,
        // Goes out as it is, without JSON or a newline, so a test can send broken or half lines.
        write: (bytes) => socket.write(bytes),
        kill(signal = 'SIGKILL') {
          try {
            process.kill(pid, signal);
          } catch {
            // It has ended already.
          }
        },
        // `once` would fail with the socket's last error.
        ended: new Promise((resolve) => socket.on('close', resolve)),
      });
      lines.on('line', (line) => handle(JSON.parse(line)));
    });

    async function handle({ id, method, params, result, error }: Message): Promise<void> {
      if (method === undefined) return waiting.get(id as number)?.({ result, error });
      // Noted before any answer, so notifications, refused requests and those met with `SILENCE`
      // are in the list too.
      codex.received.push({ method, params });
      if (id === undefined) return;
      try {
        // Looked up at each request, so a test can change `answers` midway. For a method that
        // neither table knows, `result` is undefined and JSON drops it: the reply is just the id.
        const answer = codex.answers[method] ?? usual[method];
        const given = await answer?.(params, turns.get(params.threadId));
        // Leaving here also skips `act`, so a silenced `turn/start` begins no turn. A refused one
        // ends the same way below.
        if (given === SILENCE) return;
        write({ id, result: given });
      } catch (refusal) {
        write({ id, error: { code: -32600, message: (refusal as Error).message } });
        return;
      }
      // Only after the reply is written, so the program knows the turn's id before the first words
      // arrive.
      if (method === 'turn/start') void codex.act(createTurn(params));
    }

    function createTurn(params: Message['params']): ScriptedTurn {
      const { threadId, input } = params;
      const notify = (method: string, more: object = {}) => write({ method, params: { threadId, ...more } });
      const turn: ScriptedTurn = {
        threadId,
        text: input.find((part: { type: string }) => part.type === 'text')?.text ?? '',
        params,
        notify,
        say: (text, itemId = 'message') => notify('item/agentMessage/delta', { itemId, delta: text }),
        // Resolves with the program's result or its error alike, and stays pending if no reply
        // comes. Registering the id after writing is early enough, as replies are read only once
        // this code has returned.
        ask(method, more = {}) {
          const id = nextId++;
          write({ id, method, params: { threadId, ...more } });
          return new Promise((resolve) => waiting.set(id, resolve));
        },
        // `finish('failed', 'No credit')` sends `error: { message: 'No credit' }`; without a
        // message the error is null, whatever the status.
        finish: (status = 'completed', message) =>
          notify('turn/completed', { turn: { status, error: message ? { message } : null } }),
      };
      // Keyed by thread, so a new turn takes the place of the one before, and an interrupt reaches
      // the newest.
      turns.set(threadId, turn);
      return turn;
    }
  }

  const listener = createServer(serve);
  listener.listen(socketFile);
  // A `codex` started before the socket listens would fail to connect, so callers get the object
  // only now.
  await once(listener, 'listening');
  return codex;
}

/**
 * A newly written file is not executable, so the mode has to be set before it can be started by
 * its path.
 */
function writeProgram(file: string, text: string): void {
  writeFileSync(file, text);
  chmodSync(file, 0o755);
}

/** What runs as `codex`: it passes on what both sides say. */
const PROGRAM = `
const { appendFileSync, readFileSync } = require('node:fs');
const folder = __dirname;
const [, , command] = process.argv;
if (command === '--version') console.log('codex-cli ' + readFileSync(folder + '/version', 'utf8'));
if (command === 'update') appendFileSync(folder + '/updates', '+');
if (command === 'app-server') {
  const socket = require('node:net').connect(folder + '/socket');
  socket.write(JSON.stringify({ pid: process.pid, env: process.env }) + '\\n');
  process.stdin.pipe(socket).pipe(process.stdout);
  socket.on('close', () => process.exit(0));
}
`;
