/*
 * Asks a connected server what it offers and gathers it, page by page through readList, into one
 * record with the time of reading. Tools come first and alone, and a failure there ends the whole
 * discovery. Resources, templates and prompts follow side by side, and each may fail without
 * harming the others.
 */
import type { MCPClient } from '@ai-sdk/mcp';
import type { McpCapabilities } from '#shared/mcp/servers.ts';
import { MAX_INSTRUCTIONS_LENGTH, MAX_NAME_LENGTH } from '../constants.ts';
import { readList } from './lists.ts';
import { oneLine } from './one-line.ts';
import { toToolInfo } from './tool-info.ts';

/**
 * Taken from the client's return type, so it follows the library.
 */
export type ListedTool = Awaited<ReturnType<MCPClient['listTools']>>['tools'][number];

export const listTools = (client: MCPClient, signal: AbortSignal): Promise<ListedTool[]> =>
  readList(
    (params) => client.listTools({ params, options: { signal } }),
    ({ tools }) => tools,
  );

/** Servers without tools can't be used; all else that one doesn't list, it doesn't have. */
export async function discoverCapabilities(
  server: { id: string; name: string },
  client: MCPClient,
  signal: AbortSignal,
): Promise<McpCapabilities> {
  const options = { signal };
  // Turns any rejection, an abort included, into an empty list, so the Promise.all below doesn't
  // fail because of one.
  const orNothing = (list: Promise<unknown[]>) => list.catch(() => []);
  const { serverInfo, instructions } = client;
  // If nothing is left of the name, serverInfo is left out below, version included.
  const name = oneLine(serverInfo.name, MAX_NAME_LENGTH);
  const tools = await listTools(client, signal);
  const [resources, resourceTemplates, prompts] = await Promise.all([
    orNothing(
      readList(
        (params) => client.listResources({ params, options }),
        (page) => page.resources,
      ),
    ),
    orNothing(
      readList(
        // The client knows one page of them.
        async () => ({ ...(await client.listResourceTemplates({ options })), nextCursor: undefined }),
        (page) => page.resourceTemplates,
      ),
    ),
    orNothing(
      readList(
        (params) => client.experimental_listPrompts({ params, options }),
        (page) => page.prompts,
      ),
    ),
  ]);
  // A tool for which toToolInfo gives nothing is dropped by the flatMap.
  return {
    ...(name && { serverInfo: { name, version: oneLine(serverInfo.version, MAX_NAME_LENGTH) } }),
    ...(instructions && { instructions: instructions.slice(0, MAX_INSTRUCTIONS_LENGTH).toWellFormed() }),
    tools: tools.flatMap((tool) => toToolInfo(server, tool) ?? []),
    resources,
    resourceTemplates,
    prompts,
    refreshedAt: new Date().toISOString(),
  };
}
