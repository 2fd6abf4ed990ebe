/*
 * Reads a note's speaker mode over the bridge through an account-bound query, keyed by note and
 * tied to the note_components table.
 */
import { useQuery } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import type { NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';

const speakerModeRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['speaker-mode', noteId],
    tables: ['note_components'],
    noteId,
    read: async () => (await api.transcription.getNoteDiarizationMode(noteId)).mode,
  });

/** Whether the lines of the note's transcript name their speakers: what is recorded next does the same. */
export function useNoteSpeakerMode(noteId: string | null): NoteDiarizationMode {
  // A hook can't be skipped, so a null id is replaced to build the query and enabled keeps that
  // query from running.
  const { data } = useQuery({ ...speakerModeRead(useAccountId(), noteId ?? ''), enabled: noteId !== null });
  // Also the answer while the first read is under way or has failed, so callers never see
  // undefined.
  return data ?? 'empty';
}
