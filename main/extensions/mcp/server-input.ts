import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import {
  type McpAuthConfig,
  type McpRemoteInput,
  type McpServerInput,
  type McpStdioInput,
  mcpAuthSchema,
} from '#bridge/contract/mcp.ts';
import { normalizeRemoteUrl } from '#shared/mcp/servers.ts';
import { hasDerivedName, nameOfAddress, nameOfCommand } from './names.ts';
import {
  isRemote,
  type ProgramServer,
  type RemoteServer,
  type StoredServer,
  secretId,
  usesOAuth,
} from './records.ts';
import type { Draft } from './store.ts';

/** What the user has entered, as it is stored. */

type Identity = Pick<StoredServer, 'id' | 'createdAt' | 'updatedAt'>;

/** `earlier` is what the server was before, whichever kind. Its secrets that are no longer needed go. */
export function storeInput(
  draft: Draft,
  identity: Identity,
  input: McpServerInput,
  earlier?: StoredServer,
): StoredServer {
  const { capabilities, lastConnectedAt, lastError } = earlier ?? {};
  const kept = {
    ...identity,
    enabled: input.enabled ?? earlier?.enabled ?? true,
    ...(capabilities && { capabilities }),
    ...(lastConnectedAt && { lastConnectedAt }),
    ...(lastError && { lastError }),
  };
  return input.transport === 'stdio'
    ? { ...kept, ...programPart(draft, identity.id, input, earlier) }
    : { ...kept, ...remotePart(draft, identity.id, input, earlier) };
}

/** A name that nobody has chosen follows what the server is now. */
function chosenName(given: string | undefined, earlier: StoredServer | undefined): string {
  const name = given?.trim() || earlier?.name || '';
  return earlier && name === earlier.name && hasDerivedName(earlier) ? '' : name;
}

function programPart(
  draft: Draft,
  id: string,
  { name, stdio }: McpStdioInput,
  earlier: StoredServer | undefined,
): Pick<ProgramServer, 'name' | 'transport' | 'stdio'> {
  const command = stdio.command.trim();
  if (command === '') throw new Error('MCP stdio command cannot be empty');
  const args = (stdio.args ?? []).map((arg) => arg.trim()).filter(Boolean);
  const cwd = stdio.cwd?.trim();
  const variables = Object.entries(stdio.env ?? {})
    .map(([variable, value]) => [variable.trim(), value] as const)
    .filter(([variable]) => variable !== '');
  draft.deleteSecrets(secretId.all(id));
  for (const [variable, value] of variables) draft.setSecret(secretId.variable(id, variable), value);
  return {
    name: chosenName(name, earlier) || nameOfCommand({ command, args }),
    transport: 'stdio',
    stdio: { command, args, env: variables.map(([variable]) => variable), ...(cwd && { cwd }) },
  };
}

function remotePart(
  draft: Draft,
  id: string,
  input: McpRemoteInput,
  earlier: StoredServer | undefined,
): Pick<RemoteServer, 'name' | 'transport' | 'url' | 'headers' | 'auth'> {
  const before = earlier && isRemote(earlier) ? earlier : undefined;
  const url = storedAddress(input.url);
  const auth = storedAuth(input.auth ?? before?.auth ?? { mode: 'none' });
  const name = chosenName(input.name, earlier) || nameOfAddress(url);
  if (name === '') throw new Error('MCP server name is required');
  if (earlier && !before) draft.deleteSecrets(secretId.all(id));
  if (before && needsNewSignIn(before, { url, auth })) draft.deleteSecrets(secretId.allOAuth(id));
  const headers = storeHeaders(draft, id, input.headers ?? [], before?.headers ?? []);
  return { name, transport: input.transport ?? before?.transport ?? 'http', url, headers, auth };
}

const OWN_MACHINE = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])(:|\/|$)/i;

/** Addresses are copied with and without what stands in front of them. */
function storedAddress(text: string): string {
  const trimmed = text.trim();
  const scheme = /^[a-z][a-z\d+.-]*:\/\//i.test(trimmed)
    ? ''
    : OWN_MACHINE.test(trimmed)
      ? 'http://'
      : 'https://';
  const url = normalizeRemoteUrl(scheme + trimmed);
  const { protocol, username, password } = URL.parse(url ?? '') ?? {};
  if (!url || !/^https?:$/.test(protocol ?? ''))
    throw new Error('The address has to begin with https:// or http://');
  if (username || password)
    throw new Error('The address can’t hold a user name or password. Put them into a header');
  return url;
}

function storedAuth(auth: unknown): McpAuthConfig {
  const result = v.safeParse(mcpAuthSchema, auth);
  if (!result.success) throw new Error('Invalid MCP auth configuration');
  const { output } = result;
  if (output.mode !== 'oauth') return output;
  const { scope, ...others } = output;
  return { ...others, ...(scope?.trim() && { scope: scope.trim() }) };
}

/** Whether the sign-in that is there belongs to something else. */
export function needsNewSignIn(
  before: RemoteServer,
  { url, auth }: Pick<RemoteServer, 'url' | 'auth'>,
): boolean {
  if (!usesOAuth(before)) return false;
  if (auth.mode !== 'oauth' || before.url !== url) return true;
  return before.auth.callbackMode !== auth.callbackMode || (before.auth.scope ?? '') !== (auth.scope ?? '');
}

function storeHeaders(
  draft: Draft,
  serverId: string,
  headers: NonNullable<McpRemoteInput['headers']>,
  earlier: RemoteServer['headers'],
): RemoteServer['headers'] {
  const known = new Set(earlier.map(({ id }) => id));
  const stored = headers.map(({ id = randomUUID(), name, value }) => {
    if (value !== undefined) draft.setSecret(secretId.header(serverId, id), value);
    else if (!known.has(id)) throw new Error(`Header "${name}" is missing a value`);
    known.delete(id);
    return { id, name: name.trim() };
  });
  for (const id of known) draft.deleteSecret(secretId.header(serverId, id));
  return stored;
}
