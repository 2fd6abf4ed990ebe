import { useEffect, useRef } from 'react';
import { api } from '#bridge/client/window.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';

/**
 * What a window has not saved yet. The core asks every window to save it all before the program quits, a window
 * closes or an account is left.
 */
type Flush = () => unknown;
/** What is still unsaved after the flush has ended. */
type ListUnsaved = () => UnsavedText[] | Promise<UnsavedText[]>;

/** What a window still has to write into a text of its own, before that can be saved; true when there was any. */
type FinishEdit = () => boolean;
const edits = new Set<FinishEdit>();

export function registerPendingEdit(finish: FinishEdit): () => void {
  edits.add(finish);
  return () => edits.delete(finish);
}

const flushes = new Map<Flush, ListUnsaved | undefined>();

export function registerPendingSave(flush: Flush, listUnsaved?: ListUnsaved): () => void {
  flushes.set(flush, listUnsaved);
  return () => flushes.delete(flush);
}

/** Settles when every save has ended; a failed one has told the user itself. Answers what could not be saved. */
export async function flushAllPendingSaves(): Promise<UnsavedText[]> {
  // The core asks on another road than its events come. After an answer they have all arrived: a screen that one of
  // them closes hands in its text first.
  await api.app.getVersion().catch(() => {});
  const wereUnfinished = [...edits].filter((finish) => finish());
  // Views hear of the changes in a later task.
  if (wereUnfinished.length > 0) await new Promise((resolve) => setTimeout(resolve));
  await Promise.allSettled([...flushes.keys()].map(async (flush) => flush()));
  const unsaved = await Promise.allSettled([...flushes.values()].map(async (listUnsaved) => listUnsaved?.()));
  return unsaved.flatMap((texts) => (texts.status === 'fulfilled' ? (texts.value ?? []) : []));
}

declare global {
  interface Window {
    orvoFlushPendingSaves?: () => Promise<UnsavedText[]>;
  }
}

if (typeof window !== 'undefined') window.orvoFlushPendingSaves = flushAllPendingSaves;

/** Registers a view's last save for as long as the view is open. The newest functions count. */
export function usePendingSave(flush: Flush, listUnsaved?: ListUnsaved): void {
  const latest = useRef({ flush, listUnsaved });
  latest.current = { flush, listUnsaved };
  useEffect(
    () =>
      registerPendingSave(
        () => latest.current.flush(),
        () => latest.current.listUnsaved?.() ?? [],
      ),
    [],
  );
}
