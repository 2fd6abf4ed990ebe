import { storedContentToRichText, tryParseStoredRichText } from '../rich-text/stored.ts';
import { isEmptyRichTextValue, richTextHasNothingToKeep } from '../rich-text/value.ts';
import { findDisplayComponentByType, type OrderedComponent } from './component-order.ts';

/**
 * The body that the user writes in a note is its `meeting_notes` component. Older programs stored it as `memo`; such
 * a note is read as it is until the memo has been turned into the new kind.
 */
export const NOTE_MEMO_COMPONENT_TYPE = 'meeting_notes';
export const LEGACY_NOTE_MEMO_TYPE = 'memo';
/** Stored, and the same in every language: it tells which of several is the note's own. */
export const NOTE_MEMO_TITLE = 'Meeting Notes';

export function hasWrittenText(contentText: string | null | undefined): boolean {
  const value = tryParseStoredRichText(contentText);
  return value ? !isEmptyRichTextValue(value) : Boolean(contentText?.trim());
}

export function findNoteMemoComponent<Component extends OrderedComponent & { content_text?: string | null }>(
  components: readonly Component[],
): Component | undefined {
  const legacy = findDisplayComponentByType(components, LEGACY_NOTE_MEMO_TYPE);
  if (legacy && hasWrittenText(legacy.content_text)) return legacy;
  return findDisplayComponentByType(components, NOTE_MEMO_COMPONENT_TYPE) ?? legacy;
}

/** One text of two: the first, then the second; one that holds nothing adds nothing. */
export function mergeNoteMemoContents(
  primary: string | null | undefined,
  secondary: string | null | undefined,
): string | null {
  const second = storedContentToRichText(secondary);
  if (richTextHasNothingToKeep(second)) return primary ?? null;
  const first = storedContentToRichText(primary);
  if (richTextHasNothingToKeep(first)) return secondary ?? null;
  return primary === secondary ? (primary ?? null) : JSON.stringify([...first, ...second]);
}
