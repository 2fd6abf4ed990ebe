import { parsePlainObject } from '../plain-object.ts';
import { isRichTextComponentType } from './stored.ts';

/** Tells every program that reads a component, older ones too, how its text is stored. */
const RICH_TEXT_FORMAT = { contentFormat: 'rich-text', contentFormatVersion: 1 } as const;

/**
 * The metadata to store for a component of this type, both as JSON text: rich-text components are marked with their
 * format. Null when there is nothing to store; metadata that isn't a JSON object stays as it is.
 */
export function metadataForNoteComponent(
  componentType: string,
  metadata: string | null | undefined,
): string | null {
  if (!isRichTextComponentType(componentType)) return metadata ?? null;
  if (!metadata?.trim()) return JSON.stringify(RICH_TEXT_FORMAT);

  const values = parsePlainObject(metadata);
  if (!values) return metadata;
  const isMarked = Object.entries(RICH_TEXT_FORMAT).every(([key, value]) => values[key] === value);
  return isMarked ? metadata : JSON.stringify({ ...values, ...RICH_TEXT_FORMAT });
}

/** Without what the core keeps there to join this text with those that others write. */
export function withoutDocument(metadata: string | null): string | null {
  if (!metadata?.includes('"document":')) return metadata;
  const { document: _, ...values } = parsePlainObject(metadata) ?? {};
  return JSON.stringify(values);
}
