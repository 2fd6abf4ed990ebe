/*
 * Derives the selected note from the current location and loads its record for everyone below.
 * Selecting or clearing only navigates; the changed location then gives a new refresh callback,
 * whose effect starts the load. Changes in the watched tables lead to the same refresh. Since
 * loads can overlap, a counter lets only the latest one write its result, and the loaded record is
 * kept together with its account, so that it is never shown for another place.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { useAccountDataApi } from './account-data.ts';
import { type AccountId, ROOT_HOME } from './navigation/location.ts';
import { useNavigation } from './navigation/navigation-provider.tsx';
import { isSameRecord } from './same-record.ts';
import { useStoreChangeRefetch } from './use-store-change-refetch.ts';

export interface NoteContext {
  selectedNoteId: string | null;
  /** Null also while it loads. */
  selectedNote: LectureNote | null;
  /** Null leads home. */
  setSelectedNoteId(noteId: string | null): void;
  /** Opens the note, in the current account when none is named. */
  selectNote(noteId: string, accountId?: AccountId): void;
  clearSelection(): void;
  refreshSelectedNote(): Promise<void>;
}

const Context = createContext<NoteContext | undefined>(undefined);

export function useNote(): NoteContext {
  const context = useContext(Context);
  if (!context) throw new Error('useNote must be used within a NoteProvider');
  return context;
}

/** What decides whether a note can be seen, and what it says. */
const WATCHED_TABLES = ['lecture_notes', 'channels', 'channel_members', 'workspaces', 'workspace_members'];

interface LoadedNote {
  accountId: AccountId;
  note: LectureNote | null;
}

/** Holds the note of the current place and keeps it as the store has it. */
export function NoteProvider({ children }: { children: ReactNode }) {
  const { currentLocation, navigate, removeNoteFromHistory } = useNavigation();
  const { lectureNotes } = useAccountDataApi();
  const { accountId } = currentLocation;
  const selectedNoteId = currentLocation.section === 'note' ? currentLocation.noteId : null;
  const [loaded, setLoaded] = useState<LoadedNote>();
  // Number of the newest load. If load 1 answers after load 2 has begun, 1 no longer equals 2 and
  // its answer is dropped.
  const latestLoad = useRef(0);
  const place = useRef({ accountId, selectedNoteId });
  // Written on every render, so that a callback kept from an earlier one can compare its own place
  // with the present one.
  place.current = { accountId, selectedNoteId };

  const refreshSelectedNote = useCallback(async () => {
    // An older screen may still ask for the note that was open before.
    if (place.current.accountId !== accountId || place.current.selectedNoteId !== selectedNoteId) return;
    const load = ++latestLoad.current;
    // The counter has already been raised here, so a note still on its way cannot come back after
    // the selection is cleared.
    if (selectedNoteId === null) {
      setLoaded({ accountId, note: null });
      return;
    }
    try {
      const note = await lectureNotes.getById(selectedNoteId);
      if (load !== latestLoad.current) return;
      // Only an answer without a note removes it from the history; a load that throws leaves the
      // history alone.
      if (!note) removeNoteFromHistory(selectedNoteId, accountId);
      // Keeping the held object when the record is the same leaves the state unchanged, which
      // spares the users of this context a render.
      setLoaded((held) =>
        held?.note && note && held.accountId === accountId && isSameRecord(held.note, note)
          ? held
          : { accountId, note },
      );
    } catch (error) {
      if (load !== latestLoad.current) return;
      console.error(`[NoteContext] Could not load note ${selectedNoteId}:`, error);
      setLoaded({ accountId, note: null });
    }
  }, [accountId, selectedNoteId, lectureNotes, removeNoteFromHistory]);

  useEffect(() => {
    void refreshSelectedNote();
    // A load still under way when the place changes, or on unmount, becomes outdated by this.
    return () => {
      latestLoad.current++;
    };
  }, [refreshSelectedNote]);
  useStoreChangeRefetch(WATCHED_TABLES, refreshSelectedNote);

  const selectNote = useCallback(
    (noteId: string, account?: AccountId) =>
      navigate({ section: 'note', noteId, ...(account === undefined ? {} : { accountId: account }) }),
    [navigate],
  );
  const clearSelection = useCallback(() => navigate(ROOT_HOME), [navigate]);
  const setSelectedNoteId = useCallback(
    (noteId: string | null) => (noteId === null ? clearSelection() : selectNote(noteId)),
    [clearSelection, selectNote],
  );

  // Right after navigation the state still holds the previous note; until the new one arrives,
  // this comparison yields null instead.
  const isCurrent = loaded?.accountId === accountId && loaded?.note?.id === selectedNoteId;
  const selectedNote = isCurrent ? (loaded?.note ?? null) : null;
  const context = useMemo<NoteContext>(
    () => ({
      selectedNoteId,
      selectedNote,
      setSelectedNoteId,
      selectNote,
      clearSelection,
      refreshSelectedNote,
    }),
    [selectedNoteId, selectedNote, setSelectedNoteId, selectNote, clearSelection, refreshSelectedNote],
  );
  return <Context.Provider value={context}>{children}</Context.Provider>;
}
