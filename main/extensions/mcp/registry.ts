import { randomUUID } from 'node:crypto';
import type { EventPayload } from '#bridge/contract/contract.ts';
import type { McpAuthConfig, McpServerInput } from '#bridge/contract/mcp.ts';
import { Emitter, type Stop } from '#shared/emitter.ts';
import type { McpAuthState, McpBundleValue, McpServerStatus, McpServerView } from '#shared/mcp/servers.ts';
import type { Found } from './connections/look.ts';
import { hasDerivedName } from './names.ts';
import {
  type BundleServer,
  isBundle,
  isRemote,
  type OAuthSecret,
  type StoredServer,
  secretId,
  usesOAuth,
} from './records.ts';
import { needsNewSignIn, storeInput } from './server-input.ts';
import type { Draft, McpStore } from './store.ts';

export type McpStateChange = EventPayload<'mcp:stateChanged'>;

interface RuntimeStatus {
  status: McpServerStatus;
  statusMessage?: string;
}

/** The servers that the user has added, and how they are doing. */
export class McpRegistry {
  readonly store: McpStore;
  readonly #statuses = new Map<string, RuntimeStatus>();
  readonly #events = new Emitter<{ change: McpStateChange }>();
  /** What runs for a server as it is now; and what may write down its sign-in. */
  readonly #connections = new Lifetimes();
  readonly #signIns = new Lifetimes();

  constructor(store: McpStore) {
    this.store = store;
  }

  /** Hears of every change, in order. */
  onChange(listener: (change: McpStateChange) => void): Stop {
    return this.#events.on('change', listener);
  }

  announce(serverId: string): void {
    this.#events.emit('change', { serverId, servers: this.views() });
  }

  // ── Reading ───────────────────────────────────────────────────────────────────────────────────────────────

  find(serverId: string): StoredServer | undefined {
    return this.store.servers().find(({ id }) => id === serverId);
  }

  require(serverId: string): StoredServer {
    return this.find(serverId) ?? notFound(serverId);
  }

  requireBundle(serverId: string): BundleServer {
    const server = this.require(serverId);
    if (isBundle(server)) return server;
    throw new Error(`MCP server ${serverId} is not a bundle server`);
  }

  views(): McpServerView[] {
    return this.store.servers().map((server) => this.#viewOf(server));
  }

  view(serverId: string): McpServerView {
    return this.#viewOf(this.require(serverId));
  }

  authState(server: StoredServer): McpAuthState {
    if (!usesOAuth(server)) return 'not_required';
    const has = (secret: OAuthSecret) => this.store.secret(secretId.oauth(server.id, secret)) !== undefined;
    if (has('tokens')) return 'signed_in';
    return has('state') || has('verifier') ? 'pending' : 'signed_out';
  }

  needsSignIn = (server: StoredServer): boolean =>
    usesOAuth(server) && this.authState(server) !== 'signed_in';

  #viewOf(server: StoredServer): McpServerView {
    const { id, name, enabled, capabilities, lastConnectedAt, lastError, createdAt, updatedAt } = server;
    const common = {
      id,
      name,
      enabled,
      ...(this.#statuses.get(id) ?? { status: 'disconnected' as const }),
      ...(capabilities && { capabilities }),
      ...(lastConnectedAt && { lastConnectedAt }),
      ...(lastError && { lastError }),
      createdAt,
      updatedAt,
    };
    if (isRemote(server)) {
      const { transport, url, headers, auth } = server;
      return { ...common, transport, url, headers, auth: { ...auth, state: this.authState(server) } };
    }
    const { transport, stdio, bundle } = server;
    const env =
      bundle?.env ??
      Object.fromEntries(
        stdio.env.map((variable) => [variable, this.store.secret(secretId.variable(id, variable)) ?? '']),
      );
    if (!bundle) return { ...common, transport, stdio: { ...stdio, env } };
    const { env: _, userConfig: __, ...shown } = bundle;
    return { ...common, transport, stdio: { ...stdio, env }, bundle: shown };
  }

  // ── Changing ──────────────────────────────────────────────────────────────────────────────────────────────

  create(input: McpServerInput): McpServerView {
    const now = new Date().toISOString();
    const id = randomUUID();
    this.store.change((draft) => {
      draft.servers.push(storeInput(draft, { id, createdAt: now, updatedAt: now }, input));
    });
    return this.#changed(id);
  }

  update(serverId: string, input: McpServerInput): McpServerView {
    const before = this.require(serverId);
    if (isBundle(before)) {
      throw new Error('Bundle-installed MCP servers are configured through their bundle settings');
    }
    const identity = { id: serverId, createdAt: before.createdAt, updatedAt: new Date().toISOString() };
    const server = this.store.change((draft) => {
      const next = storeInput(draft, identity, input, before);
      replace(draft, next);
      return next;
    });
    if (isRemote(before) && (!isRemote(server) || needsNewSignIn(before, server)))
      this.#signIns.end(serverId);
    return this.#changed(serverId);
  }

  setEnabled(serverId: string, enabled: boolean): McpServerView {
    this.require(serverId);
    this.#edit(serverId, { enabled });
    return this.#changed(serverId);
  }

  /** False when there is none. Whoever has files of it removes them when they hear of the change. */
  remove(serverId: string): boolean {
    if (!this.find(serverId)) return false;
    this.store.change((draft) => {
      draft.servers = draft.servers.filter(({ id }) => id !== serverId);
      draft.deleteSecrets(secretId.all(serverId));
    });
    this.#signIns.end(serverId);
    this.#connections.end(serverId);
    this.#statuses.delete(serverId);
    this.announce(serverId);
    return true;
  }

  addBundle(server: BundleServer, secrets: ReadonlyMap<string, string>): McpServerView {
    this.store.change((draft) => {
      for (const [key, value] of secrets) draft.setSecret(secretId.setting(server.id, key), value);
      draft.servers.push(server);
    });
    return this.#changed(server.id);
  }

  configureBundle(
    serverId: string,
    userConfig: Record<string, McpBundleValue>,
    /** Null takes one away. */
    secrets: ReadonlyMap<string, string | null>,
  ): McpServerView {
    const server = this.requireBundle(serverId);
    this.store.change((draft) => {
      for (const [key, value] of secrets) {
        const id = secretId.setting(serverId, key);
        if (value === null) draft.deleteSecret(id);
        else draft.setSecret(id, value);
      }
      const bundle = { ...server.bundle, userConfig };
      replace(draft, { ...server, bundle, updatedAt: new Date().toISOString() });
    });
    return this.#changed(serverId);
  }

  /** What ran with the server as it was before ends. */
  #changed(serverId: string): McpServerView {
    this.#connections.end(serverId);
    this.#statuses.set(serverId, { status: 'disconnected' });
    this.announce(serverId);
    return this.view(serverId);
  }

  #edit(serverId: string, fields: object): void {
    if (!this.find(serverId)) return;
    this.store.change((draft) => {
      const updatedAt = new Date().toISOString();
      draft.servers = draft.servers.map((one) =>
        one.id === serverId ? { ...one, ...fields, updatedAt } : one,
      );
    });
  }

  setAuth(serverId: string, auth: McpAuthConfig): void {
    this.store.change((draft) => {
      draft.servers = draft.servers.map((one) =>
        one.id === serverId && isRemote(one) ? { ...one, auth } : one,
      );
    });
  }

  // ── How it is doing ───────────────────────────────────────────────────────────────────────────────────────

  /** Of one that is gone there is nothing to tell. */
  setStatus(serverId: string, status: McpServerStatus, statusMessage?: string): void {
    if (!this.find(serverId)) return;
    const before = this.#statuses.get(serverId);
    this.#statuses.set(serverId, { status, ...(statusMessage && { statusMessage }) });
    if (before?.status !== status || before.statusMessage !== statusMessage) this.announce(serverId);
  }

  connected(serverId: string, { capabilities, transport }: Found): void {
    const server = this.require(serverId);
    const name = capabilities.serverInfo?.name;
    const isFree = (wanted: string) =>
      this.store
        .servers()
        .every((one) => one.id === serverId || one.name.toLowerCase() !== wanted.toLowerCase());
    this.#statuses.set(serverId, { status: 'connected', statusMessage: 'Connected' });
    this.#edit(serverId, {
      // A server that takes the name of another one would be taken for it, by the user and by models.
      ...(name && hasDerivedName(server) && isFree(name) && { name }),
      ...(isRemote(server) && { transport }),
      capabilities,
      lastConnectedAt: new Date().toISOString(),
      lastError: undefined,
    });
    this.announce(serverId);
  }

  failed(serverId: string, status: 'auth_required' | 'error', message: string): void {
    console.warn('[MCP] Server failed', { serverId, status, message });
    this.#statuses.set(serverId, { status, statusMessage: message });
    this.#edit(serverId, { lastError: message });
    this.announce(serverId);
  }

  // ── What runs ─────────────────────────────────────────────────────────────────────────────────────────────

  /** Aborts when the server is another one from now on: changed, turned off, removed. */
  connectionLife = (serverId: string): AbortSignal => this.#connections.of(serverId);
  endConnections = (serverId: string): void => this.#connections.end(serverId);

  /** Aborts when what was signed in, or was about to, no longer counts. Only before may anything of it be stored. */
  signInLife = (serverId: string): AbortSignal => this.#signIns.of(serverId);
  endSignIn = (serverId: string): void => this.#signIns.end(serverId);
}

class Lifetimes {
  readonly #controllers = new Map<string, AbortController>();

  of(key: string): AbortSignal {
    const controller = this.#controllers.get(key) ?? new AbortController();
    this.#controllers.set(key, controller);
    return controller.signal;
  }

  end(key: string): void {
    this.#controllers.get(key)?.abort();
    this.#controllers.delete(key);
  }
}

function replace(draft: Draft, server: StoredServer): void {
  draft.servers = draft.servers.map((one) => (one.id === server.id ? server : one));
}

function notFound(serverId: string): never {
  throw new Error(`MCP server ${serverId} not found`);
}
