/*
 * Leads from one click to a running recording: it asks whether recording may start, makes the
 * note, lets the caller prepare it and then records into it. Each step waits for the one before,
 * and an error in one skips the rest and ends in a toast.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useCreateNote } from '#renderer/notes/use-create-note.ts';
import { useTranscription } from './transcription-provider.tsx';

/** Where the new note goes; without a team space, among the account's own notes. */
export interface NewRecordingDestination {
  spaceId?: string | null | undefined;
  folderId?: string | null | undefined;
}

interface StartOptions {
  /** Comes between the two. */
  prepareNote?: (noteId: string) => Promise<void>;
  failureText?: string;
}

/** Makes a note and records into it at once. */
export function useStartRecording(
  accountId?: AccountId,
  destination: NewRecordingDestination = {},
  { prepareNote, failureText }: StartOptions = {},
) {
  const { t } = useTranslation('layout');
  const { createNote } = useCreateNote(accountId);
  const { isRecording, isStarting, canStartRecording, startRecording } = useTranscription();
  const [isCreating, setCreating] = useState(false);
  // A ref changes at once, while `isCreating` is seen only after the next render; a second click
  // in between would otherwise make a second note.
  const isUnderWay = useRef(false);

  const startNewRecording = async () => {
    if (isUnderWay.current || isRecording || isStarting) return;
    isUnderWay.current = true;
    setCreating(true);
    try {
      // Asked before the note is made, so that a refusal leaves no empty note behind; `finally`
      // still frees the guard.
      if (!(await canStartRecording())) return;
      const note = await createNote({ title: null, ...destination });
      await prepareNote?.(note.id);
      await startRecording(note.id, accountId === undefined ? {} : { accountId });
    } catch (error) {
      console.error('Failed to start recording:', error);
      showErrorToast(failureText ?? t('privateNotes.createFailed'));
    } finally {
      isUnderWay.current = false;
      setCreating(false);
    }
  };
  return {
    startNewRecording,
    isStarting: isCreating || isStarting,
    isDisabled: isRecording || isCreating || isStarting,
  };
}
