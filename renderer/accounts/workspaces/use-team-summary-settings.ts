import { useState } from 'react';
import type { TeamSummarySettingsOperation } from '#bridge/contract/workspaces.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { parseTeamSummarySettings, type TeamSummarySettings } from '#shared/notes/team-summary-settings.ts';

interface SharedSettings {
  id: string;
  /** As sync has brought them. */
  summary_settings: string | null;
}

interface Answered {
  readonly accountId: string;
  readonly id: string;
  /** What stood there when the change was sent. */
  readonly synced: string | null;
  readonly settings: TeamSummarySettings;
}

/**
 * How the summaries of a workspace are written. An answer of the cloud shows at once, and until sync brings something newer
 * than what was there before.
 */
export function useTeamSummarySettings(accountId: string, { id, summary_settings: synced }: SharedSettings) {
  const [answered, setAnswered] = useState<Answered | null>(null);
  const isCurrent = answered?.accountId === accountId && answered.id === id && answered.synced === synced;
  return {
    settings: isCurrent ? answered.settings : parseTeamSummarySettings(synced),
    /** Fails with the cloud's code. */
    async change(operation: TeamSummarySettingsOperation): Promise<void> {
      const settings = await getAccountDataApi(accountId).workspaces.updateSummarySettings(id, operation);
      setAnswered({ accountId, id, synced, settings });
    },
  };
}
