/*
 * Shows which speech model is in use and offers the download of the larger one. Everything comes
 * from useSpeechModel, apart from whether a recording is running, which blocks the start of a
 * download. The row moves from button to progress bar and percentage, and then to the installed
 * description with neither.
 */
import { Download } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { formatModelSize } from '#renderer/models/model-size.ts';
import { useSpeechModel } from '#renderer/models/use-speech-model.ts';
import { useRecordingContext } from '#renderer/recording/recording-provider.tsx';
import { SettingsRow } from '../settings-row.tsx';

/** Which model writes down speech here, and the way to the better one. */
export function SpeechModelRow() {
  const { t, i18n } = useTranslation('common');
  const { isRecording } = useRecordingContext();
  const { model, download } = useSpeechModel();
  // With no model to describe, the whole row is left out.
  if (!model) return null;
  const { size, isInstalled, progress, hasFailed } = model;
  // Compared with null because a progress of 0 is a download that has just begun, and it must
  // already replace the button.
  const isDownloading = progress !== null;

  // The footer's cases are ordered: a running download hides an earlier failure, an installed
  // model needs no note, and a failure comes before the hint about recording. The percentage is
  // rounded, so 41.6 reads 42%.
  return (
    <SettingsRow
      label={t('speechModel')}
      description={
        isInstalled
          ? t('speechModelLarge')
          : t('speechModelSmall', { size: formatModelSize(size, i18n.language) })
      }
      footer={
        isDownloading ? (
          <Progress value={progress} label={t('modelMigration.downloading')} />
        ) : isInstalled ? null : hasFailed ? (
          <p role="alert" className="text-destructive">
            {t('modelMigration.downloadFailed')}
          </p>
        ) : (
          isRecording && t('modelMigration.recordingActive')
        )
      }
    >
      {isDownloading ? (
        <span className="text-muted-foreground text-sm tabular-nums">{Math.round(progress)}%</span>
      ) : (
        !isInstalled && (
          <Button variant="outline" size="sm" disabled={isRecording} onClick={() => void download()}>
            <Download aria-hidden />
            {t('modelMigration.downloadNow')}
          </Button>
        )
      )}
    </SettingsRow>
  );
}
