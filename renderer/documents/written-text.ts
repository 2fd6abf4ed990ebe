import type { AccountClient } from '#bridge/client/api.ts';
import type { NewNoteComponent } from '#bridge/contract/note-components.ts';
import type {
  NoteComponent,
  NoteComponentRevision,
  NoteComponentType,
} from '#shared/notes/note-component.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { isEmptyRichTextValue, type RichTextValue } from '#shared/rich-text/value.ts';

/** That save comes when the key is drawn, and long before the next: a long text takes a frame to write down. */
const BETWEEN_KEYS_MS = 20;
const RETRY_MS = 5000;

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

/**
 * What the user writes in one note: read once, then saved as it is typed. What others change meanwhile is taken over
 * only while nothing of the user's waits to be saved; a text that the user's overwrites stays in the note's history.
 */
export class WrittenText {
  /** How many screens show it; what was left behind is only kept until it is saved. */
  holders = 0;
  readonly kind: TextKind;
  private readonly notes: Notes;
  private readonly noteId: string;
  private readonly listener: Listener;
  private readonly watchers = new Set<() => void>();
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

  private show(value: RichTextValue): void {
    this.shownText = { value, version: (this.shownText?.version ?? 0) + 1 };
    this.latest = undefined;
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
    this.stored = stored;
    this.show(this.kind.parse(stored));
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
      await this.write(content);
      this.stored = content;
      this.changes++;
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

  private async write(content: string): Promise<void> {
    const { noteComponents, lectureNotes } = this.notes;
    // A text from the page before this one comes before anything was read.
    if (!this.revisions) this.findComponent(await this.readComponents());
    if (this.componentId) {
      const saved = await noteComponents.saveText(this.componentId, content);
      if (saved) return this.keep(saved);
      // The text's place is gone. When the note is still there, it gets a new one.
      if (!(await lectureNotes.getById(this.noteId))) throw new NoteGoneError();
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
    this.keep({ id, component_type, updated_at, updated_hlc });
  }

  private keep(saved: NoteComponentRevision): void {
    this.revisions = new Map(this.revisions).set(saved.id, saved.updated_hlc);
    this.listener.onSaved(saved);
  }
}
