import { queryOptions } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import type { SettingsNamespace } from '#shared/settings.ts';
import { changeAnswer, keepAnswer, reads } from '../reads/reads.ts';

/** In a record, since the cache refuses undefined, which stands for a setting that was never made. */
interface StoredSetting {
  value?: unknown;
}

/** A setting as the core keeps it: read once for all who show it, and changed with it. */
export const settingRead = (namespace: SettingsNamespace, key: string) =>
  queryOptions({
    queryKey: ['setting', namespace, key],
    queryFn: async (): Promise<StoredSetting> => ({ value: await api.storage.get(namespace, key) }),
    meta: { failure: `[Settings] Could not read ${namespace}.${key}:` },
  });

/** All settings of a namespace. */
export const settingsRead = (namespace: SettingsNamespace) =>
  queryOptions({
    queryKey: ['settings', namespace],
    queryFn: () => api.storage.getAll(namespace),
    meta: { failure: `[Settings] Could not read ${namespace}:` },
  });

api.storage.onChanged((change) => {
  const { key, value } = change;
  const namespace = change.namespace as SettingsNamespace;
  const read = settingRead(namespace, key);
  // Of a secret windows hear only that it has changed.
  const isSecret = !('value' in change) && !('oldValue' in change);
  if (isSecret) void reads.invalidateQueries(read);
  else if (reads.getQueryState(read.queryKey)) keepAnswer(read, { value });

  changeAnswer(settingsRead(namespace), ({ [key]: _old, ...others }) =>
    value === undefined ? others : { ...others, [key]: value },
  );
});

api.storage.onReset(({ namespace }) => {
  void reads.invalidateQueries({ queryKey: ['setting', namespace] });
  void reads.invalidateQueries({ queryKey: ['settings', namespace] });
});
