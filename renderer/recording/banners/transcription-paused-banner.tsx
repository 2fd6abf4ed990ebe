/*
 * Warns that transcription is paused, with the reason as its text, for as long as the context
 * reports a pause. Closing hides the banner for that pause only and changes nothing about the
 * pause itself.
 */
import { TriangleAlert, WifiOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { transcriptionPauseText } from '#shared/recording/transcription-pause.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { Banner } from './banner.tsx';

/** The recording goes on, but what is said no longer appears in the note. */
export function TranscriptionPausedBanner() {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const lookup = useTextLookup('transcript');
  const { transcriptionPause: pause } = useTranscription();
  // Holds the `since` of the closed pause, not a yes or no. After closing a pause with `since`
  // 1000 that one stays hidden, while a later one with 5000 doesn't match and is shown.
  const [closed, setClosed] = useState<number | null>(null);
  if (!pause || pause.since === closed) return null;
  const Icon = pause.errorCode === 'CLOUD_TRANSCRIPTION_NETWORK_ERROR' ? WifiOff : TriangleAlert;
  return (
    <Banner
      tone="warning"
      icon={<Icon aria-hidden />}
      title={t('transcriptionPausedTitle')}
      closeLabel={tCommon('close')}
      onClose={() => setClosed(pause.since)}
    >
      <p className="text-muted-foreground">{transcriptionPauseText(pause, lookup)}</p>
    </Banner>
  );
}
