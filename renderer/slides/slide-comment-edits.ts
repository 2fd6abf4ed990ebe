import type { SlideComment } from '#shared/notes/slide-annotations.ts';

const COMMENT_SAVE_DEBOUNCE_MS = 800;

interface Edit<Place> {
  place: Place;
  text: string;
  /** What was stored when this was begun, or saved last: others may write into the same comment. */
  base: string | undefined;
  timer?: ReturnType<typeof setTimeout>;
  /** One save of a comment at a time, so that an older text never lands after a newer one. */
  saving?: Promise<void> | undefined;
}

interface Needs<Place> {
  save(place: Place, id: string, text: string, base: string | undefined): Promise<void>;
  remove(place: Place, id: string): Promise<void>;
  onSaveFailure(id: string, error: unknown): void;
  onSaved(id: string): void;
  onRemoveFailure(place: Place, id: string, error: unknown): void;
}

/**
 * What the user changes in comments: shown at once, saved a moment later, and kept until it is. It outlives the page
 * that shows the comments.
 */
export class SlideCommentEdits<Place> {
  private readonly needs: Needs<Place>;
  private readonly edits = new Map<string, Edit<Place>>();
  private readonly removed = new Set<string>();
  private readonly watchers = new Set<() => void>();
  private version = 0;

  constructor(needs: Needs<Place>) {
    this.needs = needs;
  }

  readonly watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  readonly getVersion = (): number => this.version;

  private tell(): void {
    this.version++;
    for (const watcher of this.watchers) watcher();
  }

  /** The comments with what was typed into them, and without those that are being deleted. */
  applyTo(comments: readonly SlideComment[]): SlideComment[] {
    return comments
      .filter(({ id }) => !this.removed.has(id))
      .map((comment) => {
        const edit = this.edits.get(comment.id);
        return edit ? { ...comment, text: edit.text } : comment;
      });
  }

  get unsaved(): { place: Place; text: string }[] {
    return [...this.edits.values()].map(({ place, text }) => ({ place, text }));
  }

  type(place: Place, id: string, text: string, base?: string): void {
    const edit = this.edits.get(id) ?? { place, text, base };
    edit.text = text;
    clearTimeout(edit.timer);
    edit.timer = setTimeout(() => void this.flush(id), COMMENT_SAVE_DEBOUNCE_MS);
    this.edits.set(id, edit);
    this.tell();
  }

  /** Settles when all that was typed into the comment is saved, or couldn't be: then the user has been told. */
  async flush(id: string): Promise<void> {
    const edit = this.edits.get(id);
    if (!edit) return;
    clearTimeout(edit.timer);
    if (edit.saving) {
      await edit.saving;
      return this.flush(id);
    }
    edit.saving = this.save(id, edit);
    await edit.saving;
  }

  private async save(id: string, edit: Edit<Place>): Promise<void> {
    const { place, text } = edit;
    try {
      await this.needs.save(place, id, text, edit.base);
      edit.base = text;
      this.needs.onSaved(id);
      // What was typed meanwhile is saved by its own timer.
      if (edit.text === text && this.edits.get(id) === edit) this.edits.delete(id);
    } catch (error) {
      if (this.edits.get(id) === edit) this.needs.onSaveFailure(id, error);
    } finally {
      edit.saving = undefined;
      this.tell();
    }
  }

  async flushAll(): Promise<void> {
    await Promise.all([...this.edits.keys()].map((id) => this.flush(id)));
  }

  async remove(place: Place, id: string): Promise<void> {
    if (this.removed.has(id)) return;
    const edit = this.edits.get(id);
    clearTimeout(edit?.timer);
    this.edits.delete(id);
    this.removed.add(id);
    this.tell();
    try {
      await edit?.saving;
      await this.needs.remove(place, id);
    } catch (error) {
      // It comes back, with what was typed into it.
      if (edit) this.type(place, id, edit.text, edit.base);
      this.needs.onRemoveFailure(place, id, error);
    } finally {
      this.removed.delete(id);
      this.tell();
    }
  }
}
