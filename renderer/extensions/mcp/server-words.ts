import type { McpServerStatus, McpServerView } from '#shared/mcp/servers.ts';

/** What the screens say of a server. */

/** Where it runs, in one line. */
export function serverSummary({ stdio, bundle, url }: McpServerView): string {
  if (bundle) return [bundle.description || bundle.name, bundle.version].filter(Boolean).join(' · ');
  return stdio ? commandLine(stdio) : (url ?? '');
}

export const commandLine = ({ command, args }: NonNullable<McpServerView['stdio']>): string =>
  [command, ...args].join(' ');

/** `query` as the user has typed it. */
export function isServerFound(server: McpServerView, query: string): boolean {
  const text = `${server.name} ${serverSummary(server)} ${server.transport}`.toLowerCase();
  return text.includes(query.trim().toLowerCase());
}

export const shouldShowOAuthSignIn = ({ auth }: McpServerView): boolean => auth?.mode === 'oauth';

export const shouldShowOAuthSignOut = ({ auth }: McpServerView): boolean =>
  auth?.mode === 'oauth' && auth.state !== 'signed_out';

export const STATUS_DOT: Record<McpServerStatus, string> = {
  connecting: 'animate-pulse bg-warning',
  connected: 'bg-success',
  disconnected: 'bg-muted-foreground/40',
  auth_required: 'bg-warning',
  error: 'bg-destructive',
};

/** The key of a text of `layout`. While the browser is open, the user is waited for. */
export const statusKey = ({ status, auth }: McpServerView) =>
  status === 'auth_required' && auth?.state === 'pending'
    ? ('plugins.mcpAuthState.pending' as const)
    : (`plugins.mcpStatus.${status}` as const);

/** The main line of a resource or a prompt, and what stands below it. */
export function toCapabilityEntry(value: unknown): { title: string; description?: string } {
  if (typeof value !== 'object' || value === null) return { title: String(value) };
  const record = value as Record<string, unknown>;
  const firstText = (...fields: string[]) =>
    fields
      .map((field) => record[field])
      .find((text): text is string => typeof text === 'string' && text !== '');
  const title = firstText('name', 'uri', 'uriTemplate');
  if (title === undefined) return { title: JSON.stringify(value) ?? String(value) };
  const description = firstText('description', 'title');
  return { title, ...(description !== undefined && { description }) };
}
