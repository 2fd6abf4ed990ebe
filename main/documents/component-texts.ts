import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { loadRichTextMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { hasCode } from '#shared/coded-error.ts';
import type { NoteComponentRow, SavedComponentText } from '#shared/notes/note-component.ts';
import { withKnownBlocks } from '#shared/rich-text/known-blocks.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { lettersOf, type RichTextValue, serializeRichTextContentIdentity } from '#shared/rich-text/value.ts';
import type { MeetingNotesCollabSession } from './collab-session.ts';
import { OPEN_TEXT_MS } from './constants.ts';
import { storedTextOf } from './stored-body.ts';
import {
  readDocumentOrigin,
  readStoredDocument,
  type StoredText,
  withStoredDocument,
} from './stored-document.ts';

/**
 * The texts that a note has beside its body: summaries, and memos and comments on slides. Windows save them whole. Each
 * save is written into a document as the body has one, so that what two people write at once joins without a guess.
 */
const JOINED_TYPES: ReadonlySet<string> = new Set(['summary', 'slide_memo', 'slide_comment']);

interface OpenText {
  readonly collab: MeetingNotesCollabSession;
  /** The row that it belongs to: another one needs another document. */
  stored: StoredText;
  readonly timer: NodeJS.Timeout;
}

/** Making one takes a tenth of a second, and whoever types saves every second. */
const openTexts = new WeakMap<DataStore, Map<string, OpenText>>();
const lastWrites = new Map<string, Promise<unknown>>();

/**
 * Saves what a window has written. `base` is the text that it knew before: what others wrote since stays, and is told as
 * `joined`. Null when there is no such component any more.
 */
export async function saveComponentText(
  id: string,
  text: string,
  base?: string,
): Promise<SavedComponentText | null> {
  const { noteComponents } = DatabaseService.getInstance();
  const component = await noteComponents.getNoteComponentById(id);
  if (!component) return null;
  // Nobody else writes into notes that belong to no account.
  if (!getAccountOperationContext() || !JOINED_TYPES.has(component.component_type)) {
    return noteComponents.saveText(id, text);
  }
  let joined: string | undefined;
  const saved = await change(id, async (row, { collab }) => {
    const { parse, serialize } = await formOf(row.component_type);
    const own = parse(text);
    const known = base === undefined || base === row.content_text ? collab.value : parse(base);
    const isBehind = identityOf(known) !== identityOf(collab.value);
    const named = isBehind ? await withIdsOf(known, collab.value) : collab.value;
    const value = await withIdsOf(own, named, known);
    if (isBehind) collab.joinContent(value, named);
    else collab.setContent(value);
    const result = serialize(collab.value);
    joined = isBehind && identityOf(own) !== identityOf(collab.value) ? result : undefined;
    return result;
  });
  if (!saved) return null;
  const { component_type, updated_at, updated_hlc } = saved;
  return { id, component_type, updated_at, updated_hlc, ...(joined !== undefined && { joined }) };
}

/**
 * Joins a text that was just downloaded with the one that stood there before. False when the new one simply took the place of
 * the other.
 */
export async function joinDownloadedComponent(
  { id, component_type }: Pick<NoteComponentRow, 'id' | 'component_type'>,
  now: StoredText,
  before: StoredText,
): Promise<boolean> {
  if (!JOINED_TYPES.has(component_type)) return false;
  const [theirs, own] = [readStoredDocument(now), readStoredDocument(before)];
  if (!theirs || !own || theirs.origin !== own.origin) return false;
  const { hasNews, isSoundDocument } = await import('./document-news.ts');
  if (!hasNews(own, theirs)) return true;
  if (!isSoundDocument(theirs)) return false;
  let isJoined = false;
  await change(id, async (row, { collab }) => {
    isJoined = collab.joinDocument(own);
    return isJoined ? (await formOf(row.component_type)).serialize(collab.value) : null;
  });
  return isJoined;
}

/** One change of a text after the other. Answers its row, or null when there is none. */
function change(
  id: string,
  write: (row: NoteComponentRow, text: OpenText) => Promise<string | null>,
): Promise<NoteComponentRow | null> {
  const result = (lastWrites.get(id) ?? Promise.resolve()).then(() => changeNow(id, write));
  const settled = result
    .catch(() => {})
    .finally(() => {
      if (lastWrites.get(id) === settled) lastWrites.delete(id);
    });
  lastWrites.set(id, settled);
  return result;
}

async function changeNow(
  id: string,
  write: (row: NoteComponentRow, text: OpenText) => Promise<string | null>,
): Promise<NoteComponentRow | null> {
  const { noteComponents } = DatabaseService.getInstance();
  for (;;) {
    const row = await noteComponents.getNoteComponentById(id);
    if (!row) return null;
    const open = await openText(row);
    try {
      const text = await write(row, open);
      if (text === null) return row;
      const metadata = withStoredDocument({ text, metadata: row.metadata }, open.collab.stored);
      // A text that is the same needs no document before somebody changes it.
      const isKnown = metadata === row.metadata || !readDocumentOrigin(row.metadata);
      if (text === row.content_text && isKnown) return row;
      const { content_text: contentText, metadata: known } = row;
      const expected = { contentText, metadata: known };
      const saved = await noteComponents.updateNoteComponent(id, { content_text: text, metadata }, expected);
      if (saved) open.stored = storedTextOf(saved);
      return saved;
    } catch (error) {
      // What the document holds now isn't what is stored.
      close(id);
      // A download came in between, or the component went.
      if (!hasCode(error, 'SUMMARY_CONTENT_CONFLICT')) throw error;
    }
  }
}

async function openText(row: NoteComponentRow): Promise<OpenText> {
  const texts = textsOfAccount();
  const stored = storedTextOf(row);
  const known = texts?.get(row.id);
  if (known && known.stored.text === stored.text && known.stored.metadata === stored.metadata) {
    known.timer.refresh();
    return known;
  }
  close(row.id);
  const { MeetingNotesCollabSession } = await import('./collab-session.ts');
  const { parse } = await formOf(row.component_type);
  const collab = await MeetingNotesCollabSession.create(
    row.id,
    parse(stored.text),
    () => {},
    readStoredDocument(stored),
  );
  const timer = setTimeout(() => {
    if (texts?.get(row.id) === open) texts.delete(row.id);
    collab.destroy();
  }, OPEN_TEXT_MS).unref();
  const open: OpenText = { collab, stored, timer };
  texts?.set(row.id, open);
  return open;
}

function close(id: string): void {
  const texts = textsOfAccount();
  const open = texts?.get(id);
  if (!open) return;
  clearTimeout(open.timer);
  open.collab.destroy();
  texts?.delete(id);
}

function textsOfAccount(): Map<string, OpenText> | undefined {
  const store = getAccountOperationContext()?.dataStore;
  if (!store) return;
  const texts = openTexts.get(store) ?? new Map<string, OpenText>();
  openTexts.set(store, texts);
  return texts;
}

interface Form {
  parse(text: string | null | undefined): RichTextValue;
  serialize(value: RichTextValue): string;
}

/** A comment is plain text: each of its lines is a paragraph here. */
const PLAIN: Form = {
  parse: (text) => (text ?? '').split('\n').map((line) => ({ type: 'p', children: [{ text: line }] })),
  serialize: (value) => value.map(lettersOf).join('\n'),
};

async function formOf(type: string): Promise<Form> {
  if (type === 'slide_comment') return PLAIN;
  // Old summaries are markdown.
  const parse = type === 'summary' ? (await loadRichTextMarkdown()).parseSummaryContent : parseStoredRichText;
  return { parse, serialize: serializeStoredRichText };
}

const identityOf = (value: RichTextValue) => serializeRichTextContentIdentity(value);

/**
 * Each window makes up ids for the blocks of a text that was stored without any. Here they get those of the document, else
 * each would pass for a new one, and what two people correct would stand there twice. `earlier` is a text with the window's
 * ids of which the known one was made.
 */
async function withIdsOf(
  text: RichTextValue,
  known: RichTextValue,
  earlier: RichTextValue = [],
): Promise<RichTextValue> {
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  const ids = new Set(known.map(({ id }) => id));
  const renamed = new Map(
    earlier.length === known.length ? earlier.map(({ id }, at) => [id, known[at]?.id]) : [],
  );
  const named = text.map(({ id, ...block }) => {
    const own = ids.has(id) ? id : id && renamed.get(id);
    return (own ? { ...block, id: own } : block) as RichTextValue[number];
  });
  return withKnownBlocks(named, known, richTextValueToMarkdown).map((block, at) => {
    const own = text[at]?.id;
    return ids.has(block.id) || !own ? block : { ...block, id: own };
  });
}
