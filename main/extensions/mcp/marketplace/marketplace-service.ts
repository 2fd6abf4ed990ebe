/*
 * Merges the cloud's list of servers with the built-in one, and turns a chosen entry into an
 * installed server. An entry leads to one of two ways: a remote server becomes a record that is
 * created or updated and then connected, while a bundle is downloaded and handed to the bundle
 * installer. Remote entries from both sources take the same path, so header values and repeated
 * installs are treated alike.
 */
import type { McpAuthConfig, McpRemoteInput } from '#bridge/contract/mcp.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import {
  type McpMarketplaceEntry,
  type McpRemoteEntry,
  type McpServerView,
  normalizeRemoteUrl,
} from '#shared/mcp/servers.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { type MarketplaceDownload, MarketplaceRequests } from '../../marketplace-requests.ts';
import type { McpService } from '../service.ts';
import { builtInMarketplaceEntries } from './built-in-entries.ts';

interface InstallData {
  name?: string;
  remote?: McpRemoteEntry;
  download?: MarketplaceDownload;
}

const cloud = new MarketplaceRequests('MCP marketplace', 'MCP bundle', 'mcp.marketplace');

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
    // On a shared id the cloud's entry stays and the built-in one is dropped. Without a cloud
    // address the set is empty and all built-in entries are listed.
    const ids = new Set(listed.map(({ id }) => id));
    return { servers: [...listed, ...builtInMarketplaceEntries().filter(({ id }) => !ids.has(id))] };
  }

  /** One that is installed already takes the new values. */
  async install(id: string, headerValues: HeaderValues = {}): Promise<McpServerView> {
    // Looked up before the cloud's address is needed, so these servers can be installed without a
    // cloud.
    const own = builtInMarketplaceEntries().find((entry) => entry.id === id);
    if (own?.remote) return this.#installRemote(own.remote, own.displayName ?? own.name ?? id, headerValues);
    // The encoding keeps an id within one part of the path: `a/b` becomes `a%2Fb`.
    const address = apiAddress(`/api/mcp/${encodeURIComponent(id)}/download`);
    if (address === null) throw new Error('MCP marketplace returned no install payload');
    const data = (await cloud.ask(address, 'download_metadata')) as InstallData;
    if (data.remote) return this.#installRemote(data.remote, data.name ?? id, headerValues);
    if (!data.download) throw new Error('MCP marketplace returned no install payload');
    return this.#mcp.bundles.installFromBuffer(await cloud.download(data.download));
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
    // The address decides whether a server is installed already, not its name or marketplace id.
    // The comparison relies on stored addresses being normalized in the same way.
    const installed = this.#mcp
      .listServers()
      .find((server) => server.transport !== 'stdio' && server.url === normalizeRemoteUrl(url));
    // The record is saved before the connection is tried. If that fails, the error reaches the
    // caller but the server stays, and the next install with another key updates it instead of
    // adding a second.
    const server = installed ? this.#mcp.updateServer(installed.id, input) : this.#mcp.createServer(input);
    // Whoever has to sign in is asked by the window.
    return isOAuth ? server : this.#mcp.connect(server.id);
  }
}

/** A token is copied without what the protocol puts in front of it. */
function headerValue(name: string, given: string): string {
  const value = given.trim();
  // `abc` becomes `Bearer abc`, while `Bearer abc` has a space in it and stays as it is. An empty
  // value stays empty, too.
  return /^authorization$/i.test(name) && /^\S+$/.test(value) ? `Bearer ${value}` : value;
}

async function askForList(address: string): Promise<McpMarketplaceEntry[]> {
  const { servers } = await cloud.ask(address, 'list');
  // A reply without a list is an error, so it can't pass for an empty marketplace.
  if (!Array.isArray(servers)) throw new Error('MCP marketplace returned an unexpected response');
  // Only the id is checked, since merging and installing go by it; all other fields stay as the
  // cloud sent them.
  return servers.filter((entry) => isPlainObject(entry) && typeof entry.id === 'string' && entry.id !== '');
}
