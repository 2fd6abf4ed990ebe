import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { useAppUpdate } from './app-update-provider.tsx';

/** Puts the new version in place, once no recording runs. */
export function RestartButton({ label }: { label: string }) {
  const { t } = useTranslation('common');
  const { restartAndInstall } = useAppUpdate();
  const { isRecording } = useTranscription();
  return (
    // A button that can't be pressed shows no hover text of its own.
    <span className="shrink-0" title={isRecording ? t('updateRestartWhileRecording') : undefined}>
      <Button size="sm" disabled={isRecording} onClick={restartAndInstall}>
        {label}
      </Button>
    </span>
  );
}
