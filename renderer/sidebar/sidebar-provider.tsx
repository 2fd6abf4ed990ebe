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
import { api } from '#bridge/client/window.ts';
import { getAccountDataApi } from '../shell/account-data.ts';
import type { AccountId } from '../shell/navigation/location.ts';
import { useStoreChangeRefetch } from '../shell/use-store-change-refetch.ts';
import {
  type AccountNotes,
  emptyAccountNotes,
  findTitle,
  withNoteTitle,
  withoutTypedTitle,
  withPersonalTree,
  withRead,
} from './account-notes.ts';
import { onNoteSlidesChanged, onTranscriptChanged } from './change-notices.ts';
import { peekFirstRead, takeFirstRead } from './first-read.ts';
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

export function useSidebar(): SidebarContextValue {
  const context = useContext(SidebarContext);
  if (!context) throw new Error('useSidebar must be used within a SidebarProvider');
  return context;
}

const WATCHED_TABLES = [
  'folders',
  'lecture_notes',
  'channels',
  'channel_members',
  'workspaces',
  'workspace_members',
];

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
  const [held, setHeld] = useState(() => {
    if (accountId === undefined) return readCachedNotes();
    const early = peekFirstRead(accountId);
    return early ? withRead(emptyAccountNotes(accountId), early) : emptyAccountNotes(accountId);
  });
  // Another account's notes never show under this one's name, not even until the first read.
  const notes = held.accountId === accountId ? held : emptyAccountNotes(accountId);
  // Worked out once for each change, however often React draws it.
  const latest = useRef(notes);
  if (notes !== held) {
    latest.current = notes;
    setHeld(notes);
  }

  const owner = useRef(accountId);
  owner.current = accountId;
  const latestRead = useRef(0);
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
  const readTree = useCallback(async () => {
    if (owner.current !== accountId) return;
    const read = ++latestRead.current;
    startTransition(() =>
      change((current) => (current.isLoading ? current : { ...current, isLoading: true })),
    );
    try {
      const tree = await (takeFirstRead(accountId) ?? client.sidebar.getTree());
      if (read !== latestRead.current) return;
      const show = () => change((current) => ({ ...withRead(current, tree), isLoading: false }));
      // Nobody types before there is anything to see.
      if (read === 1) show();
      else await draw(show);
    } catch (error) {
      if (read !== latestRead.current) return;
      console.error('Failed to fetch file tree data:', error);
      change((current) => ({ ...current, isLoading: false }));
    }
  }, [accountId, client, change, draw]);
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

  useEffect(() => {
    void readTree();
    return () => {
      // A read that is under way no longer counts.
      latestRead.current++;
    };
  }, [readTree]);
  useStoreChangeRefetch(WATCHED_TABLES, readTree, client);

  const transcriptIds = useRef(notes.noteIdsWithTranscript);
  transcriptIds.current = notes.noteIdsWithTranscript;
  useEffect(() => {
    const refresh = () => void readTree();
    const stops = [
      // Transcripts change all the time while recording; only a note's first one shows in the tree.
      onTranscriptChanged((noteId) => transcriptIds.current.has(noteId) || refresh()),
      onNoteSlidesChanged(refresh),
      api.lectureNotes.onTranscriptGapsChanged(refresh),
      client.lectureNotes.onTitleUpdated(({ noteId, title }) => {
        setNoteTitleOptimistic(noteId, title);
        void refreshTreeData(noteId);
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [client, readTree, refreshTreeData, setNoteTitleOptimistic]);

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
  return <SidebarContext.Provider value={context}>{children}</SidebarContext.Provider>;
}
