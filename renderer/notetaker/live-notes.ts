import { Doc, XmlText } from 'yjs';
import { api } from '#bridge/client/window.ts';
import { describeUnsaved } from '#renderer/documents/describe-unsaved.ts';
import { showSaveFailure } from '#renderer/documents/save-failure-toast.tsx';
import { type NoteCollabConfig, registerCollabProviderType } from '#renderer/editor/collab-binding.ts';
import { FIRST_BLOCKS } from '#renderer/editor/constants.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { dismissToast } from '#renderer/kit/toast.tsx';
import { richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { KnownDocument, textOfDocument } from './known-document.ts';
import {
  logCollabEvent,
  MEETING_NOTES_IPC_PROVIDER_TYPE,
  MeetingNotesCollabProvider,
  type MeetingNotesProviderOptions,
} from './meeting-notes-collab-provider.ts';
import { forgetForNextPage, keepForNextPage, sendLeftTexts } from './unsent-texts.ts';

registerCollabProviderType(MEETING_NOTES_IPC_PROVIDER_TYPE, MeetingNotesCollabProvider);

/** So many notes that were left can be gone back to with all that can be undone in them. */
const MOST_KEPT = 50;

/** What a screen that shows the note hears of its document. */
export interface LiveNoteState {
  readonly config: NoteCollabConfig;
  readonly isReady: boolean;
  readonly reviewMode: boolean;
  /** How the text begins, for as long as the document isn't there. */
  readonly beginning?: RichTextValue;
  /** The document can't be opened for now. */
  readonly isRefused?: boolean;
}

/** This window's copy of one note's document. It stays while something can be undone in it, also when the note is left. */
export class LiveNote {
  readonly accountId: AccountId;
  readonly noteId: string;
  holders = 0;
  private known = new KnownDocument();
  private state: LiveNoteState;
  private readonly watchers = new Set<() => void>();

  constructor(accountId: AccountId, noteId: string) {
    this.accountId = accountId;
    this.noteId = noteId;
    // Asked for first, and so there first.
    this.api.getContent(noteId, FIRST_BLOCKS).then(
      (beginning) => {
        if (!this.state.isReady) this.tell({ beginning });
      },
      (error) => console.error(`[LiveNote] Could not read note ${noteId}:`, error),
    );
    this.state = this.begin();
  }

  readonly getState = (): LiveNoteState => this.state;

  readonly watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  get canUndo(): boolean {
    const { undoManager } = this.state.config;
    return undoManager !== undefined && undoManager.undoStack.length + undoManager.redoStack.length > 0;
  }

  get isInUse(): boolean {
    return this.holders > 0 || this.canUndo;
  }

  /** The core has stored the note. */
  saved(): void {
    this.known.saved();
  }

  log(event: string, details: Record<string, unknown>): void {
    const { doc, localOrigin } = this.state.config;
    const { api, noteId } = this;
    logCollabEvent({ api, noteId, instanceId: localOrigin.instanceId }, doc, event, { details });
  }

  forget(): void {
    this.state.config.undoManager?.destroy();
    this.api.collabDisconnect(this.noteId).catch(() => {});
  }

  private get api() {
    return getAccountDataApi(this.accountId).meetingNotes;
  }

  private tell(change: Partial<LiveNoteState>): void {
    this.state = { ...this.state, ...change };
    for (const watcher of this.watchers) watcher();
  }

  private begin(): LiveNoteState {
    const { accountId, noteId } = this;
    const instanceId = crypto.randomUUID();
    const doc = new Doc();
    const localOrigin: NoteCollabConfig['localOrigin'] = {
      type: 'renderer',
      ...(typeof accountId === 'string' && { accountId }),
      noteId,
      instanceId,
    };
    const isCurrent = () => this.state.config.doc === doc;
    const failureToast = `note-save-${instanceId}`;
    const { known } = this;
    let hasFailed = false;
    const options: MeetingNotesProviderOptions = {
      noteId,
      instanceId,
      localOrigin,
      known,
      api: this.api,
      onSaveError: (error, retry) => {
        keepForNextPage(accountId, noteId, { base: known.getStoredText(), content: textOfDocument(doc) });
        showSaveFailure(failureToast, error, retry);
        hasFailed = true;
      },
      onSaveSuccess: () => {
        if (!hasFailed) return;
        hasFailed = false;
        forgetForNextPage(accountId, noteId);
        dismissToast(failureToast);
      },
      onReadyStateChange: (isReady) => {
        if (isCurrent() && isReady !== this.state.isReady) this.tell({ isReady, isRefused: false });
      },
      onRefused: () => {
        // One that was open before can still be read and written in.
        if (isCurrent() && doc.get(SHARED_ROOT, XmlText).length === 0) this.tell({ isRefused: true });
      },
      onReviewModeChange: (reviewMode) => {
        if (isCurrent()) this.tell({ reviewMode });
      },
      onReplaced: () => {
        if (!isCurrent()) return;
        this.known = new KnownDocument();
        this.tell(this.begin());
      },
      // An editor ends a moment after the one that takes its place has joined.
      staysJoined: () => notes.get(keyOf(accountId, noteId))?.isInUse === true,
      describeUnsent: (text) => describeUnsaved(accountId, noteId, richTextValueToMarkdown(text)),
    };
    const provider = { type: MEETING_NOTES_IPC_PROVIDER_TYPE, options };
    return { config: { localOrigin, provider, doc }, isReady: false, reviewMode: false };
  }
}

sendLeftTexts();

/** The notes that are shown, and those that were left last, in this order. */
const notes = new Map<string, LiveNote>();

const keyOf = (accountId: AccountId, noteId: string) => JSON.stringify([accountId, noteId]);

export function openLiveNote(accountId: AccountId, noteId: string): LiveNote {
  const key = keyOf(accountId, noteId);
  const note = notes.get(key) ?? new LiveNote(accountId, noteId);
  notes.set(key, note);
  return note;
}

/** A screen shows the note until it calls the answer. */
export function holdLiveNote(note: LiveNote): () => void {
  const key = keyOf(note.accountId, note.noteId);
  note.holders++;
  // The one that was left longest ago goes first.
  notes.delete(key);
  notes.set(key, note);
  note.log('renderer_effect_started', { ready: false });
  return () => {
    note.log('renderer_effect_cleanup', { disposed: true });
    note.holders--;
    // The editor hands in its last change, and may come back at once.
    setTimeout(forgetLeftNotes);
  };
}

function forgetLeftNotes(): void {
  const left = [...notes].filter(([, note]) => note.holders === 0);
  for (const [index, [key, note]] of left.entries()) {
    if (note.canUndo && left.length - index <= MOST_KEPT) continue;
    notes.delete(key);
    note.forget();
  }
}

// ── Messages about text that isn't saved ────────────────────────────────────────────────────────────────────────

const sessionToast = (noteId: string) => `note-session-save-${noteId}`;

// Also of notes that aren't shown any more: their text isn't safe either.
api.meetingNotes.onSaveFailed(({ accountId, noteId, error = '', errorCode }) => {
  // Deleted a moment after its last words: there is nothing that trying again could do.
  if (errorCode === 'note_access_revoked') return;
  const retry = () => void getAccountDataApi(accountId).meetingNotes.flushPendingSave(noteId);
  showSaveFailure(sessionToast(noteId), error, retry);
});
api.meetingNotes.onSaved(({ accountId, noteId }) => {
  dismissToast(sessionToast(noteId));
  notes.get(keyOf(accountId, noteId))?.saved();
});
