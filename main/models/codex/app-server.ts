import { type ChildProcess, spawn } from 'node:child_process';
import { getLoginShellProgramEnv } from '#main/foundation/process/login-shell.ts';
import { terminateProcessTree } from '#main/foundation/process/process-tree.ts';
import { getOrvoClientVersion } from '../cloud/gateway.ts';
import { createAbortError, throwIfAborted } from '../failures/abort-error.ts';
import { getOrvoCodexHome, provisionCodexHome } from './home.ts';
import { resolveCodexBinary } from './installation.ts';
import { type CodexDynamicTool, CodexThreads, type CodexTurn } from './threads.ts';

/** A plain generation: the model answers, and can do nothing else. */
export interface CodexRawTurnParams {
  /** Codex's own name of the model, without "codex/". */
  model: string;
  baseInstructions?: string | undefined;
  inputText: string;
  effort?: string | undefined;
  onDelta?: ((delta: string) => void) | undefined;
  abortSignal?: AbortSignal | undefined;
}

/** A turn of an agent, which works in a folder and with the tools that it gets. */
export interface CodexAgentTurnParams extends CodexTurn {
  model: string;
  /** A thread of an earlier turn, to go on with. */
  threadId?: string | undefined;
  /** Codex forgets the thread after the turn. */
  ephemeral?: boolean | undefined;
  cwd: string;
  sandbox: 'read-only' | 'workspace-write' | 'danger-full-access';
  /** A profile that `config` describes, in place of `sandbox` and `sandboxPolicy`. */
  permissions?: string | undefined;
  mcpServers?: Readonly<Record<string, unknown>> | undefined;
  config?: Readonly<Record<string, unknown>> | undefined;
  dynamicTools?: readonly CodexDynamicTool[] | undefined;
  baseInstructions?: string | undefined;
  /** In place of `inputText` and `imagePaths` where the thread is a new one, and knows nothing of what was said. */
  freshThreadInputText?: string | undefined;
  freshThreadImagePaths?: readonly string[] | undefined;
  /** Hears which thread it is before anything is said in it: one whose turn fails has to be forgotten, too. */
  onThread?: ((threadId: string) => void) | undefined;
}

export interface CodexModel {
  id: string;
  displayName: string;
  description?: string;
  hidden?: boolean;
  isDefault?: boolean;
  defaultReasoningEffort?: string;
  supportedReasoningEfforts?: { reasoningEffort: string; description: string }[];
  defaultServiceTier?: string | null;
  serviceTiers?: { id: string; name: string; description: string }[];
}

/** One start of the app-server, from the moment that somebody needs it. */
interface ServerStart {
  child?: ChildProcess;
  threads?: CodexThreads;
  /** Once the program has answered. */
  ready: Promise<CodexThreads>;
  isOver: boolean;
}

const CODEX_DISABLED = 'Codex is disabled in Settings.';
const CODEX_NOT_FOUND = 'Codex CLI not found. Install it with `npm install -g @openai/codex`.';

/** The agent can do nothing by itself, and no tool server is started for it. */
export const RAW_TURN_CONFIG = {
  mcp_servers: {},
  web_search: 'disabled',
  // Newer models bring their own way of starting others, which no feature switches off.
  agents: { enabled: false },
  features: {
    apps: false,
    goals: false,
    image_generation: false,
    multi_agent: false,
    multi_agent_v2: false,
    plugins: false,
    shell_tool: false,
    unified_exec: false,
  },
};

let isRuntimeEnabled = false;

/** Turns run only while Codex is switched on, whoever still holds the server. */
export function setCodexRuntimeEnabled(isEnabled: boolean): void {
  isRuntimeEnabled = isEnabled;
}

/**
 * The user's Codex program as a server that runs turns of agents. It starts with the first request, serves the whole
 * core, and starts anew when it has ended.
 */
export class CodexAppServer {
  #start: ServerStart | null = null;

  async getAuthStatus(): Promise<{ authMethod: string | null }> {
    const { channel } = await this.#ready();
    return channel.request('getAuthStatus', { includeToken: false, refreshToken: false });
  }

  async listModels(): Promise<CodexModel[]> {
    const { channel } = await this.#ready();
    const { data } = await channel.request<{ data: CodexModel[] }>('model/list', {});
    return data.filter(({ hidden }) => !hidden);
  }

  /** With all that was said in them. One that Codex doesn't know any more is no failure. */
  async deleteThreads(threadIds: readonly string[]): Promise<void> {
    const { channel } = await this.#ready();
    const deletions = threadIds.map((threadId) => channel.request('thread/delete', { threadId }));
    for (const deletion of await Promise.allSettled(deletions)) {
      if (deletion.status === 'rejected') console.warn('[codex] thread/delete was refused:', deletion.reason);
    }
  }

  /** Answers the whole text. */
  async runRawTurn(params: CodexRawTurnParams): Promise<string> {
    const { model, baseInstructions, inputText, effort, onDelta, abortSignal } = params;
    const threads = await this.#readyForTurn(abortSignal);
    const threadId = await threads.start({
      model,
      approvalPolicy: 'never',
      sandbox: 'read-only',
      ephemeral: true,
      cwd: getOrvoCodexHome(),
      config: RAW_TURN_CONFIG,
      ...(baseInstructions && { baseInstructions }),
    });
    let text = '';
    try {
      await threads.runTurn(threadId, {
        inputText,
        effort,
        sandboxPolicy: { type: 'readOnly', networkAccess: false },
        abortSignal,
        onEvent(event) {
          if (event.type !== 'text-delta') return;
          text += event.delta;
          onDelta?.(event.delta);
        },
      });
    } finally {
      await threads.release(threadId);
    }
    return text;
  }

  /** Answers the thread that ran the turn, for the next one to go on with. */
  async runAgentTurn(params: CodexAgentTurnParams): Promise<{ threadId: string }> {
    const threads = await this.#readyForTurn(params.abortSignal);
    const { threadId, startedFresh } = await resolveAgentThread(threads, params);
    const { inputText, imagePaths, freshThreadInputText, freshThreadImagePaths } = params;
    const { model, effort, serviceTier, sandboxPolicy, onEvent, abortSignal } = params;
    try {
      params.onThread?.(threadId);
      await threads.runTurn(threadId, {
        inputText: (startedFresh ? freshThreadInputText : undefined) ?? inputText,
        imagePaths: (startedFresh ? freshThreadImagePaths : undefined) ?? imagePaths,
        model,
        effort,
        serviceTier,
        sandboxPolicy,
        onEvent,
        abortSignal,
      });
    } finally {
      await threads.release(threadId);
    }
    return { threadId };
  }

  /** Something is being asked, or an agent is at work. */
  isBusy(): boolean {
    return this.#start?.threads?.isBusy ?? false;
  }

  /** Ends the program with all that it has started, and every turn with an "AbortError". The next request starts it anew. */
  dispose(): void {
    if (this.#start) this.#stop(this.#start, createAbortError());
  }

  async #readyForTurn(abortSignal: AbortSignal | undefined): Promise<CodexThreads> {
    if (!isRuntimeEnabled) throw new Error(CODEX_DISABLED);
    const threads = await this.#ready();
    throwIfAborted(abortSignal);
    return threads;
  }

  /** Everybody who needs the program while it starts waits for the same start; one that failed is tried again. */
  #ready(): Promise<CodexThreads> {
    if (!this.#start) {
      const start = { isOver: false } as ServerStart;
      this.#start = start;
      start.ready = this.#launch(start).catch((error) => {
        this.#stop(start, error);
        throw error;
      });
    }
    return this.#start.ready;
  }

  async #launch(start: ServerStart): Promise<CodexThreads> {
    const command = await resolveCodexBinary();
    if (!command) throw new Error(CODEX_NOT_FOUND);
    const CODEX_HOME = provisionCodexHome();
    const env = { ...(await getLoginShellProgramEnv()), CODEX_HOME };
    if (start.isOver) throw createAbortError();

    const child = spawn(command.executable, [...command.prefixArgs, 'app-server'], {
      env,
      stdio: ['pipe', 'pipe', 'ignore'],
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    child.on('error', (error) => this.#end(start, error));
    child.on('exit', (code) => this.#end(start, new Error(`Codex app-server exited (code ${code})`)));
    const threads = new CodexThreads(child, () => this.#stop(start, createAbortError()));
    Object.assign(start, { child, threads });

    await threads.channel.request('initialize', {
      clientInfo: getClientInfo(),
      capabilities: { experimentalApi: true, requestAttestation: false },
    });
    threads.channel.notify('initialized', {});
    return threads;
  }

  #stop(start: ServerStart, reason: Error): void {
    if (start.isOver) return;
    this.#end(start, reason);
    if (start.child) terminateProcessTree(start.child);
  }

  #end(start: ServerStart, reason: Error): void {
    start.isOver = true;
    if (this.#start === start) this.#start = null;
    start.threads?.close(reason);
  }
}

async function resolveAgentThread(
  threads: CodexThreads,
  params: CodexAgentTurnParams,
): Promise<{ threadId: string; startedFresh: boolean }> {
  const { threadId, ephemeral = false, dynamicTools } = params;
  const settings = threadSettings(params);
  if (threadId && !ephemeral) {
    // Else the tools of the turn that runs would be exchanged under it.
    threads.requireIdle(threadId);
    try {
      await threads.resume(threadId, settings, dynamicTools);
      return { threadId, startedFresh: false };
    } catch (error) {
      if (threads.channel.isClosed) throw error;
      console.warn('[codex] thread/resume failed, starting fresh:', error);
    }
  }
  const started = await threads.start({ ...settings, ephemeral }, dynamicTools);
  return { threadId: started, startedFresh: true };
}

function threadSettings(params: CodexAgentTurnParams): object {
  const { model, sandbox, permissions, cwd, serviceTier, baseInstructions, mcpServers } = params;
  const config = { ...params.config, ...(mcpServers && { mcp_servers: mcpServers }) };
  return {
    model,
    approvalPolicy: 'never',
    ...(permissions ? { permissions } : { sandbox }),
    cwd,
    ...(serviceTier && { serviceTier }),
    ...(baseInstructions && { baseInstructions }),
    ...(Object.keys(config).length > 0 && { config }),
  };
}

export function getClientInfo() {
  return { name: 'orvo', title: 'Orvo', version: getOrvoClientVersion() };
}

let server: CodexAppServer | null = null;

/** The one that everybody shares. */
export function getCodexServer(): CodexAppServer {
  server ??= new CodexAppServer();
  return server;
}

export function disposeCodexServer(): void {
  server?.dispose();
}
