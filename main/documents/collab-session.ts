import { createHash, randomUUID } from 'node:crypto';
import { slateNodesToInsertDelta, YjsEditor } from '@slate-yjs/core';
import type { SlateEditor } from 'platejs';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector, XmlText } from 'yjs';
import type { MeetingNotesCollabAck } from '#shared/notes/meeting-notes.ts';
import { insertBlocks, setBlocks } from '#shared/rich-text/block-changes.ts';
import {
  getMeetingNotesDocSnapshot,
  type MeetingNotesDocSnapshot,
} from '#shared/rich-text/document-snapshot.ts';
import { findHeld, joinTexts } from '#shared/rich-text/join-texts.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { getRecordingTimestampMs, RECORDING_TIMESTAMP_KEY } from '#shared/rich-text/recording-timestamp.ts';
import { createSharedDocumentPlugin, SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import {
  cloneRichTextValue,
  isBlockElement,
  isEmptyRichTextValue,
  isRichTextElement,
  type RichTextNode,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from '#shared/rich-text/value.ts';
import { timeAfterRemovedAudio } from '#shared/transcript/removed-audio.ts';
import { DocumentTools } from './editor/document-tools.ts';
import { createHeadlessEditor, tidyRichText } from './editor/editor-kit.ts';
import { digestOf as digestOfText, type StoredDocument } from './stored-document.ts';

/** Of as many texts a document remembers that it has had them: whoever types makes two in a second. */
const TEXTS_KNOWN = 200;
/** As many of them are stored with it. */
const TEXTS_STORED = 60;

/** Who made a change: the core's own editor, the session while it is made, or a window. */
export type MeetingNotesCollabOrigin =
  { type: 'main'; source: 'editor' | 'system' } | { type: 'renderer'; senderId: number };

export const MAIN_EDITOR_ORIGIN: MeetingNotesCollabOrigin = { type: 'main', source: 'editor' };
export const MAIN_SYSTEM_ORIGIN: MeetingNotesCollabOrigin = { type: 'main', source: 'system' };

/** The library gives changes origins of its own, too. */
export function isMeetingNotesCollabOrigin(origin: unknown): origin is MeetingNotesCollabOrigin {
  if (typeof origin !== 'object' || origin === null || !('type' in origin)) return false;
  const { type, source, senderId } = origin as Record<string, unknown>;
  if (type === 'renderer') return typeof senderId === 'number';
  return type === 'main' && (source === 'editor' || source === 'system');
}

/** Hears of every change of the document, inside the call that made it. */
export type OnDocUpdate = (
  update: Uint8Array,
  origin: MeetingNotesCollabOrigin | undefined,
  revision: number,
) => void;

/** The document of one note while it is open: the core edits it through an editor, windows through updates. */
export class MeetingNotesCollabSession {
  /** Made anew each time, for documents of two sessions can't be joined. */
  readonly id = randomUUID();
  readonly noteId: string;
  readonly doc = new Doc();
  readonly sharedRoot: XmlText = this.doc.get(SHARED_ROOT, XmlText);
  readonly editor: SlateEditor;
  readonly tools: DocumentTools;
  readonly connectedRendererIds = new Set<number>();
  readonly #onDocUpdate: OnDocUpdate;
  #origin: string;
  #revision = 0;
  /** By their digests. */
  readonly #texts = new Map<string, RichTextValue>();
  /** Those of earlier sessions, once one of them has left its origin. */
  #earlierTexts: readonly string[] | undefined;

  static async create(
    noteId: string,
    initialValue: RichTextValue,
    onDocUpdate: OnDocUpdate,
    /** In which the text was written. It goes on then, and what others write into it elsewhere can join. */
    stored?: StoredDocument,
  ): Promise<MeetingNotesCollabSession> {
    if (stored) {
      try {
        const session = new MeetingNotesCollabSession(noteId, initialValue, onDocUpdate, stored);
        if (identityOf(session.value) === identityOf(withoutOldMarkers(initialValue))) return session;
        session.destroy();
      } catch (error) {
        console.error('[MeetingNotes] A stored document can not be opened:', error);
      }
      console.warn(`[MeetingNotes] Opening the text alone (note=${noteId})`);
    }
    return new MeetingNotesCollabSession(noteId, initialValue, onDocUpdate);
  }

  private constructor(
    noteId: string,
    initialValue: RichTextValue,
    onDocUpdate: OnDocUpdate,
    stored?: StoredDocument,
  ) {
    this.noteId = noteId;
    this.#onDocUpdate = onDocUpdate;
    if (stored) applyUpdate(this.doc, stored.update, MAIN_SYSTEM_ORIGIN);
    this.#origin = stored?.origin ?? writeInitialText(this.doc, noteId, initialValue);
    this.#earlierTexts = stored?.texts;
    const shared = { localOrigin: MAIN_EDITOR_ORIGIN, tidy: tidyRichText };
    this.editor = createHeadlessEditor([createSharedDocumentPlugin(this.sharedRoot, shared)]);
    YjsEditor.connect(this.#shared);
    this.tools = new DocumentTools(this.editor);
    // Takes the markers off that nobody here can decide on.
    if (stored && JSON.stringify(this.value).includes('"aiSuggestion"')) this.setContent(this.value);
    this.doc.on('update', this.#handleUpdate);
  }

  get revision(): number {
    return this.#revision;
  }

  /** An earlier update of some window has not come yet; what builds on it waits. */
  get isMissingUpdates(): boolean {
    return this.doc.store.pendingStructs !== null || this.doc.store.pendingDs !== null;
  }

  /** For reading only; it never changes, the next change brings another one. */
  get value(): RichTextValue {
    return this.editor.children as unknown as RichTextValue;
  }

  /** A copy. */
  getContent(blocks?: number): RichTextValue {
    return cloneRichTextValue(this.value.slice(0, blocks));
  }

  /** Changes only the blocks that differ. */
  setContent(value: RichTextValue): void {
    const pending = new Set(this.tools.suggestions.all().map(({ id }) => id));
    const text = withoutOldMarkers(tidyRichText(value), pending);
    setBlocks(
      this.editor,
      withOwnIds(text, () => undefined),
    );
    this.flushEditorChanges();
  }

  /** Takes over what somebody else made of `base`, beside what was changed here since. */
  joinContent(value: RichTextValue, base: RichTextValue): void {
    this.setContent(this.#join(value, base));
  }

  /** Whether that would put another block in place of one in which somebody is writing: the next letters would be lost. */
  interruptsWriter(read: (now: RichTextValue) => [value: RichTextValue, base: RichTextValue]): boolean {
    return this.tools.interruptsWriter(() => this.#join(...read(this.value)));
  }

  #join(value: RichTextValue, base: RichTextValue): RichTextValue {
    return joinTexts({ base: tidyRichText(base), own: tidyRichText(value), other: this.value });
  }

  /** What it is stored as beside its text, so that it can go on and be joined with what is written elsewhere. */
  get stored(): StoredDocument {
    this.flushEditorChanges();
    const texts = this.#earlierTexts && [...this.#earlierTexts, ...this.#texts.keys()].slice(-TEXTS_STORED);
    return { origin: this.#origin, update: encodeStateAsUpdate(this.doc), ...(texts && { texts }) };
  }

  /** The store had this text when the document held all of it. */
  rememberText(text: string | null, value: RichTextValue): void {
    const digest = digestOfText(text);
    this.#texts.delete(digest);
    this.#texts.set(digest, value);
    if (this.#texts.size <= TEXTS_KNOWN) return;
    // The first one stays, and of long ago every other one: somebody who was away for long may have begun with those.
    const old = [...this.#texts.keys()].slice(1, TEXTS_KNOWN / 2);
    for (const [at, each] of old.entries()) if (at % 2 === 0) this.#texts.delete(each);
  }

  /**
   * With which text somebody has begun who wrote `value` in another document, or in none. It is the last one here that they have had, by
   * its digest, or of which theirs lacks nothing. Empty when nobody can tell: nothing may pass for deleted then.
   */
  findBase(value: RichTextValue, digests: readonly string[]): RichTextValue {
    const isHeld = findHeld(value);
    const known = [...this.#texts].findLast(
      ([digest, text]) => digests.includes(digest) || text.every(isHeld),
    );
    return known?.[1] ?? [];
  }

  /** Takes in what was written into the same document on another computer. False when it is another one. */
  joinDocument({ origin, update }: StoredDocument): boolean {
    if (origin !== this.#origin) return false;
    this.flushEditorChanges();
    try {
      applyUpdate(this.doc, update, MAIN_SYSTEM_ORIGIN);
    } catch (error) {
      console.error('[MeetingNotes] A document of another computer can not be read:', error);
      return false;
    }
    // What two people did may not go together: one merged cells in rows that the other deleted.
    const sound = normalizeRichTextValue(this.value);
    if (sound !== this.value && identityOf(sound) !== identityOf(this.value)) {
      this.setContent(sound);
    }
    return true;
  }

  /** Whether it has grown out of this text, so that the text holds nothing that it hasn't had. */
  beganWith(value: RichTextValue): boolean {
    return this.#origin === digestOf(this.noteId, initialTextOf(value)).toString('base64url');
  }

  /**
   * After a text without a document was taken in: other computers do the same with it, each in changes of its own, and
   * joined they would bring it twice.
   */
  leaveOrigin(): void {
    this.#origin = randomUUID();
    this.#earlierTexts ??= [];
  }

  /** The separator goes between only when something stands there. */
  append(blocks: readonly RichTextNode[], separator: readonly RichTextNode[]): void {
    const isEmpty = isEmptyRichTextValue(this.value);
    const added = tidyRichText(isEmpty ? blocks : [...separator, ...blocks]);
    if (isEmpty) setBlocks(this.editor, added);
    else insertBlocks(this.editor, [this.value.length], added);
    this.flushEditorChanges();
  }

  moveTimestamps({ startMs, endMs }: { startMs: number; endMs: number }): void {
    for (const [chip, at] of this.editor.api.nodes({ at: [], match: { type: RECORDING_TIMESTAMP_KEY } })) {
      const ms = getRecordingTimestampMs(chip);
      const moved = Math.round(timeAfterRemovedAudio(ms, startMs, endMs));
      if (moved !== ms) this.editor.tf.setNodes({ ms: moved }, { at });
    }
    this.flushEditorChanges();
  }

  getSnapshot(): MeetingNotesDocSnapshot {
    return getMeetingNotesDocSnapshot(this.doc, this.sharedRoot);
  }

  /** Answers the whole document as one update. */
  connectRenderer(senderId: number): Uint8Array {
    this.flushEditorChanges();
    this.connectedRendererIds.add(senderId);
    return encodeStateAsUpdate(this.doc);
  }

  disconnectRenderer(senderId: number): void {
    this.connectedRendererIds.delete(senderId);
  }

  /** Also from a window that has just left: it sends what it had waiting. */
  applyRendererUpdate(senderId: number, update: Uint8Array): MeetingNotesCollabAck {
    // What the editor holds back fits only the document as it is now.
    this.flushEditorChanges();
    const before = this.value;
    applyUpdate(this.doc, update, { type: 'renderer', senderId } satisfies MeetingNotesCollabOrigin);
    this.tools.followWindow(before, this.value);
    return { sessionId: this.id, stateVector: encodeStateVector(this.doc) };
  }

  /** Whoever has changed the editor calls this before anything else happens. */
  flushEditorChanges(): void {
    if (YjsEditor.connected(this.#shared)) YjsEditor.flushLocalChanges(this.#shared);
  }

  destroy(): void {
    this.doc.off('update', this.#handleUpdate);
    if (YjsEditor.connected(this.#shared)) YjsEditor.disconnect(this.#shared);
    this.connectedRendererIds.clear();
    this.doc.destroy();
  }

  get #shared(): YjsEditor {
    return this.editor as unknown as YjsEditor;
  }

  readonly #handleUpdate = (update: Uint8Array, origin: unknown): void => {
    this.#revision += 1;
    this.#onDocUpdate(update, isMeetingNotesCollabOrigin(origin) ? origin : undefined, this.#revision);
  };
}

/**
 * The same note and text always give the same bytes. They may start a document, but never be joined to one that began with
 * another text: its text would stand there twice. Answers what tells the two apart.
 */
function writeInitialText(doc: Doc, noteId: string, initialValue: RichTextValue): string {
  const value = initialTextOf(initialValue);
  const digest = digestOf(noteId, value);
  const { clientID } = doc;
  // As if somebody had written it who only ever writes this.
  doc.clientID = (Math.abs(digest.readInt32BE()) % 2_147_483_647) + 1;
  const delta = slateNodesToInsertDelta(value as never);
  doc.transact(
    () => doc.get(SHARED_ROOT, XmlText).applyDelta(delta, { sanitize: false }),
    MAIN_SYSTEM_ORIGIN,
  );
  doc.clientID = clientID;
  return digest.toString('base64url');
}

const initialTextOf = (value: RichTextValue) => withBlockIds(withoutOldMarkers(tidyRichText(value)));

const digestOf = (noteId: string, value: RichTextValue) =>
  createHash('sha256')
    .update(`meeting-notes-${noteId}-${JSON.stringify(value)}`)
    .digest();

const identityOf = (value: RichTextValue) => serializeRichTextContentIdentity(value);

/** Nobody can decide any more on a suggestion that ended with an earlier session: its text belongs to the note. */
function withoutOldMarkers(value: RichTextValue, pending: ReadonlySet<string> = new Set()): RichTextValue {
  const clean = (node: RichTextNode): RichTextNode => {
    if (!isRichTextElement(node)) return node;
    const { aiSuggestion, ...element } = node;
    const children = node.children.map(clean);
    const isPending = aiSuggestion && pending.has(aiSuggestion.id);
    return { ...element, ...(isPending && { aiSuggestion }), children } as RichTextNode;
  };
  return value.map(clean) as RichTextValue;
}

/** Texts from markdown, and those that two notes were merged into, lack ids or hold one twice. */
function withBlockIds(value: RichTextValue): RichTextValue {
  let count = 0;
  return withOwnIds(value, (used) => {
    let id = '';
    do id = `block-${++count}`;
    while (used.has(id));
    return id;
  });
}

/** A block whose id is missing or taken gets another one, or none. */
function withOwnIds(
  value: RichTextValue,
  createId: (used: ReadonlySet<string>) => string | undefined,
): RichTextValue {
  const used = new Set<string>();
  const own = (node: RichTextNode): RichTextNode => {
    if (!isRichTextElement(node)) return node;
    const { id, ...element } = node;
    const children = node.children.map(own);
    if (!isBlockElement(node)) return { ...element, children } as RichTextNode;
    const ownId = id && !used.has(id) ? id : createId(used);
    if (ownId) used.add(ownId);
    return { ...element, ...(ownId && { id: ownId }), children } as RichTextNode;
  };
  return value.map(own) as RichTextValue;
}
