import type { AccountClient } from '#bridge/client/api.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';

const SAVE_DEBOUNCE_MS = 500;
/** Whoever types without a pause loses no more than this if the program is killed. */
const SAVE_AT_LEAST_MS = 800;
const RETRY_MS = 5000;

type NotesClient = Pick<AccountClient['lectureNotes'], 'update' | 'beginTitleEditing' | 'endTitleEditing'>;

interface Save {
  client: NotesClient;
  noteId: string;
  title: string | null;
}

interface Session {
  client: NotesClient;
  noteId: string;
  /** The core's id of the session; none when it couldn't begin one. */
  coreSession: Promise<string | undefined>;
  title: string | null;
}

/**
 * Keeps what is typed into the title field of note after note: saved shortly after the last key, and safe from
 * generated titles until the field is left.
 */
export class TitleEditing {
  /** What was typed last, by note, until its editing has ended. */
  private readonly drafts = new Map<string, string>();
  /** Titles whose last save failed, by note. */
  private readonly failed = new Map<string, string>();
  private active: Session | undefined;
  private pending: (Save & { timer: ReturnType<typeof setTimeout>; since: number }) | undefined;
  private latestSave: Promise<unknown> = Promise.resolve();
  private readonly onLost: (noteId: string) => void;

  /** `onLost` hears of a title that could not be saved; it is tried again until it is. */
  constructor(onLost: (noteId: string) => void) {
    this.onLost = onLost;
  }

  draftOf(noteId: string): string | undefined {
    return this.drafts.get(noteId);
  }

  type(client: NotesClient, noteId: string, text: string): void {
    const title = text.trim() === '' ? null : text;
    this.drafts.set(noteId, text);
    if (this.active?.noteId === noteId) this.active.title = title;
    else {
      this.active = {
        client,
        noteId,
        title,
        coreSession: client.beginTitleEditing(noteId).catch((error) => {
          console.error('[NoteTitleBar] Failed to begin title editing:', error);
          return undefined;
        }),
      };
    }
    this.schedule({ client, noteId, title });
  }

  private schedule(save: Save): void {
    if (this.pending) {
      clearTimeout(this.pending.timer);
      // The field has gone on to another note; the last title of the one before must not be dropped.
      if (this.pending.noteId !== save.noteId) void this.flush().catch(() => {});
    }
    const since = this.pending?.since ?? Date.now();
    const left = since + SAVE_AT_LEAST_MS - Date.now();
    const timer = setTimeout(() => void this.flush().catch(() => {}), Math.min(SAVE_DEBOUNCE_MS, left));
    this.pending = { ...save, since, timer };
    // Keys may follow each other faster than any timer ends.
    if (left <= 0) void this.flush().catch(() => {});
  }

  /** Sends a waiting title now; settles as that save does, or as the last one did. */
  flush(): Promise<unknown> {
    const save = this.pending;
    if (save) {
      clearTimeout(save.timer);
      this.pending = undefined;
      this.latestSave = this.save(save);
      // Whoever waits hears of a failure; it isn't one that nobody handles.
      this.latestSave.catch(() => {});
    }
    return this.latestSave;
  }

  /** The field was left, or shows another note. */
  async finish(): Promise<void> {
    const session = this.active;
    if (!session) return;
    this.active = undefined;
    const hasNewer = () => this.active?.noteId === session.noteId;
    try {
      const failure = await this.saveWithRetry(session, hasNewer);
      const coreSession = await session.coreSession;
      try {
        if (coreSession !== undefined) await session.client.endTitleEditing(session.noteId, coreSession);
      } finally {
        if (!failure && !hasNewer()) this.drafts.delete(session.noteId);
      }
      if (failure && !hasNewer()) {
        this.saveLater(session, hasNewer);
        this.onLost(session.noteId);
        throw failure;
      }
    } catch (error) {
      console.error('[NoteTitleBar] Failed to finish title editing:', error);
    }
  }

  private async save({ client, noteId, title }: Save): Promise<void> {
    try {
      await client.update(noteId, { title });
      this.failed.delete(noteId);
    } catch (error) {
      this.failed.set(noteId, title ?? '');
      throw error;
    }
  }

  private saveLater(session: Session, hasNewer: () => boolean): void {
    setTimeout(async () => {
      if (hasNewer()) return;
      try {
        await this.save(session);
        if (!hasNewer()) this.drafts.delete(session.noteId);
      } catch {
        this.saveLater(session, hasNewer);
      }
    }, RETRY_MS);
  }

  /** What could not be saved. */
  unsaved(): UnsavedText[] {
    return [...this.failed.values()].map((title) => ({ title, markdown: `# ${title}\n` }));
  }

  private async saveWithRetry(session: Session, hasNewer: () => boolean): Promise<unknown> {
    try {
      await this.flush();
    } catch {
      if (hasNewer()) return undefined;
      try {
        await this.save(session);
      } catch (error) {
        return error;
      }
    }
    return undefined;
  }
}
