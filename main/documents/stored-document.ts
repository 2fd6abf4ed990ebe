import { hash } from 'node:crypto';
import { deflateRawSync, inflateRawSync } from 'node:zlib';
import { isPlainObject, parsePlainObject } from '#shared/plain-object.ts';

/**
 * The live document of a note, stored beside its text. It knows of each letter who wrote it where, so what people wrote on
 * several computers joins without a guess: nothing is lost, nothing stands twice, and what was deleted stays so.
 */
export interface StoredDocument {
  /** Only documents that grew out of the same one can be joined; others would bring all their text once more. */
  readonly origin: string;
  readonly update: Uint8Array;
  /**
   * The texts that it was stored with or has taken in, the last one at the end, once it had to take in one of another origin.
   * Two documents that can't be joined find there what both have begun with.
   */
  readonly texts?: readonly string[];
}

/** A component's text with its metadata, as the store has them. */
export interface StoredText {
  readonly text: string | null;
  readonly metadata: string | null;
}

/** What others send mustn't fill the memory. */
const LARGEST_DOCUMENT = 64 * 1024 * 1024;

/** Tells one text from others. */
export const digestOf = (text: string | null) => hash('sha256', text ?? '', 'base64url').slice(0, 22);

/** Nothing when there is none, or when the text was changed by a program that knows only of texts. */
export function readStoredDocument({ text, metadata }: StoredText): StoredDocument | undefined {
  return readDocument(metadata, (digest) => digest === digestOf(text));
}

/** What a program that knows only of texts has left beside the one that it saved: the document of the text that it had before. */
export function readOvertakenDocument({ text, metadata }: StoredText): StoredDocument | undefined {
  return readDocument(metadata, (digest) => digest !== digestOf(text));
}

function readDocument(
  metadata: string | null,
  isWanted: (digest: unknown) => boolean,
): StoredDocument | undefined {
  const stored = parsePlainObject(metadata ?? '')?.document;
  if (!isPlainObject(stored)) return;
  const { origin, update, digest, texts } = stored;
  if (typeof origin !== 'string' || typeof update !== 'string' || !isWanted(digest)) return;
  try {
    const bytes = inflateRawSync(Buffer.from(update, 'base64'), { maxOutputLength: LARGEST_DOCUMENT });
    return { origin, update: bytes, ...(Array.isArray(texts) && { texts: texts.map(String) }) };
  } catch (error) {
    console.warn('[MeetingNotes] A stored document can not be read:', error);
    return;
  }
}

/** The same for a text that was downloaded, if an open note may take the document in. */
export async function readDocumentToJoin(stored: StoredText): Promise<StoredDocument | undefined> {
  const document = readStoredDocument(stored);
  const { isSoundDocument } = await import('./document-news.ts');
  return document && isSoundDocument(document) ? document : undefined;
}

/** Of the document in a component's metadata, if there is one. */
export function readDocumentOrigin(metadata: string | null): string | undefined {
  const stored = parsePlainObject(metadata)?.document;
  return isPlainObject(stored) && typeof stored.origin === 'string' ? stored.origin : undefined;
}

/** The digests of the texts that somebody has had who wrote this one, if it can tell: in a document of their own, or in none. */
export function textsSeenBy({ text, metadata }: StoredText, document: StoredDocument | undefined): string[] {
  if (document) return [...(document.texts ?? []), digestOf(text)];
  // Whoever changes only the text leaves the document as it was before.
  const stored = parsePlainObject(metadata)?.document;
  return isPlainObject(stored) && typeof stored.digest === 'string' ? [stored.digest] : [];
}

/** The metadata that a component gets together with this text. */
export function withStoredDocument(
  { text, metadata }: StoredText,
  { origin, update, texts }: StoredDocument,
): string {
  const document = {
    origin,
    digest: digestOf(text),
    update: deflateRawSync(update, { level: 1 }).toString('base64'),
    ...(texts && { texts }),
  };
  return JSON.stringify({ ...parsePlainObject(metadata ?? ''), document });
}
