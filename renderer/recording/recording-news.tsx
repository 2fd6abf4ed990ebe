/*
 * Announces that a recording runs or has stopped, and stays silent while one is stopping.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { News } from '#renderer/kit/news.tsx';
import { useTranscription } from './transcription-provider.tsx';

/** That a recording has begun or ended, whoever began or ended it. */
export function RecordingNews() {
  const { t } = useTranslation('transcript');
  const { isRecording, isStopping } = useTranscription();
  // Without it, "stopped" would be announced at mount, before there was any recording.
  const hasRecorded = useRef(false);
  if (isRecording) hasRecorded.current = true;
  const isOver = hasRecorded.current && !isRecording && !isStopping;
  return (
    <News>{isRecording && !isStopping ? t('recordingInProgress') : isOver ? t('recordingStopped') : ''}</News>
  );
}
