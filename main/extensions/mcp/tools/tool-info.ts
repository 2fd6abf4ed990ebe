import { createHash } from 'node:crypto';
import type { McpToolInfo } from '#shared/mcp/servers.ts';
import type { ToolHints } from '#shared/mcp/tool-approval.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { MAX_SERVER_PART_LENGTH, MAX_TOOL_NAME_LENGTH } from '../constants.ts';

const HINTS = ['readOnlyHint', 'destructiveHint', 'idempotentHint', 'openWorldHint'] as const;

/** Letters that models take in names. "__" stands between a server and its tool, so it is in neither. */
const slug = (text: string) => text.replace(/[^A-Za-z0-9-]+/g, '_').replace(/^_+|_+$/g, '');

/**
 * "GitHub__list_issues_1a2b3c4d". What stands at the end keeps apart the tools of servers with one name, and those that come
 * down to the same letters.
 */
function createNamespacedMcpToolName(serverName: string, serverId: string, toolName: string): string {
  const server = (slug(serverName) || 'mcp').slice(0, MAX_SERVER_PART_LENGTH).replace(/_+$/, '');
  const digest = createHash('sha1').update(`${serverId}:${toolName}`).digest('hex').slice(0, 8);
  const room = Math.max(1, MAX_TOOL_NAME_LENGTH - server.length - 2 - digest.length - 1);
  return `${server}__${(slug(toolName) || 'tool').slice(0, room)}_${digest}`;
}

/** Nothing for what is no tool. */
export function toToolInfo(server: { id: string; name: string }, tool: unknown): McpToolInfo | undefined {
  if (!isPlainObject(tool) || typeof tool.name !== 'string') return undefined;
  const { name, description, inputSchema, outputSchema, annotations } = tool;
  return {
    name,
    namespacedName: createNamespacedMcpToolName(server.name, server.id, name),
    serverName: server.name,
    ...(typeof description === 'string' && { description }),
    ...(inputSchema !== undefined && { inputSchema }),
    ...(outputSchema !== undefined && { outputSchema }),
    ...(isPlainObject(annotations) && { annotations: readHints(annotations) }),
  };
}

const readHints = (annotations: Record<string, unknown>): ToolHints =>
  Object.fromEntries(
    HINTS.flatMap((hint) => (typeof annotations[hint] === 'boolean' ? [[hint, annotations[hint]]] : [])),
  );
