/*
 * Shows how the Codex program on this computer stands, with the command or settings that fit its
 * state. Checks and the enable switch go through ask of useSubscription, which owns the status and
 * the busy flag. An update runs beside that with a state of its own and hands its result to ask at
 * the end. The working folder and full access are written straight to the settings store.
 */
import { TriangleAlert } from 'lucide-react';
import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { TextField } from '#renderer/kit/text-field.tsx';
import { SettingsRow, SettingsRows, SettingsSwitchRow } from '../settings-row.tsx';
import {
  CheckFailed,
  Checking,
  type ConnectionState,
  connectionStateOf,
  SetupHint,
  StatusBox,
  StatusButton,
} from './subscription-parts.tsx';
import { useSubscription } from './use-subscription.ts';

/**
 * The satisfies clause demands a label for each connection state, while as const keeps the exact
 * translation keys for t.
 */
const LABELS = {
  'not-installed': 'codexNotInstalled',
  'signed-out': 'codexSignedOut',
  connected: 'codexConnected',
} as const satisfies Record<ConnectionState, string>;

const INSTALL_COMMAND = 'npm install -g @openai/codex';

/**
 * Has to stay one and the same function between renders, or the effect in useSubscription would
 * start a new check each time.
 */
const refresh = () => api.codex.refresh();

/** The models of the user's ChatGPT subscription, through the Codex program on this computer. */
export function CodexSection() {
  const { t } = useTranslation('common');
  const { status, hasFailed, isBusy, ask } = useSubscription(refresh);
  // Kept apart from isBusy, because the update itself doesn't run through ask. A failure stays on
  // show until the next update starts; a recheck doesn't clear it.
  const [update, setUpdate] = useState<'none' | 'running' | 'failed'>('none');
  const recheck = () => void ask(refresh);
  const alert = hasFailed && (
    <CheckFailed
      message={t('codexCheckFailed')}
      recheck={t('codexRecheck')}
      className="text-warning"
      isBusy={isBusy}
      onRecheck={recheck}
    />
  );
  // Only the time before the first status is covered here; later failures are shown above the last
  // known status.
  if (!status) return alert || <Checking>{t('codexChecking')}</Checking>;

  const state = connectionStateOf(status);
  const isUpdating = update === 'running';
  const runUpdate = () => {
    setUpdate('running');
    // With both handlers in one then, the second hears only a failed update, not an error thrown
    // by the first.
    api.codex.update().then(
      (updated) => {
        setUpdate('none');
        // The update already answers with the new status. Wrapped as a question, it takes the same
        // path as a check: it clears an earlier failure and outranks a check that is still
        // pending.
        void ask(async () => updated);
      },
      (error) => {
        console.error('[Settings] Codex could not be updated:', error);
        setUpdate('failed');
      },
    );
  };
  // The version loses a leading word that starts with codex and gets a plain "codex" instead:
  // "codex-cli 1.2.3" and "1.2.3" both show as "codex 1.2.3". An empty or null version stays as it
  // is and shows no line. Both buttons are off during an update as well as during a check, but
  // only the mark of the one at work turns.
  return (
    <div className="grid grid-cols-1 gap-4">
      {alert}
      <p className="text-muted-foreground text-sm">{t('codexDescription')}</p>
      <StatusBox
        state={state}
        label={t(LABELS[state])}
        version={status.version && `codex ${status.version.replace(/^codex\S* /, '')}`}
      >
        {status.installed && (
          <StatusButton isRunning={isUpdating} disabled={isBusy || isUpdating} onClick={runUpdate}>
            {t('codexUpdate')}
          </StatusButton>
        )}
        <StatusButton isRunning={isBusy} disabled={isBusy || isUpdating} onClick={recheck}>
          {t('codexRecheck')}
        </StatusButton>
      </StatusBox>
      {update === 'failed' && (
        <SetupHint
          title={t('codexUpdateFailedTitle')}
          description={t('codexUpdateFailedDescription')}
          command="codex update"
        />
      )}
      {state === 'not-installed' && (
        <SetupHint
          title={t('codexNotInstalledTitle')}
          description={t('codexNotInstalledDescription')}
          command={INSTALL_COMMAND}
        />
      )}
      {state === 'signed-out' && (
        <SetupHint
          title={t('codexSignInTitle')}
          description={t('codexSignInDescription')}
          command="codex login"
        />
      )}
      {state === 'connected' && (
        <CodexSettings
          isBusy={isBusy}
          onEnable={(enabled) => void ask(() => api.codex.setEnabled(enabled))}
        />
      )}
    </div>
  );
}

/**
 * Stands in for settings that aren't there; with enabled false, the folder and full access rows
 * stay hidden.
 */
const UNREAD = { enabled: false, cwd: '', fullAccess: false };

function CodexSettings({ isBusy, onEnable }: { isBusy: boolean; onEnable: (enabled: boolean) => void }) {
  const { t } = useTranslation('common');
  // enabled is only read here and changes through onEnable, while cwd and fullAccess are written
  // with setCodex.
  const [codex, setCodex] = useSettingsStorage('settings', 'codex', UNREAD);
  // The stored one shows a moment after each letter, which would throw the caret to the end.
  const [typed, setTyped] = useState<string | null>(null);
  const folderId = useId();
  return (
    <SettingsRows>
      <SettingsSwitchRow
        label={t('codexEnable')}
        description={t('codexEnableDescription')}
        checked={codex.enabled}
        disabled={isBusy}
        onCheckedChange={onEnable}
      />
      {codex.enabled && (
        <SettingsRow
          label={<label htmlFor={folderId}>{t('codexWorkingDir')}</label>}
          description={t('codexWorkingDirDescription')}
          footer={
            <TextField
              id={folderId}
              className="h-8 font-mono text-xs"
              spellCheck={false}
              value={typed ?? codex.cwd}
              onChange={({ target }) => {
                // From the first letter until the field loses focus, the typed text wins over the
                // stored one. An emptied field is '' and not null, so it stays empty and doesn't
                // fall back to the stored folder.
                setTyped(target.value);
                // Each letter is stored at once. Spreading the latest value keeps enabled and
                // fullAccess as they are.
                setCodex((latest) => ({ ...latest, cwd: target.value }));
              }}
              onBlur={() => setTyped(null)}
            />
          }
        />
      )}
      {codex.enabled && (
        <SettingsSwitchRow
          label={t('codexFullAccess')}
          description={
            <span className="flex items-start gap-1.5 text-warning">
              <TriangleAlert aria-hidden className="mt-px size-3.5 shrink-0" />
              {t('codexFullAccessWarning')}
            </span>
          }
          checked={codex.fullAccess}
          onCheckedChange={(fullAccess) => setCodex((latest) => ({ ...latest, fullAccess }))}
        />
      )}
    </SettingsRows>
  );
}
