/*
 * Looks once for installed AI apps and either shows the offer or ends the step. Until the status
 * is there it renders nothing.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { AgentConnectionsStatus } from '#bridge/contract/agent-connections.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { answerInTime } from '../answer-in-time.ts';
import { AgentAppsIntroPages } from './agent-apps-intro-pages.tsx';
import { installedChoices } from './allow-apps.ts';

/** Offers to let the installed AI apps use the notes; without any the step is over at once. */
export function AgentConnectStep({ onComplete }: { onComplete(): void }) {
  const [status, setStatus] = useState<AgentConnectionsStatus>();
  // Only the setter is used; whether the intro was seen before doesn't matter here.
  const [, setIntroSeen] = useSettingsStorage('settings', 'agentAppsIntroSeen', true);
  // An effect event sees the latest `onComplete` without making the effect run again when that
  // changes.
  const look = useEffectEvent(async () => {
    try {
      const found = await answerInTime(api.agentConnections.getStatus());
      const apps = installedChoices(found).length;
      // Returns before the intro is marked as seen, since nothing was shown.
      if (apps === 0) return onComplete();
      setStatus(found);
      setIntroSeen(true);
      void trackDesktopEvent('agent_apps_intro_shown', { where: 'onboarding', apps });
    } catch (error) {
      // An error or a timeout ends the step too, so onboarding can't get stuck here.
      console.error('[AgentConnectStep] Failed to read the AI apps:', error);
      onComplete();
    }
  });
  useEffect(() => void look(), []);
  return status && <AgentAppsIntroPages status={status} where="onboarding" onClose={() => onComplete()} />;
}
