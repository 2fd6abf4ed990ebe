import { useCallback, useEffect, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { SettingsNamespace, SettingsNamespaces } from '#shared/settings.ts';

export interface SettingsStorageOptions<T> {
  /** Reads the stored value at mount. */
  initializeWithValue?: boolean;
  serializer?: (value: T) => unknown;
  deserializer?: (value: unknown) => T;
}

type Change<T> = T | ((latest: T) => T);

const same = (value: unknown) => value;

/** Records and lists are the same when they say the same. */
function isEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  return JSON.stringify(a) === JSON.stringify(b);
}

/** A value that the screen holds, where the latest is known within one turn and equal ones keep their object. */
function useHeldValue<T>(initial: T) {
  const [value, setValue] = useState(initial);
  const latest = useRef(value);
  const hold = useCallback((next: T) => {
    if (isEqual(latest.current, next)) return;
    latest.current = next;
    setValue(next);
  }, []);
  return { value, latest, hold };
}

/** One setting, kept by the core and the same in every window. */
export function useSettingsStorage<
  N extends SettingsNamespace,
  K extends keyof SettingsNamespaces[N] & string,
  T extends SettingsNamespaces[N][K] = SettingsNamespaces[N][K],
>(
  namespace: N,
  key: K,
  defaultValue: NoInfer<T>,
  options: SettingsStorageOptions<T> = {},
): [T, (change: Change<T>) => void, () => void, boolean] {
  const { initializeWithValue = true, deserializer = same as (value: unknown) => T } = options;
  const { value, latest, hold } = useHeldValue(defaultValue);
  const [isLoading, setIsLoading] = useState(initializeWithValue);
  const current = useRef({ defaultValue, serializer: options.serializer, deserializer });
  current.current = { defaultValue, serializer: options.serializer, deserializer };

  const receive = useCallback(
    (stored: unknown) =>
      hold(stored === undefined ? current.current.defaultValue : current.current.deserializer(stored)),
    [hold],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: another deserializer reads the stored value anew
  useEffect(() => {
    if (!initializeWithValue) return;
    let isGone = false;
    api.storage
      .get(namespace, key)
      .then((stored) => {
        if (!isGone) receive(stored);
      })
      .catch((error) => {
        console.error(`[Settings] Could not read ${namespace}.${key}:`, error);
        if (!isGone) hold(current.current.defaultValue);
      })
      .finally(() => {
        if (!isGone) setIsLoading(false);
      });
    return () => {
      isGone = true;
    };
  }, [namespace, key, initializeWithValue, options.deserializer, receive, hold]);

  useEffect(() => {
    let isGone = false;
    const readAgain = () => {
      api.storage
        .get(namespace, key)
        .then((stored) => {
          if (!isGone) receive(stored);
        })
        .catch((error) => console.error(`[Settings] Could not read ${namespace}.${key}:`, error));
    };
    const stops = [
      api.storage.onChanged((change) => {
        if (change.namespace !== namespace || change.key !== key) return;
        // Of a secret windows hear only that it has changed.
        const isSecret = !('value' in change) && !('oldValue' in change);
        if (isSecret) readAgain();
        else receive(change.value);
      }),
      api.storage.onReset((reset) => {
        if (reset.namespace === namespace) readAgain();
      }),
    ];
    return () => {
      isGone = true;
      for (const stop of stops) stop();
    };
  }, [namespace, key, receive]);

  const setValue = useCallback(
    (change: Change<T>) => {
      const next = typeof change === 'function' ? (change as (latest: T) => T)(latest.current) : change;
      hold(next);
      const { serializer = same } = current.current;
      api.storage
        .set(namespace, key, serializer(next))
        .catch((error) => console.error(`[Settings] Could not write ${namespace}.${key}:`, error));
    },
    [namespace, key, hold, latest],
  );

  const removeValue = useCallback(() => {
    hold(current.current.defaultValue);
    api.storage
      .delete(namespace, key)
      .catch((error) => console.error(`[Settings] Could not remove ${namespace}.${key}:`, error));
  }, [namespace, key, hold]);

  return [value, setValue, removeValue, isLoading];
}

/** A whole namespace of settings. */
export function useSettingsStorageAll<
  N extends SettingsNamespace,
  T extends SettingsNamespaces[N] = SettingsNamespaces[N],
>(
  namespace: N,
  defaults: NoInfer<T>,
  options: SettingsStorageOptions<T> = {},
): [T, (change: Change<T>) => void, boolean] {
  const { initializeWithValue = true, deserializer = same as (value: unknown) => T } = options;
  const { value, latest, hold } = useHeldValue(defaults);
  const [isLoading, setIsLoading] = useState(initializeWithValue);
  const current = useRef({ defaults, serializer: options.serializer, deserializer });
  current.current = { defaults, serializer: options.serializer, deserializer };

  const receiveAll = useCallback(
    (stored: Record<string, unknown> | undefined) =>
      hold(
        stored
          ? current.current.deserializer({ ...current.current.defaults, ...stored })
          : current.current.defaults,
      ),
    [hold],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: another deserializer reads the stored record anew
  useEffect(() => {
    if (!initializeWithValue) return;
    let isGone = false;
    api.storage
      .getAll(namespace)
      .then((stored) => {
        if (!isGone) receiveAll(stored);
      })
      .catch((error) => {
        console.error(`[Settings] Could not read ${namespace}:`, error);
        if (!isGone) hold(current.current.defaults);
      })
      .finally(() => {
        if (!isGone) setIsLoading(false);
      });
    return () => {
      isGone = true;
    };
  }, [namespace, initializeWithValue, options.deserializer, receiveAll, hold]);

  useEffect(() => {
    let isGone = false;
    const stops = [
      api.storage.onChanged((change) => {
        if (change.namespace !== namespace) return;
        const { [change.key]: _old, ...others } = latest.current as Record<string, unknown>;
        hold((change.value === undefined ? others : { ...latest.current, [change.key]: change.value }) as T);
      }),
      api.storage.onReset((reset) => {
        if (reset.namespace !== namespace) return;
        api.storage
          .getAll(namespace)
          .then((stored) => {
            if (!isGone) receiveAll(stored);
          })
          .catch((error) => console.error(`[Settings] Could not read ${namespace}:`, error));
      }),
    ];
    return () => {
      isGone = true;
      for (const stop of stops) stop();
    };
  }, [namespace, receiveAll, hold, latest]);

  const setValue = useCallback(
    (change: Change<T>) => {
      const next = typeof change === 'function' ? (change as (latest: T) => T)(latest.current) : change;
      hold(next);
      const { serializer = same } = current.current;
      api.storage
        .setAll(namespace, serializer(next) as Record<string, unknown>)
        .catch((error) => console.error(`[Settings] Could not write ${namespace}:`, error));
    },
    [namespace, hold, latest],
  );

  return [value, setValue, isLoading];
}
