/*
 * Shows a card about the recording shortcut and leads through turning it on.
 * RecordingShortcutIntro owns the stage, with null for closed, and draws Offer, Waiting or Ready
 * for it; Offer moves the stage on, and so does the callback of useRecordingShortcutOn. The
 * setting, the enabling and the waiting all come from that one hook, whose result is handed to the
 * three views. Every way of closing by hand runs through close, which also stops the waiting.
 */
import { Check } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useCanHearShortcuts } from '#renderer/settings/shortcuts/shortcut-trouble.tsx';
import { tappedModifier } from '#shared/shortcut.ts';
import { keysOf, ShortcutArt } from '../shortcut/shortcut-art.tsx';
import { TurnOnFailure } from '../shortcut/turn-on-failure.tsx';
import { useRecordingShortcutOn } from '../shortcut/use-recording-shortcut-on.ts';
import { useOpening } from './use-opening.ts';

const SHOW_DELAY_MS = 3000;
/** Long enough to read it. */
const READY_CLOSE_MS = 4000;

/**
 * From 'ask' it goes to 'ready' at once or by way of 'waiting'; 'alreadyOn' has nothing to turn on
 * and offers only to confirm.
 */
type Stage = 'ask' | 'alreadyOn' | 'waiting' | 'ready';

/** Tells once of the shortcut that starts a recording from any program, and offers to turn it on. */
export function RecordingShortcutIntro({ blocked }: { blocked: boolean }) {
  const [stage, setStage] = useState<Stage | null>(null);
  // Counts as seen until the stored value is there, so the card does not open too early.
  const [isSeen, setSeen] = useSettingsStorage('settings', 'recordingShortcutIntroSeen', true);
  const canHearShortcuts = useCanHearShortcuts();
  // Out of 'waiting' this callback is the only way to 'ready'.
  const shortcut = useRecordingShortcutOn(() => setStage('ready'));
  const { setting, loading, stopWaiting } = shortcut;

  // The ability to hear shortcuts may still be undefined, and only a definite yes will do: a card
  // for a shortcut that cannot work would be of no use.
  const isReady = !stage && !isSeen && !loading && !blocked && canHearShortcuts === true;
  useOpening(isReady, SHOW_DELAY_MS, () => {
    setStage(setting.enabled ? 'alreadyOn' : 'ask');
    // It never comes back, answered or not.
    setSeen(true);
    void trackDesktopEvent('recording_shortcut_card_shown', {
      where: 'card',
      platform: bootstrap.platform,
      kind: setting.enabled ? 'already_on' : 'ask',
    });
  });
  // Closing the card by hand changes the stage and so clears the timer.
  useEffect(() => {
    if (stage !== 'ready') return;
    const timer = setTimeout(() => setStage(null), READY_CLOSE_MS);
    return () => clearTimeout(timer);
  }, [stage]);

  // The choice is reported only when there is one. The waiting is stopped in any case, so that
  // closing the card also ends a wait for the permission.
  const close = (choice?: 'later' | 'confirm') => {
    if (choice) answer(choice);
    stopWaiting();
    setStage(null);
  };
  // Escape or a click outside counts as the harmless answer of the stage: 'later' for the
  // question, 'confirm' for the note. In 'waiting' nothing is sent, because turnOn has already
  // reported 'enable'.
  const dismiss = () => close(stage === 'ask' ? 'later' : stage === 'alreadyOn' ? 'confirm' : undefined);
  // Ready has no button of its own, so the close button is there for those who do not want to wait
  // for the timer.
  return (
    <Dialog open={stage !== null} onOpenChange={(isOpen) => !isOpen && dismiss()}>
      <DialogContent
        className="grid max-w-[380px] justify-items-center gap-0 text-balance text-center"
        showCloseButton={stage === 'waiting' || stage === 'ready'}
      >
        {(stage === 'ask' || stage === 'alreadyOn') && (
          <Offer stage={stage} shortcut={shortcut} onStage={setStage} onClose={close} />
        )}
        {stage === 'waiting' && <Waiting shortcut={shortcut} onClose={() => close()} />}
        {stage === 'ready' && <Ready shortcut={shortcut} />}
      </DialogContent>
    </Dialog>
  );
}

/**
 * 'enable' is sent by turnOn directly and not through close, since the card stays open for it.
 * Nothing waits for the event.
 */
const answer = (choice: 'later' | 'confirm' | 'enable') =>
  void trackDesktopEvent('recording_shortcut_card_answered', { where: 'card', choice });

/**
 * Taken from the hook, so the views follow when its result changes.
 */
type Shortcut = ReturnType<typeof useRecordingShortcutOn>;

function Offer({
  stage,
  shortcut: { setting, isMac, enable },
  onStage,
  onClose,
}: {
  stage: 'ask' | 'alreadyOn';
  shortcut: Shortcut;
  onStage(stage: Stage): void;
  onClose(choice: 'later' | 'confirm'): void;
}) {
  const { t } = useTranslation('common');
  const [isEnabling, setEnabling] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  // The answer is reported before the outcome is known, so another try after a failure reports it
  // again. A failure keeps the offer open with its explanation; 'on' leads to 'ready', and any
  // other outcome to 'waiting'.
  const turnOn = async () => {
    answer('enable');
    // Takes away the message of an earlier try while the new one runs.
    setFailed(false);
    setEnabling(true);
    const outcome = await enable();
    setEnabling(false);
    if (outcome === 'failed') setFailed(true);
    else onStage(outcome === 'on' ? 'ready' : 'waiting');
  };
  // The name of the key for the double-tap title. On a Mac the stored shortcut itself is passed to
  // the translation, elsewhere the first of its keys, or an empty text if there are none.
  const [key = ''] = isMac ? [setting.shortcut] : keysOf(setting.shortcut, isMac);
  return (
    <>
      <div className="my-3">
        <ShortcutArt shortcut={setting.shortcut} isMac={isMac} />
      </div>
      <Title>
        {tappedModifier(setting.shortcut)
          ? t('recordingShortcutIntro.titleDoubleTap', { key })
          : t('recordingShortcutIntro.title')}
      </Title>
      <DialogDescription className="mt-1.5">{t('recordingShortcutIntro.description')}</DialogDescription>
      {stage === 'alreadyOn' && !isMac && (
        <p className="mt-2 text-muted-foreground text-xs">{t('recordingShortcutIntro.trayNote')}</p>
      )}
      {hasFailed && (
        <div className="mt-3">
          <TurnOnFailure shortcut={setting.shortcut} />
        </div>
      )}
      <Buttons>
        {stage === 'alreadyOn' ? (
          <Button onClick={() => onClose('confirm')}>{t('confirm')}</Button>
        ) : (
          <>
            <Button variant="secondary" onClick={() => onClose('later')}>
              {t('recordingShortcutIntro.later')}
            </Button>
            <Button disabled={isEnabling} onClick={() => void turnOn()}>
              {t('recordingShortcutIntro.enable')}
            </Button>
          </>
        )}
      </Buttons>
    </>
  );
}

/** Until the user has allowed it in the system's settings. */
function Waiting({
  shortcut: { openAccessibilitySettings },
  onClose,
}: {
  shortcut: Shortcut;
  onClose(): void;
}) {
  const { t } = useTranslation('common');
  const { t: tTranscript } = useTranslation('transcript');
  /** The user has dealt with the system's question, or is back from it. */
  const [promptHandled, setPromptHandled] = useState(false);
  // The window gets the focus back when the user returns from the system's question or settings.
  // This only moves the list to its third step; whether the shortcut works is decided elsewhere,
  // by the hook.
  useEffect(() => {
    const comeBack = () => setPromptHandled(true);
    window.addEventListener('focus', comeBack);
    return () => window.removeEventListener('focus', comeBack);
  }, []);
  // Used for the button and inside the text of the second step, so that the step names the button
  // exactly as it is labelled.
  const openSettings = tTranscript('openSystemSettings');
  return (
    <>
      <span className="rounded-full bg-primary/10 px-2 py-0.5 font-medium text-primary text-xs">
        {t('recordingShortcutIntro.newFeature')}
      </span>
      <Title>{t('recordingShortcutIntro.permissionTitle')}</Title>
      <DialogDescription className="mt-1.5">
        {t('recordingShortcutIntro.permissionDescription')}
      </DialogDescription>
      <ol className="mt-4 grid gap-2.5 justify-self-stretch text-left">
        <Step state="done">{t('recordingShortcutIntro.stepEnable')}</Step>
        <Step state={promptHandled ? 'done' : 'now'} number={2}>
          {promptHandled ? openSettings : t('recordingShortcutIntro.stepPrompt', { button: openSettings })}
        </Step>
        <Step state={promptHandled ? 'now' : 'next'} number={3}>
          {t('recordingShortcutIntro.stepTurnOn')}
        </Step>
      </ol>
      <p
        role="status"
        className="mt-4 flex items-center justify-center gap-2 justify-self-stretch rounded-lg border border-dashed px-3 py-2 text-muted-foreground text-xs"
      >
        <Spinner />
        {t('recordingShortcutIntro.waiting')}
      </p>
      <Buttons>
        <Button variant="secondary" onClick={onClose}>
          {t('recordingShortcutIntro.later')}
        </Button>
        <Button
          onClick={() => {
            // Whoever opens the settings from here is past the system's question, so the list
            // moves on without waiting for the focus to return.
            setPromptHandled(true);
            openAccessibilitySettings();
          }}
        >
          {openSettings}
        </Button>
      </Buttons>
    </>
  );
}

/**
 * Has no button and no timer; RecordingShortcutIntro closes it after four seconds.
 */
function Ready({ shortcut: { setting, isMac } }: { shortcut: Shortcut }) {
  const { t } = useTranslation('common');
  return (
    <>
      <span className="grid size-11 place-items-center rounded-full bg-success/15 text-success">
        <Check className="size-6" aria-hidden />
      </span>
      <Title>{t('recordingShortcutIntro.readyTitle')}</Title>
      <div className="mt-3">
        <ShortcutArt shortcut={setting.shortcut} isMac={isMac} small />
      </div>
      <DialogDescription className="mt-3">{t('recordingShortcutIntro.readyDescription')}</DialogDescription>
      <p className="mt-1.5 text-muted-foreground text-xs">{t('recordingShortcutIntro.readyAutoClose')}</p>
    </>
  );
}

/**
 * One line of a numbered list. A check mark replaces the number once the step is done, so a step
 * that starts out done needs no number. The current one is also marked for screen readers, who
 * cannot see the thicker border.
 */
export function Step({
  state,
  number,
  children,
}: {
  state: 'done' | 'now' | 'next';
  number?: number;
  children: ReactNode;
}) {
  return (
    <li
      aria-current={state === 'now' ? 'step' : undefined}
      className={cn('flex items-center gap-2.5', state === 'next' && 'text-muted-foreground')}
    >
      <span
        className={cn(
          'grid size-5.5 shrink-0 place-items-center rounded-full border font-medium text-xs',
          state === 'done' && 'border-primary bg-primary text-primary-foreground',
          state === 'now' && 'border-2 border-primary',
        )}
      >
        {state === 'done' ? <Check className="size-3.5" aria-hidden /> : number}
      </span>
      {children}
    </li>
  );
}

/**
 * Each of the three views draws exactly one, so the dialog has a name at every stage.
 */
const Title = ({ children }: { children: ReactNode }) => (
  <DialogTitle className="mt-3 text-lg leading-snug">{children}</DialogTitle>
);

const Buttons = ({ children }: { children: ReactNode }) => (
  <div className="mt-5 flex flex-wrap justify-center gap-2">{children}</div>
);
