/*
 * Sums up a shared Yjs document in plain numbers and strings, with its text both whole and
 * shortened.
 */
import { type Doc, encodeStateVector, type XmlText } from 'yjs';
import { shorten } from './plain-text.ts';

/** A shared document as its log tells of it. */
export interface MeetingNotesDocSnapshot {
  stateVectorBytes: number;
  rootLength: number;
  /** Everybody who wrote in it. */
  clientIds: number[];
  preview: string;
  content: string;
}

const PREVIEW_LENGTH = 220;

export function getMeetingNotesDocSnapshot(doc: Doc, root: XmlText): MeetingNotesDocSnapshot {
  const content = textOf(root);
  return {
    stateVectorBytes: encodeStateVector(doc).length,
    rootLength: root.length,
    clientIds: [...doc.store.clients.keys()],
    preview: shorten(content, PREVIEW_LENGTH),
    content,
  };
}

/**
 * Never throws: a text that can't be read gives a placeholder, which then stands in `content` and
 * goes through `shorten` for `preview` too.
 */
function textOf(root: XmlText): string {
  try {
    return root.toString().trim() || '(empty)';
  } catch {
    return '(unavailable)';
  }
}
