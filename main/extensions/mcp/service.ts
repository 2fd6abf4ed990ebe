import type { McpServerInput } from '#bridge/contract/mcp.ts';
import type { ChatToolContext, ChatTurnTools } from '#main/chat/tools/tool-source.ts';
import type { Core } from '#main/foundation/room.ts';
import type { McpServerView } from '#shared/mcp/servers.ts';
import { removeBundleFiles } from './bundles/bundle-files.ts';
import { McpBundleService } from './bundles/bundle-service.ts';
import { isUnauthorized, withSignIn } from './connections/refusals.ts';
import { REFRESH_TIMEOUT_MS } from './constants.ts';
import { isBundle, usesOAuth } from './records.ts';
import { McpRegistry } from './registry.ts';
import { SignInDesk } from './sign-in/sign-in-desk.ts';
import { McpStore } from './store.ts';
import type { ToolClientWork } from './tools/tool-client.ts';

// The client of the protocol takes a while to load: it comes with the first server.
const looking = () => import('./connections/look.ts');
const usingTools = () => import('./tools/tool-client.ts');

export type McpNeeds = Pick<Core, 'program' | 'secrets' | 'openExternal'>;

interface Look {
  readonly life: AbortSignal;
  readonly done: Promise<void>;
}

/** The servers that the user has added. None is connected for longer than a use of it takes. */
export class McpService {
  readonly registry: McpRegistry;
  readonly bundles: McpBundleService;
  readonly #program: McpNeeds['program'];
  readonly #signIns: SignInDesk;
  readonly #looks = new Map<string, Look>();

  constructor({ program, secrets, openExternal }: McpNeeds) {
    this.#program = program;
    this.registry = new McpRegistry(new McpStore(secrets));
    this.bundles = new McpBundleService(this.registry, program.platform);
    this.#signIns = new SignInDesk({
      registry: this.registry,
      openExternal,
      onSignedIn: (serverId) => this.#look(serverId),
    });
  }

  listServers = (): McpServerView[] => this.registry.views();
  createServer = (input: McpServerInput): McpServerView => this.registry.create(input);
  updateServer = (serverId: string, input: McpServerInput): McpServerView =>
    this.registry.update(serverId, input);
  setEnabled = (serverId: string, enabled: boolean): McpServerView =>
    this.registry.setEnabled(serverId, enabled);

  /** False when there is none. */
  removeServer(serverId: string): boolean {
    const server = this.registry.find(serverId);
    const isRemoved = this.registry.remove(serverId);
    this.#signIns.forget(serverId);
    if (server && isBundle(server)) {
      removeBundleFiles(serverId).catch((error) =>
        console.error('[MCPB] Failed to remove bundle directory:', error),
      );
    }
    return isRemoved;
  }

  // ── Sign-in ───────────────────────────────────────────────────────────────────────────────────────────────

  async signIn(serverId: string): Promise<McpServerView> {
    const server = this.registry.require(serverId);
    if (!usesOAuth(server)) throw new Error('MCP server is not configured for OAuth');
    return this.#signIns.begin(server);
  }

  signOut = (serverId: string): McpServerView => this.#signIns.signOut(serverId);
  handleDeepLink = (url: string): void => this.#signIns.handleDeepLink(url);

  // ── Connecting ────────────────────────────────────────────────────────────────────────────────────────────

  /** For users: opens the browser where the server wants to know who they are. */
  async connect(serverId: string): Promise<McpServerView> {
    if (!this.registry.needsSignIn(this.registry.require(serverId)))
      return this.refreshCapabilities(serverId);
    console.log('[MCP][OAuth] Connect requested before sign-in; starting OAuth');
    return this.signIn(serverId);
  }

  /** The same, but only for one that is signed in already. */
  async refreshCapabilities(serverId: string): Promise<McpServerView> {
    const server = this.registry.require(serverId);
    try {
      await this.#look(serverId);
    } catch (error) {
      if (!isUnauthorized(server, error)) throw error;
      return this.#signIns.begin(withSignIn(server)).catch((failure) => {
        if (usesOAuth(server)) throw failure;
        // It offers no sign-in after all: what it has said itself tells more.
        this.registry.failed(serverId, 'error', (error as Error).message);
        throw error;
      });
    }
    return this.registry.view(serverId);
  }

  disconnect(serverId: string): McpServerView {
    this.registry.require(serverId);
    this.registry.endConnections(serverId);
    this.#signIns.forget(serverId);
    this.registry.setStatus(serverId, 'disconnected');
    return this.registry.view(serverId);
  }

  /** After the start. Nobody is asked to sign in. */
  async connectAllEnabled(): Promise<void> {
    const enabled = this.registry.store.servers().filter((server) => server.enabled);
    await Promise.all(
      enabled.map(({ id, name }) =>
        this.#look(id).catch((error) =>
          console.warn('[MCP] Startup connect failed', { id, name, message: (error as Error).message }),
        ),
      ),
    );
  }

  /** Two starts of one command at the same time may both download it, to the same place. */
  #look(serverId: string): Promise<void> {
    const running = this.#looks.get(serverId);
    if (running && !running.life.aborted) return running.done;
    const life = this.registry.connectionLife(serverId);
    const done = this.#lookNow(serverId, life).finally(() => {
      if (this.#looks.get(serverId)?.life === life) this.#looks.delete(serverId);
    });
    this.#looks.set(serverId, { life, done });
    return done;
  }

  /** What a server has that was changed meanwhile is of no interest any more. */
  async #lookNow(serverId: string, life: AbortSignal): Promise<void> {
    const { registry } = this;
    const server = registry.require(serverId);
    if (registry.needsSignIn(server)) {
      console.log('[MCP][OAuth] Capability refresh blocked until sign-in');
      registry.setStatus(serverId, 'auth_required', 'Sign in before connecting this MCP server');
      return;
    }
    registry.setStatus(serverId, 'connecting');
    try {
      const { lookAtServer } = await looking();
      const options = { program: this.#program, signal: life, timeoutMs: REFRESH_TIMEOUT_MS };
      const found = await lookAtServer(registry, server, options);
      if (!life.aborted) registry.connected(serverId, found);
    } catch (error) {
      if (life.aborted) return;
      const status = isUnauthorized(server, error) ? 'auth_required' : 'error';
      registry.failed(serverId, status, (error as Error).message);
      throw error;
    }
  }

  // ── Tools ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** For automations: lists a server's tools and calls them, all within one time limit. */
  async withToolClient<Result>(
    serverId: string,
    work: ToolClientWork<Result>,
    extraHeaders?: Readonly<Record<string, string>>,
  ): Promise<Result> {
    const { withToolClient } = await usingTools();
    return withToolClient(this.registry, serverId, work, { program: this.#program, extraHeaders });
  }

  async openChatTools(context: ChatToolContext): Promise<ChatTurnTools> {
    if (!this.registry.store.servers().some(({ enabled }) => enabled)) return { tools: {}, toolMetadata: [] };
    const { openChatTools } = await import('./tools/chat-tools.ts');
    return openChatTools(this.registry, context, this.#program);
  }

  /** Nothing that was started for a server outlives Orvo. */
  async close(): Promise<void> {
    for (const { id } of this.registry.store.servers()) this.registry.endConnections(id);
    const { endAllPrograms } = await import('./connections/program-transport.ts');
    await endAllPrograms();
  }
}
