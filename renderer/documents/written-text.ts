import type { AccountClient } from '#bridge/client/api.ts';
import type { NewNoteComponent } from '#bridge/contract/note-components.ts';
import type {
  NoteComponent,
  NoteComponentRevision,
  NoteComponentType,
  SavedComponentText,
} from '#shared/notes/note-component.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import {
  isEmptyRichTextValue,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from '#shared/rich-text/value.ts';

/** That save comes when the key is drawn, and long before the next: a long text takes a frame to write down. */
const BETWEEN_KEYS_MS = 20;
const RETRY_MS = 5000;
const AFTER_COMPOSING_MS = 500;

/** One of the texts that a note has. */
export interface TextKind {
  name: string;
  /** Tells it from others of its kind in the same note. */
  part?: string;
  /** The components that it may be stored in, and the one of them that counts. */
  types: readonly NoteComponentType[];
  find(components: NoteComponent[]): NoteComponent | undefined;
  /** For a note that has none yet. */
  create(): Pick<NewNoteComponent, 'component_type' | 'title' | 'metadata'>;
  /** The component that it belongs to: without that one it isn't made any more. */
  ownerId?: string;
  parse(stored: string): RichTextValue;
  /** A pause in typing saves. */
  savePauseMs: number;
  /** Without a pause, the first key after this time brings a save. */
  saveAtLeastMs: number;
}

interface Notes {
  lectureNotes: Pick<AccountClient['lectureNotes'], 'getById'>;
  noteComponents: Pick<AccountClient['noteComponents'], 'getById' | 'getByType' | 'create' | 'saveText'>;
}

interface Listener {
  onFailure(error: unknown): void;
  /** All that couldn't be saved before is saved now, or has nowhere to go any more. */
  onRecovered(): void;
  onSaved(revision: NoteComponentRevision): void;
}

/** What an editor begins with. Another object needs another editor. */
export interface ShownText {
  readonly value: RichTextValue;
  readonly version: number;
}

/** The note was deleted, or taken away from this account: there is nothing left to save into. */
class NoteGoneError extends Error {
  override name = 'NoteGoneError';
}

/** An editor that shows the text. */
interface OpenEditor {
  /** A letter is being put together, as in Korean: a change of the text would break it off. */
  isComposing(): boolean;
  takeOver(value: RichTextValue): void;
}

/**
 * What the user writes in one note: read once, then saved as it is typed. The core joins each save with what others have
 * written meanwhile; that is shown once nothing of the user's waits to be saved.
 */
export class WrittenText {
  /** How many screens show it; what was left behind is only kept until it is saved. */
  holders = 0;
  readonly kind: TextKind;
  private readonly notes: Notes;
  private readonly noteId: string;
  private readonly listener: Listener;
  private readonly watchers = new Set<() => void>();
  private readonly editors = new Set<OpenEditor>();
  private isTakenOver = false;
  private shownText: ShownText | undefined;
  private componentId: string | undefined;
  private stored: string | undefined;
  /** The revisions that the text was read or saved with, by component; none before the first read. */
  private revisions: ReadonlyMap<string, string> | undefined;
  private latest: RichTextValue | undefined;
  private unsaved: RichTextValue | undefined;
  private unsavedSince = 0;
  private beingSaved: RichTextValue | undefined;
  private hasFailed = false;
  private isDue = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private saving: Promise<void> | undefined;
  /** Counts what happened here, so that a read that began before it is known to be old. */
  private changes = 0;

  constructor(kind: TextKind, notes: Notes, noteId: string, listener: Listener) {
    this.kind = kind;
    this.notes = notes;
    this.noteId = noteId;
    this.listener = listener;
  }

  /** What was typed and isn't saved yet. */
  get draft(): RichTextValue | undefined {
    return this.unsaved ?? this.beingSaved;
  }

  /** The text with all that was typed into it; none before it was read. */
  get value(): RichTextValue | undefined {
    return this.latest ?? this.shownText?.value;
  }

  /** The component that holds it; none before the first read or save. */
  get storedIn(): string | undefined {
    return this.componentId;
  }

  readonly getShown = (): ShownText | undefined => this.shownText;

  /** Hears when another text is to be shown than the one that is being written. */
  readonly watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  /** An editor that is open takes another text over beside the caret, and isn't made anew. Answers what ends that. */
  readonly follow = (editor: OpenEditor): (() => void) => {
    this.editors.add(editor);
    return () => this.editors.delete(editor);
  };

  private show(value: RichTextValue): void {
    const version = this.shownText?.version ?? 0;
    this.isTakenOver = this.editors.size > 0;
    this.shownText = { value, version: this.isTakenOver ? version : version + 1 };
    this.latest = undefined;
    for (const editor of this.editors) editor.takeOver(value);
    // Editors tell of it as of any change, a moment later.
    queueMicrotask(() => {
      this.isTakenOver = false;
    });
    for (const watcher of this.watchers) watcher();
  }

  /** Goes on with what an earlier page could not save. */
  resume(draft: RichTextValue): void {
    this.show(draft);
    this.change(draft);
  }

  /** Whether the store may hold another text than was read or saved last. */
  isOlderThan(revisions: readonly NoteComponentRevision[]): boolean {
    const own = revisions.filter((revision) => this.kind.types.includes(revision.component_type));
    const known = this.revisions;
    if (!known) return false;
    return own.length !== known.size || own.some(({ id, updated_hlc }) => known.get(id) !== updated_hlc);
  }

  /** Shows the text that the store has, unless that is shown already, or older than what is typed. */
  async read(): Promise<void> {
    const before = this.changes;
    const components = await this.readComponents();
    if (this.changes !== before || this.unsaved || this.saving) return;
    const stored = this.findComponent(components)?.content_text ?? '';
    if (stored === this.stored) return;
    this.showStored(stored);
  }

  private showStored(stored: string): void {
    if ([...this.editors].some((editor) => editor.isComposing())) {
      setTimeout(() => void this.read().catch(() => {}), AFTER_COMPOSING_MS);
      return;
    }
    this.stored = stored;
    const value = this.kind.parse(stored);
    // The core gives blocks other ids.
    if (this.value && isSameText(value, this.value)) return;
    this.show(value);
  }

  private async readComponents(): Promise<NoteComponent[]> {
    // Not all components: a long transcript would come along after every save.
    const read = (type: NoteComponentType) => this.notes.noteComponents.getByType(this.noteId, type);
    return (await Promise.all(this.kind.types.map(read))).flat();
  }

  private findComponent(components: NoteComponent[]): NoteComponent | undefined {
    this.revisions = new Map(components.map(({ id, updated_hlc }) => [id, updated_hlc]));
    const component = this.kind.find(components);
    this.componentId = component?.id;
    return component;
  }

  change(value: RichTextValue): void {
    // The editor also tells of moves of the caret.
    if (value === this.latest) return;
    this.latest = value;
    if (this.isTakenOver) return;
    this.changes++;
    if (!this.unsaved) this.unsavedSince = Date.now();
    this.unsaved = value;
    if (this.isDue) return;
    this.isDue = Date.now() - this.unsavedSince >= this.kind.saveAtLeastMs;
    this.saveIn(this.isDue ? BETWEEN_KEYS_MS : this.kind.savePauseMs);
  }

  private saveIn(delay: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush().catch(() => {}), delay);
  }

  /** Settles when everything typed so far is saved; rejects when it could not be. */
  async flush(): Promise<void> {
    clearTimeout(this.timer);
    this.isDue = false;
    // One save at a time, so that an older text never lands after a newer one.
    while (this.saving) await this.saving.catch(() => {});
    if (!this.unsaved) return;
    this.saving = this.save(this.unsaved).finally(() => {
      this.saving = undefined;
    });
    await this.saving;
  }

  private async save(value: RichTextValue): Promise<void> {
    this.unsaved = undefined;
    const content = serializeStoredRichText(value);
    // A note that was only opened needs no component.
    const isSaved =
      content === this.stored || (this.revisions && !this.componentId && isEmptyRichTextValue(value));
    if (isSaved) return this.recover();
    this.beingSaved = value;
    try {
      const joined = await this.write(content);
      this.stored = content;
      this.changes++;
      // Whoever types on sees it after a later save: until then that one is joined, too.
      if (joined !== undefined && !this.unsaved) this.showStored(joined);
    } catch (error) {
      if (error instanceof NoteGoneError) return;
      // What was typed since is newer, and holds this too.
      this.unsaved ??= value;
      this.unsavedSince = Date.now();
      this.saveIn(RETRY_MS);
      this.hasFailed = true;
      this.listener.onFailure(error);
      throw error;
    } finally {
      this.beingSaved = undefined;
      this.recover();
    }
  }

  private recover(): void {
    if (!this.hasFailed || this.unsaved) return;
    this.hasFailed = false;
    this.listener.onRecovered();
  }

  /** Answers the text as it is stored, where others have written into it. */
  private async write(content: string): Promise<string | undefined> {
    const { noteComponents, lectureNotes } = this.notes;
    // A text from the page before this one comes before anything was read.
    if (!this.revisions) this.findComponent(await this.readComponents());
    if (this.componentId) {
      const saved = await noteComponents.saveText(this.componentId, content, this.stored);
      if (saved) return this.keep(saved);
      // The text's place is gone. When the note is still there, it gets a new one.
      if (!(await lectureNotes.getById(this.noteId))) throw new NoteGoneError();
      // Of two that were begun at the same time one is left, which holds this text, too.
      if (this.findComponent(await this.readComponents())) {
        this.stored = '';
        return this.write(content);
      }
    }
    const { ownerId } = this.kind;
    if (ownerId && !(await noteComponents.getById(ownerId))) throw new NoteGoneError();
    const created = await noteComponents.create({
      note_id: this.noteId,
      ...this.kind.create(),
      content_text: content,
    });
    if (!created) throw new NoteGoneError();
    this.componentId = created.id;
    const { id, component_type, updated_at, updated_hlc } = created;
    return this.keep({ id, component_type, updated_at, updated_hlc });
  }

  private keep({ joined, ...saved }: SavedComponentText): string | undefined {
    this.revisions = new Map(this.revisions).set(saved.id, saved.updated_hlc);
    this.listener.onSaved(saved);
    return joined;
  }
}

const isSameText = (one: RichTextValue, other: RichTextValue) =>
  serializeRichTextContentIdentity(one) === serializeRichTextContentIdentity(other);
