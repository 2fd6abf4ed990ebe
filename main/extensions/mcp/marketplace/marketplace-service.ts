import { createHash } from 'node:crypto';
import type { McpAuthConfig, McpRemoteInput } from '#bridge/contract/mcp.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import {
  ExpectedNetworkFailureError,
  InvalidBackendResponseError,
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import {
  type McpMarketplaceEntry,
  type McpRemoteEntry,
  type McpServerView,
  normalizeRemoteUrl,
} from '#shared/mcp/servers.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { DOWNLOAD_TIMEOUT_MS } from '../constants.ts';
import type { McpService } from '../service.ts';
import { builtInMarketplaceEntries } from './built-in-entries.ts';

interface InstallData {
  name?: string;
  remote?: McpRemoteEntry;
  download?: { url: string; size: number; sha256: string };
}

/** By the names of the headers that an entry asks for. */
type HeaderValues = Readonly<Record<string, string>>;

/** Servers that the user adds with one click: the cloud's list, and what Orvo knows by itself. */
export class McpMarketplaceService {
  readonly #mcp: McpService;

  constructor(mcp: McpService) {
    this.#mcp = mcp;
  }

  async list(): Promise<{ servers: McpMarketplaceEntry[] }> {
    const address = apiAddress('/api/mcp?schema=2');
    const listed = address === null ? [] : await askForList(address);
    const ids = new Set(listed.map(({ id }) => id));
    return { servers: [...listed, ...builtInMarketplaceEntries().filter(({ id }) => !ids.has(id))] };
  }

  /** One that is installed already takes the new values. */
  async install(id: string, headerValues: HeaderValues = {}): Promise<McpServerView> {
    const own = builtInMarketplaceEntries().find((entry) => entry.id === id);
    if (own?.remote) return this.#installRemote(own.remote, own.displayName ?? own.name ?? id, headerValues);
    const address = apiAddress(`/api/mcp/${encodeURIComponent(id)}/download`);
    if (address === null) throw new Error('MCP marketplace returned no install payload');
    const data = (await askCloud(address, 'mcp.marketplace.download_metadata')) as InstallData;
    if (data.remote) return this.#installRemote(data.remote, data.name ?? id, headerValues);
    if (!data.download) throw new Error('MCP marketplace returned no install payload');
    return this.#mcp.bundles.installFromBuffer(await download(data.download));
  }

  async #installRemote(
    { url = '', transport, auth = { mode: 'none' } }: McpRemoteEntry,
    name: string,
    headerValues: HeaderValues,
  ): Promise<McpServerView> {
    const isOAuth = auth.mode === 'oauth';
    const headers = auth.mode === 'headers' ? (auth.headers ?? []) : [];
    const input: McpRemoteInput = {
      name,
      enabled: true,
      transport: transport === 'sse' ? 'sse' : 'http',
      url,
      // One of a kind that nobody knows is refused there.
      auth: (isOAuth
        ? { mode: 'oauth', callbackMode: 'deepLink', scope: auth.scope }
        : { mode: auth.mode }) as McpAuthConfig,
      headers: headers.map(({ name: header }) => ({
        name: header,
        value: headerValue(header, headerValues[header] ?? ''),
      })),
    };
    const installed = this.#mcp
      .listServers()
      .find((server) => server.transport !== 'stdio' && server.url === normalizeRemoteUrl(url));
    const server = installed ? this.#mcp.updateServer(installed.id, input) : this.#mcp.createServer(input);
    // Whoever has to sign in is asked by the window.
    return isOAuth ? server : this.#mcp.connect(server.id);
  }
}

/** A token is copied without what the protocol puts in front of it. */
function headerValue(name: string, given: string): string {
  const value = given.trim();
  return /^authorization$/i.test(name) && /^\S+$/.test(value) ? `Bearer ${value}` : value;
}

async function askForList(address: string): Promise<McpMarketplaceEntry[]> {
  const { servers } = await askCloud(address, 'mcp.marketplace.list');
  if (!Array.isArray(servers)) throw new Error('MCP marketplace returned an unexpected response');
  return servers.filter((entry) => isPlainObject(entry) && typeof entry.id === 'string' && entry.id !== '');
}

async function askCloud(address: string, operation: string): Promise<Record<string, unknown>> {
  const context = { operation, service: 'orvo-api' } as const;
  const reply = await request(address, context, { headers: { Accept: 'application/json' } });
  let body: unknown;
  try {
    body = await reply.json();
  } catch (cause) {
    throw failure(context, new InvalidBackendResponseError((cause as Error).message, { cause }));
  }
  if (!isPlainObject(body)) throw new Error('MCP marketplace returned an unexpected response');
  if (body.ok !== false) return body;
  throw new Error(
    typeof body.error === 'string' && body.error ? body.error : 'MCP marketplace request failed',
  );
}

async function download({ url, size, sha256 }: NonNullable<InstallData['download']>): Promise<Uint8Array> {
  const context = { operation: 'mcp.marketplace.download', service: 'external' } as const;
  const reply = await request(url, context, {}, DOWNLOAD_TIMEOUT_MS);
  const pieces: Uint8Array[] = [];
  let length = 0;
  try {
    for await (const piece of reply.body ?? []) {
      pieces.push(piece);
      length += piece.length;
      if (length > size) break;
    }
  } catch (error) {
    throw failure(context, error as Error);
  }
  if (length !== size) throw new Error('Downloaded MCP bundle size mismatch');
  const bytes = Buffer.concat(pieces);
  if (createHash('sha256').update(bytes).digest('hex') !== sha256) {
    throw new Error('Downloaded MCP bundle failed its integrity check');
  }
  return bytes;
}

async function request(
  address: string,
  context: NetworkFailureContext,
  init: RequestInit,
  timeoutMs?: number,
): Promise<Response> {
  const reply = await networkFetch(address, init, { timeoutMs }).catch((error) => {
    throw failure(context, error);
  });
  if (reply.ok) return reply;
  const kind = reportHttpResponseFailure(context, reply);
  throw new ExpectedNetworkFailureError(context, kind, `MCP marketplace request failed (${reply.status})`);
}

const failure = (context: NetworkFailureContext, error: Error) =>
  new ExpectedNetworkFailureError(context, reportNetworkException(context, error), error.message);
