/*
 * Reads the speaker profiles and their linked recordings for the current account, and makes the
 * changes to them. The components take lists from the two read hooks and changes from
 * `useProfileChanges`. A change runs in a fixed order: the write, then notices for the transcripts
 * it touched, then a refresh of both kinds of read.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { SpeakerProfileSummary } from '#bridge/contract/speaker-profiles.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { accountRead, reads } from '#renderer/foundation/reads/reads.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';

/**
 * Shared by both reads: a table added here counts for the linked recordings as well.
 */
const TABLES = ['speaker_profiles', 'speaker_voiceprints'];

const profilesRead = (accountId: AccountId) =>
  accountRead(accountId, {
    key: ['speaker-profiles'],
    tables: TABLES,
    read: ({ speakerProfiles }) => speakerProfiles.list(),
    failure: '[Speakers] Could not read the profiles:',
  });

const linkedRecordingsRead = (accountId: AccountId, profileId: string) =>
  accountRead(accountId, {
    key: ['linked-recordings', profileId],
    tables: [...TABLES, 'lecture_notes'],
    read: ({ speakerProfiles }) => speakerProfiles.getLinkedRecordings(profileId),
    failure: '[Speakers] Could not read the linked recordings:',
  });

/**
 * Undefined until the first read has succeeded, which callers must tell apart from an empty list.
 */
export function useSpeakerProfiles(): readonly SpeakerProfileSummary[] | undefined {
  return useQuery(profilesRead(useAccountId())).data;
}

export function useLinkedRecordings(profileId: string) {
  return useQuery(linkedRecordingsRead(useAccountId(), profileId)).data;
}

/** Each answers whether it was done, once the lists show it; it has told the user if not. */
export interface ProfileChanges {
  create(name: string): Promise<boolean>;
  rename(profileId: string, name: string): Promise<boolean>;
  remove(profileId: string): Promise<boolean>;
  unlink(noteId: string, speakerId: string): Promise<boolean>;
}

export function useProfileChanges(): ProfileChanges {
  const { t } = useTranslation('common');
  const accountId = useAccountId();
  const { speakerProfiles } = useAccountDataApi();
  // Keeps the same functions between renders until the account, its API or the translation
  // changes.
  return useMemo(() => {
    /** `change` answers the notes whose transcripts look different now. */
    const make = async (change: () => Promise<readonly string[]>) => {
      try {
        for (const noteId of await change()) notifyTranscriptChanged(noteId, accountId);
      } catch (error) {
        // A failed change ends here: the reads are not refreshed, and the caller gets false
        // instead of an exception.
        console.error('[Speakers] The profiles stay as they were:', error);
        showErrorToast(t('errorOccurred'));
        return false;
      }
      // The last part of the key is the profile, which is cut off below. Query keys match by their
      // beginning, so the linked recordings of every profile in this account are refreshed,
      // whichever was passed here. This relies on the profile staying last in the key.
      const { queryKey } = linkedRecordingsRead(accountId, '');
      await Promise.all([
        reads.invalidateQueries(profilesRead(accountId)),
        reads.invalidateQueries({ queryKey: queryKey.slice(0, -1) }),
      ]);
      // Reached after the mounted lists have been fetched again. A failed refetch doesn't reject,
      // so true speaks for the change itself.
      return true;
    };
    return {
      // Answers no notes, so no transcript is told of a new profile.
      create: (name) => make(() => speakerProfiles.create(name).then(() => [])),
      // Here the call itself answers the notes concerned, which pass straight through to `make`.
      rename: (profileId, name) => make(() => speakerProfiles.rename(profileId, name)),
      remove: (profileId) => make(() => speakerProfiles.delete(profileId).then(() => [])),
      // Just the one note lost its speaker, so its id is wrapped as the whole list.
      unlink: (noteId, speakerId) =>
        make(() => speakerProfiles.unassignSpeaker(noteId, speakerId).then(() => [noteId])),
    };
  }, [accountId, speakerProfiles, t]);
}
