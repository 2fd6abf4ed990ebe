/*
 * Runs one piece of work with a server's tools over a connection opened for it. withToolClient
 * turns away servers that are off or need a sign-in, connects, lists the tools, hands them to the
 * work with a function that calls them by name, and closes the connection however the work ends.
 * One signal, made of the time limit and the life of the server's connection, goes through
 * connecting, listing, each call and the wait for the work.
 */
import { randomUUID } from 'node:crypto';
import type { MCPClient } from '@ai-sdk/mcp';
import { mcpToolReplyText } from '#shared/mcp/tool-calls.ts';
import { type ConnectOptions, connect } from '../connections/client.ts';
import { isUnauthorized } from '../connections/refusals.ts';
import { TOOL_CALL_TIMEOUT_MS } from '../constants.ts';
import type { McpRegistry } from '../registry.ts';
import { type ListedTool, listTools } from './capabilities.ts';

/** Answers the tool's reply as a text; fails when the tool does. */
export type CallTool = (toolName: string, args: Record<string, unknown>) => Promise<string>;
export type ToolClientWork<Result> = (
  tools: readonly ListedTool[],
  call: CallTool,
) => Promise<Result> | Result;

/** Connects to a server for one piece of work. Never opens the browser. */
export async function withToolClient<Result>(
  registry: McpRegistry,
  serverId: string,
  work: ToolClientWork<Result>,
  options: Omit<ConnectOptions, 'signal'>,
): Promise<Result> {
  const server = registry.require(serverId);
  const { name } = server;
  if (!server.enabled) throw new Error(`${name} is turned off`);
  if (registry.needsSignIn(server)) throw new Error(`Sign in to ${name} first`);
  const limit = AbortSignal.timeout(TOOL_CALL_TIMEOUT_MS);
  const signal = AbortSignal.any([limit, registry.connectionLife(serverId)]);
  try {
    const { client, close } = await connect(registry, server, { ...options, signal });
    try {
      const tools = await listTools(client, signal);
      // The async wrapper turns a plain result or a throw of the work into a promise, so that
      // orAborted can race it.
      return await orAborted(signal, async () => work(tools, caller(name, client, tools, signal)));
    } finally {
      close();
    }
  } catch (error) {
    // This asks limit and not signal: when the connection's life ends first, that error goes on as
    // it is. It also stands before the check for a refusal, so a timeout leaves the sign-in status
    // alone.
    if (limit.aborted) {
      const seconds = TOOL_CALL_TIMEOUT_MS / 1000;
      throw new Error(`${name} did not respond within ${seconds} seconds`, { cause: error });
    }
    if (isUnauthorized(server, error)) {
      registry.setStatus(serverId, 'auth_required', 'Sign in before using this MCP server');
    }
    throw error;
  }
}

function caller(name: string, client: MCPClient, tools: ListedTool[], signal: AbortSignal): CallTool {
  const executable = client.toolsFromDefinitions({ tools });
  return async (toolName, args) => {
    const tool = executable[toolName];
    if (!tool) throw new Error(`${name} has no tool named ${toolName}`);
    const options = { toolCallId: randomUUID(), messages: [], abortSignal: signal };
    return mcpToolReplyText(await tool.execute(args, options));
  };
}

/** The work may wait for something else than the server. */
async function orAborted<Result>(signal: AbortSignal, work: () => Promise<Result>): Promise<Result> {
  const aborted = Promise.withResolvers<never>();
  const abort = () => aborted.reject(signal.reason);
  signal.addEventListener('abort', abort);
  try {
    // Losing the race doesn't stop the work. It may run on after the connection is closed, but its
    // calls carry the aborted signal.
    return await Promise.race([work(), aborted.promise]);
  } finally {
    signal.removeEventListener('abort', abort);
  }
}
