import type { App } from '#main/foundation/app.ts';
import type { McpServerView } from '#shared/mcp/servers.ts';
import { type OAuthServer, secretId, usesOAuth } from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { DEEP_LINK } from './client-metadata.ts';
import { LoopbackListeners } from './loopback.ts';
import type { BegunSignIn } from './sign-in.ts';
import { StoredSignIn } from './stored-sign-in.ts';

// The client of the protocol takes a while to load.
const signingIn = () => import('./sign-in.ts');

interface Needs {
  readonly registry: McpRegistry;
  readonly openExternal: App['openExternal'];
  /** The user is signed in: looks what the server has. */
  readonly onSignedIn: (serverId: string) => Promise<unknown>;
}

/** Sends users to the browser to sign in to a server, and takes them in when they are back. */
export class SignInDesk {
  readonly #needs: Needs;
  readonly #loopbacks = new LoopbackListeners((params) => this.takeCallback(params));

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Opens the browser. A sign-in that is there counts until then. */
  async begin(server: OAuthServer): Promise<McpServerView> {
    const { registry } = this.#needs;
    const { id: serverId } = server;
    const { callbackMode, scope } = server.auth;
    console.log('[MCP][OAuth] Starting sign-in', {
      serverId,
      name: server.name,
      address: new URL(server.url).origin,
      callbackMode,
      hasScope: scope !== undefined,
    });
    const isPending = registry.authState(server) === 'pending';
    registry.endConnections(serverId);
    registry.endSignIn(serverId);
    const life = registry.signInLife(serverId);
    registry.setStatus(serverId, 'connecting', 'Starting OAuth sign-in');
    try {
      // Nobody came back from the last one: perhaps the service no longer knows Orvo by that registration.
      const begun = await this.#findWay(server, isPending);
      if (!life.aborted) await this.#openBrowser(begun.server, begun);
    } catch (error) {
      if (life.aborted) return registry.view(serverId);
      registry.failed(serverId, 'error', (error as Error).message);
      throw error;
    }
    return registry.view(serverId);
  }

  /** Some services lead back to addresses of this computer only. */
  async #findWay(
    server: OAuthServer,
    isNewRegistration: boolean,
  ): Promise<BegunSignIn & { server: OAuthServer }> {
    const { beginSignIn, RegistrationRefusedError } = await signingIn();
    const tryWith = async (one: OAuthServer) => {
      const redirectUrl = await this.#redirectUrlOf(one);
      const known = isNewRegistration
        ? undefined
        : new StoredSignIn(this.#needs.registry, one).read('client');
      const client = known?.redirect_uris?.includes(redirectUrl) ? known : undefined;
      const begun = await beginSignIn(one, redirectUrl, client).catch((error) => {
        // The service may have moved since.
        if (client) return beginSignIn(one, redirectUrl, undefined);
        throw error;
      });
      return { ...begun, server: one };
    };
    try {
      return await tryWith(server);
    } catch (error) {
      if (!(error instanceof RegistrationRefusedError) || server.auth.callbackMode === 'loopback')
        throw error;
      return tryWith({ ...server, auth: { ...server.auth, callbackMode: 'loopback' } });
    }
  }

  async #openBrowser(
    server: OAuthServer,
    { address, client, issuer, verifier, state }: BegunSignIn,
  ): Promise<void> {
    const { registry, openExternal } = this.#needs;
    if (!/^https?:$/.test(address.protocol)) {
      throw new Error(`${server.name} wants to open ${address.protocol} instead of a page to sign in`);
    }
    registry.setAuth(server.id, server.auth);
    new StoredSignIn(registry, server).write({ tokens: undefined, client, issuer, verifier, state });
    registry.setStatus(server.id, 'auth_required', 'Complete sign-in in your browser');
    console.log('[MCP][OAuth] Authorization redirect requested');
    await openExternal(address.href).catch((error) =>
      console.error('[MCP] Failed to open OAuth URL:', error),
    );
  }

  #redirectUrlOf({ id, auth }: OAuthServer): Promise<string> | string {
    return auth.callbackMode === 'loopback' ? this.#loopbacks.open(id) : DEEP_LINK;
  }

  signOut(serverId: string): McpServerView {
    const { registry } = this.#needs;
    registry.require(serverId);
    registry.endSignIn(serverId);
    registry.endConnections(serverId);
    registry.store.change((draft) => draft.deleteSecrets(secretId.allOAuth(serverId)));
    this.forget(serverId);
    registry.setStatus(serverId, 'disconnected');
    return registry.view(serverId);
  }

  /** Nobody is waited for any more. */
  forget(serverId: string): void {
    this.#loopbacks.close(serverId);
  }

  /** Takes links of Orvo's own that belong to a sign-in, and leaves all others. */
  handleDeepLink(link: string): void {
    const url = URL.parse(link);
    if (url && `${url.protocol}//${url.host}${url.pathname}` === DEEP_LINK)
      this.takeCallback(url.searchParams);
  }

  /** False when it belongs to no sign-in that is under way: any page can call the addresses that lead here. */
  takeCallback(params: URLSearchParams): boolean {
    const { registry } = this.#needs;
    const [code, state, error] = ['code', 'state', 'error'].map((name) => params.get(name) ?? undefined);
    console.log('[MCP][OAuth] Callback received', {
      hasCode: code !== undefined,
      hasState: state !== undefined,
      hasError: error !== undefined,
    });
    const server = registry.store
      .servers()
      .filter(usesOAuth)
      .find((one) => state !== undefined && new StoredSignIn(registry, one).read('state') === state);
    if (!server || !state) {
      console.warn('[MCP] OAuth callback did not match a pending server');
      return false;
    }
    void this.#finish(server, { code, state, error });
    return true;
  }

  async #finish(
    server: OAuthServer,
    { code, state, error }: { code: string | undefined; state: string; error: string | undefined },
  ): Promise<void> {
    const { registry, onSignedIn } = this.#needs;
    const { id } = server;
    const life = registry.signInLife(id);
    const redirectUrl = this.#redirectUrlOf(server);
    try {
      if (error !== undefined || code === undefined) {
        new StoredSignIn(registry, server).write({ state: undefined, verifier: undefined });
        throw new Error(error ?? 'OAuth callback is missing a code');
      }
      const { finishSignIn } = await signingIn();
      if (!(await finishSignIn(registry, server, { code, state, redirectUrl: await redirectUrl }))) return;
      console.log('[MCP][OAuth] Callback token exchange completed');
      registry.setStatus(id, 'connecting', 'Completing OAuth sign-in');
    } catch (failure) {
      if (!life.aborted) registry.failed(id, 'error', (failure as Error).message);
      return;
    }
    // What comes of it stands in the server's status.
    await onSignedIn(id).catch(() => {});
  }
}
