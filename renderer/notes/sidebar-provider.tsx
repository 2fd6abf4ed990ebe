import { QueryObserver } from '@tanstack/react-query';
import i18next from 'i18next';
import {
  createContext,
  type ReactNode,
  startTransition,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
  useTransition,
} from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { onTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { createParts, PartsProvider, usePart } from '#renderer/foundation/reads/parts.tsx';
import { reads } from '#renderer/foundation/reads/reads.ts';
import {
  type AccountNotes,
  emptyAccountNotes,
  findTitle,
  withNoteTitle,
  withoutTypedTitle,
  withPersonalTree,
  withRead,
} from './account-notes.ts';
import { followTranscriptGaps, type SidebarLists, sidebarRead } from './sidebar-read.ts';
import { readCachedNotes, useCachedNotes } from './tree-cache.ts';
import type { SidebarTreeNode } from './tree-model.ts';
import { type SidebarViewOptions, useViewOptions } from './view-options.ts';

/** The notes of one account, and how the sidebar shows them. */
export interface SidebarContextValue extends Omit<AccountNotes, 'rows' | 'typed'>, SidebarViewOptions {
  transferLocksReady: boolean;
  setTreeData(treeData: SidebarTreeNode[]): void;
  /** Reads everything again, and marks the note as newly named when one is given. Never rejects. */
  refreshTreeData(newlyGeneratedNoteId?: string): Promise<void>;
  /** Lets the note's row stand out for a moment. */
  markNoteAsNewlyGenerated(noteId: string): void;
  getNoteTitle(noteId: string): string | undefined;
  /** Shows a title in all trees before it is saved. */
  setNoteTitleOptimistic(noteId: string, title: string): void;
}

/** For what also works outside the sidebar's notes. */
export const SidebarContext = createContext<SidebarContextValue | undefined>(undefined);

const SidebarParts = createParts<SidebarContextValue>();

/** For the many rows of a tree, which needn't be drawn again for what isn't theirs. */
export function useSidebarPart<Part>(select: (sidebar: SidebarContextValue) => Part): Part {
  return usePart(SidebarParts, select);
}

export function useSidebar(): SidebarContextValue {
  const context = useContext(SidebarContext);
  if (!context) throw new Error('useSidebar must be used within a SidebarProvider');
  return context;
}

/** What is known of an account without asking for it. */
function notesAtHand(accountId: AccountId, readCache?: () => AccountNotes): AccountNotes {
  const read = reads.getQueryData(sidebarRead(accountId).queryKey);
  if (read) return { ...withRead(emptyAccountNotes(accountId), read), isLoading: false };
  return accountId === undefined && readCache ? readCache() : emptyAccountNotes(accountId);
}

/** How long a note that got a title stands out. */
const HIGHLIGHT_MS = 3000;

/**
 * Lets what is typed go before a change to the tree: with thousands of notes it takes longer to draw than a key press
 * may take. Resolves once it is drawn.
 */
function usePatientDrawing(): (change: () => void) => Promise<void> {
  const [isDrawing, startDrawing] = useTransition();
  const waiting = useRef<(() => void)[]>([]);
  const release = useCallback(() => {
    for (const resolve of waiting.current.splice(0)) resolve();
  }, []);
  useEffect(() => {
    if (!isDrawing) release();
  });
  useEffect(() => release, [release]);
  return useCallback((change) => {
    const { promise, resolve } = Promise.withResolvers<void>();
    waiting.current.push(resolve);
    startDrawing(change);
    return promise;
  }, []);
}

export function SidebarProvider({ accountId, children }: { accountId?: AccountId; children: ReactNode }) {
  const options = useViewOptions();
  const [held, setHeld] = useState(() => notesAtHand(accountId, readCachedNotes));
  // Another account's notes never show under this one's name, not even until the first read.
  const notes = held.accountId === accountId ? held : notesAtHand(accountId);
  // Worked out once for each change, however often React draws it.
  const latest = useRef(notes);
  if (notes !== held) {
    latest.current = notes;
    setHeld(notes);
  }

  const owner = useRef(accountId);
  owner.current = accountId;
  const client = useMemo(() => getAccountDataApi(accountId), [accountId]);

  /** What still comes for an account that was left changes nothing. */
  const change = useCallback(
    (next: (notes: AccountNotes) => AccountNotes) => {
      if (latest.current.accountId !== accountId) return;
      const changed = next(latest.current);
      if (changed === latest.current) return;
      latest.current = changed;
      setHeld(changed);
    },
    [accountId],
  );

  const markNoteAsNewlyGenerated = useCallback(
    (noteId: string) => {
      const mark = (isMarked: boolean) =>
        change((current) => {
          const ids = new Set(current.newlyGeneratedNoteIds);
          if (isMarked) ids.add(noteId);
          else ids.delete(noteId);
          return { ...current, newlyGeneratedNoteIds: ids };
        });
      mark(true);
      setTimeout(() => mark(false), HIGHLIGHT_MS);
    },
    [change],
  );

  const draw = usePatientDrawing();
  const drawing = useRef<Promise<void>>(undefined);
  const show = useRef(() => {});
  useEffect(() => {
    const observer = new QueryObserver(reads, sidebarRead(accountId));
    let shown: SidebarLists | undefined;
    show.current = () => {
      const { data, isFetching: isLoading, isError: hasFailed } = observer.getCurrentResult();
      const isNew = data !== undefined && data !== shown;
      const isFirst = shown === undefined;
      shown = data;
      const take = () =>
        change((current) => {
          const next = isNew ? withRead(current, data) : current;
          const isKnown = next.isLoading === isLoading && next.hasFailed === hasFailed;
          return isKnown ? next : { ...next, isLoading, hasFailed };
        });
      // Nobody types before there is anything to see.
      if (isNew && isFirst) take();
      else if (isNew) drawing.current = draw(take);
      else startTransition(take);
    };
    const stop = observer.subscribe(() => show.current());
    show.current();
    return () => {
      stop();
      show.current = () => {};
    };
  }, [accountId, change, draw]);

  useEffect(() => followTranscriptGaps(accountId), [accountId]);

  // Some languages have an order of names of their own.
  useEffect(() => {
    const sortAgain = () =>
      change((current) => {
        const read = reads.getQueryData(sidebarRead(accountId).queryKey);
        return read ? withRead({ ...current, rows: new Map() }, read) : current;
      });
    i18next.on('languageChanged', sortAgain);
    return () => i18next.off('languageChanged', sortAgain);
  }, [accountId, change]);

  /** Settles once it is drawn. */
  const readTree = useCallback(async () => {
    if (owner.current !== accountId) return;
    await reads.refetchQueries({ queryKey: sidebarRead(accountId).queryKey, exact: true });
    show.current();
    await drawing.current;
  }, [accountId]);
  const refreshTreeData = useCallback(
    (newlyGeneratedNoteId?: string) => {
      if (newlyGeneratedNoteId) markNoteAsNewlyGenerated(newlyGeneratedNoteId);
      change(withoutTypedTitle);
      return readTree();
    },
    [change, markNoteAsNewlyGenerated, readTree],
  );

  const setTreeData = useCallback(
    (treeData: SidebarTreeNode[]) => change((current) => withPersonalTree(current, treeData)),
    [change],
  );
  const setNoteTitleOptimistic = useCallback(
    (noteId: string, title: string) =>
      startTransition(() => change((current) => withNoteTitle(current, noteId, title))),
    [change],
  );

  const transcriptIds = useRef(notes.noteIdsWithTranscript);
  transcriptIds.current = notes.noteIdsWithTranscript;
  useEffect(() => {
    const refresh = () => void readTree();
    const stops = [
      // Transcripts change all the time while recording; only a note's first one shows in the tree.
      onTranscriptChanged((noteId, owner = accountId) => {
        if (owner === accountId && !transcriptIds.current.has(noteId)) refresh();
      }),
      client.lectureNotes.onTitleUpdated(({ noteId, title }) => {
        setNoteTitleOptimistic(noteId, title);
        void refreshTreeData(noteId);
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [accountId, client, readTree, refreshTreeData, setNoteTitleOptimistic]);

  useCachedNotes(notes);

  const context = useMemo<SidebarContextValue>(() => {
    const { rows, typed, ...shown } = notes;
    return {
      ...shown,
      ...options,
      transferLocksReady: notes.transferLockedNoteIds !== undefined,
      setTreeData,
      refreshTreeData,
      markNoteAsNewlyGenerated,
      setNoteTitleOptimistic,
      getNoteTitle: (noteId) => findTitle(notes, noteId),
    };
  }, [notes, options, setTreeData, refreshTreeData, markNoteAsNewlyGenerated, setNoteTitleOptimistic]);
  return (
    <SidebarContext.Provider value={context}>
      <PartsProvider parts={SidebarParts} whole={context}>
        {children}
      </PartsProvider>
    </SidebarContext.Provider>
  );
}
