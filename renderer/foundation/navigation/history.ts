/*
 * Models back and forward as a list of places with an index on the current one. The functions
 * leave the history they are given untouched and return the next one; visiting the current place,
 * stepping past an end or pruning an absent note returns the same object, which React state treats
 * as no change.
 */
import {
  type AccountId,
  isSameLocation,
  type NavigationLocation,
  ROOT_HOME,
  resolveDestination,
} from './location.ts';

export interface NavigationHistory {
  /** Never empty. */
  entries: NavigationLocation[];
  /**
   * Position of the current place in entries, counted from 0.
   */
  index: number;
}

export function currentEntry(history: NavigationHistory): NavigationLocation {
  return history.entries[history.index] ?? ROOT_HOME;
}

export function visit(history: NavigationHistory, place: NavigationLocation): NavigationHistory {
  const current = currentEntry(history);
  // The account is filled in before the comparison, so a place that names none can still equal the
  // current entry.
  const destination = resolveDestination(place, current.accountId);
  if (isSameLocation(current, destination)) return history;
  // Entries after the current one are dropped: at index 0 of [home, a, b], visiting c gives [home,
  // c] and index 1.
  return {
    entries: [...history.entries.slice(0, history.index + 1), destination],
    index: history.index + 1,
  };
}

export function step(history: NavigationHistory, by: 1 | -1): NavigationHistory {
  const index = history.index + by;
  return history.entries[index] ? { ...history, index } : history;
}

export function replaceCurrent(history: NavigationHistory, place: NavigationLocation): NavigationHistory {
  const entries = [...history.entries];
  entries[history.index] = resolveDestination(place, currentEntry(history).accountId);
  return { ...history, entries };
}

/**
 * Forgets a note that is gone; the closest earlier place that is left becomes the current one. Of the same place before and
 * after the note one is left, so that each step leads somewhere.
 */
export function pruneNoteEntries(
  history: NavigationHistory,
  noteId: string,
  accountId: AccountId,
): NavigationHistory {
  const isDead = (entry: NavigationLocation) =>
    entry.section === 'note' && entry.noteId === noteId && entry.accountId === accountId;
  if (!history.entries.some(isDead)) return history;
  const entries: NavigationLocation[] = [];
  let index = 0;
  for (const [position, entry] of history.entries.entries()) {
    const last = entries.at(-1);
    if (!isDead(entry) && !(last && isSameLocation(last, entry))) entries.push(entry);
    // The last entry kept so far is the closest earlier place. For [a, gone, b] at index 1 that is
    // a, so 0; the maximum guards against -1 when nothing has been kept yet.
    if (position === history.index) index = Math.max(0, entries.length - 1);
  }
  // The list must not become empty, so the home of the pruned note's account takes its place.
  if (entries.length === 0) return { entries: [resolveDestination(ROOT_HOME, accountId)], index: 0 };
  return { entries, index };
}
