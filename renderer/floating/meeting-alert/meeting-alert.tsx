/*
 * Draws the alert's card: the meeting's texts, the button that starts a recording, the toolbar
 * with its settings, and the buttons at the corners. It keeps no state of its own, so values come
 * in as props and what the user does goes out through callbacks. A callback left out becomes a
 * no-op, save onOpenSettings, whose absence removes its button.
 */
import { AudioLines, Settings, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { StartCardSettingChange } from '#bridge/contract/recording-chip.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import type { StartCardSettings } from '#shared/recording/floating-windows.ts';
import { meetingAlertTexts } from '#shared/texts/meeting-texts.ts';
import { RecordingToolbar } from '../recording-toolbar/recording-toolbar.tsx';

interface Props {
  /** Of the calendar's event, if it is known. */
  eventTitle: string | null;
  /** Where the meeting takes place. */
  appName: string | null;
  /**
   * Isn't drawn as it is: together with eventTitle and appName it goes to meetingAlertTexts, which
   * makes the title and the subtitle.
   */
  context?: string | null;
  settings: StartCardSettings;
  /**
   * False disables only the button that starts the recording; the alert can still be closed. Left
   * out, it counts as true.
   */
  canConfirm?: boolean;
  onConfirm?: () => void;
  onCancel?: () => void;
  /** Without it there is no way to the settings. */
  onOpenSettings?: () => void;
  /**
   * Told as the pointer goes down, ahead of the click that calls onConfirm or onCancel. A press
   * that is let go elsewhere is therefore reported without either.
   */
  onPress?: (target: 'close' | 'confirm') => void;
  /**
   * Goes by the padded outer frame and not by the card, so the corner buttons, which stick out of
   * the card by less than that padding, still count as pointed at.
   */
  onPointedAt?: (isPointedAt: boolean) => void;
  /**
   * Owned by the caller: onListOpenChange only asks, and the list's state changes when this prop
   * does.
   */
  isListOpen?: boolean;
  onListOpenChange?: (isOpen: boolean) => void;
  onChange?: (change: StartCardSettingChange) => void;
}

/**
 * Lets the handlers be called without a check for each one.
 */
const nothing = () => {};

/**
 * Opacity hides these buttons until the pointer is over the group, so they keep their place and
 * can still be reached by keyboard. They carry no-drag because they lie within the card's
 * drag-region.
 */
const CORNER_BUTTON =
  'no-drag absolute -top-2 grid size-5.5 place-items-center rounded-full border bg-card text-muted-foreground opacity-0 transition-opacity hover:text-foreground group-hover:opacity-100';

/** Offers to record a meeting. */
export function MeetingAlert({
  settings,
  canConfirm = true,
  onConfirm = nothing,
  onCancel = nothing,
  onOpenSettings,
  onPress = nothing,
  onPointedAt = nothing,
  isListOpen = false,
  onListOpenChange = nothing,
  onChange = nothing,
  ...meeting
}: Props) {
  const { t } = useTranslation('layout');
  const { t: tCommon } = useTranslation('common');
  const { title, subtitle } = meetingAlertTexts(meeting, useTextLookup('layout'));
  return (
    <div
      className="group p-3"
      onPointerEnter={() => onPointedAt(true)}
      onPointerLeave={() => onPointedAt(false)}
    >
      <div
        role="alert"
        className="drag-region relative grid h-27 grid-cols-1 content-center gap-2 rounded-xl border bg-card px-3"
      >
        <div className="flex items-center gap-3">
          <img src="/icon.svg" alt="" className="size-8 shrink-0" />
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium">{title}</p>
            <p className="truncate text-muted-foreground text-xs">{subtitle}</p>
          </div>
          <Button
            size="sm"
            className="no-drag bg-recording text-white hover:bg-recording/85"
            disabled={!canConfirm}
            onPointerDown={() => onPress('confirm')}
            onClick={onConfirm}
          >
            <AudioLines aria-hidden />
            {t('meetingAlert.startRecording')}
          </Button>
        </div>
        <div className="no-drag border-t pt-1">
          <RecordingToolbar
            settings={settings}
            isListOpen={isListOpen}
            onListOpenChange={onListOpenChange}
            onChange={onChange}
          />
        </div>
        <button
          type="button"
          aria-label={t('meetingAlert.close')}
          className={cn(CORNER_BUTTON, '-left-2')}
          onPointerDown={() => onPress('close')}
          onClick={onCancel}
        >
          <X className="size-3" aria-hidden />
        </button>
        {onOpenSettings && (
          <button
            type="button"
            aria-label={tCommon('settings')}
            title={tCommon('settings')}
            className={cn(CORNER_BUTTON, '-right-2')}
            onClick={onOpenSettings}
          >
            <Settings className="size-3" aria-hidden />
          </button>
        )}
      </div>
    </div>
  );
}
