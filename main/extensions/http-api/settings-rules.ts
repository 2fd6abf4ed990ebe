import { isPlainObject } from '#shared/plain-object.ts';
import type { Settings, SettingsNamespace } from '#shared/settings.ts';
import { refuse } from './refusal.ts';

/** Which settings programs from outside may read and change. */

const OUTSIDE_STORAGE_NAMESPACES: readonly string[] = [
  'settings',
  'modelPreferences',
  'aiSettings',
  'customPrompts',
] satisfies SettingsNamespace[];

/** With these a program could give itself or others more than the user has: other agents, other servers, their keys. */
const INSIDE_SETTINGS: readonly string[] = [
  'codex',
  'claude',
  'agentConnectionsAllowed',
  'agentConnectionsLastUsed',
  'openAiCompatibleApiUrl',
  'openAiCompatibleApiKey',
] satisfies (keyof Settings)[];

/** `args` are those of any operation on settings but `getNamespaces`. */
export function checkSettingsCall(operation: string, [namespace, named]: readonly unknown[]): void {
  if (!OUTSIDE_STORAGE_NAMESPACES.includes(namespace as string)) {
    refuse(`From outside Orvo, storage covers only ${OUTSIDE_STORAGE_NAMESPACES.join(', ')}`);
  }
  if (operation === 'storage:getAll' || operation === 'storage:hasNamespace') return;
  const keys = operation === 'storage:setAll' && isPlainObject(named) ? Object.keys(named) : [named];
  if (!keys.every((key): key is string => typeof key === 'string' && key !== '')) {
    refuse('From outside Orvo, name each setting by its key, as text');
  }
  const inside = namespace === 'settings' ? keys.filter(staysInside) : [];
  if (inside.length > 0) refuse(`These settings stay inside Orvo: ${inside.join(', ')}`);
}

export function outsideStorageValues(namespace: unknown, values: object): object {
  if (namespace !== 'settings') return values;
  return Object.fromEntries(Object.entries(values).filter(([key]) => !staysInside(key)));
}

const staysInside = (key: string) => INSIDE_SETTINGS.includes(key.split('.', 1)[0] as string);
