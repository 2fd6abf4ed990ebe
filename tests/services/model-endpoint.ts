import { randomUUID } from 'node:crypto';
import { type ServiceServer, streamOf } from './server.ts';

/** What a model is asked, whichever of the two protocols it came by. */
export interface ModelCall {
  protocol: 'chat' | 'responses';
  /** Who asks: the address of the signed-in user, or what the endpoint else knows of them. */
  user: string;
  model: string;
  /** What Orvo says that it is for, and about which note. */
  purpose: string | undefined;
  noteId: string | undefined;
  system: string;
  messages: CallMessage[];
  /** The text of the user's last message. */
  prompt: string;
  /** Data addresses in the user's last message. */
  images: string[];
  /** The names of the tools that the model may use at once. */
  tools: string[];
  /** Of those that it has to search for first. */
  deferredTools: string[];
  /** What the tools have answered since the user's last message, oldest first. */
  toolResults: { name: string; output: unknown }[];
  isStream: boolean;
  request: Request;
  /** As it was sent. */
  // biome-ignore lint/suspicious/noExplicitAny: the test knows what it looks for
  body: any;
}

export interface CallMessage {
  role: string;
  text: string;
}

/** Pieces come as they are yielded, so a test can hold a model in the middle of a sentence. */
type ModelText = string | AsyncIterable<string>;

export interface ToolCall {
  name: string;
  input: unknown;
}

/** What a model does besides writing its answer, in this order. The last two only where the protocol knows them. */
interface ModelSteps {
  /** What it says to itself. */
  commentary?: string;
  /** Words of the tools that it looks for: those that it finds it may then use. */
  search?: string;
  text?: ModelText;
  toolCalls?: ToolCall[];
}

/** A text, the use of tools with or without a text before it, or any other reply at all. */
export type ModelAnswer = ModelText | ModelSteps | Response;

export interface ModelEndpoint {
  /** Everything that was asked, oldest first. */
  readonly calls: ModelCall[];
  /** What the model says to the call of this number, counted from 1; at first "Answer 1.", "Answer 2.", … */
  answer: (call: ModelCall, number: number) => ModelAnswer | Promise<ModelAnswer>;
}

/** An error as OpenAI and all that follow it write it. */
export function modelRefusal(status: number, code: string, message = code): () => Response {
  return () => Response.json({ error: { code, message } }, { status });
}

/** A server of language models: chat completions and responses below `base`. `admit` names the caller, or refuses. */
export function addModelEndpoint(
  server: ServiceServer,
  base: string,
  admit: (request: Request) => string | Response,
): ModelEndpoint {
  const endpoint: ModelEndpoint = { calls: [], answer: (_call, number) => `Answer ${number}.` };

  async function reply(protocol: ModelCall['protocol'], request: Request): Promise<Response> {
    const user = admit(request);
    if (user instanceof Response) return user;
    const call = readCall(protocol, user, request, await request.json());
    const answer = await endpoint.answer(call, endpoint.calls.push(call));
    if (answer instanceof Response) return answer;
    const isText = typeof answer === 'string' || Symbol.asyncIterator in answer;
    const { text = '', toolCalls = [], ...before } = isText ? { text: answer } : answer;
    const { write, stream } = protocol === 'chat' ? chatCompletions : responses;
    if (!call.isStream) return Response.json(write(call, await wholeText(text), toolCalls));
    const lines = async function* () {
      for await (const event of stream(call, piecesOf(text), toolCalls, before)) {
        yield `data: ${typeof event === 'string' ? event : JSON.stringify(event)}\n\n`;
      }
    };
    return new Response(streamOf(lines()), { headers: { 'content-type': 'text/event-stream' } });
  }

  server.on('POST', `${base}/chat/completions`, (request) => reply('chat', request));
  server.on('POST', `${base}/responses`, (request) => reply('responses', request));
  return endpoint;
}

async function* piecesOf(text: ModelText): AsyncGenerator<string> {
  if (typeof text === 'string') yield* text.match(/\s*\S+\s*$|\s*\S+/g) ?? [];
  else yield* text;
}

async function wholeText(text: ModelText): Promise<string> {
  let whole = '';
  for await (const piece of piecesOf(text)) whole += piece;
  return whole;
}

// biome-ignore lint/suspicious/noExplicitAny: two protocols, read loosely
type Item = any;

function readCall(protocol: ModelCall['protocol'], user: string, request: Request, body: Item): ModelCall {
  const items: Item[] =
    typeof body.input === 'string'
      ? [{ role: 'user', content: body.input }]
      : (body.messages ?? body.input ?? []);
  const messages = items
    .filter(({ role }) => role !== undefined && role !== 'tool')
    .map(({ role, content }) => ({ role, text: textOf(content) }));
  const lastUser = items.findLastIndex(({ role }) => role === 'user');
  const systemTexts = messages.filter(({ role }) => role === 'system' || role === 'developer');
  const names = new Map<string, string>(
    items.flatMap(({ tool_calls, type, call_id, name }) =>
      type === 'function_call'
        ? [[call_id, name] as const]
        : (tool_calls ?? []).map((call: Item) => [call.id, call.function.name] as const),
    ),
  );
  return {
    protocol,
    user,
    model: body.model,
    purpose: body.metadata?.purpose ?? request.headers.get('X-Orvo-Purpose') ?? undefined,
    noteId: body.metadata?.noteId ?? request.headers.get('X-Orvo-Note-Id') ?? undefined,
    system: [body.instructions, ...systemTexts.map(({ text }) => text)].filter(Boolean).join('\n'),
    messages,
    prompt: textOf(items[lastUser]?.content),
    images: partsOf(items[lastUser]?.content).flatMap(({ image_url }) => image_url?.url ?? image_url ?? []),
    tools: visibleTools(body.tools ?? [], items).map((tool: Item) => tool.function?.name ?? tool.name),
    deferredTools: toolsIn(body.tools ?? []).flatMap(({ tool }) => (tool.defer_loading ? tool.name : [])),
    toolResults: items
      .slice(lastUser + 1)
      .filter(({ role, type }) => role === 'tool' || type === 'function_call_output')
      .map(({ tool_call_id, call_id, content, output }) => ({
        name: names.get(tool_call_id ?? call_id) ?? '',
        output: parsed(textOf(content ?? output)),
      })),
    isStream: body.stream === true,
    request,
    body,
  };
}

/** With the namespace that each stands in. */
const toolsIn = (tools: Item[]): { tool: Item; namespace?: Item }[] =>
  tools.flatMap((tool) =>
    tool.type === 'namespace' ? tool.tools.map((one: Item) => ({ tool: one, namespace: tool })) : [{ tool }],
  );

/** A search keeps what it has found for the rest of the conversation. */
function visibleTools(tools: Item[], items: Item[]): Item[] {
  const found = items
    .filter(({ type }) => type === 'tool_search_output')
    .flatMap((item) => toolsIn(item.tools));
  const loaded = new Set(found.map(({ tool }) => tool.name));
  return toolsIn(tools)
    .map(({ tool }) => tool)
    .filter(
      ({ name, type, defer_loading }) => type !== 'tool_search' && (!defer_loading || loaded.has(name)),
    );
}

const partsOf = (content: unknown): Item[] => (Array.isArray(content) ? content : []);

const textOf = (content: unknown): string =>
  typeof content === 'string'
    ? content
    : partsOf(content)
        .map(({ text }) => text ?? '')
        .join('');

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

interface Protocol {
  write(call: ModelCall, text: string, toolCalls: ToolCall[]): object;
  stream(
    call: ModelCall,
    text: AsyncIterable<string>,
    toolCalls: ToolCall[],
    before: Pick<ModelSteps, 'commentary' | 'search'>,
  ): AsyncGenerator<object | '[DONE]'>;
}

const now = () => Math.floor(Date.now() / 1000);

const chatCompletions: Protocol = {
  write: ({ model }, text, toolCalls) => ({
    id: randomUUID(),
    object: 'chat.completion',
    created: now(),
    model,
    choices: [
      {
        index: 0,
        message: {
          role: 'assistant',
          content: text || null,
          ...(toolCalls.length > 0 && { tool_calls: toolCalls.map(functionCall) }),
        },
        finish_reason: toolCalls.length > 0 ? 'tool_calls' : 'stop',
      },
    ],
    usage: { prompt_tokens: 20, completion_tokens: 10, total_tokens: 30 },
  }),
  async *stream({ model }, text, toolCalls) {
    const head = { id: randomUUID(), object: 'chat.completion.chunk', created: now(), model };
    const chunk = (delta: object, finish_reason: string | null = null) => ({
      ...head,
      choices: [{ index: 0, delta, finish_reason }],
    });
    yield chunk({ role: 'assistant', content: '' });
    for await (const piece of text) yield chunk({ content: piece });
    for (const [index, toolCall] of toolCalls.entries()) {
      yield chunk({ tool_calls: [{ index, ...functionCall(toolCall) }] });
    }
    yield chunk({}, toolCalls.length > 0 ? 'tool_calls' : 'stop');
    yield '[DONE]';
  },
};

function functionCall({ name, input }: ToolCall) {
  return { id: randomUUID(), type: 'function', function: { name, arguments: JSON.stringify(input) } };
}

const responses: Protocol = {
  write: ({ model }, text, toolCalls) => ({
    id: randomUUID(),
    object: 'response',
    created_at: now(),
    model,
    output: [...(text ? [messageItem(randomUUID(), text)] : []), ...toolCalls.map(functionCallItem)],
    ...responseUsage,
  }),
  async *stream(call, text, toolCalls, { commentary, search }) {
    const { model, body } = call;
    yield { type: 'response.created', response: { id: randomUUID(), created_at: now(), model } };
    let output_index = -1;
    if (commentary) {
      const item = { ...messageItem(randomUUID(), ''), phase: 'commentary' };
      const place = { output_index: ++output_index };
      yield { type: 'response.output_item.added', ...place, item };
      yield { type: 'response.output_text.delta', item_id: item.id, ...place, delta: commentary };
      yield {
        type: 'response.output_item.done',
        ...place,
        item: { ...item, ...messageItem(item.id, commentary) },
      };
    }
    const found = search ? findTools(body.tools, search) : [];
    if (search) {
      const base = { execution: 'server', call_id: null, status: 'completed' };
      for (const item of [
        { type: 'tool_search_call', id: randomUUID(), ...base, arguments: { query: search } },
        { type: 'tool_search_output', id: randomUUID(), ...base, tools: found },
      ]) {
        const place = { output_index: ++output_index };
        yield { type: 'response.output_item.added', ...place, item };
        yield { type: 'response.output_item.done', ...place, item };
      }
    }
    const id = randomUUID();
    let written = '';
    for await (const delta of text) {
      if (written === '')
        yield { type: 'response.output_item.added', output_index: ++output_index, item: messageItem(id, '') };
      written += delta;
      yield { type: 'response.output_text.delta', item_id: id, output_index, delta };
    }
    if (written) yield { type: 'response.output_item.done', output_index, item: messageItem(id, written) };
    const known = toolsIn(found).map(({ tool }) => tool.name);
    for (const toolCall of toolCalls) {
      if (call.deferredTools.includes(toolCall.name) && ![...call.tools, ...known].includes(toolCall.name)) {
        throw new Error(`No model calls ${toolCall.name} before it has found it`);
      }
      const { namespace } = toolsIn(body.tools ?? []).find(({ tool }) => tool.name === toolCall.name) ?? {};
      const item = { ...functionCallItem(toolCall), ...(namespace && { namespace: namespace.name }) };
      const place = { output_index: ++output_index };
      yield { type: 'response.output_item.added', ...place, item: { ...item, arguments: '' } };
      const { id: item_id, arguments: delta } = item;
      yield { type: 'response.function_call_arguments.delta', ...place, item_id, delta };
      yield { type: 'response.output_item.done', ...place, item };
    }
    yield { type: 'response.completed', response: responseUsage };
  },
};

/** Those that have to be searched for and speak of one of the words; of a namespace all. */
function findTools(tools: Item[], words: string): Item[] {
  const isMeant = (tool: Item) =>
    words
      .toLowerCase()
      .split(' ')
      .some((word) => `${tool.name} ${tool.description}`.toLowerCase().includes(word));
  return tools.filter((tool) =>
    tool.type === 'namespace' ? [tool, ...tool.tools].some(isMeant) : tool.defer_loading && isMeant(tool),
  );
}

const responseUsage = { usage: { input_tokens: 20, output_tokens: 10, total_tokens: 30 } };

const messageItem = (id: string, text: string) => ({
  type: 'message',
  role: 'assistant',
  id,
  status: 'completed',
  content: text ? [{ type: 'output_text', text, annotations: [] }] : [],
});

const functionCallItem = ({ name, input }: ToolCall) => ({
  type: 'function_call',
  id: randomUUID(),
  call_id: randomUUID(),
  name,
  arguments: JSON.stringify(input),
  status: 'completed',
});
