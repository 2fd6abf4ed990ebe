/*
 * Draws two buttons for the given account and folder, one that creates an untitled note and one
 * that starts a recording. They lock each other: creating a note disables both, and a starting
 * recording disables the note button too. Creation keeps its own flag and error toast here, while
 * the flags of the recording come from useStartRecording.
 */
import { AudioLines, SquarePen } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useCreateNote } from '#renderer/notes/use-create-note.ts';
import { useStartRecording } from './use-start-recording.ts';

/** The two ways to a new note of one's own: to write in, or to record into. */
export function PrivateNoteActions({
  accountId,
  folderId,
}: {
  accountId: AccountId;
  folderId: string | null;
}) {
  const { t } = useTranslation('layout');
  const { createNote } = useCreateNote(accountId);
  const { startNewRecording, isStarting, isDisabled } = useStartRecording(accountId, { folderId });
  const [isCreating, setCreating] = useState(false);
  const create = async () => {
    // Set before the request goes out, so that a second click doesn't create a second note.
    setCreating(true);
    try {
      await createNote({ title: null, folderId });
    } catch (error) {
      console.error('Failed to create a note:', error);
      showErrorToast(t('privateNotes.createFailed'));
    } finally {
      // Runs after a failure as well, so the buttons come back and the user can try again.
      setCreating(false);
    }
  };
  return (
    <div className="flex gap-2">
      <Button variant="outline" disabled={isCreating || isStarting} onClick={create}>
        {isCreating ? <Spinner /> : <SquarePen aria-hidden />}
        {t('privateNotes.newNote')}
      </Button>
      <Button disabled={isCreating || isDisabled} onClick={startNewRecording}>
        {isStarting ? <Spinner /> : <AudioLines aria-hidden />}
        {t('privateNotes.record')}
      </Button>
    </div>
  );
}
