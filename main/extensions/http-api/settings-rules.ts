/*
 * Guards the settings operations that come from outside. checkSettingsCall goes from coarse to
 * fine: the namespace, then the form of the keys, then the keys kept inside, then the values to be
 * written. Values are measured against a fixed list of choices and against the kind of the
 * default. For reading, outsideStorageValues drops the kept keys from a whole set of values
 * instead of refusing.
 */
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { Settings, SettingsNamespace } from '#shared/settings.ts';
import { SUPPORTED_UI_LANGUAGES } from '#shared/ui-language.ts';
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

/**
 * These two need more than a likeness to their default: any text would be of the right kind, but
 * only these values are taken.
 */
const CHOICES: Readonly<Record<string, readonly unknown[]>> = {
  language: SUPPORTED_UI_LANGUAGES,
  theme: ['system', 'light', 'dark'] satisfies Settings['theme'][],
};

/** `args` are those of any operation on settings but `getNamespaces`. */
export function checkSettingsCall(operation: string, [namespace, named, value]: readonly unknown[]): void {
  if (!OUTSIDE_STORAGE_NAMESPACES.includes(namespace as string)) {
    refuse(`From outside Orvo, storage covers only ${OUTSIDE_STORAGE_NAMESPACES.join(', ')}`);
  }
  // These two name no key, so there is nothing further to check.
  if (operation === 'storage:getAll' || operation === 'storage:hasNamespace') return;
  // Gives both forms one shape: { theme, language } becomes two keys, a single key becomes a list
  // of one. What is no plain object counts as the key itself and must pass the text check below.
  const keys = operation === 'storage:setAll' && isPlainObject(named) ? Object.keys(named) : [named];
  if (!keys.every((key): key is string => typeof key === 'string' && key !== '')) {
    refuse('From outside Orvo, name each setting by its key, as text');
  }
  // The names kept inside belong to the settings namespace only; the same key elsewhere is not
  // held back.
  const inside = namespace === 'settings' ? keys.filter(staysInside) : [];
  if (inside.length > 0) refuse(`These settings stay inside Orvo: ${inside.join(', ')}`);
  if (operation === 'storage:set') checkValue(namespace as SettingsNamespace, named as string, value);
  else if (operation === 'storage:setAll') {
    // Every value is checked before the operation runs, so one bad value refuses the whole set and
    // none is written.
    for (const [key, one] of Object.entries(named as object)) {
      checkValue(namespace as SettingsNamespace, key, one);
    }
  }
}

/** With a value of another kind Orvo's windows can't be drawn, and the user has no way to mend it. */
function checkValue(namespace: SettingsNamespace, key: string, value: unknown): void {
  const choices = namespace === 'settings' && Object.hasOwn(CHOICES, key) ? CHOICES[key] : undefined;
  if (choices && !choices.includes(value)) refuse(`${key} takes one of ${choices.join(', ')}`);
  // Follows a dotted key down through the defaults: "a.b" on { a: { b: 1 } } gives 1. A step that
  // isn't there gives undefined, which isLike accepts with any value.
  const usual = key
    .split('.')
    .reduce<unknown>(
      (part, name) => (isPlainObject(part) && Object.hasOwn(part, name) ? part[name] : undefined),
      settingsStorage.getDefaults(namespace),
    );
  if (isLike(value, usual)) return;
  refuse(`${key} takes a value like ${JSON.stringify(usual)}, which storage:delete brings back`);
}

function isLike(value: unknown, usual: unknown): boolean {
  if (usual === undefined || usual === null) return true;
  if (isPlainObject(usual)) {
    // Each part of the default must be there and alike: against { a: 1, b: 'x' }, { a: 2 } fails
    // for want of b, while { a: 2, b: 'y', c: 3 } passes, as extra names aren't looked at.
    return isPlainObject(value) && Object.entries(usual).every(([name, part]) => isLike(value[name], part));
  }
  // A graphics card has a number.
  if (usual === 'auto' && typeof value === 'number') return true;
  // typeof calls an array an object, so arrays are told apart first. Their items aren't compared.
  return Array.isArray(usual) ? Array.isArray(value) : typeof value === typeof usual;
}

export function outsideStorageValues(namespace: unknown, values: object): object {
  if (namespace !== 'settings') return values;
  return Object.fromEntries(Object.entries(values).filter(([key]) => !staysInside(key)));
}

/**
 * Only the part before the first dot counts, so "codex.path" stays inside just as "codex" does.
 */
const staysInside = (key: string) => INSIDE_SETTINGS.includes(key.split('.', 1)[0] as string);
