import type { AccountClient } from '#bridge/client/api.ts';
import type {
  NoteComponent,
  NoteComponentRevision,
  NoteComponentType,
} from '#shared/notes/note-component.ts';
import {
  findNoteMemoComponent,
  LEGACY_NOTE_MEMO_TYPE,
  NOTE_MEMO_COMPONENT_TYPE,
  NOTE_MEMO_TITLE,
} from '#shared/notes/note-memo.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { isEmptyRichTextValue, type RichTextValue } from '#shared/rich-text/value.ts';

/** A pause in typing saves. */
const SAVE_PAUSE_MS = 300;
/** Without a pause, the first key after this time brings a save. */
const SAVE_AT_LEAST_MS = 500;
/** That one comes when the key is drawn, and long before the next: a long text takes a frame to write down. */
const BETWEEN_KEYS_MS = 20;
const RETRY_MS = 5000;

interface Notes {
  lectureNotes: Pick<AccountClient['lectureNotes'], 'getById'>;
  noteComponents: Pick<AccountClient['noteComponents'], 'getByType' | 'create' | 'saveText'>;
}

const BODY_TYPES: readonly NoteComponentType[] = [LEGACY_NOTE_MEMO_TYPE, NOTE_MEMO_COMPONENT_TYPE];

interface Listener {
  onFailure(error: unknown): void;
  /** All that couldn't be saved before is saved now, or has nowhere to go any more. */
  onRecovered(): void;
  onSaved(revision: NoteComponentRevision): void;
}

/** The note was deleted, or taken away from this account: there is nothing left to save into. */
export class NoteGoneError extends Error {
  override name = 'NoteGoneError';
}

/**
 * What the user writes in one note: read once, then saved as it is typed. What others change meanwhile is taken over
 * only while nothing of the user's waits to be saved; a text that the user's overwrites stays in the note's history.
 */
export class NoteBody {
  /** Whether a screen shows it; what was left behind is only kept until it is saved. */
  isShown = false;
  private readonly notes: Notes;
  private readonly noteId: string;
  private readonly listener: Listener;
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

  constructor(notes: Notes, noteId: string, listener: Listener) {
    this.notes = notes;
    this.noteId = noteId;
    this.listener = listener;
  }

  /** What was typed and isn't saved yet. */
  get draft(): RichTextValue | undefined {
    return this.unsaved ?? this.beingSaved;
  }

  /** Whether the store may hold another text than was read or saved last. */
  isOlderThan(revisions: readonly NoteComponentRevision[]): boolean {
    const own = revisions.filter((revision) => BODY_TYPES.includes(revision.component_type));
    const known = this.revisions;
    if (!known) return false;
    return own.length !== known.size || own.some(({ id, updated_hlc }) => known.get(id) !== updated_hlc);
  }

  /** The text as the store has it; nothing when that is what is shown already, or older than what is typed. */
  async read(): Promise<RichTextValue | undefined> {
    const before = this.changes;
    const components = await this.readComponents();
    if (this.changes !== before || this.unsaved || this.saving) return undefined;
    const stored = this.findComponent(components)?.content_text ?? '';
    if (stored === this.stored) return undefined;
    this.stored = stored;
    return parseStoredRichText(stored);
  }

  private async readComponents(): Promise<NoteComponent[]> {
    // Not all components: a long transcript would come along after every save.
    const read = (type: NoteComponentType) => this.notes.noteComponents.getByType(this.noteId, type);
    return (await Promise.all(BODY_TYPES.map(read))).flat();
  }

  private findComponent(components: NoteComponent[]): NoteComponent | undefined {
    this.revisions = new Map(components.map(({ id, updated_hlc }) => [id, updated_hlc]));
    const component = findNoteMemoComponent(components);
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
    this.isDue = Date.now() - this.unsavedSince >= SAVE_AT_LEAST_MS;
    this.saveIn(this.isDue ? BETWEEN_KEYS_MS : SAVE_PAUSE_MS);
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
    // A note that was only opened needs no body.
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
      // The body is gone. When the note is still there, its text gets a new one.
      if (!(await lectureNotes.getById(this.noteId))) throw new NoteGoneError();
    }
    const created = await noteComponents.create({
      note_id: this.noteId,
      component_type: NOTE_MEMO_COMPONENT_TYPE,
      title: NOTE_MEMO_TITLE,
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
