/*
 * Shows a compact labelled switch for recording computer audio, with a tooltip that explains it.
 * The value is owned by the caller; a change is passed up through setIncludeSystemAudio and
 * reported as an analytics event with the note.
 */
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { noteProperty, trackProductEvent } from '#renderer/foundation/analytics.ts';
import { Switch } from '#renderer/kit/switch.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';

/** Whether what the computer plays is recorded too. */
export function SystemAudioSwitch({
  includeSystemAudio,
  setIncludeSystemAudio,
  currentNoteId,
  disabled = false,
  lockedByVideo = false,
  label,
}: {
  includeSystemAudio: boolean;
  setIncludeSystemAudio: (include: boolean) => void;
  currentNoteId: string | null;
  disabled?: boolean;
  /**
   * Disables the switch as disabled does, but also changes the tooltip to say that saving video is
   * the reason.
   */
  lockedByVideo?: boolean;
  label?: string;
}) {
  const { t } = useTranslation('transcript');
  // Ties the label to its switch, with a different id for each instance on the page.
  const id = useId();
  const toggle = (enabled: boolean) => {
    setIncludeSystemAudio(enabled);
    // Not awaited: the switch must not wait for the analytics call.
    void trackProductEvent('system_audio_toggled', {
      enabled,
      ...noteProperty(currentNoteId),
    });
  };
  // The tooltip hangs on the span around switch and label, not on the switch, so hovering the
  // label shows it too.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span className="flex items-center gap-2 px-1">
          <Switch
            id={id}
            size="compact"
            checked={includeSystemAudio}
            disabled={disabled || lockedByVideo}
            onCheckedChange={toggle}
          />
          <label htmlFor={id} className="whitespace-nowrap text-xs">
            {label ?? t('includeSystemAudio')}
          </label>
        </span>
      </TooltipTrigger>
      <TooltipContent>
        {t(lockedByVideo ? 'systemAudioLockedByVideo' : 'includeSystemAudioDescription')}
      </TooltipContent>
    </Tooltip>
  );
}
