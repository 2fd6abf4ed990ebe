/*
 * Remembers for each note when AI work was refused and when the user last dismissed the notice.
 * Reads go to a map first and to localStorage the first time a note is asked for. Changes all pass
 * through one function that replaces the record, stores it and tells the listeners, which is how
 * the hook keeps screens current.
 */
import { useSyncExternalStore } from 'react';

/** What of a note's work stopped because the AI allowance was spent. Times in epoch milliseconds. */
export interface AiQuotaNoticeRecord {
  translationAt?: number;
  meetingNotesAt?: number;
  /** When the user last put the notice away. */
  dismissedAt?: number;
}

const keyOf = (noteId: string) => `aiQuotaNotice:${noteId}`;

/** Also tells screens whether anything changed: a record is replaced, never changed. */
const known = new Map<string, AiQuotaNoticeRecord | null>();
const listeners = new Set<() => void>();

export function getAiQuotaNotice(noteId: string): AiQuotaNoticeRecord | null {
  const held = known.get(noteId);
  // Undefined means the note was never looked up; null means it was, and has no record. So a
  // missing record is read from storage once as well.
  if (held !== undefined) return held;
  const stored = readStored(noteId);
  known.set(noteId, stored);
  return stored;
}

function readStored(noteId: string): AiQuotaNoticeRecord | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(keyOf(noteId)) ?? 'null');
    // The type of null is "object" too, so a stored null passes and comes back as null. Numbers,
    // strings and arrays are turned away; the fields of an object aren't checked.
    return typeof stored === 'object' && !Array.isArray(stored) ? stored : null;
  } catch {
    return null;
  }
}

function update(noteId: string, record: AiQuotaNoticeRecord | null): void {
  // Memory comes first and the listeners last, so they read the new record even when storing it
  // failed.
  known.set(noteId, record);
  try {
    if (record) localStorage.setItem(keyOf(noteId), JSON.stringify(record));
    else localStorage.removeItem(keyOf(noteId));
  } catch (error) {
    console.warn('[AiQuota] The notice of a note lasts until the window closes:', error);
  }
  for (const listener of listeners) listener();
}

export function recordAiQuotaMiss(
  noteId: string,
  kind: 'translation' | 'meetingNotes',
  time = Date.now(),
): void {
  const missed = kind === 'translation' ? { translationAt: time } : { meetingNotesAt: time };
  // Spreading null adds nothing, so this also starts a first record. An existing one keeps the
  // time of the other kind and of the dismissal.
  update(noteId, { ...getAiQuotaNotice(noteId), ...missed });
}

export function dismissAiQuotaNotice(noteId: string, time = Date.now()): void {
  const record = getAiQuotaNotice(noteId);
  if (record) update(noteId, { ...record, dismissedAt: time });
}

/** For a new recording, of which nothing is missing yet. */
export function clearAiQuotaNotice(noteId: string): void {
  if (getAiQuotaNotice(noteId)) update(noteId, null);
}

export function isAiQuotaNoticeVisible(record: AiQuotaNoticeRecord | null | undefined): boolean {
  if (!record) return false;
  const { translationAt = 0, meetingNotesAt = 0, dismissedAt = 0 } = record;
  // The latest miss must be later than the dismissal. Misses at 100 and 200 with a dismissal at
  // 200 stay hidden, and a miss at 201 shows again. Missing times count as 0, so a record without
  // any is hidden.
  return Math.max(translationAt, meetingNotesAt) > dismissedAt;
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function useAiQuotaNotice(noteId: string | null | undefined): AiQuotaNoticeRecord | null {
  // Between changes this gives the same held object, as useSyncExternalStore requires. Without a
  // note it is null.
  return useSyncExternalStore(subscribe, () => (noteId ? getAiQuotaNotice(noteId) : null));
}
