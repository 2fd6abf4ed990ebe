/*
 * Provides two views for the same spot: the live waveform with its stop button, and the status
 * shown while the remaining audio is processed. They share the waveform's measures and the size of
 * the round element, so that switching from one to the other doesn't shift the layout. Neither
 * decides which of them is shown; that is up to the caller.
 */
import { Square } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { formatAudioDuration } from '#shared/recording/audio-duration.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { AUDIO_WAVEFORM_SIZE, AudioWaveform } from './audio-waveform.tsx';

/**
 * Used for the stop button and for the spinner's holder, which keeps the two equally large.
 */
const ROUND = 'size-8 rounded-full';

/** What the microphone hears, and the way to end it. */
export function LiveWaveformStop() {
  const { t } = useTranslation('transcript');
  // The level itself reaches the waveform through the recording context; only the stopping comes
  // from here.
  const { stopRecording } = useTranscription();
  return (
    <div className="flex items-center gap-3">
      <AudioWaveform showLabel={false} />
      <Tooltip>
        <TooltipTrigger asChild>
          <Button
            size="icon-sm"
            className={`${ROUND} bg-recording text-white hover:bg-recording/85`}
            aria-label={t('stopRecording')}
            onClick={stopRecording}
          >
            <Square className="size-3 fill-current" aria-hidden />
          </Button>
        </TooltipTrigger>
        <TooltipContent>{t('stopRecording')}</TooltipContent>
      </Tooltip>
    </div>
  );
}

/** In its place while the recording stops: what was said last is still being written down. */
export function RecordingStoppingStatus() {
  const { t } = useTranslation('transcript');
  const lookup = useTextLookup('transcript');
  // When set, its backlog in seconds is formatted and named in the status; otherwise the text
  // gives no duration.
  const { networkCatchUp } = useTranscription();
  // The waveform's size is a minimum here, 158 by 20, so a longer text can still grow beyond it.
  return (
    <div className="flex items-center gap-3">
      <p
        role="status"
        className="flex items-center justify-center text-center text-muted-foreground text-xs leading-tight"
        style={{ minWidth: AUDIO_WAVEFORM_SIZE.width, minHeight: AUDIO_WAVEFORM_SIZE.height }}
      >
        {networkCatchUp
          ? t('processingRemainingAudioFor', {
              duration: formatAudioDuration(networkCatchUp.backlogSeconds, lookup),
            })
          : t('processingRemainingAudio')}
      </p>
      <span className={`${ROUND} grid place-content-center text-muted-foreground`}>
        <Spinner className="size-4" />
      </span>
    </div>
  );
}
