import { CodedError } from '../coded-error.ts';

/**
 * How texts name an image that was stored as a synced file: by its file reference, which is the same on every
 * device, and not by the place of its bytes.
 */
const SCHEME = 'orvo-file:';
const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}';
const REFERENCE = new RegExp(`^${SCHEME}///(${UUID})$`);
/** A reference, or something that only looks like one, up to where a text would end it. */
const MENTION = new RegExp(`${SCHEME}[^\\s"'<>)\\]\\\\]*`, 'g');
const DEEPEST_LEVEL = 100;

/** The image types that every device can show. */
export const PORTABLE_EDITOR_IMAGE_MIME_TYPES: readonly string[] = [
  'image/png',
  'image/jpeg',
  'image/gif',
  'image/webp',
];

export function createEditorMediaReference(fileRefId: string): string {
  return `${SCHEME}///${fileRefId}`;
}

export function parseEditorMediaReference(text: string): string | null {
  return REFERENCE.exec(text)?.[1] ?? null;
}

/**
 * The file references that a stored value names, sorted, each once. Fails on a reference that can't be read: what
 * moves or shares a text would leave its image behind.
 */
export function editorMediaReferenceIds(value: unknown): string[] {
  // Texts without an image are by far the most; parsing them would cost more than all the rest.
  if (typeof value === 'string' && !value.includes(SCHEME)) return [];
  const ids = new Set<string>();
  collect(typeof value === 'string' ? parseJson(value) : value, 0, ids);
  return [...ids].sort();
}

/** The same for where losing a text would be worse than missing an image: whatever can't be read is left out. */
export function readableEditorMediaReferenceIds(value: unknown): string[] {
  if (typeof value !== 'string' || !value.includes(SCHEME)) return [];
  return [
    ...new Set((value.match(MENTION) ?? []).flatMap((mention) => parseEditorMediaReference(mention) ?? [])),
  ];
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function collect(value: unknown, level: number, ids: Set<string>): void {
  if (level > DEEPEST_LEVEL) throw new CodedError('editor_media_content_too_deep');
  if (typeof value === 'string') {
    for (const mention of value.match(MENTION) ?? []) {
      const id = parseEditorMediaReference(mention);
      if (!id) throw new CodedError('invalid_editor_media_reference');
      ids.add(id);
    }
  } else if (value && typeof value === 'object') {
    for (const part of Object.values(value)) collect(part, level + 1, ids);
  }
}
