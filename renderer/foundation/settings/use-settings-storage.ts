/*
 * Gives screens a setting, or a whole namespace, as state that lives in the shared query cache. A
 * value comes from the cached answer through toValue, which fills in defaults and deserializes. A
 * change goes the other way: it is serialized, put in the cache for all who show it, then sent to
 * the core. Both hooks keep their setters stable by reading the newest functions from a ref.
 */
import { keepPreviousData, replaceEqualDeep, useQuery } from '@tanstack/react-query';
import { useCallback, useRef } from 'react';
import { api } from '#bridge/client/window.ts';
import type { SettingsNamespace, SettingsNamespaces } from '#shared/settings.ts';
import { keepAnswer, reads } from '../reads/reads.ts';
import { settingRead, settingsRead } from './setting-reads.ts';

export interface SettingsStorageOptions<T> {
  /** Reads the stored value at mount. */
  initializeWithValue?: boolean;
  /**
   * The cache and the core hold the serialized form, so the deserializer has to undo what this
   * does.
   */
  serializer?: (value: T) => unknown;
  deserializer?: (value: unknown) => T;
}

type Change<T> = T | ((latest: T) => T);

const same = (value: unknown) => value;

/** Values that say the same keep their object, also a default that is written anew for each drawing. */
function useSameWhileEqual<T>(value: T): T {
  const held = useRef(value);
  // With {a: 1} held, a new {a: 1} gives back the held object, so effects that depend on it don't
  // run again.
  held.current = replaceEqualDeep(held.current, value);
  return held.current;
}

/**
 * latest is a function so that the stored value is only worked out when the change asks for it.
 */
const apply = <T>(change: Change<T>, latest: () => T): T =>
  typeof change === 'function' ? (change as (latest: T) => T)(latest()) : change;

/** One setting, kept by the core and the same in every window. */
export function useSettingsStorage<
  N extends SettingsNamespace,
  K extends keyof SettingsNamespaces[N] & string,
  T extends SettingsNamespaces[N][K] = SettingsNamespaces[N][K],
>(
  namespace: N,
  key: K,
  defaultValue: NoInfer<T>,
  {
    initializeWithValue = true,
    serializer = same,
    deserializer = same as (value: unknown) => T,
  }: SettingsStorageOptions<T> = {},
): [T, (change: Change<T>) => void, () => void, boolean] {
  const read = settingRead(namespace, key);
  // While disabled it starts no read, but still shows what the cache holds. When the key changes,
  // the previous answer stays until the new one is there.
  const { data, isLoading } = useQuery(
    { ...read, enabled: initializeWithValue, placeholderData: keepPreviousData },
    reads,
  );
  // Only undefined means never set; a stored null goes to the deserializer.
  const toValue = (stored: unknown) => (stored === undefined ? defaultValue : deserializer(stored));
  const value = useSameWhileEqual(toValue(data?.value));

  const latest = useRef({ toValue, serializer });
  latest.current = { toValue, serializer };

  const setValue = useCallback(
    (change: Change<T>) => {
      const { toValue, serializer } = latest.current;
      const read = settingRead(namespace, key);
      // Starts from the cache and not from the last drawing, so a second change in the same
      // handler builds on the first. Without a cached answer it starts from the default.
      const next = serializer(apply(change, () => toValue(reads.getQueryData(read.queryKey)?.value)));
      keepAnswer(read, { value: next });
      api.storage
        .set(namespace, key, next)
        .catch((error) => console.error(`[Settings] Could not write ${namespace}.${key}:`, error));
    },
    [namespace, key],
  );

  const removeValue = useCallback(() => {
    // An empty record has no value, so toValue falls back to the default.
    keepAnswer(settingRead(namespace, key), {});
    api.storage
      .delete(namespace, key)
      .catch((error) => console.error(`[Settings] Could not remove ${namespace}.${key}:`, error));
  }, [namespace, key]);

  return [value, setValue, removeValue, isLoading];
}

/** A whole namespace of settings. */
export function useSettingsStorageAll<
  N extends SettingsNamespace,
  T extends SettingsNamespaces[N] = SettingsNamespaces[N],
>(
  namespace: N,
  defaults: NoInfer<T>,
  {
    initializeWithValue = true,
    serializer = same,
    deserializer = same as (value: unknown) => T,
  }: SettingsStorageOptions<T> = {},
): [T, (change: Change<T>) => void, boolean] {
  const { data, isLoading } = useQuery(
    { ...settingsRead(namespace), enabled: initializeWithValue, placeholderData: keepPreviousData },
    reads,
  );
  // The merge is shallow: defaults {a: 1, b: 2} with {b: 3} stored give {a: 1, b: 3}, but a stored
  // nested object replaces the default one whole.
  const toValue = (stored: object | undefined) =>
    stored ? deserializer({ ...defaults, ...stored }) : defaults;
  const value = useSameWhileEqual(toValue(data));

  const latest = useRef({ toValue, serializer });
  latest.current = { toValue, serializer };

  const setValue = useCallback(
    (change: Change<T>) => {
      const { toValue, serializer } = latest.current;
      const read = settingsRead(namespace);
      // A change by function is given the defaults too, so what it spreads into its result is
      // stored with the rest.
      const next = serializer(apply(change, () => toValue(reads.getQueryData(read.queryKey)))) as Record<
        string,
        unknown
      >;
      keepAnswer(read, next);
      api.storage
        .setAll(namespace, next)
        .catch((error) => console.error(`[Settings] Could not write ${namespace}:`, error));
    },
    [namespace],
  );

  return [value, setValue, isLoading];
}
