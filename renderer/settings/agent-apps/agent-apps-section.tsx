/*
 * Lists the AI apps with a switch for each that is installed. One query brings the whole status,
 * and each change of a switch is answered with a whole new status, which replaces the cached one
 * without another read. The rows get that status besides their own app, because the note in a row
 * can depend on the other apps and on how Orvo itself is running. `useRowNote` reduces all this to
 * at most one note per row.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import type { AgentConnection, AgentConnectionsStatus } from '#bridge/contract/agent-connections.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Switch } from '#renderer/kit/switch.tsx';
import { AGENT_CHOICE_NAMES, type AgentChoice } from '#shared/agent-apps.ts';
import { AgentAppLogo } from './agent-app-logo.tsx';
import { OtherAppsDialog } from './other-apps-dialog.tsx';
import { relativeTime } from './relative-time.ts';

/**
 * The query and the write after a change must use the same key, or the answer would never reach
 * the list.
 */
const CONNECTIONS = ['agentConnections'];

/** Which AI apps on this computer may use the user's notes. */
export function AgentAppsSection() {
  const { t } = useTranslation('common');
  const [isOtherOpen, setOtherOpen] = useState(false);
  const { data: status } = useQuery({
    queryKey: CONNECTIONS,
    queryFn: () => api.agentConnections.getStatus(),
    staleTime: 0,
    gcTime: 0,
    meta: { failure: '[Settings] Could not tell which AI apps there are:' },
  });
  // Runs also while the device is offline, when the query library would otherwise hold the change
  // back until the network returns.
  const { mutate: setAllowed } = useMutation({
    networkMode: 'always',
    mutationFn: ({ choice, isAllowed }: { choice: AgentChoice; isAllowed: boolean }) =>
      api.agentConnections.setAllowed(choice, isAllowed),
    // The switches show what is in the cache, so one moves only when the answer is here. After a
    // failure it stays as it was.
    onSuccess: (answer) => reads.setQueryData(CONNECTIONS, answer),
    onError: (error) => console.error('[Settings] An AI app could not be allowed or refused:', error),
  });
  // Holds while the first read runs and also when it has failed, so the section is then empty.
  if (!status) return null;
  // One warning at most: if both flags are set, the text for the development build wins.
  return (
    <div className="grid grid-cols-1 justify-items-start gap-3 text-sm">
      <p className="text-muted-foreground">{t('agentAppsIntro')}</p>
      {(status.devBuild || status.temporaryLocation) && (
        <p className="text-warning">
          {t(status.devBuild ? 'agentAppsDevBuild' : 'agentAppsTemporaryLocation')}
        </p>
      )}
      <ul className="w-full divide-y border-y">
        {status.apps.map((app) => (
          <AppRow
            key={app.choice}
            app={app}
            status={status}
            onAllowedChange={(isAllowed) => setAllowed({ choice: app.choice, isAllowed })}
          />
        ))}
      </ul>
      <Button variant="link" size="sm" className="has-[>svg]:px-0" onClick={() => setOtherOpen(true)}>
        {t('agentAppsOtherTitle')}
        <ChevronRight aria-hidden />
      </Button>
      <OtherAppsDialog open={isOtherOpen} onOpenChange={setOtherOpen} server={status.mcpServer} />
    </div>
  );
}

/**
 * An app that isn't installed keeps its row, but dimmed and without a switch. The middle part is
 * rendered even when there is no note, since it fills the space that pushes the switch to the end.
 */
function AppRow({
  app,
  status,
  onAllowedChange,
}: {
  app: AgentConnection;
  status: AgentConnectionsStatus;
  onAllowedChange: (isAllowed: boolean) => void;
}) {
  const { t } = useTranslation('common');
  const { choice, installed, allowed } = app;
  const note = useRowNote(app, status);
  const name = AGENT_CHOICE_NAMES[choice];
  // On macOS only, this one app's name carries a hint as its tooltip.
  const asksThere = choice === 'antigravity' && bootstrap.platform === 'darwin';
  return (
    <li className="flex h-11 items-center gap-3">
      <span className={cn(!installed && 'opacity-50')}>
        <AgentAppLogo choice={choice} />
      </span>
      <span
        className={cn('shrink-0 font-medium', !installed && 'text-muted-foreground')}
        title={asksThere ? t('agentAppsAntigravityHint') : undefined}
      >
        {name}
      </span>
      <span
        title={note?.detail}
        className={cn(
          'min-w-0 flex-1 truncate text-xs',
          note?.isError ? 'text-destructive' : 'text-muted-foreground',
        )}
      >
        {note?.text}
      </span>
      {installed && <Switch aria-label={name} checked={allowed} onCheckedChange={onAllowedChange} />}
    </li>
  );
}

/** They find the skill that Orvo writes for whichever app is allowed, but must ask before they use it. */
const READS_SHARED_SKILL: ReadonlySet<AgentChoice> = new Set(['codex', 'cursor']);

/**
 * Goes from the most basic obstacle to the least: not installed, not allowed, not connected, and
 * last the time of use. The first that applies decides, and null leaves the row without a note.
 */
function useRowNote(
  { choice, installed, allowed, connected, lastUsed }: AgentConnection,
  { apps, devBuild, temporaryLocation }: AgentConnectionsStatus,
): { text: string; detail?: string; isError?: boolean } | null {
  const { t } = useTranslation('common');
  const { currentLanguage } = useLanguage();
  if (!installed) return { text: t('agentAppsNotInstalled') };
  if (!allowed) {
    // This app is itself not allowed here, so `some` can only find others. With `cursor` off and
    // another app on, the note appears; with all of them off, there is none.
    const findsSkill = READS_SHARED_SKILL.has(choice) && apps.some((other) => other.allowed);
    return findsSkill ? { text: t('agentAppsAsksEachTime') } : null;
  }
  if (!connected) {
    // Said once for all of them.
    if (devBuild || temporaryLocation) return null;
    // The row has room for a short text only, so the explanation goes into the tooltip. `isError`
    // gives the text its warning colour.
    return { text: t('agentAppsFailed'), detail: t('agentAppsNotConnected'), isError: true };
  }
  // An app that is allowed and connected but has not been used yet has no note.
  return lastUsed ? { text: t('agentAppsUsed', { time: relativeTime(lastUsed.at, currentLanguage) }) } : null;
}
