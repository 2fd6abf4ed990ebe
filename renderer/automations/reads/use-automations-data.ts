import { useQuery } from '@tanstack/react-query';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { changeAnswer } from '#renderer/foundation/reads/reads.ts';
import type { ShownBuilderDraft } from '#shared/automations/builder.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import type { McpService } from '#shared/automations/services.ts';
import { automationsRead, builderChatsRead, connectedServicesRead, runsRead } from './automation-reads.ts';

const NO_AUTOMATIONS: readonly Automation[] = [];
const NO_RUNS: readonly AutomationRun[] = [];
const NO_CHATS: readonly ShownBuilderDraft[] = [];

export interface AutomationsData {
  automations: readonly Automation[];
  /** The latest first. */
  runs: readonly AutomationRun[];
  /** Undefined until the services have answered, which can take a while. */
  connected: readonly McpService[] | undefined;
  /** Conversations about automations that aren't saved yet. */
  drafts: readonly ShownBuilderDraft[];
  /** The conversation in which a saved one was made, or changed last. */
  chatOf(automationId: string): ShownBuilderDraft | undefined;
  isLoaded: boolean;
  toggle(automation: Automation, enabled: boolean): Promise<void>;
}

/** The automations of the account on screen, and what became of them. */
export function useAutomationsData(): AutomationsData {
  const accountId = useAccountId();
  const client = useAccountDataApi();
  const { data: automations } = useQuery(automationsRead(accountId));
  const { data: runs } = useQuery(runsRead(accountId));
  const { data: chats = NO_CHATS, isSuccess: hasChats } = useQuery(builderChatsRead(accountId));
  const { data: connected } = useQuery(connectedServicesRead(accountId));
  return {
    automations: automations ?? NO_AUTOMATIONS,
    runs: runs ?? NO_RUNS,
    connected,
    drafts: chats.filter(({ automationId }) => !automationId),
    chatOf: (id) => chats.find(({ automationId }) => automationId === id),
    isLoaded: automations !== undefined && runs !== undefined && hasChats,
    async toggle(automation, enabled) {
      try {
        const saved = await client.automations.save({ ...automation, enabled });
        changeAnswer(automationsRead(accountId), (held) =>
          held.map((one) => (one.id === saved.id ? saved : one)),
        );
      } catch (error) {
        console.error(`Turning an automation ${enabled ? 'on' : 'off'} failed:`, error);
      }
    },
  };
}
