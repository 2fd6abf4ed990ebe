import type { DataStore } from '#main/database/store/data-store.ts';
import { sql, write } from '#main/database/store/sql.ts';
import { captureErrorOncePerWindow } from '#main/telemetry/error-reports.ts';
import {
  FILE_CUT_RETRY_MAX_MS,
  FILE_RETRY_GROWTH,
  FILE_RETRY_MAX_MS,
  FILE_RETRY_MS,
  NO_ROOM_RETRY_MS,
  UNKNOWN_FILE_RETRY_MS,
} from '../constants.ts';
import {
  getErrorChain,
  getErrorMessage,
  getSafeDesktopSyncErrorProperties,
  isRetryableDesktopSyncError,
} from '../upload/sync-errors.ts';
import { FILE_REF_NOT_FOUND, SyncBlobUrlRequestError } from './blob-client.ts';
import type { FileReference } from './references.ts';

/** What has nothing to do with the file that it befell: the next one would fare no better. */
const GENERAL_CODES: ReadonlySet<unknown> = new Set([
  'EAI_AGAIN',
  'ECONNREFUSED',
  'EHOSTUNREACH',
  'ENETDOWN',
  'ENETUNREACH',
  'ENOTFOUND',
  'UND_ERR_CONNECT_TIMEOUT',
  'not_authenticated',
  'session_expired',
]);

export function isGeneralFailure(error: unknown): boolean {
  if (error instanceof SyncBlobUrlRequestError) return !error.isFileRefMissing;
  return getErrorChain(error).some((one) => {
    const { name, code } = (one ?? {}) as { name?: unknown; code?: unknown };
    return name === 'NetworkFetchTimeoutError' || GENERAL_CODES.has(code);
  });
}

/** Costs nothing to find out, so it is tried again soon: somebody may have made room. */
export class NoRoomError extends Error {
  override readonly name = 'NoRoomError';

  constructor(bytes: number) {
    super(`ENOSPC: no room for a file of ${bytes} bytes beside new notes`);
  }
}

/**
 * Writes down when the file may be tried again, unless its row changes before. Each failure of its own costs the whole
 * transfer, so the wait grows.
 */
export async function holdBack(
  store: DataStore,
  userId: string,
  { id, updated_hlc, failures }: FileReference,
  error: unknown,
): Promise<void> {
  const isCostly = !isGeneralFailure(error) && !(error instanceof NoRoomError);
  const growth = isCostly ? FILE_RETRY_GROWTH ** failures : 1;
  const longest = isRetryableDesktopSyncError(error) ? FILE_CUT_RETRY_MAX_MS : FILE_RETRY_MAX_MS;
  const wait = Math.min(firstWait(error) * growth, longest);
  // An hour without the cloud is no fault of the file's.
  const count = isCostly ? failures + 1 : Math.max(failures, 1);
  await write(
    store,
    sql`INSERT OR REPLACE INTO file_ref_upload_quarantine
        (user_id, file_ref_id, observed_updated_hlc, retry_count, next_probe_at_ms)
      VALUES (${userId}, ${id}, ${updated_hlc}, ${count}, ${Date.now() + wait})`,
  );
}

function firstWait(error: unknown): number {
  if (isMissingFromCloud(error)) return UNKNOWN_FILE_RETRY_MS;
  return error instanceof NoRoomError ? NO_ROOM_RETRY_MS : FILE_RETRY_MS;
}

export const forgetFailuresSql = (id: string) =>
  sql`DELETE FROM file_ref_upload_quarantine WHERE file_ref_id = ${id}`;

const isMissingFromCloud = (error: unknown) =>
  error instanceof SyncBlobUrlRequestError && error.isFileRefMissing;

type Direction = 'upload' | 'download';

/** To those who make Orvo: only what doesn't pass by itself. */
export function reportFailure(
  direction: Direction,
  { id, updated_hlc }: FileReference,
  error: unknown,
): void {
  console.warn(`[DesktopSync] blob ${direction} failed (fileRef=${id}):`, getErrorMessage(error));
  const isUnknown = isMissingFromCloud(error);
  if (!isUnknown && isRetryableDesktopSyncError(error)) return;
  report(direction, isUnknown ? `:${id}:${updated_hlc}` : `:${id}`, error, {
    file_ref_id: id,
    ...(isUnknown && { sync_error_code: FILE_REF_NOT_FOUND }),
  });
}

/** Not of a file: the store itself can't be read or written. */
export function reportSweepFailure(direction: Direction, error: unknown): void {
  console.error(`[DesktopSync] blob ${direction} sweep failed:`, error);
  if (!isRetryableDesktopSyncError(error)) report(`${direction} sweep`, '', error);
}

function report(work: Direction | `${Direction} sweep`, what: string, error: unknown, properties = {}): void {
  captureErrorOncePerWindow(
    `desktop-sync-blob-${work.replace(' ', '-')}${what}`,
    new Error(`[DesktopSync] Blob ${work} failed`),
    {
      ...getSafeDesktopSyncErrorProperties(error),
      operation: `desktop_sync_blob_${work.replace(' ', '_')}`,
      ...properties,
    },
  );
}
