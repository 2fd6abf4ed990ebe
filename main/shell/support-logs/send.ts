/*
 * Uploads the log files to support as one form: a manifest, the address to answer, and each
 * attached log compressed. A sending claims the single place in `running`, reads the account
 * addresses, takes a given, retained or new snapshot, and posts it. One abort signal serves
 * cancelling, quitting and the time limit. A snapshot captured here stays in `retained` after a
 * failure and is dropped once it was received or can't succeed.
 */
import { randomUUID } from 'node:crypto';
import { release } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { SupportLogResult } from '#bridge/contract/support.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { apiAddress, serviceSetting } from '#main/foundation/settings/services.ts';
import { FALLBACK_DEVICE_ID, getDeviceId } from '#main/telemetry/device-id.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { readSupportLogAccountEmails } from './account-emails.ts';
import { collectSupportLogs, type SupportLogSnapshot } from './collect.ts';
import { isSupportLogReceipt } from './receipt.ts';

const compress = promisify(gzip);

export interface SendOptions {
  /** Sends exactly this, under this id. */
  snapshot?: SupportLogSnapshot;
  /**
   * Counts only together with a snapshot; otherwise the retained or a new id is used.
   */
  uploadId?: string;
  incidentId?: string;
  trigger?: 'manual' | 'startup_failure';
  mode?: 'manual';
  resampled?: boolean;
  failedRunId?: string;
  failedAppVersion?: string;
  failureStage?: string;
  timeoutMs?: number;
}

interface Upload {
  snapshot: SupportLogSnapshot;
  uploadId: string;
}

/**
 * Runs from when the addresses are read, and covers capturing, compressing and the request.
 */
const DEFAULT_TIMEOUT_MS = 15_000;

/**
 * Set while a sending is under way: it keeps out a second one and is what cancelling aborts.
 */
let running: AbortController | null = null;
/** What could not be sent is sent again as it was, so that the service knows it for the same. */
let retained: Upload | null = null;

export function currentLogPath({ paths }: Pick<DesktopProcess, 'paths'>): string {
  return path.join(paths.logs, 'main.log');
}

export function captureSupportLogs(program: Pick<DesktopProcess, 'paths'>): Promise<SupportLogSnapshot> {
  return collectSupportLogs(currentLogPath(program), program.paths.home);
}

/**
 * Does nothing when no upload runs. A cancelled snapshot stays retained, so the next sending
 * repeats it under the same id.
 */
export function cancelSupportLogUpload(): void {
  running?.abort();
}

/** Sends the logs to support. Never fails: what went wrong is in the answer. */
export async function sendSupportLogs(
  program: DesktopProcess,
  options: SendOptions = {},
): Promise<SupportLogResult> {
  // Nothing is awaited between this check and the assignment below, so two calls can't both get
  // through.
  if (running) return { ok: false, error: 'BUSY' };
  const abort = new AbortController();
  running = abort;
  // Quitting ends the upload like a cancel by the user.
  const stopWatching = program.onBeforeQuit(cancelSupportLogUpload);
  let isTimedOut = false;
  let timer: NodeJS.Timeout | undefined;
  try {
    const emails = await readSupportLogAccountEmails(program.userData(), serviceSetting('apiUrl'));
    timer = setTimeout(() => {
      isTimedOut = true;
      abort.abort();
    }, options.timeoutMs ?? DEFAULT_TIMEOUT_MS);
    return await upload(program, await chooseUpload(program, options), emails, options, abort.signal);
  } catch (error) {
    // The signal is asked first, because an abort arrives here as an ordinary error. The flag then
    // tells the time limit from a cancel.
    if (abort.signal.aborted) return { ok: false, error: isTimedOut ? 'TIMEOUT' : 'CANCELLED' };
    // A reply that is no JSON throws a SyntaxError; other errors count as a network failure.
    return { ok: false, error: error instanceof SyntaxError ? 'INVALID_RESPONSE' : 'NETWORK' };
  } finally {
    // Must happen on every way out: while `running` is set, each later sending is answered with
    // BUSY.
    clearTimeout(timer);
    stopWatching();
    running = null;
  }
}

async function chooseUpload(program: DesktopProcess, { snapshot, uploadId }: SendOptions): Promise<Upload> {
  // A snapshot from the caller leaves the retained one alone.
  if (snapshot) return { snapshot, uploadId: uploadId ?? randomUUID() };
  retained ??= { snapshot: await captureSupportLogs(program), uploadId: randomUUID() };
  return retained;
}

async function upload(
  { version }: DesktopProcess,
  { snapshot, uploadId }: Upload,
  emails: readonly string[],
  options: SendOptions,
  signal: AbortSignal,
): Promise<SupportLogResult> {
  // The next sending would fail alike with a snapshot that holds nothing or too much: it takes a new one.
  const drop = () => {
    // The ids are compared so that the end of a caller's own snapshot does not drop a retained
    // one.
    if (retained?.uploadId === uploadId) retained = null;
  };
  // Only attached files have contents; two missing or empty logs give a size of 0.
  if (snapshot.contents.size === 0) {
    drop();
    return { ok: false, error: 'NO_LOGS' };
  }
  const address = apiAddress('/api/support/logs');
  if (!address) return { ok: false, error: 'UNAVAILABLE' };

  const form = new FormData();
  form.set('manifest', JSON.stringify(manifestOf(snapshot, uploadId, version, emails, options)));
  if (emails[0]) form.set('email', emails[0]);
  for (const [name, text] of snapshot.contents) {
    // Compressing does not listen to the signal, so it is asked before each file and once more
    // before the request.
    signal.throwIfAborted();
    const content = new Uint8Array(await compress(text));
    form.set(`${name}.gz`, new Blob([content], { type: 'application/gzip' }), `${name}.gz`);
  }
  signal.throwIfAborted();
  const reply = await networkFetch(address, { method: 'POST', body: form, signal }, { timeoutMs: 0 });

  if (!reply.ok) {
    const refusal = await refusalOf(reply);
    if (!refusal.ok && refusal.error === 'TOO_LARGE') drop();
    return refusal;
  }
  const body = (await reply.json()) as { ok?: unknown; data?: unknown } | null;
  // Without a valid receipt the snapshot stays retained, and the next sending repeats it.
  if (body?.ok !== true || !isSupportLogReceipt(body.data)) return { ok: false, error: 'INVALID_RESPONSE' };
  drop();
  return { ok: true, receipt: body.data };
}

/**
 * Turns a refusal into an error for the caller. The status decides first; the body is read only
 * for the others, and one that can't be read means UNAVAILABLE.
 */
async function refusalOf(reply: Response): Promise<SupportLogResult> {
  const retryAfterMs = retryDelay(reply.headers.get('retry-after'));
  const delay = retryAfterMs === null ? {} : { retryAfterMs };
  if (reply.status === 429) return { ok: false, error: 'RATE_LIMITED', ...delay };
  if (reply.status === 409) return { ok: false, error: 'BUSY', ...delay };
  if (reply.status === 413) return { ok: false, error: 'TOO_LARGE' };
  const body = (await reply.json().catch(() => null)) as { error?: { code?: unknown } } | null;
  const isDisabled = body?.error?.code === 'AUTOMATIC_DISABLED';
  return { ok: false, error: isDisabled ? 'AUTOMATIC_DISABLED' : 'UNAVAILABLE', ...delay };
}

/** The header holds seconds or a date. */
function retryDelay(header: string | null): number | null {
  if (header === null) return null;
  // "30" gives 30000. A past date gives 0, and a text that is neither gives NaN and so null.
  const delay = /^\d+$/.test(header) ? Number(header) * 1000 : Date.parse(header) - Date.now();
  return Number.isNaN(delay) ? null : Math.max(0, delay);
}

function manifestOf(
  { capturedAt, files }: SupportLogSnapshot,
  uploadId: string,
  appVersion: string,
  emails: readonly string[],
  options: SendOptions,
): Record<string, unknown> {
  // JSON leaves out the undefined fields, such as accounts when nobody is signed in, but keeps a
  // null deviceId.
  return {
    schemaVersion: 1,
    uploadId,
    incidentId: options.incidentId,
    trigger: options.trigger ?? 'manual',
    mode: options.mode ?? 'manual',
    appVersion,
    platform: process.platform,
    arch: process.arch,
    // Only a Mac runs programs of another processor.
    runningUnderARM64Translation: false,
    osVersion: release(),
    deviceId: knownDeviceId(),
    capturedAt,
    files,
    accounts: emails.length > 0 ? emails : undefined,
    resampled: options.resampled ?? false,
    failedRunId: options.failedRunId,
    failedAppVersion: options.failedAppVersion,
    failureStage: options.failureStage,
  };
}

/**
 * The fallback is told as null, so that it does not pass for the id of a device. A failure here
 * must not stop the sending.
 */
function knownDeviceId(): string | null {
  try {
    const id = getDeviceId();
    return id === FALLBACK_DEVICE_ID ? null : id;
  } catch {
    return null;
  }
}
