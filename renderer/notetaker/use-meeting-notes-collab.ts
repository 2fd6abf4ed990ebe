import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { NoteCollabConfig } from '#renderer/editor/collab-binding.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { holdLiveNote, openLiveNote } from './live-notes.ts';

export interface MeetingNotesCollab {
  /** The document is there and can be written in. */
  isReady: boolean;
  localOrigin: NoteCollabConfig['localOrigin'];
  /** Whether edits of the AI came as suggestions when the note was opened. */
  reviewMode: boolean;
  collab: NoteCollabConfig;
  /** How the text begins, for as long as the document isn't there. */
  beginning: RichTextValue | undefined;
  /** The document can't be opened for now, so there is nothing to write in. */
  isRefused: boolean;
}

/** What an editor needs to write in the live document of a note. */
export function useMeetingNotesCollab(noteId: string): MeetingNotesCollab {
  const accountId = useAccountId();
  const note = useMemo(() => openLiveNote(accountId, noteId), [accountId, noteId]);
  useEffect(() => holdLiveNote(note), [note]);
  const {
    config,
    isReady,
    reviewMode,
    beginning,
    isRefused = false,
  } = useSyncExternalStore(note.watch, note.getState);
  return {
    isReady,
    localOrigin: config.localOrigin,
    reviewMode: isReady && reviewMode,
    collab: config,
    beginning,
    isRefused,
  };
}
