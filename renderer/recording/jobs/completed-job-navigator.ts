import { useEffect, useEffectEvent, useRef } from 'react';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useBackgroundTranscription } from '../background-transcription.ts';

/** Opens the note that an import has made, once it is transcribed. Draws nothing. */
export function CompletedJobNavigator(): null {
  const { completedJob, consumeCompletedJob } = useBackgroundTranscription();
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  const isHere = useRef(false);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  const open = useEffectEvent(async () => {
    if (completedJob?.jobType !== 'new-note' || completedJob.status !== 'completed') return;
    const { id, noteId, batch } = completedJob;
    if (!noteId) return;
    consumeCompletedJob(id);
    // Of several notes none is the one to open: the results are offered instead.
    if (batch?.mode === 'separate') return;
    await refreshTreeData(noteId);
    // Another account's screen may have come meanwhile.
    if (isHere.current) selectNote(noteId);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each job is looked at once
  useEffect(() => void open(), [completedJob]);
  return null;
}
