import { dynamicTool, jsonSchema, type ToolSet } from 'ai';
import type { ChatToolContext, ChatTurnTools, ConnectedToolMetadata } from '#main/chat/tools/tool-source.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { McpToolInfo } from '#shared/mcp/servers.ts';
import { mcpToolNeedsApproval } from '#shared/mcp/tool-approval.ts';
import { type Connection, type ConnectOptions, connect } from '../connections/client.ts';
import { isUnauthorized } from '../connections/refusals.ts';
import {
  CHAT_CONNECT_TIMEOUT_MS,
  CHAT_RETURN_TIMEOUT_MS,
  MAX_NAME_LENGTH,
  MAX_TOOL_DESCRIPTION_LENGTH,
  SLOW_LIST_MS,
  TOOL_CALL_TIMEOUT_MS,
} from '../constants.ts';
import type { StoredServer } from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { toTextAnswer } from './answer.ts';
import { type ListedTool, listTools } from './capabilities.ts';
import { chatInstructions, type ServerReport, SIGN_IN_PROBLEM } from './chat-instructions.ts';
import { toModelSchema } from './input-schema.ts';
import { oneLine } from './one-line.ts';
import { toToolInfo } from './tool-info.ts';

interface AnswerConnection extends Connection {
  readonly life: AbortSignal;
  /** What the server has listed last. */
  listed: ListedTool[];
  /** It took long to list its tools when it was well: that it does so again says nothing. */
  isSlow: boolean;
}

/** What an answer is connected to. It finds its servers again as it has left them when it goes on after an approval. */
type Connections = Map<string, AnswerConnection>;
const connectionsOfAnswers = new WeakMap<AbortSignal, Connections>();

interface OpenedServer extends ServerReport {
  readonly toolSet?: ToolSet;
}

/**
 * The tools of all servers that are turned on, for a chat's answer. They are connected side by side, so that one that is
 * slow holds up no other; one that can't be had costs its own tools, and the model is told.
 */
export async function openChatTools(
  registry: McpRegistry,
  { toolSearch, answerSignal }: Pick<ChatToolContext, 'toolSearch' | 'answerSignal'>,
  program: ConnectOptions['program'],
): Promise<ChatTurnTools> {
  const connections: Connections = connectionsOfAnswers.get(answerSignal) ?? new Map();
  connectionsOfAnswers.set(answerSignal, connections);
  const enabled = registry.store.servers().filter((server) => server.enabled);
  const servers = await Promise.all(
    enabled.map((server) => openServer(registry, server, { program, signal: answerSignal }, connections)),
  );
  return {
    tools: Object.assign({}, ...servers.map(({ toolSet }) => toolSet)),
    toolMetadata: servers.flatMap(({ tools = [] }) => tools.map(toMetadata)),
    instructions: chatInstructions(servers, toolSearch),
  };
}

/** As it stands among other tools when the model searches: no server writes there what belongs to others. */
const toMetadata = (tool: McpToolInfo): ConnectedToolMetadata => ({
  ...tool,
  name: oneLine(tool.name, MAX_NAME_LENGTH),
  description: oneLine(tool.description ?? '', MAX_TOOL_DESCRIPTION_LENGTH),
  inputSchema: toModelSchema(tool.inputSchema),
});

async function openServer(
  registry: McpRegistry,
  server: StoredServer,
  { program, signal }: ConnectOptions,
  connections: Connections,
): Promise<OpenedServer> {
  const { id, name } = server;
  const askForSignIn = (): OpenedServer => {
    console.log('[MCP][OAuth] Chat blocked until sign-in');
    registry.setStatus(id, 'auth_required', 'Sign in before using this MCP server in chat');
    return { name, problem: SIGN_IN_PROBLEM };
  };
  if (registry.needsSignIn(server)) return askForSignIn();
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), CHAT_CONNECT_TIMEOUT_MS);
  // Kept here: once it is over, the registry has another one.
  const serverLife = registry.connectionLife(id);
  const life = AbortSignal.any([signal, limit.signal, serverLife]);
  try {
    const { client, listed } = await reach(registry, server, { program, signal: life }, connections);
    life.throwIfAborted();
    const tools = listed.flatMap((tool) => toToolInfo(server, tool) ?? []);
    registry.setStatus(id, 'connected', 'Connected');
    return {
      name,
      instructions: client.instructions,
      tools,
      toolSet: toToolSet(name, client, listed, tools),
    };
  } catch (error) {
    if (signal.aborted) return { name, problem: 'was not waited for' };
    if (serverLife.aborted) return { name, problem: 'was turned off or changed just now' };
    if (isUnauthorized(server, error)) return askForSignIn();
    const seconds = CHAT_CONNECT_TIMEOUT_MS / 1000;
    const message = limit.signal.aborted
      ? `${name} did not respond within ${seconds}s`
      : (error as Error).message;
    console.warn('[MCP] Skipping server for chat: connection failed', { id, name, message });
    registry.setStatus(id, 'error', message);
    return { name, problem: `could not connect (${message})` };
  } finally {
    clearTimeout(timer);
  }
}

/** Over the connection that the answer has already, if that still holds. */
async function reach(
  registry: McpRegistry,
  server: StoredServer,
  options: ConnectOptions,
  connections: Connections,
): Promise<Pick<AnswerConnection, 'client' | 'listed'>> {
  const { signal } = options;
  const earlier = connections.get(server.id);
  if (earlier && !earlier.life.aborted) {
    if (await holds(earlier)) return earlier;
    signal.throwIfAborted();
    earlier.close();
  }
  const connection = await connect(registry, server, options);
  try {
    const start = performance.now();
    const listed = await listTools(connection.client, signal);
    const isSlow = performance.now() - start > SLOW_LIST_MS;
    const reached = { ...connection, life: signal, listed, isSlow };
    connections.set(server.id, reached);
    return reached;
  } catch (error) {
    connection.close();
    throw error;
  }
}

/** Asks for the tools again: they may be others now, and who answers hasn't ended. A slow server may answer later. */
async function holds(connection: AnswerConnection): Promise<boolean> {
  const { client, life, isSlow } = connection;
  const patience = AbortSignal.timeout(isSlow ? TOOL_CALL_TIMEOUT_MS : CHAT_RETURN_TIMEOUT_MS);
  const listing = listTools(client, AbortSignal.any([life, patience])).then((listed) => {
    connection.listed = listed;
  });
  listing.catch(() => {
    // It hangs after all: the next approval is to find another one.
    if (patience.aborted) connection.isSlow = false;
  });
  try {
    return (await withTimeLimit(listing, CHAT_RETURN_TIMEOUT_MS)) || isSlow;
  } catch {
    return false;
  }
}

function toToolSet(
  serverName: string,
  client: Connection['client'],
  listed: ListedTool[],
  tools: readonly McpToolInfo[],
): ToolSet {
  const executable = client.toolsFromDefinitions({ tools: listed });
  const titles = new Map(listed.map(({ name, title, annotations }) => [name, title ?? annotations?.title]));
  return Object.fromEntries(
    tools.flatMap((info) => {
      const own = executable[info.name];
      if (!own) return [];
      const title = oneLine(titles.get(info.name) ?? '', MAX_NAME_LENGTH);
      const tool = dynamicTool({
        description: (info.description ?? '').slice(0, MAX_TOOL_DESCRIPTION_LENGTH).toWellFormed(),
        ...(title && { title }),
        inputSchema: jsonSchema(toModelSchema(info.inputSchema)),
        needsApproval: mcpToolNeedsApproval(info),
        execute: async (input, options) =>
          toTextAnswer(
            await withCallTimeout(serverName, (async () => own.execute(input as never, options))()),
          ),
      });
      return [[info.namespacedName, tool]];
    }),
  );
}

/** What the call does elsewhere may go on. */
async function withCallTimeout<Reply>(serverName: string, call: Promise<Reply>): Promise<Reply> {
  const seconds = TOOL_CALL_TIMEOUT_MS / 1000;
  const late = Promise.withResolvers<never>();
  const timer = setTimeout(
    () =>
      late.reject(
        new Error(
          `${serverName} did not respond within ${seconds} seconds. It may still finish this call: do not call it again; tell the user to check ${serverName}.`,
        ),
      ),
    TOOL_CALL_TIMEOUT_MS,
  );
  try {
    return await Promise.race([call, late.promise]);
  } finally {
    clearTimeout(timer);
  }
}
