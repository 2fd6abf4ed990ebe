import type { OpenAccounts } from '#main/foundation/room.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getCodexStatus, isCodexEnabled } from '#main/models/codex/status.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { Stop } from '#shared/emitter.ts';
import { startWikiBuild } from '../builds/builds.ts';
import { readJob, type WikiIngestionJob } from '../builds/job-store.ts';
import { CHECK_INTERVAL_MS, LONGEST_WAIT_MS, QUIET_PERIOD_MS } from '../constants.ts';
import { reconcileWikiModelSelection, selectedWikiEffort } from '../model-choice.ts';
import { getWikiRootPath, hasWikiPages } from '../pages/wiki-files.ts';
import { isWikiBusy } from '../questions/questions.ts';
import { listWikiModels } from '../status.ts';

/** Takes into the wiki on screen what has changed in the notes, once the user has let them rest. */
export function keepWikiCurrent(accounts: OpenAccounts): Stop {
  let isChecking = false;
  const check = async () => {
    if (isChecking) return;
    isChecking = true;
    try {
      await accounts.runSelected(async () => {
        await observeWiki(accounts.selectedUserId);
        await buildIfNeeded(accounts.selectedUserId);
      });
    } catch (error) {
      console.error('[WikiAutoIngest] Check failed:', error);
    } finally {
      isChecking = false;
    }
  };
  const timer = setInterval(check, CHECK_INTERVAL_MS);
  return () => clearInterval(timer);
}

export async function buildIfNeeded(accountId: string | null, now = Date.now()): Promise<void> {
  const job = readJob(accountId);
  // The user starts the first build, and goes on with one that has stopped.
  if (job?.state !== 'completed' || isWikiBusy() || !isCodexEnabled()) return;
  const { lectureNotes } = DatabaseService.getInstance();
  if (!isBuildDue(job, await lectureNotes.getLatestContentChangeAt(), now)) return;
  const { installed, subscriptionAuthenticated } = await getCodexStatus();
  if (!installed || !subscriptionAuthenticated) return;
  const { selectedModelId: modelId } = reconcileWikiModelSelection(await listWikiModels());
  if (!modelId) return;
  const fastMode = settingsStorage.get('wiki', 'selectedFastMode');
  await startWikiBuild({ modelId, effort: selectedWikiEffort(), fastMode }, 'automatic');
}

/** What was written while the last build ran may not be in it. */
export function isBuildDue(
  { startedAt }: Pick<WikiIngestionJob, 'startedAt'>,
  latestChangeAt: string | null,
  now: number,
): boolean {
  const changedAt = Date.parse(latestChangeAt ?? '');
  // Notes know the second of their change alone.
  const builtAt = Math.floor((Date.parse(startedAt) || 0) / 1000) * 1000;
  return changedAt >= builtAt && (now - changedAt >= QUIET_PERIOD_MS || now - builtAt >= LONGEST_WAIT_MS);
}

/** By wiki, the day on which it was last told whether it has pages. */
const observed = new Map<string, string>();

async function observeWiki(accountId: string | null): Promise<void> {
  const today = new Date().toISOString().slice(0, 10);
  const root = getWikiRootPath();
  if (observed.get(root) === today) return;
  trackEvent('wiki_state_observed', {
    has_pages: await hasWikiPages(),
    storage_scope: accountId === null ? 'device' : 'account',
  });
  observed.set(root, today);
}
