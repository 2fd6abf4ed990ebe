import {
  type DataTag,
  notifyManager,
  QueryCache,
  QueryClient,
  type QueryKey,
  queryOptions,
} from '@tanstack/react-query';
import type { AccountClient } from '#bridge/client/api.ts';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '../navigation/location.ts';
import { getAccountDataApi } from './account-data.ts';
import { type NotePart, StaleReads, type Watched } from './stale-reads.ts';

/**
 * What this window has read of the core. A read is asked for once, however many screens show it; it is read again when
 * the core tells that something of it was written, and what still says the same stays the same object.
 */
export const reads = new QueryClient({
  queryCache: new QueryCache({
    onError: (error, { meta, queryHash }) =>
      console.error(meta?.failure ?? `Failed to read ${queryHash}:`, error),
  }),
  defaultOptions: {
    queries: {
      // The core is on this machine: no network is needed, and asked again at once it would answer the same.
      networkMode: 'always',
      retry: false,
      refetchOnWindowFocus: false,
      refetchOnReconnect: false,
      staleTime: Number.POSITIVE_INFINITY,
    },
    mutations: { networkMode: 'always' },
  },
});

// Answers show in the task in which they came, instead of after a timer.
notifyManager.setScheduler(queueMicrotask);

const staleReads = new StaleReads(reads.getQueryCache());
api.desktopSync.onStoreChanged((change) => staleReads.hear(change));

interface AccountRead<T> {
  /** Tells it from every other read. */
  key: readonly unknown[];
  /** A write to one of them makes the answer old … */
  tables: readonly string[];
  /** … but, when this is given, not one to the rows and components of other notes. */
  noteId?: string;
  /** When another screen of this window says that it has changed one of these, the read is made again at once. */
  parts?: readonly NotePart[];
  /** Answers null for nothing: the cache refuses undefined. */
  read: (client: AccountClient) => Promise<T>;
  /** For a long list of notes: reads those that were written, and answers how they change the list that is held. */
  readNotes?: (client: AccountClient, noteIds: string[]) => Promise<(held: T) => T>;
  /** What the log says when the read has failed. */
  failure?: string;
}

/**
 * A read of one account's data, for `useQuery`:
 *
 *     const noteRead = (accountId: AccountId, noteId: string) =>
 *       accountRead(accountId, {
 *         key: ['note', noteId],
 *         tables: ['lecture_notes'],
 *         noteId,
 *         read: ({ lectureNotes }) => lectureNotes.getById(noteId),
 *       });
 */
export function accountRead<T>(accountId: AccountId, options: AccountRead<T>) {
  const { key, tables, noteId, parts, read, readNotes, failure } = options;
  const takeInNotes = readNotes && ((noteIds: string[]) => readNotes(getAccountDataApi(accountId), noteIds));
  return queryOptions({
    // The cache compares keys as JSON, in which undefined and null would be one account.
    queryKey: [accountId === undefined ? 'selected' : { accountId }, ...key],
    queryFn: () => read(getAccountDataApi(accountId)),
    meta: { accountId, tables, noteId, parts, failure, readNotes: takeInNotes as Watched['readNotes'] },
  });
}

/** For the notices of change-notices.ts. */
export const readChangedPart = staleReads.changedHere.bind(staleReads);

/** Puts what a save has answered in place of a read, which then isn't made again. */
export function keepAnswer<T>(
  { queryKey }: { queryKey: DataTag<QueryKey, T, Error> },
  answer: NoInfer<T>,
): void {
  reads.setQueryData<unknown>(queryKey, answer);
  const query = reads.getQueryCache().find({ queryKey });
  if (query) staleReads.answered(query);
}

/** The same for a save that tells only part of what was read. Without a read there is nothing to change. */
export function changeAnswer<T>(
  read: { queryKey: DataTag<QueryKey, T, Error> },
  change: (held: NoInfer<T>) => NoInfer<T>,
): void {
  const held = reads.getQueryData<T>(read.queryKey);
  if (held !== undefined) keepAnswer(read, change(held));
}
