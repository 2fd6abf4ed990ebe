/*
 * Lists the notes in which one speaker profile was heard and lets the user undo a link. The dialog
 * reads the list by `profileId` and keeps no copy of it; a row changes the data through
 * `useProfileChanges`, which refreshes that same read, so an unlinked row leaves the list by way
 * of the new data.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { LinkedRecording } from '#bridge/contract/speaker-profiles.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { useLinkedRecordings, useProfileChanges } from './profiles-read.ts';

/** Where Orvo heard somebody, with a way out for a voice that is another's. */
export function LinkedRecordingsDialog({ profileId, onClose }: { profileId: string; onClose: () => void }) {
  const { t } = useTranslation('common');
  // Undefined until the read has answered, so the dialog has just its title meanwhile. The empty
  // text needs a list that has arrived with length 0.
  const recordings = useLinkedRecordings(profileId);
  // `open` is fixed, so the dialog shows for as long as it is mounted. The parent has to unmount
  // it in `onClose`.
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('speakerProfileLinkedRecordings')}</DialogTitle>
        </DialogHeader>
        {recordings?.length === 0 && (
          <p className="text-muted-foreground text-sm">{t('speakerProfileLinkedRecordingsEmpty')}</p>
        )}
        <ul className="divide-y">
          {recordings?.map((recording) => (
            <RecordingRow key={`${recording.noteId} ${recording.speakerId}`} recording={recording} />
          ))}
        </ul>
      </DialogContent>
    </Dialog>
  );
}

function RecordingRow({ recording }: { recording: LinkedRecording }) {
  const { t } = useTranslation('common');
  const { unlink } = useProfileChanges();
  const [isBusy, setBusy] = useState(false);
  const { noteId, speakerId, duration } = recording;
  // `||` rather than `??`, so that an empty title gets the fallback too.
  const noteTitle = recording.noteTitle || t('untitled');
  // The length is in seconds and shown in whole minutes: 89 gives 1, 90 gives 2, and 20 gives 0.
  return (
    <li className="flex items-center gap-3 py-2 text-sm">
      <span className="min-w-0 flex-1 truncate" title={noteTitle}>
        {noteTitle}
      </span>
      <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
        {t('speakerProfileMinutes', { count: Math.round(duration / 60) })}
      </span>
      <Button
        variant="outline"
        size="sm"
        disabled={isBusy}
        aria-label={`${t('speakerProfileRemoveLink')}: ${noteTitle}`}
        onClick={async () => {
          // Blocks a second click while the first is under way. `unlink` answers false on failure
          // instead of throwing, so the button is freed in that case too.
          setBusy(true);
          await unlink(noteId, speakerId);
          setBusy(false);
        }}
      >
        {t('speakerProfileRemoveLink')}
      </Button>
    </li>
  );
}
