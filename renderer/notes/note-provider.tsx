import { useQuery } from '@tanstack/react-query';
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { type AccountId, ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { createParts, PartsProvider, usePart } from '#renderer/foundation/reads/parts.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { noteRead } from './note-read.ts';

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

const NoteParts = createParts<NoteContext>();

/** For the many rows of a list, which needn't be drawn again for a note that isn't theirs. */
export function useNotePart<Part>(select: (note: NoteContext) => Part): Part {
  return usePart(NoteParts, select);
}

export function useNote(): NoteContext {
  const context = useContext(Context);
  if (!context) throw new Error('useNote must be used within a NoteProvider');
  return context;
}

/** Not one of a team space. No while that isn't known. */
export function useIsPersonalNote(noteId: string): boolean {
  return useNotePart(({ selectedNote }) => selectedNote?.id === noteId && !selectedNote.channel_id);
}

/** Holds the note of the current place and keeps it as the store has it. */
export function NoteProvider({ children }: { children: ReactNode }) {
  const { currentLocation, navigate, removeNoteFromHistory } = useNavigation();
  const accountId = useAccountId();
  const selectedNoteId = currentLocation.section === 'note' ? currentLocation.noteId : null;
  const {
    data,
    isError,
    isFetching,
    refetch: refreshNote,
  } = useQuery({ ...noteRead(accountId, selectedNoteId ?? ''), enabled: selectedNoteId !== null });
  const selectedNote = isError || selectedNoteId === null ? null : (data ?? null);

  const { t } = useTranslation('share');
  const shownNoteId = useRef<string>(undefined);
  useEffect(() => {
    if (selectedNote) shownNoteId.current = selectedNote.id;
  }, [selectedNote]);
  const isGone = selectedNoteId !== null && data === null && !isFetching;
  useEffect(() => {
    if (!isGone) return;
    // Whoever deletes a note here has left it by then; others may be in the middle of a sentence.
    if (shownNoteId.current === selectedNoteId) showToast(t('dialog.noteMissing'));
    removeNoteFromHistory(selectedNoteId, currentLocation.accountId);
  }, [isGone, selectedNoteId, currentLocation.accountId, removeNoteFromHistory, t]);

  const refreshSelectedNote = useCallback(async () => {
    if (selectedNoteId !== null) await refreshNote();
  }, [selectedNoteId, refreshNote]);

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
  return (
    <Context.Provider value={context}>
      <PartsProvider parts={NoteParts} whole={context}>
        {children}
      </PartsProvider>
    </Context.Provider>
  );
}
