import * as v from 'valibot';
import type { SettingsNamespace } from '#shared/settings.ts';
import { named, operation, programDomain } from './operation.ts';

/** A setting changed; `value` is absent after its deletion. Values of secret settings are never sent. */
export interface StorageChangeEvent {
  namespace: string;
  /** The setting: of a dotted path, the part before the first dot. */
  key: string;
  value?: unknown;
  oldValue?: unknown;
}

const namespace = named('namespace', v.string()) as v.GenericSchema<SettingsNamespace>;
const key = named('key', v.string());
const values = v.record(v.string(), v.unknown());

export const storage = programDomain<StorageEvents>().operations({
  get: operation([namespace, key]).answers<unknown>(),
  set: operation([namespace, key, v.unknown()]).answers<boolean>(),
  delete: operation([namespace, key]).answers<boolean>(),
  has: operation([namespace, key]).answers<boolean>(),
  getAll: operation([namespace]).answers<Record<string, unknown>>(),
  setAll: operation([namespace, values]).answers<boolean>(),
  reset: operation([namespace]).answers<boolean>(),
  clear: operation([namespace]).answers<boolean>(),
  hasNamespace: operation([namespace]).answers<boolean>(),
  getNamespaces: operation([]).answers<string[]>(),
});

export interface StorageEvents {
  changed: StorageChangeEvent;
  reset: { namespace: string };
  clear: { namespace: string };
}
