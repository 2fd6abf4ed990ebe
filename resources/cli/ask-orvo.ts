import { readFileSync } from 'node:fs';
import http from 'node:http';
import net from 'node:net';
import path from 'node:path';
import {
  ACCOUNT_HEADER,
  type ApiPlace,
  type ApiReply,
  CLIENT_HEADER,
  PORT_FILE,
  TOKEN_FILE,
} from '#shared/outside-api.ts';

/** Speaks with the running Orvo. Every failure says what to do next, since it is an agent that reads it. */

const NOT_RUNNING = "Orvo isn't running. Ask the user to start it, then run this command again.";
const STARTING = "Orvo doesn't answer. If it has just been started, try again in a few seconds.";
const IN_SANDBOX =
  'The sandbox keeps this command from reaching Orvo. Run it on its own, without pipes, redirections or other commands around it: only that is allowed to reach Orvo.';

/** For what Orvo answers with a mere code. */
const NEXT_STEPS: readonly [sign: string, next: string][] = [
  [
    'SUMMARY_CONTENT_CONFLICT',
    'Somebody has changed it since you read it. Read it again, make your change in the new text, and write that.',
  ],
  ['component_not_found', 'List what the note has: orvo call noteComponents:getByNoteId <noteId>'],
  ['Account store is unavailable', 'See who is signed in: orvo call accounts:list'],
  ['recording_active', 'Wait until the recording has ended: orvo call transcription:getRecordingStatus'],
  ['Not callable', 'See what is: orvo guide'],
];

const FORBIDDEN = ['EPERM', 'EACCES'];

export interface Question {
  readonly userData: string;
  readonly path: string;
  /** Asks by POST. */
  readonly body?: object;
  readonly account?: string | undefined;
  readonly client: string;
}

export async function askOrvo(question: Question): Promise<unknown> {
  const { port, token } = await findOrvo(question.userData);
  const reply = await request(question, port, token);
  if (reply.ok) return reply.data;
  const next = NEXT_STEPS.find(([sign]) => reply.error.startsWith(sign))?.[1];
  throw new Error(next ? `${reply.error}. ${next}` : reply.error);
}

async function findOrvo(userData: string): Promise<{ port: number; token: string }> {
  try {
    const place: ApiPlace = JSON.parse(readFileSync(path.join(userData, PORT_FILE), 'utf8'));
    // After a crash another user may have taken the port, and the token is for Orvo alone. By then its process number
    // may be that of another program of this user.
    if (!isOwnProcess(place.process) || !isOwnPort(place.port))
      throw new Error(await whyNotFound(place.port));
    return { port: place.port, token: readFileSync(path.join(userData, TOKEN_FILE), 'utf8') };
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'ENOENT') throw new Error(NOT_RUNNING);
    if (FORBIDDEN.includes(code ?? '')) throw new Error(IN_SANDBOX);
    throw error;
  }
}

function isOwnProcess(id: number): boolean {
  try {
    process.kill(id, 0);
    return true;
  } catch {
    return false;
  }
}

const LISTENS = '0A';

/** Whether a program of this user listens there. */
function isOwnPort(port: number): boolean {
  const address = `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  return readFileSync('/proc/net/tcp', 'utf8')
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .some(
      ([, local, , state, , , , user]) =>
        local === address && state === LISTENS && Number(user) === process.getuid?.(),
    );
}

/** Some sandboxes hide the processes outside; those don't let anybody connect either. */
function whyNotFound(port: number): Promise<string> {
  return new Promise((resolve) => {
    const socket = net.connect(port, '127.0.0.1', () => {
      socket.destroy();
      resolve(NOT_RUNNING);
    });
    socket.on('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(FORBIDDEN.includes(code ?? '') ? IN_SANDBOX : NOT_RUNNING),
    );
  });
}

/** Not by `fetch`, which gives up after five minutes: moving an account's notes takes longer. */
function request({ path, body, account, client }: Question, port: number, token: string): Promise<ApiReply> {
  const text = body && JSON.stringify(body);
  const headers = {
    Authorization: `Bearer ${token}`,
    [CLIENT_HEADER]: client,
    ...(account !== undefined && { [ACCOUNT_HEADER]: account }),
    ...(text && { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(text) }),
  };
  return new Promise((resolve, reject) => {
    const asked = http.request(
      { host: '127.0.0.1', port, path, method: text ? 'POST' : 'GET', headers },
      async (response) => {
        try {
          const pieces: Buffer[] = [];
          for await (const piece of response) pieces.push(piece);
          resolve(JSON.parse(Buffer.concat(pieces).toString('utf8')));
        } catch {
          reject(
            new Error('Orvo ended before it had answered. See whether the change was made, then try again.'),
          );
        }
      },
    );
    asked.on('error', ({ code }: NodeJS.ErrnoException) =>
      reject(new Error(FORBIDDEN.includes(code ?? '') ? IN_SANDBOX : STARTING)),
    );
    asked.end(text);
  });
}
