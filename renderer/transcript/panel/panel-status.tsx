import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { StickyAudioControls } from '../playback/sticky-audio-controls.tsx';
import type { TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';

/** What there is to hear of the note: the running recording, or the player of the finished one. */
export function PanelStatus({
  noteId,
  transcript,
  live,
  stopping = live,
}: {
  noteId: string | null;
  transcript: TranscriptWithAudio;
  /** While the note is being recorded. */
  live: ReactNode;
  stopping?: ReactNode;
}) {
  const { t } = useTranslation('transcript');
  const { isStopping, recordingNoteId } = useTranscription();
  if (isStopping && recordingNoteId === noteId) return stopping;
  if (transcript.isRecordingThisNote) return live;
  if (transcript.audio) return <StickyAudioControls audio={transcript.audio} />;
  return <span className="pointer-events-none px-2 font-medium text-[13px]">{t('transcriptTab')}</span>;
}
