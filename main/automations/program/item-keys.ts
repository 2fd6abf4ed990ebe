import { createHash } from 'node:crypto';
import type { JsonValue } from '#shared/automations/program.ts';
import { asText } from '#shared/automations/references.ts';
import { isPlainObject } from '#shared/plain-object.ts';

/** By which services tell things apart: the rest of them may change between two readings. */
const ID_FIELDS = ['id', 'ts', 'file_id', 'url'];

/**
 * Tells the items of a list apart, also when it is read anew and has others in front. Hashed, since they stay in stored
 * runs, and nothing that was read in Slack may.
 */
export function itemKeys(items: readonly JsonValue[]): string[] {
  const ids = items.map(ownId);
  const names = items.map((item, place) => {
    const id = ids[place];
    const isOnly = id !== undefined && ids.indexOf(id) === ids.lastIndexOf(id);
    return isOnly ? id : asText(item);
  });
  return names.map((name, place) => {
    const twins = names.slice(0, place).filter((earlier) => earlier === name).length;
    return shortHash(`${twins} ${name}`);
  });
}

function ownId(item: JsonValue): string | undefined {
  if (!isPlainObject(item)) return undefined;
  const field = ID_FIELDS.find((name) => Object.hasOwn(item, name) && asText(item[name] as JsonValue));
  return field && `${field} ${asText(item[field] as JsonValue)}`;
}

export const shortHash = (text: string): string =>
  createHash('sha256').update(text).digest('base64url').slice(0, 12);
