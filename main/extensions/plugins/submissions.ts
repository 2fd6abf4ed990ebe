/*
 * Submitting a plugin takes three requests that build on each other: one asks for an upload
 * address and a staging key, one puts the zip at that address, and the last hands the key back
 * with the notes to create the submission. Listing needs a single request. Those to the
 * submissions address go through `ask`, which uses the account's fetch and turns a refusal into a
 * thrown error.
 */
import { open } from 'node:fs/promises';
import { currentAccount } from '#main/accounts/current-account.ts';
import { AUTH_FETCH_ERROR } from '#main/accounts/sign-in/account-session.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import { CodedError } from '#shared/coded-error.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { PluginSubmission } from '#shared/plugins/marketplace.ts';

const MOST_MEGABYTES = 25;
const UPLOAD_TIMEOUT_MS = 120_000;

/** Sends a plugin to Tolva, who reviews it before others find it. */
export async function submitPlugin(file: string, notes: string | null): Promise<PluginSubmission> {
  if (!currentAccount()?.getCurrentUserId()) throw notSignedIn();
  const bytes = await readSmallFile(file);
  const { uploadUrl, stagingKey } = await ask('/upload-url', { method: 'POST' });
  if (typeof uploadUrl !== 'string' || !stagingKey) {
    throw new Error('Submission upload could not be prepared');
  }
  // The bytes go to the address from the reply by `networkFetch`, not by the account's fetch, and
  // get two minutes.
  const upload = { method: 'PUT', headers: { 'Content-Type': 'application/zip' }, body: bytes };
  const stored = await networkFetch(uploadUrl, upload, { timeoutMs: UPLOAD_TIMEOUT_MS });
  if (!stored.ok) throw new Error('Uploading the plugin to storage failed');
  const { submission } = await ask('', { method: 'POST', body: JSON.stringify({ stagingKey, notes }) });
  if (!submission) throw new Error('Submission could not be created');
  return submission as PluginSubmission;
}

export async function listSubmissions(): Promise<PluginSubmission[]> {
  // Signed out means an empty list here, while `submitPlugin` throws.
  if (!currentAccount()?.getCurrentUserId()) return [];
  const { submissions } = await ask('');
  return Array.isArray(submissions) ? submissions : [];
}

const notSignedIn = () => new CodedError('not_authenticated', AUTH_FETCH_ERROR.notAuthenticated);

async function readSmallFile(path: string): Promise<Buffer<ArrayBuffer>> {
  // `await using` closes the handle on every way out, the throw below included.
  await using file = await open(path);
  // Measured before reading, so a huge file never fills memory. Exactly 26,214,400 bytes still
  // pass.
  if ((await file.stat()).size > MOST_MEGABYTES * 1024 * 1024) {
    throw new Error(`Plugin zip is too large (max ${MOST_MEGABYTES}MB)`);
  }
  return file.readFile() as Promise<Buffer<ArrayBuffer>>;
}

async function ask(
  path: '' | `/${string}`,
  request: { method?: string; body?: string } = {},
): Promise<Record<string, unknown>> {
  const account = currentAccount();
  const address = apiAddress(`/api/plugin-submissions${path}`);
  if (!account || !address) throw notSignedIn();
  const reply = await account.authenticatedFetch(address, request);
  const body: unknown = await reply.json().catch(() => null);
  // A reply with a good status fails too if its body isn't an object or says `ok: false`.
  if (reply.ok && isPlainObject(body) && body.ok !== false) return body;
  // A missing or empty `error` leaves the status to speak: "Request failed (500)".
  const reason = isPlainObject(body) && typeof body.error === 'string' && body.error;
  throw new Error(reason || `Request failed (${reply.status})`);
}
