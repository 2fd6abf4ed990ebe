import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import type { WikiModelInfo, WikiStatus } from '#bridge/contract/wiki.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, keepAnswer } from '#renderer/foundation/reads/reads.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import type { WikiIngestionRequest, WikiProgress } from '#shared/wiki/records.ts';
import { isWikiUpdating, useWikiProgress } from '../wiki-reads.ts';

const OFF = { enabled: false, cwd: '', fullAccess: false };

/** With what a model writes unless the user chooses otherwise. */
export function defaultChoice({
  id,
  defaultReasoningEffort,
  supportedReasoningEfforts,
}: WikiModelInfo): WikiIngestionRequest {
  const effort = defaultReasoningEffort ?? supportedReasoningEfforts[0]?.id ?? null;
  return { modelId: id, effort, fastMode: false };
}

export const hasFastMode = (model: WikiModelInfo | undefined): boolean =>
  model?.serviceTiers.some(({ id }) => id === 'priority') ?? false;

/** As the last build was begun, as far as the model still knows it. */
export function savedChoice(status: WikiStatus): WikiIngestionRequest | undefined {
  const model = status.models.find(({ id }) => id === status.selectedModelId);
  if (!model) return undefined;
  const choice = defaultChoice(model);
  const isKnown = model.supportedReasoningEfforts.some(({ id }) => id === status.selectedEffort);
  return {
    ...choice,
    effort: isKnown ? status.selectedEffort : choice.effort,
    fastMode: status.selectedFastMode && hasFastMode(model),
  };
}

/** Whether the wiki can be built, with what, and what can be done about it now. */
export function useWikiBuild() {
  const accountId = useAccountId();
  const { wiki } = useAccountDataApi();
  const { replace } = useNavigation();
  const progress = useWikiProgress();
  const read = accountRead(accountId, {
    key: ['wiki status'],
    tables: [],
    read: (client) => client.wiki.getStatus(),
  });
  const { data: status, refetch } = useQuery({ ...read, refetchOnMount: 'always' });
  const [chosen, choose] = useState<WikiIngestionRequest>();

  // A build may have ended because of the model or the sign-in, and the settings switch Codex on.
  const isUpdating = isWikiUpdating(progress);
  const isPaused = progress?.state === 'paused';
  const [codex] = useSettingsStorage('settings', 'codex', OFF);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever one of them has changed
  useEffect(() => void refetch(), [isUpdating, codex?.enabled, refetch]);
  useEffect(() => {
    if (isPaused) choose(undefined);
  }, [isPaused]);

  const isOffered = status?.models.some(({ id }) => id === chosen?.modelId);
  const choice = (isOffered ? chosen : undefined) ?? (status && savedChoice(status));
  const isReady = Boolean(
    status?.codex.enabled && status.codex.installed && status.codex.subscriptionAuthenticated,
  );
  const canGoOn = progress?.state === 'paused' || progress?.state === 'failed';
  const run = async (call: Promise<WikiProgress>) => {
    // What goes wrong in the build itself is told by its progress.
    await call.catch((error) => console.error('[Wiki] The build could not be changed:', error));
  };
  const begin = (build: (choice: WikiIngestionRequest) => Promise<WikiProgress>) => {
    if (!choice) return;
    // Else the first page would take the place of what the user is watching.
    replace({ section: 'wiki', panel: 'build' });
    void run(build(choice));
  };
  return {
    status,
    progress,
    choice,
    choose,
    isReady,
    isUpdating,
    canStart: isReady && choice !== undefined && !isUpdating && !canGoOn,
    canResume: isReady && choice !== undefined && canGoOn,
    start: () => begin(wiki.startIngestion),
    resume: () => begin(wiki.resumeIngestion),
    stop: () => run(wiki.cancelIngestion()),
    async refresh() {
      try {
        keepAnswer(read, await wiki.getStatus(true));
      } catch (error) {
        console.error('[Wiki] Codex could not be asked:', error);
      }
    },
  };
}

export type WikiBuild = ReturnType<typeof useWikiBuild>;
