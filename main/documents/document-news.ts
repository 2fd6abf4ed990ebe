import { yTextToSlateElement } from '@slate-yjs/core';
import { applyUpdate, Doc, XmlText } from 'yjs';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import {
  type RichTextNode,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from '#shared/rich-text/value.ts';
import type { StoredDocument } from './stored-document.ts';

/** Whether the first one holds anything that the second lacks, deletions included. */
export function hasNews(one: StoredDocument, other: StoredDocument): boolean {
  const doc = new Doc();
  try {
    applyUpdate(doc, other.update);
    let isNews = false;
    doc.on('update', () => {
      isNews = true;
    });
    applyUpdate(doc, one.update);
    return isNews;
  } finally {
    doc.destroy();
  }
}

/** The text of several that began as the same one, with all that any of them holds. */
export function readJoinedText(documents: readonly StoredDocument[]): RichTextValue {
  const doc = new Doc();
  try {
    for (const { update } of documents) applyUpdate(doc, update);
    return normalizeRichTextValue(yTextToSlateElement(doc.get(SHARED_ROOT, XmlText)).children);
  } finally {
    doc.destroy();
  }
}

/**
 * Whether an open note may take it in. Another device may have written a document that no editor can show, and that can't
 * be put in order afterwards: each device would do so in changes of its own. The text that came with it can.
 */
export function isSoundDocument({ update }: StoredDocument): boolean {
  const doc = new Doc();
  try {
    applyUpdate(doc, update);
    const text = yTextToSlateElement(doc.get(SHARED_ROOT, XmlText)).children as unknown as RichTextNode[];
    const identityOf = serializeRichTextContentIdentity;
    const isSound = identityOf(text) === identityOf(normalizeRichTextValue(text));
    if (!isSound) console.warn('[MeetingNotes] A document of another device is not sound; taking its text');
    return isSound;
  } catch (error) {
    console.warn('[MeetingNotes] A document of another device can not be read:', error);
    return false;
  } finally {
    doc.destroy();
  }
}
