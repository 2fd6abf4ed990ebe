import { createHash } from 'node:crypto';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { networkThatEndsSilence } from '#platform/network/system-network.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { syncApiAddress } from '../configuration.ts';
import { copyToShareTimeoutMs, SYNC_BLOB_TIMEOUT_MS, SYNC_DELETE_ALL_MAX_CALLS } from '../constants.ts';
import { parseJsonObject } from '../upload/connector.ts';

type Account = Pick<AuthService, 'authenticatedFetch'>;
type GrantRoute = 'upload-url' | 'download-url';

/** An address for one transfer, to be used with exactly these headers. */
interface TransferGrant {
  url: string;
  method: 'GET' | 'PUT';
  file_ref_id: string;
  r2_key: string;
  headers: Record<string, string>;
}

/** How the cloud says that it has no row of the file yet. */
export const FILE_REF_NOT_FOUND = 'sync_file_ref_not_found';

/** The cloud gives no address for a file. */
export class SyncBlobUrlRequestError extends Error {
  override readonly name = 'SyncBlobUrlRequestError';
  readonly isFileRefMissing: boolean;

  constructor(route: GrantRoute, status: number, code: unknown) {
    super(`Failed to fetch sync blob ${route}: HTTP ${status}`);
    this.isFileRefMissing = status === 404 && code === FILE_REF_NOT_FOUND;
  }
}

/** The store of files doesn't give one out. */
export class SyncBlobDownloadError extends Error {
  override readonly name = 'SyncBlobDownloadError';
  readonly isObjectMissing: boolean;

  constructor(status: number, reply: string) {
    super(`Failed to download sync blob bytes: HTTP ${status}`);
    this.isObjectMissing = status === 404 && /<Code>([^<]*)<\/Code>/.exec(reply)?.[1]?.trim() === 'NoSuchKey';
  }
}

/**
 * The files of an account in the cloud. They go to and come from the store of files itself, at addresses that the cloud
 * gives out for each transfer. Keeps no state.
 */
export class DesktopSyncBlobClient {
  readonly #auth: Account;
  readonly #silenceMs: number;

  constructor(auth: Account, silenceMs = SYNC_BLOB_TIMEOUT_MS) {
    this.#auth = auth;
    this.#silenceMs = silenceMs;
  }

  /** A file that is opened as a blob is never in memory, and fails when it is written to meanwhile. */
  async upload(fileRefId: string, file: Blob, signal?: AbortSignal): Promise<void> {
    const grant = await this.#requestGrant('upload-url', fileRefId, signal);
    const response = await this.#transfer(grant, { body: file }, signal);
    await response.text();
    if (!response.ok) throw new Error(`Failed to upload sync blob bytes: HTTP ${response.status}`);
  }

  /** The bytes as they come. */
  async download(fileRefId: string, signal?: AbortSignal): Promise<AsyncIterable<Uint8Array>> {
    return this.#read(await this.#requestGrant('download-url', fileRefId, signal), signal);
  }

  /** Whether the cloud has exactly these bytes for the file. Fails when it can't be asked. */
  async verifyRemoteBytes(
    fileRefId: string,
    r2Key: string,
    hash: string,
    sizeBytes: number,
    signal?: AbortSignal,
  ): Promise<boolean> {
    if (!/^[0-9a-f]{64}$/.test(hash) || !Number.isSafeInteger(sizeBytes) || sizeBytes < 0) return false;
    const grant = await this.#requestGrant('download-url', fileRefId, signal);
    const isWanted = grant.method === 'GET' && grant.file_ref_id === fileRefId && grant.r2_key === r2Key;
    if (!isWanted || !isInFileStore(grant.url)) return false;
    const digest = createHash('sha256');
    let size = 0;
    for await (const piece of await this.#read(grant, signal)) {
      size += piece.length;
      if (size > sizeBytes) return false;
      digest.update(piece);
    }
    return size === sizeBytes && digest.digest('hex') === hash;
  }

  /** Has the cloud copy a file to where a share wants it; no byte of it passes through this device. */
  async copyToShare(
    fileRefId: string,
    uploadUrl: string,
    sizeBytes: number,
    signal?: AbortSignal,
  ): Promise<void> {
    const response = await this.#auth.authenticatedFetch(
      syncApiAddress('/sync/blobs/copy-to-share'),
      {
        method: 'POST',
        body: JSON.stringify({ file_ref_id: fileRefId, upload_url: uploadUrl }),
        ...(signal && { signal }),
      },
      { timeoutMs: copyToShareTimeoutMs(sizeBytes), includesBody: true },
    );
    const reply = await response.text();
    if (!response.ok)
      throw new Error(`Failed to copy sync blob into the share: HTTP ${response.status} ${reply}`);
  }

  /** All personal data of the user, rows and files. Calling it again is harmless. */
  async deleteAllCloudData(): Promise<void> {
    for (let call = 0; call < SYNC_DELETE_ALL_MAX_CALLS; call++) {
      const response = await this.#auth.authenticatedFetch(
        syncApiAddress('/sync/delete-all'),
        { method: 'POST' },
        { timeoutMs: SYNC_BLOB_TIMEOUT_MS, includesBody: true },
      );
      const body = await response.text();
      if (!response.ok) throw new Error(`Failed to delete cloud sync data: HTTP ${response.status} ${body}`);
      if (parseJsonObject(body, 'Sync delete-all response').blobs_remaining !== true) return;
    }
    throw new Error('Cloud sync data deletion did not finish; retry to delete the remaining blobs');
  }

  async #requestGrant(route: GrantRoute, fileRefId: string, signal?: AbortSignal): Promise<TransferGrant> {
    const response = await this.#auth.authenticatedFetch(
      syncApiAddress(`/sync/blobs/${route}`),
      { method: 'POST', body: JSON.stringify({ file_ref_id: fileRefId }), ...(signal && { signal }) },
      { timeoutMs: SYNC_BLOB_TIMEOUT_MS, includesBody: true },
    );
    const body = await response.text();
    if (!response.ok) throw new SyncBlobUrlRequestError(route, response.status, parsePlainObject(body)?.code);
    const grant = parseJsonObject(body, `Sync blob ${route} response`);
    if (!isGrant(grant)) throw new Error(`Sync blob ${route} response is missing required fields`);
    return grant;
  }

  async #read(grant: TransferGrant, signal?: AbortSignal): Promise<AsyncIterable<Uint8Array>> {
    const response = await this.#transfer(grant, {}, signal);
    if (!response.ok) throw new SyncBlobDownloadError(response.status, await response.text());
    return response.body ?? new Blob().stream();
  }

  /** However long it takes, as long as something moves. */
  #transfer(
    { url, method, headers }: TransferGrant,
    { body }: { body?: Blob },
    signal?: AbortSignal,
  ): Promise<Response> {
    const request: RequestInit & { dispatcher: unknown } = {
      method,
      headers,
      // Only then is the body not kept for a second try elsewhere.
      redirect: 'error',
      dispatcher: networkThatEndsSilence(this.#silenceMs),
      ...(body && { body }),
      ...(signal && { signal }),
    };
    return networkFetch(url, request, { timeoutMs: 0 });
  }
}

function isGrant(answer: Record<string, unknown>): answer is Record<string, unknown> & TransferGrant {
  const { url, method, file_ref_id, r2_key, headers } = answer;
  const areTexts = (values: unknown[]) => values.every((value) => typeof value === 'string');
  const hasHeaders = typeof headers === 'object' && headers !== null && !Array.isArray(headers);
  return (
    areTexts([url, file_ref_id, r2_key]) &&
    (method === 'GET' || method === 'PUT') &&
    hasHeaders &&
    areTexts(Object.values(headers))
  );
}

/** Whoever answers in place of the cloud could otherwise vouch for bytes that it never had. */
function isInFileStore(address: string): boolean {
  const url = URL.parse(address);
  if (url?.protocol !== 'https:' || url.username || url.password) return false;
  const [account, ...domain] = url.hostname.split('.');
  return /^[0-9a-f]+$/.test(account ?? '') && domain.join('.') === serviceSetting('fileStoreDomain');
}
