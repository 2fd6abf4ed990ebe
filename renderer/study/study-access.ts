/*
 * Brings together the user, the account, the recording and the background job, and derives from
 * them whether to ask for a login and which notes are busy. It keeps no state of its own, so the
 * result follows those sources on each render.
 */
import { useMemo } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { useBackgroundTranscription } from '#renderer/recording/background-transcription.ts';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { isJobInProgress } from '#shared/recording/background-job.ts';

export interface StudyAccess {
  status: 'login' | 'ready';
  accountId: AccountId;
  /** Notes that are being recorded or written down. */
  busyNoteIds: ReadonlySet<string>;
  openLogin: () => void;
}

/** Whether quizzes can be made here, and of which notes not now. */
export function useStudyAccess(): StudyAccess {
  const { user, isLoading, openLoginForm } = useUser();
  const accountId = useAccountId();
  const { isRecording, isStarting, isStopping, recordingNoteId } = useTranscription();
  const { activeJob } = useBackgroundTranscription();
  // The note counts as busy from the start of a recording until it has fully stopped; outside of
  // that, recordingNoteId is ignored.
  const recorded = isRecording || isStarting || isStopping ? recordingNoteId : null;
  const transcribed = isJobInProgress(activeJob) ? activeJob.noteId : null;
  // Holds no more than two ids, and one if the same note is recorded and transcribed. The memo
  // keeps the same Set while both ids stay, so it can serve as a dependency.
  const busyNoteIds = useMemo(
    () => new Set([recorded, transcribed].filter((id) => id !== null)),
    [recorded, transcribed],
  );
  // While the user is still loading the status is ready, so the login prompt doesn't flash up for
  // someone who is signed in. After that both a user and an account id are needed.
  return {
    status: !isLoading && (!user || !accountId) ? 'login' : 'ready',
    accountId,
    busyNoteIds,
    // The wrapper drops whatever it is called with, such as a click event, before it gets to
    // openLoginForm.
    openLogin: () => openLoginForm(),
  };
}
