/*
 * Asks the sync service whether copied rows and the bytes of their files have arrived. isInCloud
 * checks the rows in batches, then file by file, then the rows once more, and stops at the first
 * no. Nothing is remembered between calls, so a later call starts from the beginning.
 */
import { randomUUID } from 'node:crypto';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { buildSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { syncApiAddress } from '#main/sync/configuration.ts';
import { DesktopSyncBlobClient } from '#main/sync/files/blob-client.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { VERIFICATION_REPLY_BYTES, VERIFICATION_TIMEOUT_MS, VERIFIED_ROWS_AT_ONCE } from './constants.ts';
import type { CopiedRow } from './content/copied-rows.ts';
import { TABLE_OF_KIND } from './content/row-digests.ts';

export interface SentFile {
  readonly id: string;
  readonly hash: string;
  readonly size: number;
}

interface Confirmation {
  readonly auth: AuthService;
  readonly accountId: string;
  readonly spaceId: string | null;
  /** False once sync was turned off, or the account has left. */
  readonly isAllowed: () => boolean;
  readonly signal?: AbortSignal;
}

/**
 * Whether the cloud has exactly these rows, and the bytes of their files. Fails when it can't be asked. Films have no
 * reference: they stay on their device, where their copy was compared.
 */
export async function isInCloud(
  confirmation: Confirmation,
  rows: readonly CopiedRow[],
  files: readonly SentFile[],
): Promise<boolean> {
  const { auth, accountId, isAllowed, signal } = confirmation;
  // An empty list is not confirmed: a caller without rows must not take that for a finished
  // upload.
  if (rows.length === 0 || !(await areRowsInCloud(confirmation, rows))) return false;
  const client = new DesktopSyncBlobClient(auth);
  for (const { id, hash, size } of files) {
    if (!isAllowed()) return false;
    if (!(await client.verifyRemoteBytes(id, buildSyncBlobR2Key(accountId, id), hash, size, signal)))
      return false;
  }
  // Getting gigabytes takes a while, in which rows may have changed.
  if (files.length > 0 && !(await areRowsInCloud(confirmation, rows))) return false;
  // Asked once more, because permission may have ended during the last request.
  return isAllowed();
}

async function areRowsInCloud(confirmation: Confirmation, rows: readonly CopiedRow[]): Promise<boolean> {
  // With 64 rows at once, 150 rows go out as 64, 64 and 22.
  for (let start = 0; start < rows.length; start += VERIFIED_ROWS_AT_ONCE) {
    if (!confirmation.isAllowed()) return false;
    const asked = rows.slice(start, start + VERIFIED_ROWS_AT_ONCE);
    if (!(await ask(confirmation, asked))) return false;
  }
  return true;
}

async function ask(
  { auth, accountId, spaceId, signal }: Confirmation,
  rows: readonly CopiedRow[],
): Promise<boolean> {
  // The reply must repeat this id, so an answer to another question can't confirm these rows.
  const requestId = randomUUID();
  const response = await auth.authenticatedFetch(
    syncApiAddress('/sync/transfers/verify'),
    {
      method: 'POST',
      redirect: 'error',
      body: JSON.stringify({
        requestId,
        spaceId,
        rows: rows.map(({ kind, id, digest }) => ({ table: TABLE_OF_KIND[kind], id, digest })),
      }),
      ...(signal && { signal }),
    },
    { timeoutMs: VERIFICATION_TIMEOUT_MS, includesBody: true },
  );
  // An error status or an overlong reply counts as unconfirmed, whereas a failing request throws
  // to the caller.
  const reply = response.ok ? await readShort(response) : null;
  const answer = reply === null ? null : parsePlainObject(reply);
  // Every field has to match. A reply that leaves out spaceId is read as null, which fits a
  // confirmation without a space.
  return (
    answer?.version === 1 &&
    answer.requestId === requestId &&
    answer.userId === accountId &&
    (answer.spaceId ?? null) === spaceId &&
    answer.verified === true
  );
}

async function readShort(response: Response): Promise<string | null> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of response.body ?? []) {
    size += piece.length;
    // The limit is checked before the piece is kept, so memory stays bounded whatever the reply's
    // length. Exactly 4096 bytes still pass.
    if (size > VERIFICATION_REPLY_BYTES) return null;
    pieces.push(piece);
  }
  // Decoded only when joined, since a character may be split between two pieces.
  return Buffer.concat(pieces).toString();
}
