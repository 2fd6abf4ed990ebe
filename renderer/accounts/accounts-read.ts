import { queryOptions } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';

/** Who is signed in on this device, and whose notes are on screen. */
export const accountsRead = queryOptions({
  queryKey: ['accounts'],
  queryFn: () => api.accounts.list(),
  meta: { failure: 'Failed to read the accounts:' },
});

/** Known before the accounts have been read where the notes on screen came with the page. */
export const accountAtStart = globalThis.__orvoFirstNotes?.answer?.accountId;

api.accounts.onChanged(({ selectedAccountId }) => {
  const { queryKey } = accountsRead;
  if (selectedAccountId !== undefined) {
    // At once: the core asks for the last saves next, and means those of the account that is being left.
    reads.setQueryData(queryKey, (held) => held && { ...held, selectedAccountId });
  }
  void reads.invalidateQueries({ queryKey });
});
