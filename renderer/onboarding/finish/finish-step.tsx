/*
 * Shows the closing step of the onboarding, with a picture of the ways to a recording and a button
 * that completes it. Settings, calendar and the ability to hear shortcuts decide which ways are
 * off; the others go to the picture in the order of WAYS.
 */
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { useCalendar } from '#renderer/recording/meetings/use-calendar.ts';
import { useCanHearShortcuts } from '#renderer/settings/shortcuts/shortcut-trouble.tsx';
import { useStageClock } from '../stage/stage-clock.ts';
import { StepBody, StepButtons, StepFooter, StepMainButton, StepTitle } from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import { FinishPicture } from './finish-picture.tsx';
import { FIRST_TURN, TURN, WAYS, type Way } from './ways.ts';

/**
 * Stands in until the setting is read, so its false is no answer yet.
 */
const UNKNOWN = { enabled: false, shortcut: '' };

/** The first way is shown, and its recording has begun. */
const STILL = { at: FIRST_TURN + TURN - 0.2 };

/** Shows how a recording is started from now on. */
export function FinishStep({ onComplete }: { onComplete(): void }) {
  const { t } = useTranslation('onboarding');
  const [{ enabled, shortcut }, , , isLoading] = useSettingsStorage('settings', 'recordingShortcut', UNKNOWN);
  const calendar = useCalendar();
  // Undefined while it is not known; counted as yes, so the shortcut is not dimmed too early.
  const canHearShortcuts = useCanHearShortcuts() ?? true;
  // The button cannot be off, so the picture has at least one turn. A setting still loading does
  // not turn the shortcut off, and only a definite false counts for the calendar, not an undefined
  // one.
  const isOff: Readonly<Record<Way, boolean>> = {
    button: false,
    shortcut: !canHearShortcuts || (!isLoading && !enabled),
    // Meetings are noticed without a calendar, too; where none can be connected there is nothing to miss.
    alert: availableFeatures.calendar && calendar?.connected === false,
  };
  return (
    <>
      <StepStage size="full">
        <FinishPicture
          time={useStageClock(undefined, undefined, STILL)}
          turns={WAYS.filter((way) => !isOff[way])}
          shortcut={shortcut}
          canHearShortcuts={canHearShortcuts}
          isMac={bootstrap.platform === 'darwin'}
        />
      </StepStage>
      <StepTitle>{t('finish.waysTitle')}</StepTitle>
      <StepBody>{t('finish.waysBody')}</StepBody>
      <StepFooter>
        <StepButtons>
          <StepMainButton onClick={() => onComplete()}>{t('finish.done')}</StepMainButton>
        </StepButtons>
      </StepFooter>
    </>
  );
}
