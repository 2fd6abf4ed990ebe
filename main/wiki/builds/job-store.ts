import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type {
  WikiBuildState,
  WikiFailedNote,
  WikiIngestionRequest,
  WikiProgress,
} from '#shared/wiki/records.ts';

/** One build of an account's wiki, kept so that it can go on after whatever has ended it. */
export interface WikiIngestionJob extends WikiIngestionRequest {
  id: string;
  /** Null for the signed-out device. */
  accountId: string | null;
  trigger: 'manual' | 'automatic';
  state: WikiBuildState;
  error: string | null;
  threadId: string | null;
  /** Every note that there was at the start, in the order of the work. */
  queuedNoteIds: string[];
  completedNoteIds: string[];
  skippedNoteIds: string[];
  failedNotes: WikiFailedNote[];
  /** The notes that the agent works on, and how far it is: a page that it has written needn't be written again. */
  batch: { noteIds: string[]; hash: string; sentParts: number; hasWritten: boolean } | null;
  processedDurationsMs: number[];
  activeNoteId: string | null;
  activeNoteTitle: string | null;
  startedAt: string;
  updatedAt: string;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    /** By account: the job under "job:…", and what the wiki has of each note under "notes:…". */
    wikiBuilds: Record<string, unknown>;
  }
}

/** Apart from the wiki's other settings: windows would get all of it with each step. */
export const WIKI_BUILDS: NamespaceOptions<'wikiBuilds'> = {
  name: 'wikiBuilds',
  isCoreOnly: true,
  defaults: {},
};

/** A dot would lead into the value of another key. */
const keyOf = (kind: 'job' | 'notes', accountId: string | null) =>
  `${kind}:${(accountId ?? '').replaceAll('.', '%2E')}`;

/** Jobs that the disk had no room for; they count until it has. */
const unsaved = new Map<string, WikiIngestionJob>();

export function readJob(accountId: string | null): WikiIngestionJob | undefined {
  const key = keyOf('job', accountId);
  const job = unsaved.get(key) ?? settingsStorage.get('wikiBuilds', key);
  return isPlainObject(job) && Array.isArray(job.queuedNoteIds)
    ? structuredClone(job as unknown as WikiIngestionJob)
    : undefined;
}

export function writeJob(job: WikiIngestionJob): void {
  const key = keyOf('job', job.accountId);
  job.updatedAt = new Date().toISOString();
  settingsStorage.set('wikiBuilds', key, job);
  unsaved.delete(key);
}

/** For how a build has ended: that is known even if it can't be stored. */
export function writeJobIfPossible(job: WikiIngestionJob): void {
  try {
    writeJob(job);
  } catch (error) {
    console.error('[WikiIngestion] The end of a build could not be stored:', error);
    unsaved.set(keyOf('job', job.accountId), structuredClone(job));
  }
}

/** What the wiki has of each note: a hash of its text, and one of its rows, which is quicker to compare. */
export type IngestedNotes = Record<string, { text: string; rows: string }>;

export const readIngestedNotes = (accountId: string | null): IngestedNotes =>
  (settingsStorage.get('wikiBuilds', keyOf('notes', accountId)) ?? {}) as IngestedNotes;

export const writeIngestedNotes = (accountId: string | null, notes: IngestedNotes): boolean =>
  settingsStorage.set('wikiBuilds', keyOf('notes', accountId), notes);

/** The next build begins with nothing. */
export function forgetBuild(accountId: string | null): void {
  unsaved.delete(keyOf('job', accountId));
  settingsStorage.delete('wikiBuilds', keyOf('job', accountId));
  settingsStorage.delete('wikiBuilds', keyOf('notes', accountId));
}

export function toProgress(job: WikiIngestionJob | undefined): WikiProgress {
  const total = job?.queuedNoteIds.length ?? 0;
  const completed = job?.completedNoteIds.length ?? 0;
  const skipped = job?.skippedNoteIds.length ?? 0;
  const failures = [...(job?.failedNotes ?? [])];
  const processed = completed + skipped + failures.length;
  return {
    state: job?.state ?? 'idle',
    total,
    completed,
    skipped,
    failed: failures.length,
    processed,
    failures,
    error: job?.error ?? null,
    activeNoteId: job?.activeNoteId ?? null,
    activeNoteTitle: job?.activeNoteTitle ?? null,
    etaMs: calculateEta(job?.processedDurationsMs ?? [], total - processed),
  };
}

function calculateEta(durations: readonly number[], left: number): number | null {
  if (durations.length < 3) return null;
  const sum = durations.reduce((total, duration) => total + duration, 0);
  return Math.round((sum / durations.length) * Math.max(left, 0));
}
