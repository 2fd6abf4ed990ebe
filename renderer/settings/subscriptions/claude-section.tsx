/*
 * Shows how the user's Claude subscription stands and offers the step that fits: a hint to
 * install, a sign-in or the switch that enables it. Each question to the bridge goes through ask
 * of useSubscription, whose answer replaces the status that everything here is drawn from. The
 * connector guide depends on the sync service alone, not on the subscription's state.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { useReturnFromBrowser } from '#renderer/foundation/use-return-from-browser.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { SettingsRows, SettingsSwitchRow } from '../settings-row.tsx';
import { ClaudeConnectorGuide } from './claude-connector-guide.tsx';
import {
  CheckFailed,
  Checking,
  connectionStateOf,
  SetupHint,
  StatusBox,
  StatusButton,
} from './subscription-parts.tsx';
import { useSubscription } from './use-subscription.ts';

/**
 * Defined outside the component so that it stays the same function: the effect in useSubscription
 * depends on it, and a new one at each render would ask again after every answer.
 */
const refresh = () => api.claude.refresh();

/** The models of the user's Claude subscription, and the way to the user's notes from Claude. */
export function ClaudeSection() {
  const { t } = useTranslation('common');
  const { status, hasFailed, isBusy, ask } = useSubscription(refresh);
  const [isSigningIn, setSigningIn] = useState(false);
  const recheck = () => void ask(refresh);
  // The recheck takes a newer number in useSubscription than the pending sign-in, so the buttons
  // wait for the recheck and not for a sign-in that may have been given up. Should the sign-in
  // still succeed, its answer is taken as the status.
  useReturnFromBrowser(isSigningIn, () => {
    setSigningIn(false);
    recheck();
  });
  const alert = hasFailed && (
    <CheckFailed
      message={t('claudeCheckFailed')}
      recheck={t('claudeRecheck')}
      className="text-destructive"
      isBusy={isBusy}
      onRecheck={recheck}
    />
  );
  // Without a status there is either a failed first check or one under way. Once a status is
  // known, a later failure appears above it and the last known state stays.
  if (!status) return alert || <Checking>{t('claudeChecking')}</Checking>;

  const state = connectionStateOf(status);
  // A connected account is named by its subscription type, or by the general label if the type is
  // null or undefined.
  const label =
    state === 'connected'
      ? (status.subscriptionType ?? t('claudeConnected'))
      : t(state === 'signed-out' ? 'claudeSignedOut' : 'claudeNotInstalled');
  const signIn = async () => {
    setSigningIn(true);
    // ask catches a rejected question and resolves anyway, so the line after it also runs when the
    // sign-in fails.
    await ask(() => api.claude.signIn());
    setSigningIn(false);
  };
  return (
    <div className="grid grid-cols-1 gap-4">
      {alert}
      <p className="text-muted-foreground text-sm">{t('claudeDescription')}</p>
      <StatusBox state={state} label={label} version={status.version}>
        <StatusButton isRunning={isBusy} disabled={isBusy} onClick={recheck}>
          {t('claudeRecheck')}
        </StatusButton>
      </StatusBox>
      {state === 'not-installed' && (
        <SetupHint title={t('claudeNotInstalledTitle')} description={t('claudeNotInstalledDescription')} />
      )}
      {state === 'signed-out' && (
        <section className="grid justify-items-start gap-1 rounded-lg border p-3 text-sm">
          <h4 className="font-medium">{t('claudeSignInTitle')}</h4>
          <p className="text-muted-foreground text-xs">
            {t(status.sessionExpired ? 'claudeSessionExpiredDescription' : 'claudeSignInDescription')}
          </p>
          <Button size="sm" className="mt-2" disabled={isBusy} onClick={() => void signIn()}>
            {isSigningIn && <Spinner />}
            {t(isSigningIn ? 'claudeSigningIn' : 'claudeSignInAction')}
          </Button>
        </section>
      )}
      {state === 'connected' && (
        <EnableRow isBusy={isBusy} onEnable={(enabled) => void ask(() => api.claude.setEnabled(enabled))} />
      )}
      {/* Claude reads what the cloud has. */}
      {bootstrap.services.has('sync') && <ClaudeConnectorGuide />}
    </div>
  );
}

function EnableRow({ isBusy, onEnable }: { isBusy: boolean; onEnable: (enabled: boolean) => void }) {
  const { t } = useTranslation('common');
  // The switch follows the stored setting, while a change goes through onEnable to the bridge; it
  // moves once the store has the new value.
  const [claude] = useSettingsStorage('settings', 'claude', { enabled: false });
  return (
    <SettingsRows>
      <SettingsSwitchRow
        label={t('claudeEnable')}
        description={t('claudeEnableDescription')}
        checked={claude.enabled}
        disabled={isBusy}
        onCheckedChange={onEnable}
      />
    </SettingsRows>
  );
}
