import { AsyncResource } from 'node:async_hooks';
import type { ChildProcess } from 'node:child_process';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import { INTERRUPT_TIMEOUT_MS } from '../constants.ts';
import { createAbortError, throwIfAborted } from '../failures/abort-error.ts';
import { type CodexListener, CodexMessageChannel, CodexRefusal } from './message-channel.ts';
import {
  type CodexItem,
  type CodexTurnEvent,
  eventOfCompletedItem,
  eventOfStartedItem,
} from './turn-events.ts';

/** A tool that Orvo runs for one thread. */
export interface CodexDynamicTool {
  name: string;
  description: string;
  /** A JSON Schema object. */
  inputSchema: object;
  /** Answers any JSON value. A failure goes back to the agent, and the turn goes on. */
  execute(input: unknown, callId: string): unknown;
}

export interface CodexTurn {
  inputText: string;
  imagePaths?: readonly string[] | undefined;
  model?: string | undefined;
  effort?: string | undefined;
  serviceTier?: string | undefined;
  sandboxPolicy?: object | undefined;
  onEvent(event: CodexTurnEvent): void;
  abortSignal?: AbortSignal | undefined;
}

/** A turn that is running. */
interface TurnListener {
  onEvent(event: CodexTurnEvent): void;
  resolve(): void;
  reject(error: Error): void;
  /** The commands that run now, by item, with the ids that Codex gave their processes. */
  readonly commands: Map<string, string | undefined>;
  /** The caller has stopped it. It is over for the caller when its commands have ended as well. */
  isStopping: boolean;
  hasEnded: boolean;
}

interface Notification {
  threadId: string;
  itemId: string;
  delta: string;
  processId: string;
  item: CodexItem;
  turn: { status: string; error?: { message?: string } | null };
  error: { message?: string };
  willRetry?: boolean;
}

interface ToolCall {
  threadId: string;
  callId: string;
  tool: string;
  arguments: unknown;
}

const METHOD_NOT_FOUND = -32601;

/**
 * The conversations with one running app-server. Any number of them may run a turn at the same time. A thread stays
 * loaded there, with the tool servers that it started, until it is released.
 */
export class CodexThreads implements CodexListener {
  readonly channel: CodexMessageChannel;
  /** For an agent that can't be stopped otherwise: ends the app-server, and with it every turn. */
  readonly #stopServer: () => void;
  readonly #turns = new Map<string, TurnListener>();
  readonly #tools = new Map<string, ReadonlyMap<string, CodexDynamicTool['execute']>>();
  readonly #releases = new Map<string, Promise<void>>();

  constructor(server: ChildProcess, stopServer: () => void) {
    this.channel = new CodexMessageChannel(server, this);
    this.#stopServer = stopServer;
  }

  get isBusy(): boolean {
    return this.#turns.size > 0 || this.channel.isWaiting;
  }

  async start(settings: object, tools: readonly CodexDynamicTool[] = []): Promise<string> {
    const declared = tools.map(({ name, description, inputSchema }) => ({
      type: 'function',
      name,
      description,
      inputSchema,
    }));
    const { thread } = await this.channel.request<{ thread: { id: string } }>('thread/start', {
      ...settings,
      ...(declared.length > 0 && { dynamicTools: declared }),
    });
    this.#registerTools(thread.id, tools);
    return thread.id;
  }

  async resume(threadId: string, settings: object, tools: readonly CodexDynamicTool[] = []): Promise<void> {
    await this.#releases.get(threadId);
    // Else it answers with all that was ever said.
    await this.channel.request('thread/resume', { threadId, excludeTurns: true, ...settings });
    this.#registerTools(threadId, tools);
  }

  /** A thread has one turn at a time; whoever would be the second is refused. */
  requireIdle(threadId: string): void {
    if (this.#turns.has(threadId)) throw new Error('A Codex turn is already running on this thread');
  }

  /** Until the agent has finished, or until it has really stopped after an abort. */
  async runTurn(threadId: string, turn: CodexTurn): Promise<void> {
    const { abortSignal } = turn;
    throwIfAborted(abortSignal);
    this.requireIdle(threadId);
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    // Messages arrive in nobody's name: what the caller does with them is done for the caller's account.
    const onEvent = AsyncResource.bind(turn.onEvent);
    const listener: TurnListener = {
      onEvent,
      resolve,
      reject,
      commands: new Map(),
      isStopping: false,
      hasEnded: false,
    };
    this.#turns.set(threadId, listener);
    const started = this.#startTurn(threadId, turn);
    started.catch(reject);
    const abort = () => {
      this.#interrupt(threadId, started, listener).then(() => reject(createAbortError()), reject);
    };
    abortSignal?.addEventListener('abort', abort, { once: true });
    try {
      await promise;
    } finally {
      abortSignal?.removeEventListener('abort', abort);
      if (this.#turns.get(threadId) === listener) this.#turns.delete(threadId);
    }
  }

  /** Never fails: an app-server that can't let go of a thread keeps it until it ends. */
  async release(threadId: string): Promise<void> {
    if (this.#turns.has(threadId)) return;
    this.#tools.delete(threadId);
    const release = this.channel.request('thread/unsubscribe', { threadId }).then(
      () => {},
      () => {},
    );
    this.#releases.set(threadId, release);
    await release;
    if (this.#releases.get(threadId) === release) this.#releases.delete(threadId);
  }

  /** The app-server has ended. */
  close(error: Error): void {
    this.channel.close(error);
    for (const { reject } of this.#turns.values()) reject(error);
    this.#turns.clear();
    this.#tools.clear();
  }

  async onRequest(method: string, params: unknown): Promise<unknown> {
    switch (method) {
      // What a thread may do is said by its sandbox. Nothing beyond it is ever approved.
      case 'item/commandExecution/requestApproval':
      case 'item/fileChange/requestApproval':
        return { decision: 'decline' };
      case 'item/tool/call':
        return this.#callTool(params as ToolCall);
      default:
        throw new CodexRefusal(METHOD_NOT_FOUND, `Unsupported Codex request: ${method}`);
    }
  }

  onNotification(method: string, params: unknown): void {
    const told = params as Notification;
    const turn = this.#turns.get(told?.threadId);
    if (!turn) return;
    switch (method) {
      case 'item/started':
        if (told.item.type === 'commandExecution') {
          turn.commands.set(told.item.id, told.item.processId ?? undefined);
        }
        report(turn, eventOfStartedItem(told.item));
        break;
      case 'item/completed':
        turn.commands.delete(told.item.id);
        report(turn, eventOfCompletedItem(told.item));
        break;
      case 'item/commandExecution/terminalInteraction':
        turn.commands.set(told.itemId, told.processId);
        break;
      case 'item/agentMessage/delta':
        turn.onEvent({ type: 'text-delta', itemId: told.itemId, delta: told.delta });
        break;
      case 'item/reasoning/textDelta':
      case 'item/reasoning/summaryTextDelta':
        turn.onEvent({ type: 'reasoning-delta', delta: told.delta });
        break;
      case 'turn/completed':
        this.#settle(told.threadId, turn, told.turn);
        break;
      case 'error':
        if (!told.willRetry) this.#settle(told.threadId, turn, { status: 'failed', error: told.error });
        break;
    }
  }

  #settle(threadId: string, turn: TurnListener, { status, error }: Notification['turn']): void {
    turn.hasEnded = true;
    if (turn.isStopping) return;
    this.#turns.delete(threadId);
    if (status === 'interrupted') turn.reject(createAbortError());
    else if (status === 'failed') turn.reject(new Error(error?.message || 'Codex turn failed'));
    else turn.resolve();
  }

  #registerTools(threadId: string, tools: readonly CodexDynamicTool[]): void {
    // The agent's call arrives in nobody's name; the tool reads the notes of whoever offered it.
    const calls = tools.map(
      (tool) =>
        [tool.name, AsyncResource.bind((input: unknown, id: string) => tool.execute(input, id))] as const,
    );
    if (calls.length > 0) this.#tools.set(threadId, new Map(calls));
    else this.#tools.delete(threadId);
  }

  async #callTool({ threadId, callId, tool, arguments: input }: ToolCall): Promise<object> {
    const answer = (text: string, success: boolean) => ({
      contentItems: [{ type: 'inputText', text }],
      success,
    });
    const execute = this.#tools.get(threadId)?.get(tool);
    if (!execute) return answer(`Unknown Orvo tool: ${tool}`, false);
    try {
      return answer(JSON.stringify(await execute(input, callId)) ?? 'null', true);
    } catch (error) {
      return answer(error instanceof Error ? error.message : String(error), false);
    }
  }

  /** Answers the id of the turn. */
  async #startTurn(threadId: string, turn: CodexTurn): Promise<string> {
    const { inputText, imagePaths = [], model, effort, serviceTier, sandboxPolicy } = turn;
    const text = { type: 'text', text: inputText, text_elements: [] };
    const { turn: started } = await this.channel.request<{ turn: { id: string } }>('turn/start', {
      threadId,
      input: [
        ...(inputText === '' ? [] : [text]),
        ...imagePaths.map((path) => ({ type: 'localImage', path })),
      ],
      ...(model && { model }),
      ...(effort && { effort }),
      ...(serviceTier && { serviceTier }),
      ...(sandboxPolicy && { sandboxPolicy }),
    });
    return started.id;
  }

  /** Stops one turn. Others have to end with it only when the agent, or a command of its, doesn't let itself be stopped. */
  async #interrupt(threadId: string, started: Promise<string>, turn: TurnListener): Promise<void> {
    const { commands } = turn;
    turn.isStopping = true;
    let mustStopServer = false;
    const interruption = async () => {
      const turnId = await started;
      const processIds = [...commands.values()].filter((id) => id !== undefined);
      await this.channel.request('turn/interrupt', { threadId, turnId }).catch((error) => {
        // It may have come to its end at the same moment.
        if (!turn.hasEnded) throw error;
      });
      const hasEndedProcess = await this.#terminateProcesses(threadId, processIds);
      // A command may also have ended with its turn.
      mustStopServer = !hasEndedProcess && commands.size > 0;
    };
    const hasAnswered = await withTimeLimit(interruption(), INTERRUPT_TIMEOUT_MS);
    if (mustStopServer || !hasAnswered) this.#stopServer();
  }

  /** Those known, and those that the agent has left running in the background. Whether any was ended. */
  async #terminateProcesses(threadId: string, knownIds: readonly string[]): Promise<boolean> {
    const { data } = await this.channel
      .request<{ data: { processId: string }[] }>('thread/backgroundTerminals/list', { threadId, limit: 100 })
      .catch(() => ({ data: [] }));
    const ids = new Set([...knownIds, ...data.map(({ processId }) => processId)]);
    const ended = await Promise.all(
      [...ids].map((processId) =>
        this.channel
          .request<{ terminated: boolean }>('thread/backgroundTerminals/terminate', { threadId, processId })
          .catch(() => ({ terminated: false })),
      ),
    );
    return ended.some(({ terminated }) => terminated === true);
  }
}

function report(turn: TurnListener, event: CodexTurnEvent | undefined): void {
  if (event) turn.onEvent(event);
}
