/*
 * Chooses the destination when mounted and again whenever the accounts change, from a freshly read
 * account list. If that list can't be read, the destination is cleared.
 */
import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { PrivateNoteDestination } from '#bridge/contract/app.ts';
import {
  findDestination,
  listPrivateDestinations,
  readRecordingDestination,
} from '#renderer/recording/private-destinations.ts';

/** Where the meeting's note goes: where the last recording went, else to the account on screen. Absent while unknown. */
export function useMeetingDestination(): PrivateNoteDestination | undefined {
  const [destination, setDestination] = useState<PrivateNoteDestination>();
  useEffect(() => {
    let latest = 0;
    const choose = async () => {
      // Lists can come back out of order: if a second call starts while the first waits, latest is
      // 2 and the first, with own at 1, gives up.
      const own = ++latest;
      const { accounts, selectedAccountId } = await api.accounts.list();
      if (own !== latest) return;
      const options = listPrivateDestinations(accounts);
      // A destination already held stays for as long as the accounts still offer it.
      setDestination(
        (held) =>
          findDestination(options, held ?? null) ??
          findDestination(options, readRecordingDestination()) ??
          findDestination(options, { accountId: selectedAccountId }),
      );
    };
    const look = () =>
      choose().catch((error) => {
        console.error('[MeetingAlert] The accounts are not known:', error);
        setDestination(undefined);
      });
    void look();
    const stop = api.accounts.onChanged(look);
    return () => {
      // No call has a negative number, so an answer after the unmount is dropped.
      latest = -1;
      stop();
    };
  }, []);
  return destination;
}
