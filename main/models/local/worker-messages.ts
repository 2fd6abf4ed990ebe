/** What the core and the process of the model on this device tell each other. */

export interface LlamaMessage {
  role: 'system' | 'user' | 'assistant';
  content: string;
}

export interface LlamaCompletionOptions {
  /** The last one is the user's; what the model is told about its task stands in the first system message. */
  messages: LlamaMessage[];
  temperature?: number | undefined;
  /** Of the reply. */
  maxTokens?: number | undefined;
  noteId?: string | undefined;
  purpose?: string | undefined;
}

export type LlamaStatus = 'idle' | 'loading' | 'ready' | 'generating' | 'error';

export type ToLlamaWorker =
  | { type: 'init'; modelPath: string; contextSize?: number; threads: number; gpuLayers?: number }
  | { type: 'completion'; requestId: string; options: LlamaCompletionOptions }
  | { type: 'abort'; requestId: string }
  | { type: 'dispose' }
  | { type: 'getStatus' };

export type FromLlamaWorker =
  /** It listens; no model is loaded yet. */
  | { type: 'ready' }
  | { type: 'status'; status: LlamaStatus; error?: string }
  | { type: 'chunk'; requestId: string; content: string }
  /** Also the end of a generation that was aborted, with what there was of it. */
  | { type: 'done'; requestId: string; fullResponse: string }
  | { type: 'error'; requestId?: string; error: string };
