/*
 * Reads what voice recognition says about a note's speakers and offers the two answers to a
 * suggestion, accept and dismiss. Each answer writes first and then refreshes, which marks the
 * cached read stale so that the query fetches it again. Without a note nothing is read or written.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import type { SpeakerRecognitionState } from '#bridge/contract/speaker-profiles.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { accountRead, reads } from '#renderer/foundation/reads/reads.ts';

/**
 * One shared object, so that the memo below keeps its result while nothing is loaded.
 */
const NOTHING_KNOWN: SpeakerRecognitionState = { suggestions: [], autoAssigned: [], assigned: [] };

/**
 * The hook and refresh both take their key from here, so a refresh reaches the very query that is
 * shown.
 */
const recognitionRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['speaker-recognition', noteId],
    tables: ['speaker_profiles', 'speaker_voiceprints'],
    read: ({ speakerProfiles }) => speakerProfiles.getRecognitionState(noteId),
    failure: '[useSpeakerRecognition] load failed:',
  });

export interface SpeakerRecognition extends SpeakerRecognitionState {
  refresh(): Promise<void>;
  accept(speakerId: string, profileId: string): Promise<void>;
  dismiss(speakerId: string): Promise<void>;
}

/** Which of a note's speakers Orvo knows by their voices, or believes to know. */
export function useSpeakerRecognition(noteId: string | null): SpeakerRecognition {
  const accountId = useAccountId();
  const { speakerProfiles } = useAccountDataApi();
  // The key needs a string, but without a note the query is disabled.
  const { data } = useQuery({ ...recognitionRead(accountId, noteId ?? ''), enabled: noteId !== null });
  const refresh = useCallback(async () => {
    if (noteId !== null)
      await reads.invalidateQueries({ queryKey: recognitionRead(accountId, noteId).queryKey });
  }, [accountId, noteId]);
  const known = (noteId !== null && data) || NOTHING_KNOWN;
  return useMemo(
    () => ({
      ...known,
      refresh,
      async accept(speakerId, profileId) {
        if (noteId === null) return;
        await speakerProfiles.assignToSpeaker(noteId, speakerId, profileId);
        // Told only after the assignment has succeeded, so that nobody reads the transcript again
        // too early.
        notifyTranscriptChanged(noteId, accountId);
        await refresh();
      },
      async dismiss(speakerId) {
        if (noteId === null) return;
        await speakerProfiles.dismissSuggestion(noteId, speakerId);
        await refresh();
      },
    }),
    [known, refresh, accountId, noteId, speakerProfiles],
  );
}
