import { useEffect } from 'react';
import { useTranscription } from '../transcription-provider.tsx';
import { AudioUploadDialog } from './audio-upload-dialog.tsx';

interface ImportDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** From the home screen: into new notes, or any other. */
export function UploadRecordingDialog(props: ImportDialogProps) {
  return <AudioUploadDialog {...props} />;
}

/** From a note: into that note. A recording needs the speech engine for itself, so the dialog makes way for it. */
export function UploadToNoteDialog({
  noteId,
  onSuccess,
  open,
  onOpenChange,
}: ImportDialogProps & { noteId: string; onSuccess?: (noteId: string) => void }) {
  const { isRecording, isStarting, isStopping } = useTranscription();
  const isBusy = isRecording || isStarting || isStopping;
  useEffect(() => {
    if (open && isBusy) onOpenChange(false);
  }, [open, isBusy, onOpenChange]);
  return (
    <AudioUploadDialog
      open={open && !isBusy}
      onOpenChange={onOpenChange}
      noteId={noteId}
      {...(onSuccess && { onSuccess })}
    />
  );
}
