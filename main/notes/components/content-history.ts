import { appendFile, mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { getStoragePath } from '#main/database/paths.ts';
import { mayExpireByClock } from '#main/foundation/files/expiry-clock.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { classifyAnalyticsError, trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import type { NoteContentVersion } from '#shared/notes/note-component.ts';
import {
  HISTORY_INTERVAL_MS,
  HISTORY_MAX_SNAPSHOTS,
  HISTORY_RETENTION_MS,
  HISTORY_SHRINK_THRESHOLD,
} from '../constants.ts';

/**
 * Keeps texts that a save overwrote, so that lost writing can be read back: one file for each component, one JSON
 * line for each text.
 */
interface Snapshot extends NoteContentVersion {
  noteId: string;
  type: string;
}

export interface OverwrittenComponent {
  readonly id?: string | null;
  readonly note_id: string;
  readonly component_type: string;
  readonly content_text?: string | null;
}

interface ComponentHistory {
  /** 0 until the first one of this run. */
  lastSnapshotAt: number;
  snapshotCount: number;
}

const WRITTEN_BY_USERS = new Set(['memo', 'meeting_notes', 'summary', 'slide_memo', 'slide_comment']);
/** Component ids become file names. */
const PLAIN_ID = /^[A-Za-z0-9_-]+$/;
const HISTORY_ENDING = '.jsonl';

/** By file: two accounts may hold a component of the same id. */
const histories = new Map<string, ComponentHistory>();
const sweptFolders = new Set<string>();
let hasReportedFailure = false;
let lastRecord: Promise<void> = Promise.resolve();

/**
 * `always` keeps every text of any component; otherwise only what users write, and not each of many saves in a row.
 * Never fails: the save that it goes with has already happened.
 */
export async function recordOverwrittenNoteContent(
  component: OverwrittenComponent,
  nextContentText: string | null | undefined,
  { always = false } = {},
): Promise<void> {
  const { id, note_id: noteId, component_type: type, content_text: contentText } = component;
  if (!id || !PLAIN_ID.test(id) || !contentText || contentText === nextContentText) return;
  if (!always && !WRITTEN_BY_USERS.has(type)) return;

  const file = historyFile(id);
  const shrank = contentText.length - (nextContentText?.length ?? 0) >= HISTORY_SHRINK_THRESHOLD;
  const snapshot: Snapshot = { savedAt: new Date().toISOString(), noteId, type, contentText };
  // One after the other: a text added while its file is being shortened would be lost.
  lastRecord = lastRecord.then(() => keep(file, snapshot, always || shrank)).catch(reportFailure);
  await lastRecord;
}

/** Of a part that is deleted by itself: only whole notes lie in the trash. */
export async function recordDeletedNoteContent(component: OverwrittenComponent): Promise<void> {
  if (!WRITTEN_BY_USERS.has(component.component_type)) return;
  await recordOverwrittenNoteContent(component, null, { always: true });
}

async function keep(file: string, snapshot: Snapshot, whateverTheInterval: boolean): Promise<void> {
  const history = histories.get(file) ?? { lastSnapshotAt: 0, snapshotCount: await countLines(file) };
  histories.set(file, history);
  const now = Date.parse(snapshot.savedAt);
  if (!whateverTheInterval && now - history.lastSnapshotAt < HISTORY_INTERVAL_MS) return;

  await mkdir(dirname(file), { recursive: true });
  await sweepExpired(dirname(file), now);
  // A line of its own also after one that a crash or a full disk cut off.
  await appendFile(file, `\n${JSON.stringify(snapshot)}\n`, { mode: 0o600 });
  history.lastSnapshotAt = now;
  history.snapshotCount += 1;
  if (history.snapshotCount > HISTORY_MAX_SNAPSHOTS) {
    const newest = lines(await readFile(file, 'utf8')).slice(-HISTORY_MAX_SNAPSHOTS);
    replaceFile(file, `${newest.join('\n')}\n`);
    history.snapshotCount = newest.length;
  }
}

function reportFailure(error: unknown): void {
  console.error('[NoteContentHistory] Failed to record snapshot:', error);
  if (hasReportedFailure) return;
  hasReportedFailure = true;
  trackDiagnosticEvent('note_history_write_failed', { error_kind: classifyAnalyticsError(error) });
}

/** For a component that goes to another account, under another id; `root` is the folder of all that an account stores. */
export async function copyNoteContentHistory(
  from: { root: string; id: string },
  to: { root: string; id: string },
  rewrite: (text: string) => string,
): Promise<void> {
  const text = await readIfPresent(historyFile(from.id, from.root));
  if (!text) return;
  const copy = historyFile(to.id, to.root);
  await mkdir(dirname(copy), { recursive: true });
  replaceFile(copy, rewrite(text));
}

export const removeNoteContentHistory = (root: string, id: string) =>
  rm(historyFile(id, root), { force: true });

/** Newest first. */
export async function readNoteContentHistory(componentId: string): Promise<NoteContentVersion[]> {
  if (!PLAIN_ID.test(componentId)) return [];
  const versions = lines(await readIfPresent(historyFile(componentId))).flatMap(parseLine);
  return versions.reverse();
}

function parseLine(line: string): NoteContentVersion[] {
  try {
    const { savedAt, contentText } = JSON.parse(line) as Snapshot;
    return [{ savedAt, contentText }];
  } catch {
    // A crash or a full disk may have cut it off.
    return [];
  }
}

const historyFile = (componentId: string, root = getStoragePath('')) =>
  join(root, 'note-history', componentId + HISTORY_ENDING);
const lines = (text: string) => text.split('\n').filter((line) => line.trim() !== '');

async function countLines(file: string): Promise<number> {
  return lines(await readIfPresent(file).catch(() => '')).length;
}

async function readIfPresent(file: string): Promise<string> {
  try {
    return await readFile(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}

async function sweepExpired(folder: string, now: number): Promise<void> {
  if (sweptFolders.has(folder)) return;
  sweptFolders.add(folder);
  if (!mayExpireByClock(folder, HISTORY_RETENTION_MS, now)) return;
  for (const name of await readdir(folder)) {
    if (!name.endsWith(HISTORY_ENDING)) continue;
    const file = join(folder, name);
    if (now - (await stat(file)).mtimeMs > HISTORY_RETENTION_MS) await rm(file, { force: true });
  }
}
