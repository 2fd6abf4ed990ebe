import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { StoredServer } from './records.ts';

/** Whoever sets up computers for others writes secrets so; they are sealed when they are first read. */
const OPEN_PREFIX = 'open:';

/** What one change has in its hands. Nothing of it is stored when the change fails. */
export interface Draft {
  /** In the order in which they were added. */
  servers: StoredServer[];
  /** Seals it at once; fails where that can't be done. */
  setSecret(id: string, value: string): void;
  deleteSecret(id: string): void;
  /** All whose ids begin so. */
  deleteSecrets(prefix: string): void;
}

/** The servers and their secrets, in one file: both change together or not at all. */
export class McpStore {
  readonly #secrets: Secrets;

  constructor(secrets: Secrets) {
    this.#secrets = secrets;
  }

  servers(): StoredServer[] {
    const servers: unknown = settingsStorage.get('mcp', 'servers');
    return Array.isArray(servers) ? servers : [];
  }

  change<Result>(edit: (draft: Draft) => Result): Result {
    const secrets = new Map(Object.entries(this.#sealed()));
    const draft: Draft = {
      servers: this.servers(),
      setSecret: (id, value) => secrets.set(id, this.#secrets.seal(JSON.stringify(value))),
      deleteSecret: (id) => secrets.delete(id),
      deleteSecrets(prefix) {
        for (const id of secrets.keys()) if (id.startsWith(prefix)) secrets.delete(id);
      },
    };
    const result = edit(draft);
    settingsStorage.setAll('mcp', { servers: draft.servers, secrets: Object.fromEntries(secrets) });
    return result;
  }

  /** Nothing where there is none, or none that can be read. */
  secret(id: string): string | undefined {
    const sealed = this.#sealed()[id];
    if (sealed === undefined) return undefined;
    if (sealed.startsWith(OPEN_PREFIX)) {
      const value: string = JSON.parse(sealed.slice(OPEN_PREFIX.length));
      this.change((draft) => draft.setSecret(id, value));
      return value;
    }
    const opened = this.#secrets.open(sealed);
    return opened === null ? undefined : JSON.parse(opened);
  }

  requireSecret(id: string): string {
    const value = this.secret(id);
    if (value !== undefined) return value;
    if (!this.hasSecret(id)) throw new Error('MCP secret is missing');
    // Asking for it anew would make the user look for a key that is still there tomorrow.
    if (!this.#secrets.isAvailable())
      throw new Error('MCP secret can’t be read at the moment. Try again later');
    throw new Error('MCP secret was stored with legacy encrypted storage and must be re-entered');
  }

  hasSecret = (id: string): boolean => Object.hasOwn(this.#sealed(), id);

  secretIds(prefix: string): string[] {
    return Object.keys(this.#sealed()).filter((id) => id.startsWith(prefix));
  }

  #sealed(): Record<string, string> {
    const secrets: unknown = settingsStorage.get('mcp', 'secrets');
    return isPlainObject(secrets) ? (secrets as Record<string, string>) : {};
  }
}
