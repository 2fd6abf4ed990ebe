import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { api } from '#bridge/client/window.ts';
import type { NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';
import { useTranscription } from '../transcription-provider.tsx';

/** Whether the lines of the note's transcript name their speakers: what is recorded next does the same. */
export function useNoteSpeakerMode(noteId: string | null): NoteDiarizationMode {
  const { isRecording } = useTranscription();
  const { data, refetch } = useQuery({
    queryKey: ['note-speaker-mode', noteId],
    queryFn: async () => (await api.transcription.getNoteDiarizationMode(noteId ?? '')).mode,
    enabled: noteId !== null,
    staleTime: 0,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a recording may have written the first lines
  useEffect(() => {
    if (noteId !== null) void refetch();
  }, [noteId, isRecording, refetch]);
  return data ?? 'empty';
}
