/*
 * Opens a dialog about the installed AI apps when it has not been seen, nothing blocks it and the
 * shortcut card has no claim on this launch. The status of the apps is read only then, and it
 * decides between opening, marking the offer as seen without showing it, and leaving it for
 * another time. The status that was found also keeps the dialog open until it is cleared.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { AgentConnectionsStatus } from '#bridge/contract/agent-connections.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { useCanHearShortcuts } from '#renderer/settings/shortcuts/shortcut-trouble.tsx';
import { AgentAppsIntroPages } from '../agents/agent-apps-intro-pages.tsx';
import { installedChoices } from '../agents/allow-apps.ts';
import { useOpening } from './use-opening.ts';

const AGENT_INTRO_SHOW_DELAY_MS = 4000;

/** Offers once to let the installed AI apps use the notes. */
export function AgentAppsIntroDialog({ blocked }: { blocked: boolean }) {
  const { t } = useTranslation('common');
  const [status, setStatus] = useState<AgentConnectionsStatus>();
  // The default of true keeps the dialog closed until the stored value is known.
  const [isSeen, setSeen] = useSettingsStorage('settings', 'agentAppsIntroSeen', true);
  const hasShortcutCard = useShortcutCardThisLaunch();

  useOpening(
    !status && !isSeen && hasShortcutCard === false && !blocked,
    AGENT_INTRO_SHOW_DELAY_MS,
    async (isOver) => {
      try {
        const found = await api.agentConnections.getStatus();
        // The world may have changed during the request, so a late answer neither opens the dialog
        // nor marks it as seen.
        if (isOver()) return;
        // Somebody who has already allowed an app needs no offer, so it is settled without being
        // shown.
        if (found.apps.some(({ allowed }) => allowed)) return setSeen(true);
        const apps = installedChoices(found).length;
        // They may be installed later.
        if (apps === 0) return;
        // Marked on showing, not on answering: closing the dialog unanswered does not bring it
        // back.
        setSeen(true);
        setStatus(found);
        void trackDesktopEvent('agent_apps_intro_shown', { where: 'dialog', apps });
      } catch (error) {
        // The offer is not marked as seen, so a failed read does not use it up.
        console.error('[AgentAppsIntro] Failed to read the AI apps:', error);
      }
    },
  );

  const close = () => setStatus(undefined);
  return (
    <Dialog open={status !== undefined} onOpenChange={(isOpen) => !isOpen && close()}>
      <DialogContent
        aria-describedby={undefined}
        showCloseButton={false}
        className="flex max-w-[560px] flex-col gap-0 rounded-2xl p-5"
      >
        <DialogTitle className="sr-only">{t('agentAppsIntroTitle')}</DialogTitle>
        {status && <AgentAppsIntroPages status={status} where="dialog" onClose={close} />}
      </DialogContent>
    </Dialog>
  );
}

/** One card a launch is enough, and that of the shortcut comes first. Undefined until it is known. */
function useShortcutCardThisLaunch(): boolean | undefined {
  const [isSeen, , , isLoading] = useSettingsStorage('settings', 'recordingShortcutIntroSeen', true);
  const canHearShortcuts = useCanHearShortcuts();
  const [answer, setAnswer] = useState<boolean>();
  useEffect(() => {
    // While loading, the seen flag is only its default of true and would wrongly give the answer
    // no.
    if (isLoading || canHearShortcuts === undefined) return;
    // The first answer stays. The shortcut card marks itself as seen when it opens, which would
    // otherwise turn a yes into a no and let the second dialog follow in the same launch.
    setAnswer((first) => first ?? (!isSeen && canHearShortcuts));
  }, [isLoading, isSeen, canHearShortcuts]);
  return answer;
}
