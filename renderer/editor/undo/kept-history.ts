import type { History } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { type RichTextValue, serializeRichTextContentIdentity } from '#shared/rich-text/value.ts';

interface KeptHistory {
  text: RichTextValue;
  history: History;
}

/** What can be undone in the notes that were left, by editor id. */
const histories = new Map<string, KeptHistory>();

export function keepHistory(editorId: string, { children, history }: PlateEditor): void {
  if (history.undos.length + history.redos.length === 0) histories.delete(editorId);
  else histories.set(editorId, { text: children as RichTextValue, history });
}

/** The text to open with its history; nothing when it has none, or was changed elsewhere in the meantime. */
export function takeHistory(editorId: string, text: RichTextValue): KeptHistory | undefined {
  const kept = histories.get(editorId);
  histories.delete(editorId);
  if (!kept || serializeRichTextContentIdentity(kept.text) !== serializeRichTextContentIdentity(text))
    return undefined;
  return kept;
}
