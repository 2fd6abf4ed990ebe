/*
 * Reads JSON-RPC messages from standard input, one a line, and writes each reply as one line to
 * standard output. A request goes from the reading loop through `reply` to `answer`, and a tool
 * call further to `runTool`, which asks the running Orvo over HTTP. The name that the client gives
 * in `initialize` is kept for the whole session and sent along with every later question. Standard
 * output belongs to the protocol, so complaints about unreadable lines go to standard error.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { askOrvo } from './ask-orvo.ts';

/** Offers the command's two parts as tools of the Model Context Protocol, over standard input and output. */

const LATEST_PROTOCOL = '2025-06-18';
/**
 * The versions that `initialize` agrees to; a client that asks for another one is offered the
 * latest.
 */
const PROTOCOLS = ['2024-11-05', '2025-03-26', LATEST_PROTOCOL];
const METHOD_NOT_FOUND = -32601;
const INVALID_PARAMS = -32602;

const INSTRUCTIONS =
  "Orvo keeps the user's recorded lectures and meetings as notes, with transcripts and summaries. Read orvo_guide before the first orvo_call.";

/**
 * Serves both as the answer to `tools/list` and as the list of names that `tools/call` accepts.
 * `runTool` treats everything but `orvo_guide` as a call, so a further tool needs a branch there.
 */
const TOOLS = [
  {
    name: 'orvo_guide',
    description:
      "Explains the user's Orvo notes (recorded lectures and meetings, transcripts, summaries), the rules for changing them, recipes, and all operations of orvo_call. Read it first.",
    inputSchema: {
      type: 'object',
      properties: { domain: { type: 'string', description: 'Only the operations of this domain' } },
    },
    annotations: { readOnlyHint: true },
  },
  {
    name: 'orvo_call',
    description: "Runs one of the guide's operations on the user's Orvo notes.",
    inputSchema: {
      type: 'object',
      properties: {
        operation: { type: 'string', description: 'Such as lectureNotes:search' },
        args: { type: 'array', description: "The operation's arguments, in their order", items: {} },
        account: { type: 'string', description: 'Of another account than the one on screen' },
      },
      required: ['operation'],
    },
  },
];

/**
 * Requests have an id and a method, notices lack the id, and answers lack the method.
 */
interface Message {
  readonly id?: string | number;
  readonly method?: string;
  readonly params?: Record<string, unknown>;
}

/**
 * For failures of the protocol itself; `reply` copies the code into the error object. Failures of
 * a tool don't come this way.
 */
class RpcError extends Error {
  readonly code: number;

  constructor(code: number, message: string) {
    super(message);
    this.code = code;
  }
}

export async function serveMcp(userData: string): Promise<void> {
  let client = 'mcp';

  // Returns the text for the agent: the guide as it stands, an operation's answer as compact JSON.
  async function runTool({ name, arguments: given }: Record<string, unknown>): Promise<string> {
    const { domain, operation, args = [], account } = (given ?? {}) as Record<string, string | undefined>;
    const asked = { userData, client, account };
    if (name === 'orvo_guide') {
      const text = await askOrvo({
        ...asked,
        path: domain ? `/api/guide/${encodeURIComponent(domain)}` : '/api/guide',
      });
      return String(text);
    }
    const answer = await askOrvo({ ...asked, path: '/api/call', body: { channel: operation, args } });
    // `JSON.stringify(undefined)` gives no string, so an answer without data is turned into `null`
    // first.
    return JSON.stringify(answer ?? null);
  }

  async function answer({ method, params = {} }: Message): Promise<object> {
    switch (method) {
      case 'initialize': {
        const { protocolVersion, clientInfo } = params as {
          protocolVersion?: string;
          clientInfo?: { name?: string };
        };
        // It goes into a header, which takes no other letters.
        client = clientInfo?.name?.replace(/[^ -~]+/g, '') || client;
        return {
          protocolVersion: PROTOCOLS.find((one) => one === protocolVersion) ?? LATEST_PROTOCOL,
          capabilities: { tools: {} },
          serverInfo: { name: 'orvo', title: 'Orvo', version: readVersion() },
          instructions: INSTRUCTIONS,
        };
      }
      case 'ping':
        return {};
      case 'tools/list':
        return { tools: TOOLS };
      case 'tools/call':
        // Checked before `runTool`, so that an unknown name becomes a protocol error rather than a
        // call to Orvo.
        if (!TOOLS.some(({ name }) => name === params.name)) {
          throw new RpcError(INVALID_PARAMS, `There is no tool ${params.name}`);
        }
        // A failure is the agent's to read and to mend.
        return runTool(params).then(
          (text) => ({ content: [{ type: 'text', text }] }),
          (error: Error) => ({ content: [{ type: 'text', text: error.message }], isError: true }),
        );
      default:
        throw new RpcError(METHOD_NOT_FOUND, `Orvo doesn't know ${method}`);
    }
  }

  async function reply(message: Message): Promise<void> {
    const { id } = message;
    // A notice wants no answer, and neither does an answer.
    if (id === undefined || !message.method) return;
    const outcome = await answer(message).then(
      (result) => ({ result }),
      ({ code = METHOD_NOT_FOUND, message: words }: RpcError) => ({ error: { code, message: words } }),
    );
    // JSON.stringify escapes line breaks within strings, so a message never spreads over two
    // lines.
    process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', id, ...outcome })}\n`);
  }

  // Ends when the client closes standard input, and `serveMcp` with it.
  for await (const line of createInterface({ input: process.stdin })) {
    try {
      // Not awaited, so a ping is answered while a long operation runs. Replies may thus overtake
      // each other; the id tells them apart. `answer` handles `initialize` without waiting, so the
      // client's name is set before the next line is read.
      void reply(JSON.parse(line));
    } catch {
      process.stderr.write('Orvo got a line that is no message.\n');
    }
  }
}

function readVersion(): string {
  const file = path.join(import.meta.dirname, '../../package.json');
  return JSON.parse(readFileSync(file, 'utf8')).version;
}
