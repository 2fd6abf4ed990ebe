import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';

/**
 * What a plugin last read or wrote of the texts of notes. A text that it writes replaces that one; what else stands in
 * the note, the plugin can't know of, so it stays.
 */
export class KnownTexts {
  readonly #texts = new Map<string, RichTextValue>();

  remember(noteId: string, text: RichTextValue): void {
    this.#texts.set(keyOf(noteId), text);
  }

  /** Undefined when its window has neither read nor written the note since it was opened. */
  of(noteId: string): RichTextValue | undefined {
    return this.#texts.get(keyOf(noteId));
  }
}

const keyOf = (noteId: string) => JSON.stringify([getAccountOperationContext()?.accountId ?? null, noteId]);
