/**
 * Runs the language model on this device for the core, in a process of its own: a model takes gigabytes, which only the
 * end of a process gives back, and what goes wrong in it must not reach the notes. The core sends one completion at a time.
 */
import type { ChatHistoryItem, Llama, LlamaChatSession, LlamaModel } from 'node-llama-cpp';
import type {
  FromLlamaWorker,
  LlamaCompletionOptions,
  LlamaMessage,
  LlamaStatus,
  ToLlamaWorker,
} from '#main/models/local/worker-messages.ts';
import { CodedError } from '#shared/coded-error.ts';
import { repeatsItself } from './repeated-text.ts';

const DEFAULT_CONTEXT_SIZE = 32_768;
/** The library cuts messages so that a tenth of the context stays free for the answer. */
const SHARE_FOR_MESSAGES = 0.9;
/** How many letters come between two looks at whether the text goes round in circles. */
const LETTERS_BETWEEN_LOOKS = 200;

let llama: Llama | undefined;
let model: LlamaModel | undefined;
let session: LlamaChatSession | undefined;
let status: LlamaStatus = 'idle';
const activeRequests = new Map<string, AbortController>();

const tell = (message: FromLlamaWorker) => process.send?.(message);

function updateStatus(next: LlamaStatus, error?: string): void {
  status = next;
  tell({ type: 'status', status, ...(error !== undefined && { error }) });
}

type Init = Extract<ToLlamaWorker, { type: 'init' }>;

async function initModel({ modelPath, contextSize = DEFAULT_CONTEXT_SIZE, threads, gpuLayers }: Init) {
  if (model) {
    console.log('[LlamaWorker] Model already loaded, disposing first');
    await dispose();
  }
  updateStatus('loading');
  try {
    const { getLlama, LlamaChatSession } = await import('node-llama-cpp');
    // Only builds for the processor come with the program, and nothing is ever compiled on the user's machine.
    llama ??= await getLlama({ build: 'never', gpu: false, maxThreads: threads });
    model = await llama.loadModel({ modelPath, ...(gpuLayers !== undefined && { gpuLayers }) });
    const context = await model.createContext({ contextSize: { max: contextSize }, threads });
    session = new LlamaChatSession({ contextSequence: context.getSequence() });
  } catch (error) {
    console.error('[LlamaWorker] Failed to load model:', messageOf(error));
    updateStatus('error', messageOf(error));
    throw error;
  }
  console.log('[LlamaWorker] Model loaded successfully');
  updateStatus('ready');
}

async function runCompletion(requestId: string, options: LlamaCompletionOptions): Promise<void> {
  if (!session) return void tell({ type: 'error', requestId, error: 'Model not initialized' });
  updateStatus('generating');
  const request = new AbortController();
  activeRequests.set(requestId, request);
  const circle = new AbortController();
  let text = '';
  let seen = 0;
  const addText = (content: string) => {
    tell({ type: 'chunk', requestId, content });
    text += content;
    if (text.length < seen + LETTERS_BETWEEN_LOOKS) return;
    seen = text.length;
    if (repeatsItself(text)) circle.abort();
  };
  try {
    const { history, prompt } = readConversation(options.messages);
    if (!fits(options.messages, session.sequence.contextSize)) {
      throw new CodedError('LOCAL_MODEL_TEXT_TOO_LONG');
    }
    // Nothing of an earlier request may be left: it may have been about another note.
    session.setChatHistory(history);
    // Who sets no limit takes the text for complete.
    const wanted = options.maxTokens ?? Number.POSITIVE_INFINITY;
    const room = roomForAnswer(options.messages, session.sequence.contextSize);
    const { responseText, stopReason } = await session.promptWithMeta(prompt, {
      ...(options.temperature !== undefined && { temperature: options.temperature }),
      // Beyond it the library forgets the question, and the model writes on without end.
      maxTokens: Math.min(wanted, room),
      signal: AbortSignal.any([request.signal, circle.signal]),
      stopOnAbortSignal: true,
      onTextChunk: addText,
    });
    const isFull = stopReason === 'maxTokens' && room < wanted;
    if (!request.signal.aborted && (isFull || circle.signal.aborted)) {
      throw new CodedError('LOCAL_MODEL_REPLY_ENDLESS');
    }
    tell({ type: 'done', requestId, fullResponse: responseText });
  } catch (error) {
    if (request.signal.aborted) {
      console.log('[LlamaWorker] Request aborted:', requestId);
      tell({ type: 'done', requestId, fullResponse: '' });
    } else {
      console.error('[LlamaWorker] Completion error:', messageOf(error));
      tell({ type: 'error', requestId, error: messageOf(error) });
    }
  } finally {
    activeRequests.delete(requestId);
    // The model may have been unloaded meanwhile.
    if (session) updateStatus('ready');
  }
}

const countTokens = (messages: readonly LlamaMessage[]) =>
  messages.reduce((sum, { content }) => sum + (model?.tokenize(content).length ?? 0), 0);

/** Earlier turns may be forgotten, but of a text that is to be summarised the model would see its end only. */
function fits(messages: readonly LlamaMessage[], contextSize: number): boolean {
  const needed = messages.filter((message) => message.role === 'system' || message === messages.at(-1));
  return countTokens(needed) <= contextSize * SHARE_FOR_MESSAGES;
}

/** In tokens. */
const roomForAnswer = (messages: readonly LlamaMessage[], contextSize: number) =>
  Math.floor(Math.max(contextSize - countTokens(messages), contextSize * (1 - SHARE_FOR_MESSAGES)));

function readConversation(messages: readonly LlamaMessage[]): { history: ChatHistoryItem[]; prompt: string } {
  const system = messages.find(({ role }) => role === 'system');
  const turns = messages.filter(({ role }) => role !== 'system');
  const last = turns.pop();
  if (last?.role !== 'user') throw new Error('Last message must be from user');
  return {
    history: [
      ...(system ? [{ type: 'system' as const, text: system.content }] : []),
      ...turns.map(
        ({ role, content }): ChatHistoryItem =>
          role === 'user' ? { type: 'user', text: content } : { type: 'model', response: [content] },
      ),
    ],
    prompt: last.content,
  };
}

function abortRequest(requestId: string): void {
  const request = activeRequests.get(requestId);
  if (!request) return;
  console.log('[LlamaWorker] Aborting request:', requestId);
  request.abort();
}

async function dispose(): Promise<void> {
  console.log('[LlamaWorker] Disposing resources');
  for (const [requestId, request] of activeRequests) {
    console.log('[LlamaWorker] Aborting active request:', requestId);
    request.abort();
  }
  session = undefined;
  // Its context goes with it.
  await model?.dispose();
  model = undefined;
  status = 'idle';
}

async function handle(message: ToLlamaWorker): Promise<void> {
  switch (message.type) {
    case 'init':
      return initModel(message);
    case 'completion':
      return runCompletion(message.requestId, message.options);
    case 'abort':
      return abortRequest(message.requestId);
    case 'dispose':
      await dispose();
      return updateStatus('idle');
    case 'getStatus':
      return updateStatus(status);
    default:
      console.warn('[LlamaWorker] Unknown message type:', (message as { type: unknown }).type);
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

process.on('message', (message: ToLlamaWorker) => {
  handle(message).catch((error) => {
    console.error('[LlamaWorker] Worker message handler error:', messageOf(error));
    tell({ type: 'error', error: messageOf(error) });
  });
});
process.on('disconnect', () => process.exit());
tell({ type: 'ready' });
console.log('[LlamaWorker] Worker started');
