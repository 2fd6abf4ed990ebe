import { createHash } from 'node:crypto';
import { appendFileSync, openAsBlob, writeFileSync } from 'node:fs';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { DesktopSyncBlobClient } from './blob-client.ts';

const ANN = 'ann@example.com';
const environment = { ...process.env };
let cloud: Cloud;
let program: TestProgram;
let client: DesktopSyncBlobClient;
let owner: string;

beforeAll(async () => {
  // As in life: files are reached securely, and through a company's proxy.
  cloud = await startCloud(undefined, { secureDomain: 'r2.cloudflarestorage.com' });
  Object.assign(process.env, cloud.objects.environment);
  program = createTestProgram(cloud.settings);
  const auth = signInForTest(cloud, program.userData, ANN);
  owner = String(auth.getCurrentUserId());
  client = new DesktopSyncBlobClient(auth, 400);
  cloud.sync.write(ANN, 'file_refs', 'lecture', { kind: 'recording', mime_type: 'audio/mpeg' });
});
afterAll(async () => {
  process.env = environment;
  program.remove();
  await cloud.stop();
});

const BYTES = Buffer.alloc(3_000_000, 'Bees dance. ');
const HASH = createHash('sha256').update(BYTES).digest('hex');
const keyOf = (id: string) => `sync-blobs/v1/users/${owner}/files/${id}`;

async function download(id: string): Promise<Buffer> {
  return buffer(await client.download(id));
}

test('a file goes up and comes down as it is, and can be checked where it lies', async () => {
  const file = path.join(program.userData, 'lecture.mp3');
  writeFileSync(file, BYTES);
  await client.upload('lecture', await openAsBlob(file));
  expect((await download('lecture')).equals(BYTES)).toBe(true);

  const key = keyOf('lecture');
  const { length } = BYTES;
  expect(await client.verifyRemoteBytes('lecture', key, HASH, length)).toBe(true);
  const fetched = () => cloud.objects.transfers.length;
  const before = fetched();
  expect(await client.verifyRemoteBytes('lecture', key, HASH.toUpperCase(), length)).toBe(false);
  expect(await client.verifyRemoteBytes('lecture', key, HASH, -1)).toBe(false);
  expect(await client.verifyRemoteBytes('lecture', keyOf('another'), HASH, length)).toBe(false);
  expect(fetched()).toBe(before);
  expect(await client.verifyRemoteBytes('lecture', key, HASH, length - 1)).toBe(false);
  expect(await client.verifyRemoteBytes('lecture', key, HASH, length + 1)).toBe(false);
  expect(await client.verifyRemoteBytes('lecture', key, HASH.replace(/^./, 'x'), length)).toBe(false);

  const share = cloud.objects.address('PUT', 'shares/1');
  await client.copyToShare('lecture', share.url, length);
  expect((await cloud.objects.read('shares/1')).equals(BYTES)).toBe(true);
  await expect(client.copyToShare('nothing', share.url, length)).rejects.toThrow('HTTP 404');

  // Half of the old bytes with half of the new ones would be no recording.
  const blob = await openAsBlob(file);
  appendFileSync(file, 'And on.');
  await expect(client.upload('lecture', blob)).rejects.toThrow();
  expect((await cloud.objects.read(key)).equals(BYTES)).toBe(true);
});

test.each([
  'http://0a1b.r2.cloudflarestorage.com/object',
  'https://user:secret@0a1b.r2.cloudflarestorage.com/object',
  'https://0a1b.r2.cloudflarestorage.com.example.com/object',
  'https://r2.cloudflarestorage.com/object',
])('nobody else can vouch for the bytes: %s', async (url) => {
  const grant = { url, method: 'GET', file_ref_id: 'lecture', r2_key: keyOf('lecture'), headers: {} };
  cloud.disturb('/sync/blobs/download-url', () => Response.json(grant));
  expect(await client.verifyRemoteBytes('lecture', keyOf('lecture'), HASH, BYTES.length)).toBe(false);
});

test('failures tell what to do about them', async () => {
  const failureOf = (work: Promise<unknown>) =>
    work.then(
      () => expect.fail('It went well'),
      (error) => error,
    );
  const unknown = await failureOf(client.upload('unknown', new Blob(['x'])));
  expect(unknown).toMatchObject({ name: 'SyncBlobUrlRequestError', isFileRefMissing: true });
  cloud.disturb('/sync/blobs/upload-url', () => new Response('Not here', { status: 404 }));
  expect(await failureOf(client.upload('lecture', new Blob(['x'])))).toMatchObject({
    isFileRefMissing: false,
  });
  cloud.disturb('/sync/blobs/upload-url', () =>
    Response.json({ url: 'http://x', method: 'POST', headers: {} }),
  );
  await expect(client.upload('lecture', new Blob(['x']))).rejects.toThrow('upload-url response is missing');

  cloud.sync.write(ANN, 'file_refs', 'lost', { kind: 'image', mime_type: 'image/png' });
  expect(await failureOf(download('lost'))).toMatchObject({ isObjectMissing: true });
  await cloud.objects.write(keyOf('lost'), BYTES);
  cloud.objects.disturb('GET', 'refuse');
  expect(await failureOf(download('lost'))).toMatchObject({
    isObjectMissing: false,
    message: expect.stringContaining('HTTP 503'),
  });
  cloud.objects.addressSeconds = -1;
  await expect(download('lost')).rejects.toThrow('HTTP 403');
  cloud.objects.addressSeconds = 900;
});

test('a transfer in which nothing moves any more ends, either way; so does one that is called off', async () => {
  const [up, down] = [() => client.upload('lecture', new Blob([BYTES])), () => download('lecture')];
  for (const trouble of ['stall', 'cut'] as const) {
    cloud.objects.disturb('PUT', trouble);
    await expect(up()).rejects.toThrow();
    cloud.objects.disturb('GET', trouble);
    await expect(down()).rejects.toThrow();
  }
  cloud.objects.disturb('PUT', 'stall');
  const ending = new AbortController();
  const upload = client.upload('lecture', new Blob([BYTES]), ending.signal);
  ending.abort(new Error('The store closes'));
  await expect(upload).rejects.toThrow('The store closes');
});
