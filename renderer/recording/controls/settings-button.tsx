/*
 * Wraps the recording options popover with a round icon button as its trigger; the button has no
 * visible text, so its name comes from aria-label.
 */
import { Settings2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { RecordingOptions } from './recording-options.tsx';

export function SettingsButton({ currentNoteId }: { currentNoteId: string | null }) {
  const { t } = useTranslation('transcript');
  return (
    <RecordingOptions
      currentNoteId={currentNoteId}
      trigger={
        <Button variant="ghost" size="icon-sm" className="rounded-full" aria-label={t('recordingOptions')}>
          <Settings2 aria-hidden />
        </Button>
      }
    />
  );
}
