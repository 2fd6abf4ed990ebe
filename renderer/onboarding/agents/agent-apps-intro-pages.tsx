/*
 * Leads the user from an offer to its result, as two pages of one component. The first page plays
 * the tour and waits for "later" or "allow". Allowing runs `allowApps` on the installed apps: if
 * it returns some, they are stored and the second page takes over; if it returns none, the first
 * page stays and tells why. `Connected` then names the result and passes one app on to
 * `TryPrompts`.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import type { AgentConnectionsStatus } from '#bridge/contract/agent-connections.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { Button } from '#renderer/kit/button.tsx';
import { AgentAppLogo } from '#renderer/settings/agent-apps/agent-app-logo.tsx';
import { AGENT_CHOICE_NAMES, AGENT_CHOICES, type AgentChoice } from '#shared/agent-apps.ts';
import { AgentAppsTour } from '../agent-apps-tour/agent-apps-tour.tsx';
import {
  StepBody,
  StepButtons,
  StepFooter,
  StepMainButton,
  StepNote,
  StepTitle,
} from '../stage/step-parts.tsx';
import { allowApps, installedChoices } from './allow-apps.ts';
import { TryPrompts } from './try-prompts.tsx';

/** Shows what AI apps can do with the notes, lets those that are installed do it, and tells which ones can. */
export function AgentAppsIntroPages({
  status,
  where,
  onClose,
}: {
  /**
   * Read by the caller beforehand and not refreshed here. Both the apps to allow and the reasons
   * shown on failure come from it.
   */
  status: AgentConnectionsStatus;
  /**
   * Changes nothing on the page; it only goes along with the analytics event.
   */
  where: 'dialog' | 'onboarding';
  /**
   * Called on "later" as well as on "done", so it doesn't tell whether anything was allowed.
   */
  onClose(): void;
}) {
  const { t } = useTranslation('common');
  const page = useRef<HTMLDivElement>(null);
  // Unset while the offer is shown; being set is what switches to the second page.
  const [connected, setConnected] = useState<{ apps: AgentChoice[]; height: number }>();
  const [isAllowing, setAllowing] = useState(false);
  const [hasFailed, setFailed] = useState(false);

  // Must stay below the hooks, as React needs them called in the same order on each render. The
  // minimum height is that of the first page, so the surroundings don't shrink when the shorter
  // one replaces it.
  if (connected)
    return (
      <div className="flex shrink-0 grow flex-col" style={{ minHeight: connected.height }}>
        <div className="my-auto">
          <Connected apps={connected.apps} />
        </div>
        <StepFooter>
          <StepButtons>
            <StepMainButton key="done" onClick={onClose}>
              {t('agentAppsIntroDone')}
            </StepMainButton>
          </StepButtons>
        </StepFooter>
      </div>
    );

  // The event is not waited for, so a slow one can't hold up the click.
  const answer = (choice: 'later' | 'allow', apps: number) =>
    void trackDesktopEvent('agent_apps_intro_answered', { where, choice, apps });
  // Clears an earlier failure first, so that a new try starts with the normal text.
  const allow = async () => {
    setFailed(false);
    setAllowing(true);
    // `allowApps` catches and logs the failure of a single app, so one that fails just isn't in
    // the result and the others go on.
    const apps = await allowApps(installedChoices(status));
    setAllowing(false);
    // Nothing is tracked in this case, and the button works again for another try.
    if (apps.length === 0) return setFailed(true);
    // Counts the apps that can use the notes now, not those asked for: with three installed and
    // two connected it sends 2.
    answer('allow', apps.length);
    // Measured before the state changes, while the ref still points at the first page. Should that
    // be gone already, 0 sets no minimum.
    setConnected({ apps, height: page.current?.offsetHeight ?? 0 });
  };
  return (
    <div ref={page} className="flex min-h-0 flex-1 flex-col">
      <AgentAppsTour className="min-h-50" />
      <AppNames />
      <StepTitle className="mt-2 text-lg">{t('agentAppsIntroTitle')}</StepTitle>
      <StepBody className="mt-1 max-w-none text-[13px]">
        {hasFailed ? <Failure status={status} /> : t('agentAppsIntroBody')}
      </StepBody>
      <StepFooter className="pt-3">
        <StepButtons>
          <Button
            variant="secondary"
            size="lg"
            onClick={() => {
              answer('later', 0);
              onClose();
            }}
          >
            {t('agentAppsIntroLater')}
          </Button>
          <StepMainButton disabled={isAllowing} onClick={() => void allow()}>
            {t('agentAppsIntroNext')}
          </StepMainButton>
        </StepButtons>
      </StepFooter>
    </div>
  );
}

/**
 * The two hints don't exclude each other; with both flags set, both appear under the general
 * message.
 */
function Failure({ status: { devBuild, temporaryLocation } }: { status: AgentConnectionsStatus }) {
  const { t } = useTranslation('common');
  return (
    <span role="alert" className="text-destructive">
      {t('agentAppsFailed')}
      {devBuild && <span className="block">{t('agentAppsDevBuild')}</span>}
      {temporaryLocation && <span className="block">{t('agentAppsTemporaryLocation')}</span>}
    </span>
  );
}

/** All apps that Orvo knows, installed or not. */
export const AppNames = () => (
  <div className="mt-2 flex shrink-0 flex-wrap justify-center gap-1.5">
    {AGENT_CHOICES.map((choice) => (
      <span
        key={choice}
        className="flex items-center gap-1.5 rounded-full border px-2 text-[11px] text-muted-foreground leading-5"
      >
        <AgentAppLogo choice={choice} className="size-3.5" />
        {AGENT_CHOICE_NAMES[choice]}
      </span>
    ))}
  </div>
);

/** Which apps can use the notes now, and what one might ask them. */
export function Connected({ apps }: { apps: readonly AgentChoice[] }) {
  const { t } = useTranslation('common');
  // Filters the full list instead of using `apps` directly, so the order is that of
  // `AGENT_CHOICES` whatever order the apps came in. The first one found is the app whose chat is
  // shown below.
  const [first, ...others] = AGENT_CHOICES.filter((choice) => apps.includes(choice));
  if (!first) return null;
  // One app is mentioned by name, several are not. The hint for `antigravity` appears on macOS
  // only, where the platform is `darwin`.
  return (
    <>
      <div className="flex justify-center -space-x-1.5" aria-hidden>
        {[first, ...others].map((choice) => (
          <span key={choice} className="grid size-9 place-items-center rounded-full border bg-card">
            <AgentAppLogo choice={choice} className="size-4" />
          </span>
        ))}
      </div>
      <StepTitle className="mt-3">{t('agentAppsIntroDoneTitle')}</StepTitle>
      <StepBody>
        {others.length === 0
          ? t('agentAppsIntroDoneOne', { app: AGENT_CHOICE_NAMES[first] })
          : t('agentAppsIntroDoneMany')}
      </StepBody>
      <TryPrompts app={first} />
      {apps.includes('claude') && <StepNote>{t('agentAppsIntroClaudeRestart')}</StepNote>}
      {apps.includes('antigravity') && bootstrap.platform === 'darwin' && (
        <StepNote>{t('agentAppsIntroAntigravityHint')}</StepNote>
      )}
    </>
  );
}
