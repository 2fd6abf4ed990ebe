/** A setting changed; `value` is absent after its deletion. Values of secret settings are never sent. */
export interface StorageChangeEvent {
  namespace: string;
  /** The setting: of a dotted path, the part before the first dot. */
  key: string;
  value?: unknown;
  oldValue?: unknown;
}

export interface StorageOperations {
  get(namespace: string, key: string): unknown;
  set(namespace: string, key: string, value: unknown): boolean;
  delete(namespace: string, key: string): boolean;
  has(namespace: string, key: string): boolean;
  getAll(namespace: string): Record<string, unknown>;
  setAll(namespace: string, data: Record<string, unknown>): boolean;
  reset(namespace: string): boolean;
  clear(namespace: string): boolean;
  hasNamespace(namespace: string): boolean;
  getNamespaces(): string[];
}

export interface StorageEvents {
  changed: StorageChangeEvent;
  reset: { namespace: string };
  clear: { namespace: string };
}
