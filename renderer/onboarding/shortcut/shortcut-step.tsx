/*
 * Offers to turn on the recording shortcut during onboarding. Once the setting has loaded,
 * useOffer decides whether the step appears or completes at once. Pressing the main button runs
 * enable, whose outcome moves the step to on, to waiting for the system's permission, or to a
 * failure message. While it waits, the hook watches for the permission and reports it through the
 * callback, which turns the picture and the buttons to their final state.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Button } from '#renderer/kit/button.tsx';
import { tappedModifier } from '#shared/shortcut.ts';
import { answerInTime } from '../answer-in-time.ts';
import { RecordingChipPicture } from '../calendar/pictures.tsx';
import { stageEase, useStageClock } from '../stage/stage-clock.ts';
import { StepBody, StepButtons, StepFooter, StepMainButton, StepTitle } from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import { keyInWords, keysOf, ShortcutArt } from './shortcut-art.tsx';
import { TurnOnFailure } from './turn-on-failure.tsx';
import { useRecordingShortcutOn } from './use-recording-shortcut-on.ts';

/** Offers the recording shortcut, where it is a key that is tapped twice and can be heard. */
export function ShortcutStep({ onComplete }: { onComplete(): void }) {
  const { t } = useTranslation('onboarding');
  const { t: tCommon } = useTranslation('common');
  const { t: tTranscript } = useTranslation('transcript');
  const [isOn, setOn] = useState(false);
  const [isEnabling, setEnabling] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  // The callback runs only when a permission arrives after enable has returned "waiting"; an
  // immediate success is handled in turnOn.
  const { setting, loading, isMac, waiting, enable, openAccessibilitySettings } = useRecordingShortcutOn(() =>
    setOn(true),
  );
  const isOffered = useOffer(loading, setting, onComplete);
  // Covers both the time before the decision and the case that nothing is offered.
  if (!isOffered) return null;

  // A failure has no phase of its own: it stays "off", so the main button remains there for
  // another try.
  const phase = isOn ? 'on' : waiting ? 'waiting' : 'off';
  const answer = (choice: 'later' | 'enable') =>
    void trackDesktopEvent('recording_shortcut_card_answered', { where: 'onboarding', choice });
  const turnOn = async () => {
    answer('enable');
    // Removes the message of an earlier attempt before the new one starts.
    setFailed(false);
    setEnabling(true);
    // enable turns its errors into "failed" instead of rejecting, so the button is released in
    // every case. For "waiting" both flags below become false, and the phase follows from the
    // hook's waiting.
    const outcome = await enable();
    setEnabling(false);
    setOn(outcome === 'on');
    setFailed(outcome === 'failed');
  };
  // The offer is made only for a tapped modifier, so the first key is the one to name in the
  // sentence.
  const [key = ''] = keysOf(setting.shortcut, isMac);
  return (
    <>
      <StepStage size="full">
        <ShortcutPicture isOn={isOn} />
      </StepStage>
      <div className="mt-3">
        <ShortcutArt shortcut={setting.shortcut} isMac={isMac} small />
      </div>
      <StepTitle className="mt-2">
        {t(phase === 'waiting' ? 'shortcut.waitingTitle' : 'shortcut.title')}
      </StepTitle>
      <StepBody>
        {phase === 'waiting'
          ? t('shortcut.waitingBody')
          : t('shortcut.body', { key: keyInWords(key, isMac) })}
      </StepBody>
      <StepFooter>
        {hasFailed && <TurnOnFailure shortcut={setting.shortcut} />}
        <StepButtons>
          {phase !== 'on' && (
            <Button
              variant="secondary"
              size="lg"
              onClick={() => {
                answer('later');
                onComplete();
              }}
            >
              {t('later')}
            </Button>
          )}
          {phase === 'off' && (
            <StepMainButton disabled={isEnabling} onClick={() => void turnOn()}>
              {tCommon('recordingShortcutIntro.enable')}
            </StepMainButton>
          )}
          {phase === 'waiting' && (
            <StepMainButton key="waiting" onClick={openAccessibilitySettings}>
              {tTranscript('openSystemSettings')}
            </StepMainButton>
          )}
          {phase === 'on' && (
            <StepMainButton key="on" onClick={() => onComplete()}>
              {t('shortcut.next')}
            </StepMainButton>
          )}
        </StepButtons>
      </StepFooter>
    </>
  );
}

/** Decides once whether there is anything to ask; otherwise the step is over. */
function useOffer(
  isLoading: boolean,
  { enabled, shortcut }: { enabled: boolean; shortcut: string },
  onComplete: () => void,
): boolean {
  const [isOffered, setOffered] = useState(false);
  const [, setIntroSeen] = useSettingsStorage('settings', 'recordingShortcutIntroSeen', true);
  const decide = useEffectEvent(async () => {
    // Stored before the decision, so the introduction counts as seen even when the step is passed
    // over.
    setIntroSeen(true);
    // The bridge is asked last, and only if the shortcut is off and is a tapped modifier. If any
    // condition fails, the step completes without having been shown.
    if (enabled || !tappedModifier(shortcut) || !(await canBeHeard())) return onComplete();
    setOffered(true);
    void trackDesktopEvent('recording_shortcut_card_shown', {
      where: 'onboarding',
      platform: bootstrap.platform,
      kind: 'ask',
    });
  });
  // Depends on the loading alone. If it also followed the setting, turning the shortcut on here
  // would run the decision again and end the step before the user sees the result.
  useEffect(() => {
    if (!isLoading) void decide();
  }, [isLoading]);
  return isOffered;
}

async function canBeHeard(): Promise<boolean> {
  try {
    return !(await answerInTime(api.shortcuts.getTrouble())).isUnavailable;
  } catch (error) {
    console.error('[ShortcutStep] Could not tell whether shortcuts can be heard:', error);
    // Without an answer the step is skipped rather than offering a shortcut that may not work.
    return false;
  }
}

const STILL = { at: 1 };

/** Another program's window, and the chip that comes up over it. */
function ShortcutPicture({ isOn }: { isOn: boolean }) {
  // While off, the chip is held at a shown value of 0.25. Once on, the easing gets time / 0.4, so
  // a time of 0.2 gives it 0.5 and 0.4 gives it 1.
  const time = useStageClock(isOn ? undefined : 0, isOn, STILL);
  return (
    <div className="absolute inset-0" aria-hidden>
      <AppWindowPicture />
      <RecordingChipPicture
        time={time}
        shown={isOn ? 0.25 + 0.75 * stageEase(time / 0.4) : 0.25}
        style={{ left: 420, top: 125 }}
      />
    </div>
  );
}

/**
 * Widths in percent, which also serve as React keys, so no two may be equal.
 */
const TEXT_LINES = [90, 75, 82, 60];

const AppWindowPicture = () => (
  <div className="absolute top-15 left-15 grid h-40 w-75 content-start gap-4 rounded-xl border border-(--stage-hair) bg-(--stage-card) p-5">
    <span className="h-2.5 rounded-full bg-(--stage-soft)/60" style={{ width: '45%' }} />
    {TEXT_LINES.map((width) => (
      <span key={width} className="h-1.5 rounded-full bg-(--stage-hair)" style={{ width: `${width}%` }} />
    ))}
  </div>
);
