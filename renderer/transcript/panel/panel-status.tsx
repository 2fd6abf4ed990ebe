import { useTranslation } from 'react-i18next';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { useTranscription } from '../../recording/transcription-provider.tsx';
import { StickyAudioControls } from '../playback/sticky-audio-controls.tsx';
import type { TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';

/** What there is to hear of the note: the running recording, or the player of the finished one. */
export function PanelStatus({
  noteId,
  transcript,
}: {
  noteId: string | null;
  transcript: TranscriptWithAudio;
}) {
  const { t } = useTranslation('transcript');
  const { isStopping, recordingNoteId } = useTranscription();
  if (isStopping && recordingNoteId === noteId) {
    return (
      <StatusShimmer className="pointer-events-none text-xs">{t('processingRemainingAudio')}</StatusShimmer>
    );
  }
  if (transcript.isRecordingThisNote) {
    return <StatusShimmer className="pointer-events-none text-xs">{t('collectingAudio')}</StatusShimmer>;
  }
  if (transcript.audio) return <StickyAudioControls audio={transcript.audio} />;
  return <span className="pointer-events-none px-2 font-medium text-[13px]">{t('transcriptTab')}</span>;
}
