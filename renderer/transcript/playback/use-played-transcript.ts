import { useEffect } from 'react';
import { useVideoPlayback } from '../videos/video-playback.tsx';
import { type TranscriptWithAudio, useTranscriptWithAudio } from './use-transcript-with-audio.ts';

/** The transcript where it is shown and played: its recording and the note's videos never sound at once. */
export function usePlayedTranscript(
  noteId: string,
  { passive = false }: { passive?: boolean } = {},
): TranscriptWithAudio {
  const { deactivateVideo, registerCompetingMediaPause } = useVideoPlayback();
  const transcript = useTranscriptWithAudio(noteId, { passive, beforeAudioActivation: deactivateVideo });
  const pause = transcript.audio?.pause;
  useEffect(
    () => (pause ? registerCompetingMediaPause(pause) : undefined),
    [pause, registerCompetingMediaPause],
  );
  return transcript;
}
