import type { OAuthAuthorizationServerInformation, OAuthClientInformation, OAuthTokens } from '@ai-sdk/mcp';
import { type OAuthSecret, type OAuthServer, secretId } from '../records.ts';
import type { McpRegistry } from '../registry.ts';

interface Values {
  tokens: OAuthTokens;
  client: OAuthClientInformation & { redirect_uris?: string[] };
  issuer: OAuthAuthorizationServerInformation;
  verifier: string;
  state: string;
}

/**
 * What is kept of a user's sign-in to a server. It ends with a new sign-in, a sign-out, another address: from then on it
 * reads as empty, and whatever was still on its way is stored nowhere.
 */
export class StoredSignIn {
  readonly #registry: McpRegistry;
  readonly #serverId: string;
  readonly #life: AbortSignal;

  constructor(registry: McpRegistry, { id }: OAuthServer) {
    this.#registry = registry;
    this.#serverId = id;
    this.#life = registry.signInLife(id);
  }

  get hasEnded(): boolean {
    return this.#life.aborted;
  }

  read<Name extends OAuthSecret>(name: Name): Values[Name] | undefined {
    const text = this.hasEnded
      ? undefined
      : this.#registry.store.secret(secretId.oauth(this.#serverId, name));
    return text === undefined ? undefined : JSON.parse(text);
  }

  /** Undefined takes a value away. */
  write(values: Partial<Values>): void {
    if (this.hasEnded) throw new Error('The sign-in has ended meanwhile');
    this.#registry.store.change((draft) => {
      for (const [name, value] of Object.entries(values)) {
        const id = secretId.oauth(this.#serverId, name as OAuthSecret);
        if (value === undefined) draft.deleteSecret(id);
        else draft.setSecret(id, JSON.stringify(value));
      }
    });
  }
}
