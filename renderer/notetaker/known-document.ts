import { yTextToSlateElement } from '@slate-yjs/core';
import { applyUpdate, Doc, diffUpdate, encodeStateVector, mergeUpdates, XmlText } from 'yjs';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';

/** More than this are joined into one, so that a long day of writing doesn't fill the memory. */
const MOST_UPDATES = 2000;

export function textOfDocument(doc: Doc): RichTextValue {
  return yTextToSlateElement(doc.get(SHARED_ROOT, XmlText)).children as unknown as RichTextValue;
}

/**
 * What the core is sure to have stored of a document. When that document is closed, or lost with the core, the next one
 * begins with at least this; all that the window has beyond it counts as the user's own.
 */
export class KnownDocument {
  /** The core's document that the window's copy belongs to; texts of two can't be joined letter by letter. */
  sessionId: string | null = null;
  #updates: Uint8Array[] = [];
  #stored = 0;
  #atLastSave = 0;

  /** The core has answered with all that it holds; `doc` is the window's copy before it takes that over. */
  join(sessionId: string, whole: Uint8Array, doc: Doc): void {
    if (sessionId === this.sessionId) {
      this.add(diffUpdate(whole, encodeStateVector(doc)));
      return;
    }
    this.sessionId = sessionId;
    this.#updates = [whole];
    this.#stored = 1;
    this.#atLastSave = 1;
  }

  /** The core has this too: it came from there, or was taken there. */
  add(update: Uint8Array): void {
    this.#updates.push(update);
    if (this.#updates.length <= MOST_UPDATES || this.#stored < MOST_UPDATES / 2) return;
    this.#updates.splice(0, this.#stored, mergeUpdates(this.#updates.slice(0, this.#stored)));
    this.#atLastSave -= this.#stored - 1;
    this.#stored = 1;
  }

  /** A save has ended. It held what the core had when it began, which was after the save before it. */
  saved(): void {
    this.#stored = this.#atLastSave;
    this.#atLastSave = this.#updates.length;
  }

  getStoredText(): RichTextValue {
    const doc = new Doc();
    for (const update of this.#updates.slice(0, this.#stored)) applyUpdate(doc, update);
    return textOfDocument(doc);
  }
}
