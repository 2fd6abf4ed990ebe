/*
 * Runs one import per account and turns its outcome into a state that a panel can draw. `run`
 * starts the work, notes its promise in a map outside the component, and follows it; a panel that
 * mounts later finds the promise there and follows it too. So the state belongs to the component,
 * but the import itself doesn't.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { NotesImportAnswer } from '#bridge/contract/migration.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';

export type NotesImportState =
  | { status: 'idle' | 'importing' }
  | { status: 'done'; imported: number; skipped: number; failed: number }
  | { status: 'error'; code: 'unsupported_files' | 'network_error' | 'invalid_csv' };

/**
 * Undefined means that the user closed the choice without choosing.
 */
type Work = () => Promise<NotesImportAnswer | undefined>;

/** Goes on when the panel is left. Whoever comes back finds it, and doesn't import the same files once more. */
const running = new Map<AccountId, Promise<NotesImportState>>();

/** Brings notes into the account on screen, one import at a time. */
export function useNotesImport(): { state: NotesImportState; run: (work: Work) => void; refuse: () => void } {
  const accountId = useAccountId();
  const { refreshTreeData } = useSidebar();
  const [state, setState] = useState<NotesImportState>({ status: 'idle' });
  // Tells `follow`, after its wait, whether there is still a panel to draw the end.
  const isShown = useRef(false);

  const follow = useCallback(async (work: Promise<NotesImportState>) => {
    setState({ status: 'importing' });
    const end = await work;
    if (isShown.current) setState(end);
  }, []);
  useEffect(() => {
    isShown.current = true;
    const begun = running.get(accountId);
    if (begun) void follow(begun);
    return () => {
      isShown.current = false;
    };
  }, [accountId, follow]);

  const run = (work: Work) => {
    if (running.has(accountId)) return;
    const whole = stateAfter(work).then(async (end) => {
      // The import counts as running until the sidebar has loaded anew, so the panel doesn't
      // report success before that. With nothing imported there is nothing to load.
      if (end.status === 'done' && end.imported > 0) await refreshTreeData();
      running.delete(accountId);
      return end;
    });
    // The work has begun by now, but the entry is removed in a later microtask at the earliest, so
    // it can't be removed before it is set.
    running.set(accountId, whole);
    void follow(whole);
  };
  const refuse = () => {
    // A wrong drop during an import must not cover its progress with an error.
    if (!running.has(accountId)) setState({ status: 'error', code: 'unsupported_files' });
  };
  return { state, run, refuse };
}

/**
 * Makes a state of whatever the work does, a throw included. An unforeseen error shows as a
 * network error, and the console has the real one.
 */
async function stateAfter(work: Work): Promise<NotesImportState> {
  try {
    const answer = await work();
    // Nothing was chosen.
    if (!answer) return { status: 'idle' };
    if (!answer.ok) return { status: 'error', code: answer.error };
    const { imported, skipped, failed } = answer;
    return { status: 'done', imported, skipped, failed };
  } catch (error) {
    console.error('[Migration] files import failed:', error);
    return { status: 'error', code: 'network_error' };
  }
}
