import { randomUUID } from 'node:crypto';
import { setImmediate as letOthersWork } from 'node:timers/promises';
import { runForNoPage } from '#bridge/server/events.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { deleteCodexThreads } from '#main/models/codex/thread-removal.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { Emitter } from '#shared/emitter.ts';
import type { WikiActivityEvent, WikiIngestionRequest, WikiProgress } from '#shared/wiki/records.ts';
import type { WikiActivity } from '../agent/activity.ts';
import { saveWikiModelChoice } from '../model-choice.ts';
import { removeRestOfSharedWiki } from '../pages/shared-wiki.ts';
import { purgeWikiFiles } from '../pages/wiki-files.ts';
import { BuildRun } from './build-run.ts';
import {
  forgetBuild,
  readJob,
  toProgress,
  type WikiIngestionJob,
  writeJob,
  writeJobIfPossible,
} from './job-store.ts';
import { readQueue } from './note-sources.ts';

/**
 * Builds the wikis of all accounts, one after the other. A build may take hours. It doesn't keep its account's notes open:
 * whoever closes them ends it first, and it goes on when they are back.
 */

interface Build {
  readonly run: BuildRun;
  readonly life: AbortController;
  readonly ended: Promise<void>;
}

interface WikiBuildEvents {
  progress: { accountId: string | null; progress: WikiProgress };
  activity: { accountId: string | null; activity: WikiActivityEvent };
  /** The agent has changed pages. */
  changed: { accountId: string | null };
}

export const wikiBuilds = new Emitter<WikiBuildEvents>();

/** Those that run or wait, by account. */
const builds = new Map<string | null, Build>();
let last: Promise<void> = Promise.resolve();

const ownerId = () => getAccountOperationContext()?.accountId ?? null;

export const isBuildingWiki = (): boolean => builds.has(ownerId());

export const getWikiProgress = (): WikiProgress => progressOf(ownerId());

const progressOf = (accountId: string | null) =>
  toProgress(builds.get(accountId)?.run.job ?? readJob(accountId));

const tellProgress = (accountId: string | null) =>
  wikiBuilds.emit('progress', { accountId, progress: progressOf(accountId) });

function tellActivity(accountId: string | null, activity: WikiActivity): void {
  const made = { id: randomUUID(), timestamp: new Date().toISOString() };
  wikiBuilds.emit('activity', { accountId, activity: { ...made, ...activity } });
}

/** Over all notes. While a build runs, that one goes on. */
export async function startWikiBuild(
  { modelId, effort, fastMode }: WikiIngestionRequest,
  trigger: WikiIngestionJob['trigger'] = 'manual',
): Promise<WikiProgress> {
  const accountId = ownerId();
  const queuedNoteIds = await readQueue();
  await letOthersWork();
  if (builds.has(accountId)) return progressOf(accountId);
  const replaced = readJob(accountId)?.threadId;
  if (replaced) void deleteCodexThreads([replaced]);
  const now = new Date().toISOString();
  const job: WikiIngestionJob = {
    id: randomUUID(),
    accountId,
    trigger,
    state: 'running',
    error: null,
    modelId,
    effort,
    fastMode,
    threadId: null,
    queuedNoteIds,
    completedNoteIds: [],
    skippedNoteIds: [],
    failedNotes: [],
    batch: null,
    processedDurationsMs: [],
    activeNoteId: null,
    activeNoteTitle: null,
    startedAt: now,
    updatedAt: now,
  };
  saveWikiModelChoice({ modelId, effort, fastMode });
  // On a full disk the user is told by a build that fails. One that begins by itself does so later.
  if (trigger === 'manual') writeJobIfPossible(job);
  else writeJob(job);
  launch(job);
  return progressOf(accountId);
}

/** Stops the account's build; it can go on later. */
export async function pauseWikiBuild(): Promise<WikiProgress> {
  const accountId = ownerId();
  await endBuild(accountId);
  const job = readJob(accountId);
  if (job?.state === 'running' || job?.state === 'resuming') {
    writeJobIfPossible({ ...job, state: 'paused', activeNoteId: null, activeNoteTitle: null });
    tellProgress(accountId);
  }
  return progressOf(accountId);
}

/** Goes on with a build that has not come to its end, with another model if one is given. */
export async function resumeWikiBuild(choice?: WikiIngestionRequest): Promise<WikiProgress> {
  const accountId = ownerId();
  const job = readJob(accountId);
  if (builds.has(accountId) || !job || job.state === 'completed') return progressOf(accountId);
  if (choice) {
    const { modelId, effort, fastMode } = choice;
    saveWikiModelChoice(choice);
    Object.assign(job, { modelId, effort, fastMode });
  }
  Object.assign(job, { state: 'resuming', error: null, activeNoteId: null, activeNoteTitle: null });
  writeJobIfPossible(job);
  launch(job);
  tellProgress(accountId);
  return progressOf(accountId);
}

/** After a start of the program, or when the account is back: what was running then goes on. */
export async function resumeLeftWikiBuild(): Promise<void> {
  const job = readJob(ownerId());
  if (job?.state !== 'running' && job?.state !== 'resuming') return;
  // The user has chosen another model since, and may not want to pay for this one.
  if (settingsStorage.get('wiki', 'selectedModelId') === job.modelId) await resumeWikiBuild();
  else await pauseWikiBuild();
}

/** Deletes the account's wiki with all that is known of it. */
export async function purgeWiki(): Promise<WikiProgress> {
  const accountId = ownerId();
  await endBuild(accountId);
  const threadId = readJob(accountId)?.threadId;
  await purgeWikiFiles();
  await removeRestOfSharedWiki();
  forgetBuild(accountId);
  if (threadId) await deleteCodexThreads([threadId]);
  tellProgress(accountId);
  return progressOf(accountId);
}

/** Its job stays as one that runs. */
export async function endBuild(accountId: string | null): Promise<void> {
  const build = builds.get(accountId);
  build?.life.abort();
  await build?.ended;
}

export const endAllBuilds = () => Promise.all([...builds.keys()].map(endBuild));

export async function removeBuildOf(accountId: string): Promise<void> {
  const threadId = readJob(accountId)?.threadId;
  forgetBuild(accountId);
  if (threadId) await deleteCodexThreads([threadId]);
}

function launch(job: WikiIngestionJob): void {
  const { accountId } = job;
  const life = new AbortController();
  const events = {
    progress: () => tellProgress(accountId),
    activity: (activity: WikiActivity) => tellActivity(accountId, activity),
    changed: () => wikiBuilds.emit('changed', { accountId }),
  };
  const run = new BuildRun(job, events, life.signal);
  const over = Promise.withResolvers<void>();
  const build: Build = { run, life, ended: over.promise };
  builds.set(accountId, build);
  // One that still waits for its turn ends at once.
  const leaveQueue = () => {
    builds.delete(accountId);
    over.resolve();
  };
  life.signal.addEventListener('abort', leaveQueue);
  last = runForNoPage(() =>
    last.then(async () => {
      life.signal.removeEventListener('abort', leaveQueue);
      if (!life.signal.aborted) await finish(build);
      over.resolve();
    }),
  );
}

async function finish({ run, life }: Build): Promise<void> {
  const { job } = run;
  const { accountId } = job;
  try {
    await run.work();
  } catch (error) {
    if (!life.signal.aborted) {
      const message = error instanceof Error ? error.message : String(error);
      console.error('[WikiIngestion] A build has ended early:', error);
      Object.assign(job, { state: 'failed', error: message, activeNoteId: null, activeNoteTitle: null });
      writeJobIfPossible(job);
      tellActivity(accountId, {
        kind: 'error',
        status: 'error',
        title: 'Wiki ingestion failed',
        body: message,
      });
    }
  } finally {
    builds.delete(accountId);
  }
  if (life.signal.aborted) return;
  tellProgress(accountId);
  if (job.state !== 'paused') trackFinishedBuild(job);
}

function trackFinishedBuild(job: WikiIngestionJob): void {
  const { completed, failed, skipped } = toProgress(job);
  const hasFailed = job.state === 'failed' || failed > 0;
  const outcome = hasFailed
    ? completed > 0
      ? 'partial'
      : 'failed'
    : completed > 0
      ? 'success'
      : 'no_changes';
  trackEvent('wiki_ingestion_finished', {
    trigger: job.trigger,
    outcome,
    completed_note_count: completed,
    failed_note_count: failed,
    skipped_note_count: skipped,
    storage_scope: job.accountId === null ? 'device' : 'account',
  });
}
