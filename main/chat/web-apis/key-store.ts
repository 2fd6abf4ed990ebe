import * as v from 'valibot';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import {
  type ApiServiceDefinition,
  apiAuthSchema,
  apiServiceProblem,
  type NewApiService,
  resolveApiService,
} from '#shared/chat/tools/api-services.ts';
import { CodedError } from '#shared/coded-error.ts';

/** The user's keys for web services. They go in here, and out only to their services. */
export interface ApiKeyStore {
  /** Without the keys, by name. */
  list(): ApiServiceDefinition[];
  /** Nothing where none is saved. A key that can't be opened any more is forgotten, and the user is asked for a new one. */
  getKey(serviceId: string): string | undefined;
  /**
   * The service is found here, whatever the window made of it; `expectedHost` is the one that the user has seen. Errors:
   * "api_key_invalid", "api_service_invalid", "api_service_changed".
   */
  save(
    serviceId: string,
    newService: NewApiService | null | undefined,
    key: string,
    expectedHost: string,
  ): ApiServiceDefinition;
  /** False when there was none. */
  remove(serviceId: string): boolean;
}

const entrySchema = v.object({
  service: v.object({
    id: v.string(),
    name: v.string(),
    host: v.string(),
    auth: apiAuthSchema,
    keyPageUrl: v.optional(v.string()),
  }),
  sealedKey: v.string(),
});
type Entry = v.InferOutput<typeof entrySchema>;

/** What headers and addresses take. */
const PRINTABLE = /^[\x20-\x7e]+$/;

export function createApiKeyStore(secrets: Secrets): ApiKeyStore {
  /** By the ids of the services. */
  const read = (): Map<string, Entry> => {
    const stored = Object.entries(settingsStorage.get('apiKeys', 'services'));
    return new Map(stored.flatMap(([id, value]) => (v.is(entrySchema, value) ? [[id, value] as const] : [])));
  };
  const write = (entries: Map<string, Entry>) =>
    settingsStorage.set('apiKeys', 'services', Object.fromEntries(entries));
  const list = () =>
    [...read().values()]
      .map(({ service }) => service)
      .toSorted((one, other) => one.name.localeCompare(other.name));
  const remove = (serviceId: string) => {
    const entries = read();
    const wasSaved = entries.delete(serviceId);
    if (wasSaved) write(entries);
    return wasSaved;
  };

  return {
    list,
    remove,
    getKey(serviceId) {
      const entry = read().get(serviceId);
      if (!entry) return undefined;
      if (!secrets.isAvailable()) {
        throw new Error(
          `The saved ${entry.service.name} API key can't be read on this computer at the moment. It is kept: tell the user to try again later.`,
        );
      }
      const key = secrets.open(entry.sealedKey) ?? undefined;
      if (key === undefined) remove(serviceId);
      return key;
    },
    save(serviceId, newService, key, expectedHost) {
      const trimmed = key.trim();
      if (!PRINTABLE.test(trimmed)) throw new CodedError('api_key_invalid');
      const resolved = resolveApiService(serviceId, list(), newService);
      if (!resolved || apiServiceProblem(resolved)) throw new CodedError('api_service_invalid');
      const { id, name, host, auth, keyPageUrl } = resolved;
      if (host !== expectedHost) throw new CodedError('api_service_changed');
      const service = { id, name, host, auth, ...(keyPageUrl !== undefined && { keyPageUrl }) };
      write(read().set(id, { service, sealedKey: secrets.seal(trimmed) }));
      return service;
    },
  };
}
