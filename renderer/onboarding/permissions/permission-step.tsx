/*
 * Asks the user for microphone and system audio access, and on macOS offers notifications too. On
 * mount the statuses are checked once: if both are granted the step completes without showing
 * anything, otherwise it appears. From then on the state is refreshed by the requests themselves,
 * when the window gets the focus, and by polling while something is denied. Title, pills, rows and
 * buttons are all derived from that state. Once shown, the step ends only by a button, not by a
 * permission that arrives.
 */
import { Bell, Mic, Volume2 } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { Trans, useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { OrvoAppIcon } from '#renderer/kit/orvo-app-icon.tsx';
import {
  needsNotificationPermissionPrompt,
  requestNotificationPermission,
} from '#renderer/summary/notification-permission.ts';
import { answerInTime } from '../answer-in-time.ts';
import {
  StepBody,
  StepButtons,
  StepFooter,
  StepMainButton,
  StepRow,
  StepRowOn,
  StepRows,
  StepTitle,
} from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import type { StepProps } from '../steps.tsx';
import { mapPermissionStatus, type Permission } from './permission-status.ts';

/**
 * Used only while something is denied. Without it, a change made in the system's settings would
 * show only once this window gets the focus again.
 */
const CHECK_AGAIN_MS = 1000;

/** Only macOS asks for the computer's sound, and for notifications. */
const hasAllPermissions = bootstrap.platform === 'darwin';
const isWindows = bootstrap.platform === 'win32';
const MICROPHONE_PAGES: Readonly<Record<string, string>> = {
  darwin: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone',
  win32: 'ms-settings:privacy-microphone',
};

/**
 * Failures are only logged, so callers can use it as a plain click handler without awaiting
 * anything.
 */
const openSettings = () =>
  void api.permissions
    .openSettings()
    .catch((error) => console.error('[PermissionStep] The settings could not be opened:', error));

function openMicrophoneSettings(): void {
  const page = MICROPHONE_PAGES[bootstrap.platform];
  // Platforms without an entry in MICROPHONE_PAGES, for example "linux", fall back to the general
  // settings call.
  if (!page) openSettings();
  else
    api.app
      .openExternal(page)
      .catch((error) => console.error('[PermissionStep] The settings could not be opened:', error));
}

/** What the system has to allow before Orvo can record, as the user changes it in the system's settings. */
function usePermissions() {
  const [microphone, setMicrophone] = useState<Permission>('prompt');
  const [systemAudio, setSystemAudio] = useState<Permission>('prompt');
  // Starts as true, so a first check that fails doesn't claim that the microphone is missing.
  const [hasMicDevice, setHasMicDevice] = useState(true);

  // Refreshes all three states and resolves to whether both permissions are granted. The number of
  // devices is stored but has no part in the result. It catches its own errors, so callers need no
  // catch.
  const check = useCallback(async (): Promise<boolean> => {
    try {
      // The three answers are taken together: if one call fails, none of the states changes and
      // the last known ones stay.
      const [mic, system, inputs] = await answerInTime(
        Promise.all([
          api.permissions.getMicStatus(),
          api.permissions.getSystemAudioStatus(),
          api.audioDevices.listInputs(),
        ]),
      );
      setMicrophone(mapPermissionStatus(mic));
      setSystemAudio(mapPermissionStatus(system));
      setHasMicDevice(inputs.devices.length > 0);
      // Maps the fresh answers again instead of reading the state, because microphone and
      // systemAudio in this closure still hold the values of an earlier render.
      return [mic, system].every((status) => mapPermissionStatus(status) === 'granted');
    } catch (error) {
      console.error('Error checking permissions:', error);
      // An unknown status counts as not granted, so the step is shown rather than skipped.
      return false;
    }
  }, []);

  // As an effect dependency this starts and stops the polling. If the microphone is denied, check
  // runs every 1000 ms; once it reads "authorized" and system audio isn't denied either, isDenied
  // turns false and the cleanup clears the timer.
  const isDenied = microphone === 'denied' || systemAudio === 'denied';
  useEffect(() => {
    const look = () => void check();
    window.addEventListener('focus', look);
    const timer = isDenied ? setInterval(look, CHECK_AGAIN_MS) : undefined;
    return () => {
      window.removeEventListener('focus', look);
      // The timer is undefined when nothing is denied, and clearInterval ignores that.
      clearInterval(timer);
    };
  }, [check, isDenied]);

  return {
    microphone,
    systemAudio,
    hasMicDevice,
    isDenied,
    check,
    async requestMicrophone() {
      // A request that throws counts as a refusal. That also starts the polling, so if the system
      // still reports the question as unasked, the next check puts "prompt" back and the button
      // returns.
      const isGranted = await api.permissions.requestMic().catch((error) => {
        console.error('Mic permission request failed:', error);
        return false;
      });
      setMicrophone(isGranted ? 'granted' : 'denied');
    },
    async requestSystemAudio() {
      const isGranted = await api.permissions.requestSystemAudio().catch((error) => {
        console.error('System audio permission request failed:', error);
        return false;
      });
      setSystemAudio(isGranted ? 'granted' : 'denied');
      // A refusal leads straight to the settings here, whereas after a refused microphone the user
      // has to press the button in its row.
      if (!isGranted) openSettings();
    },
  };
}

/** Asks for what the system has to allow, and is never seen where nothing is missing. */
export function PermissionStep({ onComplete }: StepProps) {
  const { t } = useTranslation('onboarding');
  // What remains in request are the two request methods, which the rows below call.
  const { microphone, systemAudio, hasMicDevice, isDenied, check, ...request } = usePermissions();
  // Worked out once, on the first render. "justAsked" differs from "asked" only in the hint under
  // the label, and neither says whether notifications were allowed.
  const [notifications, setNotifications] = useState<'unasked' | 'asked' | 'justAsked'>(() =>
    needsNotificationPermissionPrompt() ? 'unasked' : 'asked',
  );
  const [isChecked, setIsChecked] = useState(false);
  const { confirm, confirmDialog } = useConfirmDialog();

  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    // Since check doesn't reject, its end leads to exactly one of two results: the step is over,
    // or it becomes visible.
    void check().then((areGranted) => (areGranted ? onComplete() : setIsChecked(true)));
  }, []);
  // Keeps the step from flashing up when nothing is missing. Hooks have to stay above this return,
  // or their order would change between renders.
  if (!isChecked) return null;

  // Without an input device the microphone's permission is not required. System audio counts on
  // every platform, even where its row is hidden, so its status has to map to "granted" there too.
  // Notifications never hold the user back.
  const canGoOn = (microphone === 'granted' || !hasMicDevice) && systemAudio === 'granted';
  const goOn = async () => {
    // With a device there is nothing to confirm. Without one the user has to accept the warning,
    // and declining it leaves the step open.
    const isSure =
      hasMicDevice ||
      (await confirm({
        title: t('permissionStep.noMicWarningTitle'),
        description: t('permissionStep.noMicWarningDescription'),
        cancelLabel: t('permissionStep.noMicWarningCancel'),
        confirmLabel: t('permissionStep.noMicWarningContinue'),
      }));
    if (isSure) onComplete();
  };
  const offTitle = t(isWindows ? 'permissionStep.offTitleWindows' : 'permissionStep.offTitle');
  // The order matters, as canGoOn and isDenied can both be true: with no device, a denied
  // microphone and granted system audio, the title says done, not off.
  const [title, description] = canGoOn
    ? [t('permissionStep.doneTitle'), t('permissionStep.doneDescription')]
    : isDenied
      ? [offTitle, t('permissionStep.offDescription')]
      : [t('permissionStep.title'), t('permissionStep.description')];

  return (
    <>
      <StepStage>
        <div className="flex h-full flex-col items-center justify-center gap-4 px-2">
          <OrvoAppIcon className="size-[30px]" />
          <p className="text-center font-bold text-[22px] leading-[1.7]">
            <Trans
              t={t}
              i18nKey={hasAllPermissions ? 'permissionStep.sentence' : 'permissionStep.sentenceMicOnly'}
              components={{
                mic: <Pill icon={<Mic />} label={t('permissionStep.micLabel')} permission={microphone} />,
                sys: (
                  <Pill
                    icon={<Volume2 />}
                    label={t('permissionStep.systemAudioLabel')}
                    permission={systemAudio}
                  />
                ),
                br: <br />,
              }}
            />
          </p>
        </div>
      </StepStage>
      <StepTitle>{title}</StepTitle>
      <StepBody>{description}</StepBody>
      <StepRows>
        <StepRow
          icon={<Mic aria-hidden />}
          label={t('permissionStep.micLabel')}
          right={
            hasMicDevice ? (
              <PermissionEnd
                permission={microphone}
                onRequest={request.requestMicrophone}
                onOpenSettings={openMicrophoneSettings}
              />
            ) : (
              <Muted>{t('permissionStep.micMissing')}</Muted>
            )
          }
        />
        {hasAllPermissions && (
          <>
            <StepRow
              icon={<Volume2 aria-hidden />}
              label={t('permissionStep.systemAudioLabel')}
              right={
                <PermissionEnd
                  permission={systemAudio}
                  onRequest={request.requestSystemAudio}
                  onOpenSettings={openSettings}
                />
              }
            />
            <StepRow
              icon={<Bell aria-hidden />}
              label={t('permissionStep.notificationsLabel')}
              sub={t(
                notifications === 'justAsked'
                  ? 'permissionStep.notificationsAllowHint'
                  : 'permissionStep.notificationsSub',
              )}
              right={
                notifications === 'unasked' ? (
                  <Button
                    variant="outline"
                    size="sm"
                    onClick={() => {
                      requestNotificationPermission();
                      // Set without waiting for the user's answer, so the button goes away at once
                      // and can't ask a second time.
                      setNotifications('justAsked');
                    }}
                  >
                    {t('permissionStep.turnOn')}
                  </Button>
                ) : (
                  <Muted>{t('permissionStep.notificationsRequested')}</Muted>
                )
              }
            />
          </>
        )}
      </StepRows>
      <StepFooter>
        <StepButtons>
          {!canGoOn && (
            <Button variant="secondary" size="lg" onClick={() => onComplete()}>
              {t('later')}
            </Button>
          )}
          <StepMainButton disabled={!canGoOn} onClick={() => void goOn()}>
            {t('permissionStep.next')}
          </StepMainButton>
        </StepButtons>
      </StepFooter>
      {confirmDialog}
    </>
  );
}

const Muted = ({ children }: { children: string }) => (
  <span className="text-muted-foreground text-sm">{children}</span>
);

/** A blank of the sentence, which is filled in when it is allowed. */
function Pill({ icon, label, permission }: { icon: ReactNode; label: string; permission: Permission }) {
  // A denied permission keeps the dashed look of an open blank and adds a short word to tell it
  // from one not yet asked for.
  const { t } = useTranslation('onboarding');
  return (
    <span
      className={cn(
        // Room for a particle, which follows without a space in some languages.
        'mr-0.5 inline-flex items-center gap-1.5 rounded-full border px-3 text-lg leading-[1.7] transition-colors duration-350 [&_svg]:size-4',
        permission === 'granted'
          ? 'border-(--stage-ink) bg-(--stage-ink) text-white'
          : 'border-(--stage-soft) border-dashed text-(--stage-soft)',
      )}
    >
      {icon}
      {label}
      {permission === 'denied' && <span className="text-xs">· {t('permissionStep.offPill')}</span>}
    </span>
  );
}

/**
 * The right end of a permission's row. Only "prompt" offers to ask; after a refusal the way leads
 * through the settings.
 */
function PermissionEnd({
  permission,
  onRequest,
  onOpenSettings,
}: {
  permission: Permission;
  onRequest(): Promise<void>;
  onOpenSettings(): void;
}) {
  const { t } = useTranslation('onboarding');
  if (permission === 'granted') return <StepRowOn>{t('permissionStep.on')}</StepRowOn>;
  if (permission === 'prompt')
    return (
      <Button variant="outline" size="sm" onClick={() => void onRequest()}>
        {t('permissionStep.turnOn')}
      </Button>
    );
  return (
    <span className="flex items-center gap-2">
      <Muted>{t('permissionStep.off')}</Muted>
      <Button variant="outline" size="sm" onClick={onOpenSettings}>
        {t(isWindows ? 'permissionStep.openSettingsWindows' : 'permissionStep.openSettings')}
      </Button>
    </span>
  );
}
