import { mkdirSync, readFileSync, renameSync } from 'node:fs';
import path from 'node:path';
import type { StorageChangeEvent } from '#bridge/contract/storage.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { SettingKey, SettingsNamespaces, SettingValue } from '#shared/settings.ts';
import { replaceFile } from '../files/replace-file.ts';

type Values = Record<string, unknown>;

/** Where a namespace of settings is defined, once: its name and its defaults. Its type stands in `SettingsNamespaces`. */
export interface NamespaceOptions<
  Name extends NameOf<Namespaces>,
  Namespaces extends object = SettingsNamespaces,
> {
  name: Name;
  defaults: Namespaces[Name];
  /**
   * Windows neither read nor write it: the core's own state, and what has operations of its own. With a function they
   * still hear how those settings change for which it answers false.
   */
  isCoreOnly?: boolean | ((key: string) => boolean);
  /** Settings that are sealed on disk and never part of a change event. */
  isSecret?: (key: string) => boolean;
}

type NameOf<Namespaces> = keyof Namespaces & string;

/** Some settings of a namespace, or parts of them. */
type SomeSettings<T> = { [K in SettingKey<T>]?: SettingValue<T, K> };

export interface SettingsEvents {
  change: StorageChangeEvent;
  reset: { namespace: string };
  clear: { namespace: string };
}

/** The folder of the settings is gone and can't be made again; the cause tells why. */
export class SettingsDirectoryRecoveryError extends Error {
  override readonly name = 'SettingsDirectoryRecoveryError';

  constructor(cause: unknown) {
    super('The settings folder is missing and could not be created', { cause });
  }
}

interface Namespace {
  readonly file: string;
  readonly defaults: Values;
  readonly isCoreOnly: boolean | ((key: string) => boolean);
  readonly isSecret: (key: string) => boolean;
  readonly secrets: Secrets;
  /** What was written, secrets open. Only this process writes the file. */
  stored: Values;
  /** Sealed secrets whose key can't be read for the moment. They count as unset, and stay on disk for the next start. */
  readonly locked: Record<string, string>;
}

/** All configuration, one JSON file a namespace. */
export class SettingsStorageService<Namespaces extends object = SettingsNamespaces> {
  readonly #namespaces = new Map<string, Namespace>();
  readonly #listeners: { [E in keyof SettingsEvents]: Set<(event: SettingsEvents[E]) => void> } = {
    change: new Set(),
    reset: new Set(),
    clear: new Set(),
  };
  #place: { folder: string; secrets: Secrets } | null = null;

  /** Comes before the first namespace. */
  open(folder: string, secrets: Secrets): void {
    this.#place = { folder, secrets };
    this.#namespaces.clear();
  }

  registerNamespace<N extends NameOf<Namespaces>>(options: NamespaceOptions<N, Namespaces>): void {
    const { name, defaults, isCoreOnly = false, isSecret = () => false } = options;
    if (this.#namespaces.has(name)) {
      console.warn(`[SettingsStorageService] Namespace '${name}' already registered`);
      return;
    }
    if (!this.#place) throw new Error('The settings have no folder yet');
    const { folder, secrets } = this.#place;
    const namespace: Namespace = {
      file: path.join(folder, `storage-${name}.json`),
      defaults: structuredClone(defaults) as Values,
      isCoreOnly,
      isSecret,
      secrets,
      stored: {},
      locked: {},
    };
    const { settings, hasOpenSecrets } = this.#read(namespace);
    namespace.stored = settings;
    this.#namespaces.set(name, namespace);
    // Written by a version that didn't seal yet.
    if (hasOpenSecrets) this.#write(namespace, settings);
    console.log(`[SettingsStorageService] Registered namespace: ${name}`);
  }

  hasNamespace(name: string): boolean {
    return this.#namespaces.has(name);
  }

  /** Whether a namespace is closed to windows, or even what becomes of one of its settings. */
  isCoreOnly(name: string, key?: string): boolean {
    const isCoreOnly = this.#namespaces.get(name)?.isCoreOnly ?? false;
    return typeof isCoreOnly === 'function' ? key === undefined || isCoreOnly(key) : isCoreOnly;
  }

  /** Sealed on disk, and shown only to whoever asks for this very setting. */
  isSecret(name: string, key: string): boolean {
    return this.#namespaces.get(name)?.isSecret(key) ?? false;
  }

  getNamespaces(): string[] {
    return [...this.#namespaces.keys()];
  }

  getPath(name: string): string | undefined {
    return this.#namespaces.get(name)?.file;
  }

  getDefaults<N extends NameOf<Namespaces>>(name: N): Namespaces[N] | undefined {
    return structuredClone(this.#namespaces.get(name)?.defaults) as Namespaces[N] | undefined;
  }

  /** `key` may be a path with dots; what was never written answers its default. */
  get<N extends NameOf<Namespaces>, K extends SettingKey<Namespaces[N]>>(
    name: N,
    key: K,
  ): SettingValue<Namespaces[N], K> {
    const { stored, defaults } = this.#registered(name);
    const value = valueAt(stored, key);
    return structuredClone(value === undefined ? valueAt(defaults, key) : value) as SettingValue<
      Namespaces[N],
      K
    >;
  }

  getAll<N extends NameOf<Namespaces>>(name: N): Namespaces[N] {
    const { stored, defaults } = this.#registered(name);
    return structuredClone({ ...defaults, ...stored }) as Namespaces[N];
  }

  set<N extends NameOf<Namespaces>, K extends SettingKey<Namespaces[N]>>(
    name: N,
    key: K,
    value: SettingValue<Namespaces[N], K>,
  ): boolean {
    return this.#writeValues(name, { [key]: value });
  }

  /** The file is written once; then listeners hear of each setting, in order. */
  setAll<N extends NameOf<Namespaces>>(name: N, data: SomeSettings<Namespaces[N]>): boolean {
    return this.#writeValues(name, data);
  }

  #writeValues(name: string, data: Values): boolean {
    const namespace = this.#writable(name);
    if (!namespace) return false;
    const before = { ...namespace.defaults, ...namespace.stored };
    const after = { ...namespace.stored };
    for (const [key, value] of Object.entries(data)) {
      const [setting = '', ...rest] = key.split('.');
      const current = Object.hasOwn(after, setting) ? after[setting] : namespace.defaults[setting];
      const next = rest.length === 0 ? value : withValueAt(current, rest, value);
      // What JSON can't hold would be lost at the next start; it is lost here already.
      const stored = next === undefined ? undefined : JSON.parse(JSON.stringify(next));
      if (stored === undefined) delete after[setting];
      else setOwn(after, setting, stored);
    }
    this.#write(namespace, after);
    for (const key of Object.keys(data)) this.#announceChange(name, namespace, key, before);
    return true;
  }

  delete<N extends NameOf<Namespaces>>(name: N, key: SettingKey<Namespaces[N]>): boolean {
    const namespace = this.#writable(name);
    if (!namespace) return false;
    const before = { ...namespace.defaults, ...namespace.stored };
    const [setting = '', ...rest] = key.split('.');
    const after = { ...namespace.stored };
    if (rest.length === 0) delete after[setting];
    else if (valueAt(after, key) !== undefined) {
      setOwn(after, setting, withValueAt(after[setting], rest, undefined));
    }
    this.#write(namespace, after);
    this.#announceChange(name, namespace, key, before);
    return true;
  }

  /** Whether the key was written; defaults don't count. */
  has<N extends NameOf<Namespaces>>(name: N, key: SettingKey<Namespaces[N]>): boolean {
    const namespace = this.#namespaces.get(name);
    return namespace !== undefined && valueAt(namespace.stored, key) !== undefined;
  }

  reset(name: NameOf<Namespaces>): boolean {
    const namespace = this.#writable(name);
    if (!namespace) return false;
    this.#write(namespace, structuredClone(namespace.defaults));
    this.#announce('reset', { namespace: name });
    return true;
  }

  clear(name: NameOf<Namespaces>): boolean {
    const namespace = this.#writable(name);
    if (!namespace) return false;
    this.#write(namespace, {});
    this.#announce('clear', { namespace: name });
    return true;
  }

  on<E extends keyof SettingsEvents>(event: E, listener: (payload: SettingsEvents[E]) => void): () => void {
    this.#listeners[event].add(listener);
    return () => this.#listeners[event].delete(listener);
  }

  /** Calls `listener` after each change of one of these settings. */
  watch<N extends NameOf<Namespaces>>(
    name: N,
    settings: readonly (keyof Namespaces[N] & string)[],
    listener: () => void,
  ): () => void {
    const watched: readonly string[] = settings;
    return this.on('change', ({ namespace, key }) => {
      if (namespace === name && watched.includes(key)) listener();
    });
  }

  #registered(name: string): Namespace {
    const namespace = this.#namespaces.get(name);
    if (namespace) return namespace;
    throw new Error(
      `[SettingsStorageService] Namespace '${name}' not registered. Ensure registerStorageNamespaces() is called at app startup.`,
    );
  }

  #writable(name: string): Namespace | undefined {
    const namespace = this.#namespaces.get(name);
    if (!namespace) console.error(`[SettingsStorageService] Namespace '${name}' not registered`);
    return namespace;
  }

  #announceChange(name: string, namespace: Namespace, path: string, before: Values): void {
    const key = path.split('.', 1)[0] as string;
    if (namespace.isSecret(key)) {
      this.#announce('change', { namespace: name, key });
      return;
    }
    const event: StorageChangeEvent = { namespace: name, key, oldValue: structuredClone(before[key]) };
    const isDeleted = path === key && !Object.hasOwn(namespace.stored, key);
    if (!isDeleted)
      event.value = structuredClone(valueAt({ ...namespace.defaults, ...namespace.stored }, key));
    this.#announce('change', event);
  }

  #announce<E extends keyof SettingsEvents>(event: E, payload: SettingsEvents[E]): void {
    for (const listener of [...this.#listeners[event]]) {
      try {
        listener(payload);
      } catch (error) {
        // The setting is stored; whoever wrote it must not take this for a failed write.
        console.error(
          `[SettingsStorageService] A listener failed after '${payload.namespace}' changed:`,
          error,
        );
      }
    }
  }

  #read({ file, isSecret, secrets, locked }: Namespace): { settings: Values; hasOpenSecrets: boolean } {
    const text = withFolder(file, () => {
      try {
        return readFileSync(file, 'utf8');
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    });
    if (text === null) return { settings: {}, hasOpenSecrets: false };
    let settings: unknown;
    try {
      settings = JSON.parse(text);
    } catch {
      settings = null;
    }
    if (!isPlainObject(settings)) {
      const kept = `${file}.damaged-${Date.now()}`;
      renameSync(file, kept);
      console.error(
        `[SettingsStorageService] Unreadable settings start anew; the old file is kept as ${kept}`,
      );
      return { settings: {}, hasOpenSecrets: false };
    }
    let hasOpenSecrets = false;
    for (const [key, value] of Object.entries(settings)) {
      if (!isSecret(key) || isEmpty(value)) continue;
      if (typeof value === 'string' && secrets.isSealed(value)) {
        const opened = secrets.open(value);
        if (opened === null) {
          console.error(`[SettingsStorageService] A secret setting can't be opened and is unset: ${key}`);
          delete settings[key];
          if (!secrets.isAvailable()) locked[key] = value;
        } else settings[key] = JSON.parse(opened);
      } else hasOpenSecrets = true;
    }
    return { settings, hasOpenSecrets };
  }

  #write(namespace: Namespace, settings: Values): void {
    const { secrets } = namespace;
    const sealed = Object.entries(settings).map(([key, value]) => {
      const isOpen = !namespace.isSecret(key) || isEmpty(value);
      return [key, isOpen ? value : secrets.seal(JSON.stringify(value))];
    });
    const text = JSON.stringify({ ...namespace.locked, ...Object.fromEntries(sealed) }, null, 2);
    withFolder(namespace.file, () => replaceFile(namespace.file, text));
    namespace.stored = settings;
  }
}

/** Runs a file operation again when the folder had to be made first. */
function withFolder<T>(file: string, operation: () => T): T {
  try {
    return operation();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  try {
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
  } catch (error) {
    throw new SettingsDirectoryRecoveryError(error);
  }
  return operation();
}

/** Nothing to hide, and easier to read unsealed. */
const isEmpty = (value: unknown) => value === null || value === '' || value === undefined;

function valueAt(settings: Values, key: string): unknown {
  let value: unknown = settings;
  for (const step of key.split('.')) {
    if (!isPlainObject(value) || !Object.hasOwn(value, step)) return undefined;
    value = value[step];
  }
  return value;
}

/** Plain assignment would change the prototype for the key "__proto__". */
function setOwn(target: Values, key: string, value: unknown): void {
  Object.defineProperty(target, key, { value, configurable: true, enumerable: true, writable: true });
}

function withValueAt(target: unknown, [step = '', ...rest]: string[], value: unknown): Values {
  const copy = isPlainObject(target) ? { ...target } : {};
  const next =
    rest.length === 0 ? value : withValueAt(Object.hasOwn(copy, step) ? copy[step] : {}, rest, value);
  if (next === undefined) delete copy[step];
  else setOwn(copy, step, next);
  return copy;
}

/** The one store of the process. */
export const settingsStorage = new SettingsStorageService<SettingsNamespaces>();
