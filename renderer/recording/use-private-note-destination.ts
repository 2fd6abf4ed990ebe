import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import type { PrivateNoteDestination } from '#bridge/contract/app.ts';
import { accountsRead } from '#renderer/accounts/accounts-read.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useIsPersonalNote } from '#renderer/notes/note-provider.tsx';
import {
  findDestination,
  listPrivateDestinations,
  readRecordingDestination,
  rememberRecordingDestination,
} from './private-destinations.ts';

/** Where a recording goes that is started outside a note when nobody says. Unknown until the accounts have been read. */
export function usePrivateNoteDestination(): PrivateNoteDestination | undefined {
  const { data } = useQuery(accountsRead);
  const options = useMemo(() => (data ? listPrivateDestinations(data.accounts) : []), [data]);
  const { currentLocation: place } = useNavigation();
  const isPersonalNote = useIsPersonalNote(place.section === 'note' ? place.noteId : '');
  const isPersonalScreen = place.section === 'home' || place.section === 'personal' || isPersonalNote;
  const accountId = useAccountId() ?? null;

  // What is recorded while a team's notes are on screen goes where the last recording went.
  const remembered = isPersonalScreen ? null : readRecordingDestination();
  const selected = findDestination(options, remembered) ?? findDestination(options, { accountId });
  useEffect(() => {
    if (selected) rememberRecordingDestination(selected);
  }, [selected]);
  return selected;
}
