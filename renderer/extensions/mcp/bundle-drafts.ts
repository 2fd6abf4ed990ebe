import type { McpBundleInput } from '#bridge/contract/mcp.ts';
import type { McpBundleConfig, McpBundleField } from '#shared/mcp/servers.ts';

/** What stands in the field of a bundle's setting. */
export type FieldDraft = string | boolean;

export function initialDraft(field: McpBundleField, { values }: McpBundleConfig, key: string): FieldDraft {
  const value = values[key];
  if (field.type === 'boolean') return value === true;
  // What is stored of a secret is never shown.
  if (field.sensitive || value === undefined) return '';
  return Array.isArray(value) ? value.join('\n') : String(value);
}

/** Fails on what is no number. A secret that is left empty keeps its stored value. */
export function draftsToInput(
  { fields }: McpBundleConfig,
  drafts: Readonly<Record<string, FieldDraft>>,
): McpBundleInput {
  const input: McpBundleInput = {};
  for (const [key, field] of Object.entries(fields)) {
    const draft = drafts[key] ?? '';
    if (typeof draft === 'boolean') input[key] = draft;
    else if (field.sensitive) {
      if (draft.trim() !== '') input[key] = draft;
    } else if (draft.trim() === '') input[key] = null;
    else if (field.type === 'number') {
      const number = Number(draft);
      if (Number.isNaN(number)) throw new Error(`"${field.title || key}" must be a number`);
      input[key] = number;
    } else if (field.multiple) {
      input[key] = draft
        .split('\n')
        .map((line) => line.trim())
        .filter(Boolean);
    } else input[key] = draft;
  }
  return input;
}
