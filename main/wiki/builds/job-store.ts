import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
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

/** What the wiki has of each note: a hash of its text, and one of its rows, which is quicker to compare. */
export type IngestedNotes = Record<string, { text: string; rows: string }>;

/**
 * In files of their own: a library of many notes makes them large, and a build writes the job after each step. The device's
 * own have no name.
 */
const fileOf = (kind: 'job' | 'notes', accountId: string | null) =>
  path.join(userDataPath(), 'wiki-builds', `${kind}-${encodeURIComponent(accountId ?? '')}.json`);

/** The jobs as they are stored, or would be if the disk had room for them. */
const jobs = new Map<string, string>();
const notes = new Map<string, IngestedNotes>();

export function readJob(accountId: string | null): WikiIngestionJob | undefined {
  const file = fileOf('job', accountId);
  const text = jobs.get(file) ?? readIfExists(file);
  if (text === undefined) return undefined;
  jobs.set(file, text);
  const job = parse(text, file);
  return Array.isArray(job?.queuedNoteIds) ? (job as unknown as WikiIngestionJob) : undefined;
}

export function writeJob(job: WikiIngestionJob): void {
  job.updatedAt = new Date().toISOString();
  const file = fileOf('job', job.accountId);
  const text = JSON.stringify(job);
  write(file, text);
  jobs.set(file, text);
}

/** For how a build has ended: that is known even if it can't be stored. */
export function writeJobIfPossible(job: WikiIngestionJob): void {
  try {
    writeJob(job);
  } catch (error) {
    console.error('[WikiIngestion] The state of a build could not be stored:', error);
    jobs.set(fileOf('job', job.accountId), JSON.stringify(job));
  }
}

/** The one record of them; whoever changes it writes it. */
export function readIngestedNotes(accountId: string | null): IngestedNotes {
  const file = fileOf('notes', accountId);
  const known = notes.get(file) ?? (parse(readIfExists(file) ?? '{}', file) as IngestedNotes | undefined);
  const ingested = known ?? {};
  notes.set(file, ingested);
  return ingested;
}

export function writeIngestedNotes(accountId: string | null, ingested: IngestedNotes): void {
  const file = fileOf('notes', accountId);
  notes.set(file, ingested);
  write(file, JSON.stringify(ingested));
}

/** The next build begins with nothing. */
export function forgetBuild(accountId: string | null): void {
  for (const file of [fileOf('job', accountId), fileOf('notes', accountId)]) {
    rmSync(file, { force: true });
    jobs.delete(file);
    notes.delete(file);
  }
}

function write(file: string, text: string): void {
  mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
  replaceFile(file, text);
}

function readIfExists(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    return undefined;
  }
}

/** A damaged one costs a build of notes that are in the wiki already. */
function parse(text: string, file: string): Record<string, unknown> | undefined {
  try {
    const value = JSON.parse(text);
    if (isPlainObject(value)) return value;
  } catch {}
  console.error(`[WikiIngestion] ${file} is damaged`);
  return undefined;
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
