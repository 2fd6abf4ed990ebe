import { useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isEditableTarget } from '#renderer/foundation/keyboard/editable-target.ts';
import { showSuccessToastWithAction } from '#renderer/kit/toast.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { completedJobToast, useBackgroundTranscription } from '../background-transcription.ts';

const OFFER_MS = 10_000;

/** Opens the note that an import has made, once it is transcribed; whoever is writing is offered it. Draws nothing. */
export function CompletedJobNavigator(): null {
  const { completedJob, consumeCompletedJob } = useBackgroundTranscription();
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  const { t } = useTranslation('emptyState');
  const isHere = useRef(false);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  const open = useEffectEvent(async () => {
    if (completedJob?.jobType !== 'new-note' || completedJob.status !== 'completed') return;
    const { id, noteId, accountId, batch } = completedJob;
    if (!noteId) return;
    consumeCompletedJob(id);
    // Of several notes none is the one to open: the results are offered instead.
    if (batch?.mode === 'separate') return;
    await refreshTreeData(noteId);
    // Another account's screen may have come meanwhile.
    if (!isHere.current) return;
    if (!isEditableTarget(document.activeElement)) return selectNote(noteId);
    // The offer outlives a change of account.
    const openIt = () => selectNote(noteId, accountId);
    showSuccessToastWithAction(t('transcriptionCompletedToast'), t('openNote'), openIt, {
      id: completedJobToast(id),
      duration: OFFER_MS,
    });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each job is looked at once
  useEffect(() => void open(), [completedJob]);
  return null;
}
