import { setTimeout as sleep } from 'node:timers/promises';
import { InOrder } from '#main/foundation/in-order.ts';
import { loadRichTextMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { readNoteBody } from '#main/notes/components/note-body.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { countMissing } from '#shared/rich-text/block-forms.ts';
import { withKnownBlocks } from '#shared/rich-text/known-blocks.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { PAUSE_IN_WRITING_MS, WAIT_FOR_PAUSE_MS } from './constants.ts';
import { getMeetingNotesService } from './registry.ts';
import {
  readDocumentToJoin,
  readOvertakenDocument,
  readStoredDocument,
  type StoredDocument,
  type StoredText,
  textsSeenBy,
} from './stored-document.ts';

/** From what a writer made the text that it brings. */
export type KnownText =
  /**
   * What it read or wrote last: the text that its own and the one in the note both began with. For a text from another
   * device that is the last one which both devices had, not what stood here before the download: what was written here
   * meanwhile would pass for deleted there.
   */
  | {
      readonly base: RichTextValue;
      /** What the store holds of it: the caller itself keeps what it overwrites, and other devices take the same text in. */
      readonly downloaded?: StoredText;
    }
  /** The `updated_hlc` of the row that it read. When the row has changed since, the write fails. */
  | { readonly revision: string };

/** By component: the row as a writer from outside has left it last. */
const leftBehind = new Map<string, string>();

/** By note: while one waits for a pause, a later one that knows as little would add the same lines once more. */
const writes = new InOrder();

/**
 * Gives a note of the running account another text, for everybody but the windows that show it: sync, automations,
 * plugins, programs from outside. What others have changed since the writer read the note stays, and so does what
 * somebody types into it at this moment: a paragraph that would become another kind of block waits for a pause. Settles when
 * the text is stored, and answers its row.
 *
 * A text that stands in the store already, as a downloaded one does, isn't written there again. It has to come at once:
 * an open note in which nobody writes soon takes over whatever the store holds.
 */
export function writeNoteText(
  noteId: string,
  text: RichTextValue,
  known: KnownText,
): Promise<NoteComponentRow> {
  const write = () => writeInTurn(noteId, text, known);
  return 'downloaded' in known ? write() : writes.run(noteId, write);
}

async function writeInTurn(noteId: string, text: RichTextValue, known: KnownText): Promise<NoteComponentRow> {
  const base = 'base' in known ? known.base : await readRevision(noteId, known.revision);
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  const service = getMeetingNotesService();
  const downloaded = 'downloaded' in known ? known.downloaded : undefined;
  /** The text and what it was made from, with the ids of the blocks that are there now. */
  const named = (now: RichTextValue): [RichTextValue, RichTextValue] => {
    const from = withKnownBlocks(base, now, richTextValueToMarkdown);
    return [withKnownBlocks(text, from, richTextValueToMarkdown), from];
  };
  let session = await service.openForWriting(noteId);
  const latest = Date.now() + WAIT_FOR_PAUSE_MS;
  while (!downloaded && Date.now() < latest && session.collab.interruptsWriter(named)) {
    // Finding that out costs as much as the change itself, and the writer's letters would wait for it.
    do await sleep(PAUSE_IN_WRITING_MS / 4);
    while (Date.now() < latest && session.collab.tools.written.size > 0);
    session = await service.openForWriting(noteId);
  }
  if (downloaded) session.collab.leaveOrigin();
  const hasUsersWords = !downloaded && (session.saver.isUnsaved || (await hasChangedSince(noteId)));
  const before = session.collab.value;
  await session.takeOverText(...named(before), downloaded);
  // What the user wrote in the last minutes isn't in the note's history yet. A writer's own lines needn't be kept each time.
  if (hasUsersWords && countMissing(before, session.collab.value) > 0) {
    await service.keepOverwritten(noteId, before);
  }
  const body = await readNoteBody(noteId);
  if (!body) throw new CodedError('note_access_revoked');
  leftBehind.set(body.id, body.updated_hlc);
  return body;
}

async function hasChangedSince(noteId: string): Promise<boolean> {
  const body = await readNoteBody(noteId);
  return !body || leftBehind.get(body.id) !== body.updated_hlc;
}

async function readRevision(noteId: string, revision: string): Promise<RichTextValue> {
  const body = await readNoteBody(noteId);
  if (body?.updated_hlc !== revision) throw new CodedError('SUMMARY_CONTENT_CONFLICT');
  return parseStoredRichText(body.content_text);
}

/**
 * Joins a text that was just downloaded with the one that stood there before and with what is being typed. False when the
 * new one simply took the place of the other.
 */
export async function joinDownloadedText(
  noteId: string,
  now: StoredText,
  before: StoredText,
): Promise<boolean> {
  const service = getMeetingNotesService();
  const isOpen = service.isOpen(noteId);
  const own = readStoredDocument(before);
  const stored = readStoredDocument(now);
  const isSame = stored !== undefined && own?.origin === stored.origin;
  if (!isOpen) {
    if (!isSame) return own !== undefined && joinOvertakenText(noteId, now, own);
    const { hasNews } = await import('./document-news.ts');
    if (!hasNews(own, stored)) return true;
  }
  const theirs = await readDocumentToJoin(now);
  const session = await service.openForWriting(noteId);
  if (theirs && (await session.takeOverDocuments(isSame ? [theirs, own] : [theirs]))) {
    session.collab.rememberText(now.text, parseStoredRichText(now.text));
    return true;
  }
  if (!theirs && (await session.takeOverBeginning(now))) return true;
  const text = parseStoredRichText(now.text);
  const base = session.collab.findBase(text, textsSeenBy(now, theirs));
  await writeNoteText(noteId, text, { base, downloaded: now });
  return theirs !== undefined;
}

/**
 * Somebody wrote in a note that isn't open any more, and before others had that, a program that knows only of texts saved another one.
 * Both were made from the text whose document stands beside it. False when the program had all that was written here.
 */
async function joinOvertakenText(noteId: string, now: StoredText, own: StoredDocument): Promise<boolean> {
  const begun = readOvertakenDocument(now);
  if (begun?.origin !== own.origin) return false;
  const { hasNews, readJoinedText } = await import('./document-news.ts');
  if (!hasNews(own, begun)) return false;
  const session = await getMeetingNotesService().openForWriting(noteId);
  session.collab.leaveOrigin();
  await session.takeOverText(readJoinedText([begun, own]), readJoinedText([begun]));
  return true;
}

/** Shows what others wrote into an open note, before their text may take its place in the store. */
export async function showFetchedText(noteId: string, text: StoredText): Promise<void> {
  const document = await readDocumentToJoin(text);
  if (document) (await getMeetingNotesService().openForWriting(noteId)).collab.joinDocument(document);
}
