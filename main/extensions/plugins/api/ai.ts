/*
 * Answers plugins' chat requests from the cloud gateway or the local model, in one form for both:
 * a "start" message, chunks of bytes, then "end" or "error". streamPluginAi checks the request and
 * turns failures into messages, while answer picks the model and either relays the gateway's bytes
 * or has answerLocally write the same kind of event stream itself. summarizeForPlugin is a caller
 * of that stream, too: it collects the chunks and reads the text back out of them with
 * readStreamedText.
 */
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { hasCloud } from '#main/foundation/settings/services.ts';
import { modelCatalogService } from '#main/models/catalog/model-catalog-service.ts';
import { fetchOrvoCloudProvider, getOrvoCloudBaseUrl } from '#main/models/cloud/gateway.ts';
import { ModelManager } from '#main/models/downloads/model-manager.ts';
import type { LlamaMessage } from '#main/models/local/worker-messages.ts';
import { llamaWorkerService } from '#main/models/local/worker-service.ts';
import { buildSummaryPrompt } from '#main/note-ai/summaries/summary-prompt.ts';
import { AUTO_MODEL_ID, LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { StreamMessage } from '../window/connection.ts';
import { alias } from './parameters.ts';

/**
 * Lets plugins ask language models without a key of theirs. They speak the chat completions protocol, and get the answer's
 * bytes as they come.
 */

const LOCAL = 'local';
/** By the names that plugins use. What they ask for otherwise is answered by the first. */
const MODELS = [
  { id: 'auto', name: 'Auto', gatewayModel: AUTO_MODEL_ID },
  { id: LOCAL, name: 'On this device', gatewayModel: null },
] as const;

/**
 * The body stays a text here and is parsed by parseBody, so that broken JSON gets its own error
 * code.
 */
const requestSchema = v.object({
  requestId: v.string(),
  endpoint: v.string(),
  model: v.optional(v.string()),
  method: v.optional(v.literal('POST')),
  headers: v.optional(v.record(v.string(), v.string()), {}),
  body: v.string(),
});

export const summaryParameters = v.object({
  noteId: alias,
  model: v.optional(v.string(), 'auto'),
  outputLanguage: v.optional(v.string()),
  style: v.optional(v.string()),
});

/**
 * Its code and message reach the plugin word for word. Other errors are logged and replaced by a
 * general message, so throw this one when the plugin should learn the reason.
 */
class PluginAiError extends Error {
  readonly code: string;

  constructor(code: 'INVALID_REQUEST' | 'MODEL_UNAVAILABLE', message: string) {
    super(message);
    this.code = code;
  }
}

type Post = (message: StreamMessage) => void;
type Body = Record<string, unknown>;

const isLocalModelReady = () => ModelManager.getInstance().isModelInstalled(LOCAL_MODEL.id);

export async function listPluginModels() {
  const isLocalReady = await isLocalModelReady();
  return MODELS.map(({ id, name }) => ({ id, name, available: id === LOCAL ? isLocalReady : hasCloud() }));
}

/** Ends with exactly one "end" or "error". */
export async function streamPluginAi(request: unknown, post: Post, signal: AbortSignal): Promise<void> {
  try {
    await answer(v.parse(requestSchema, request), post, signal);
    // answerLocally returns quietly when it is canceled. Without this line such a request would
    // end with "end", as if the answer were whole.
    if (signal.aborted) throw signal.reason;
    post({ type: 'end' });
  } catch (error) {
    post({ type: 'error', error: describeFailure(error, signal) });
  }
}

function describeFailure(error: unknown, { aborted }: AbortSignal): { code: string; message: string } {
  // Cancellation comes first, because an abort can surface as whatever error the interrupted step
  // throws.
  if (aborted) return { code: 'PROXY_ERROR', message: 'Plugin AI request was canceled' };
  if (error instanceof PluginAiError) return { code: error.code, message: error.message };
  console.warn('[Plugins] An AI request failed:', error);
  return { code: 'PROXY_ERROR', message: 'Plugin AI request failed' };
}

async function answer(
  { endpoint, model, headers, body: text }: v.InferOutput<typeof requestSchema>,
  post: Post,
  signal: AbortSignal,
): Promise<void> {
  const body = parseBody(text);
  if (endpoint !== 'chat.completions') throw new PluginAiError('INVALID_REQUEST', 'Unsupported AI endpoint');
  // The request's own model outweighs the one in the body, and an unknown name falls back to
  // "auto". With model "local" and a body that names "auto", the local model answers.
  const wanted = MODELS.find(({ id }) => id === (model ?? body.model)) ?? MODELS[0];
  if (wanted.gatewayModel === null) return answerLocally(body, post, signal);
  await modelCatalogService.ensureCloudCatalogLoaded();
  // It would lead the request to models that are kept for Orvo's own features.
  const { metadata: _, ...rest } = body;
  // The keys after the spread replace the plugin's own: its messages are filtered, its model name
  // gives way to the gateway's, and its tools are made strict. The rest of the body goes on as it
  // came, apart from metadata.
  const reply = await fetchOrvoCloudProvider(`${getOrvoCloudBaseUrl()}/chat/completions`, {
    method: 'POST',
    headers: ownHeaders(headers),
    body: JSON.stringify({
      ...rest,
      messages: withoutOutsidePictures(body.messages),
      model: wanted.gatewayModel,
      ...(Array.isArray(body.tools) && { tools: body.tools.map(toStrictTool) }),
    }),
    signal,
  });
  // A refusal of the gateway is an answer, too.
  post({ type: 'start', meta: { status: reply.status, headers: Object.fromEntries(reply.headers) } });
  // The bytes are passed on unread, so their form is the gateway's: an event stream or a single
  // JSON body. A reply without a body posts no chunk.
  for await (const chunk of reply.body ?? []) post({ type: 'chunk', chunk });
}

function parseBody(text: string): Body {
  try {
    const body: unknown = JSON.parse(text);
    if (isPlainObject(body)) return body;
  } catch {}
  // Broken JSON lands here through the empty catch, and valid JSON that is no object, such as []
  // or 5, by falling through.
  throw new PluginAiError('INVALID_REQUEST', 'Invalid AI request body');
}

/**
 * The model's provider would load a picture from its address, and with it tell that server whatever the plugin has put there:
 * also one that may not reach the network itself. So an address is only read, as a text.
 */
export function withoutOutsidePictures(messages: unknown): unknown {
  if (!Array.isArray(messages)) return messages;
  return messages.map((message: unknown) =>
    isPlainObject(message) && Array.isArray(message.content)
      ? { ...message, content: message.content.map(readOutsidePicture) }
      : message,
  );
}

/**
 * Takes both forms of image_url, an object with a url and a bare string. A "data:" address holds
 * the picture itself and needs no loading, so the part stays as it is; the scheme is matched in
 * any case, as in "DATA:".
 */
function readOutsidePicture(part: unknown): unknown {
  if (!isPlainObject(part) || !('image_url' in part)) return part;
  const { image_url: image } = part;
  const address = isPlainObject(image) ? image.url : image;
  if (typeof address === 'string' && /^data:/i.test(address)) return part;
  return { type: 'text', text: typeof address === 'string' ? address : '' };
}

/** Who asks is Orvo's to say. */
function ownHeaders(given: Record<string, string>): Record<string, string> {
  // Headers finds names in any case, so "Accept" and "accept" are the same. Apart from
  // content-type and accept, nothing the plugin sent is passed on, an authorization header
  // included.
  const headers = new Headers(given);
  const accept = headers.get('accept');
  return { 'content-type': headers.get('content-type') ?? 'application/json', ...(accept && { accept }) };
}

/**
 * Sets strict even where the plugin wrote false. Tools that aren't functions, or lack a function
 * object, go through unchanged.
 */
function toStrictTool(tool: unknown): unknown {
  if (!isPlainObject(tool) || tool.type !== 'function' || !isPlainObject(tool.function)) return tool;
  return { ...tool, function: { ...tool.function, strict: true } };
}

async function answerLocally(body: Body, post: Post, signal: AbortSignal): Promise<void> {
  // The key alone is enough: an empty list of tools is refused as well.
  if ('tools' in body) {
    throw new PluginAiError('INVALID_REQUEST', 'Local plugin AI does not support tools');
  }
  // Messages and model are checked before "start" is posted, so these failures reach the plugin as
  // an error with no status of 200 before it.
  const messages = toLocalMessages(body.messages);
  if (!(await isLocalModelReady())) {
    throw new PluginAiError('MODEL_UNAVAILABLE', 'Local plugin AI model is unavailable');
  }
  const [id, created] = [randomUUID(), Math.floor(Date.now() / 1000)];
  // One event of the stream: a "data: " line and the blank line that ends it.
  const send = (data: string) => post({ type: 'chunk', chunk: Buffer.from(`data: ${data}\n\n`) });
  // Each piece repeats the same id and time, by which a reader knows that they form one answer. A
  // piece "Hi" is sent with the delta { content: 'Hi' }, and more adds keys beside the delta, such
  // as finish_reason.
  const tell = (delta: object, more: object = {}) => {
    const choices = [{ index: 0, delta, ...more }];
    send(JSON.stringify({ id, object: 'chat.completion.chunk', created, model: LOCAL, choices }));
  };
  post({ type: 'start', meta: { status: 200, headers: { 'content-type': 'text/event-stream' } } });
  tell({ role: 'assistant' });
  // max_completion_tokens wins when both are numbers. A limit of another type is passed over, and
  // with neither the worker gets undefined.
  const maxTokens = [body.max_completion_tokens, body.max_tokens].find((limit) => typeof limit === 'number');
  const { temperature } = body;
  await llamaWorkerService.streamLlamaCompletion(
    {
      messages,
      purpose: 'chat',
      maxTokens,
      temperature: typeof temperature === 'number' ? temperature : undefined,
    },
    { onChunk: (content) => tell({ content }), onDone() {}, onError() {} },
    signal,
  );
  // No "stop" and no "[DONE]" after a cancellation, since they would mark a cut answer as
  // finished.
  if (signal.aborted) return;
  tell({}, { finish_reason: 'stop' });
  send('[DONE]');
}

function toLocalMessages(messages: unknown): LlamaMessage[] {
  if (!Array.isArray(messages)) throw new PluginAiError('INVALID_REQUEST', 'Invalid AI messages');
  return messages.map((message: unknown) => {
    // What is no object is read as {}, has no role, and is refused below like a tool message.
    const { role, content } = isPlainObject(message) ? message : {};
    if (role !== 'system' && role !== 'user' && role !== 'assistant') {
      throw new PluginAiError('INVALID_REQUEST', 'Local plugin AI does not support tool messages');
    }
    return { role, content: textOf(content) };
  });
}

/**
 * Parts that aren't text, such as pictures, drop out without an error, and the others are joined
 * with nothing between them: "a", a picture and "b" give "ab".
 */
function textOf(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  return content
    .map((part) => (part?.type === 'text' && typeof part.text === 'string' ? part.text : ''))
    .join('');
}

export async function summarizeForPlugin(
  note: { id: number; memo: string; transcript: string; summary: string },
  { model, outputLanguage, style }: Omit<v.InferOutput<typeof summaryParameters>, 'noteId'>,
  signal: AbortSignal,
): Promise<{ noteId: number; text: string }> {
  const parts = { MEMO: note.memo, TRANSCRIPT: note.transcript, 'EXISTING SUMMARY': note.summary };
  // Parts that are empty or all white space are left out together with their heading. A note with
  // just the memo "Buy milk" gives "MEMO:\nBuy milk".
  const source = Object.entries(parts)
    .filter(([, text]) => text.trim())
    .map(([name, text]) => `${name}:\n${text}`)
    .join('\n\n');
  if (!source) {
    throw new Error(`Plugin notes: note ${note.id} has no transcript, memo, or summary to summarize`);
  }
  const { system, user } = buildSummaryPrompt(source, { outputLanguage, additionalInstruction: style });
  const messages = [
    { role: 'system', content: system },
    { role: 'user', content: user },
  ];
  // The bytes are joined before they are decoded, because a chunk may end in the middle of a
  // character.
  const chunks: Uint8Array[] = [];
  // streamPluginAi reports failures through its messages and doesn't throw them, so they are kept
  // here until it has ended.
  let failure: Error | undefined;
  await streamPluginAi(
    {
      requestId: `plugin-sum-${note.id}-${Date.now()}`,
      endpoint: 'chat.completions',
      model,
      body: JSON.stringify({ model, messages, stream: true }),
    },
    (message) => {
      if (message.type === 'chunk') chunks.push(message.chunk);
      else if (message.type === 'start') {
        const { status } = message.meta as { status: number };
        // An empty summary would take the place of the one that the note has.
        if (status >= 400) failure = new Error(`PROXY_ERROR: The model has refused (${status})`);
      } else if (message.type === 'error') {
        failure = new Error(`${message.error.code}: ${message.error.message}`);
      }
    },
    signal,
  );
  if (failure) throw failure;
  return { noteId: note.id, text: readStreamedText(Buffer.concat(chunks).toString()) };
}

/** The text of an event stream of the protocol. */
export function readStreamedText(stream: string): string {
  let text = '';
  for (const line of stream.split(/\r?\n/)) {
    // An event stream holds other lines as well, such as blank ones between events.
    if (!line.startsWith('data: ')) continue;
    try {
      const choice = JSON.parse(line.slice('data: '.length)).choices?.[0];
      // Streamed pieces have their text in delta, whole answers in message. The pieces "Hel" and
      // "lo" add up to "Hello", and one without text, such as the first with just a role, adds
      // nothing.
      const content = [choice?.delta?.content, choice?.message?.content].find(
        (one) => typeof one === 'string',
      );
      text += content ?? '';
    } catch {
      // "[DONE]", and whatever else isn't a piece of the answer.
    }
  }
  return text;
}
