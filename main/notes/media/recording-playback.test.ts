/*
 * Plays recordings and loads files over real HTTP, to check which requests the media route answers
 * and when a granted address stops working. A local server stands in for the bridge and passes
 * each request to the registered route. `selected` decides both which account the work runs in and
 * which one the playback state regards as selected, so changing it switches accounts in the middle
 * of a test. Library, server and the first recording are made anew for each test.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import {
  configureRecordingPlayback,
  invalidateRecordingPlayback,
  revalidateRecordingPlayback,
} from '#main/database/recording-playback.ts';
import { mediaAddress } from '#shared/media-address.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { createEditorMediaUrl } from './editor-media-path.ts';
import { registerEditorMediaProtocol } from './media-route.ts';
import { createRecordingPlaybackUrl } from './recording-playback.ts';

let library: TestLibrary;
let server: Server;
let selected: string | null;
let componentId: string;

/**
 * The values run from 0 to 255 and start over, so a slice that begins one byte off does not match.
 * Byte 900, for instance, holds 900 - 768 = 132.
 */
const BYTES = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 256));

/**
 * Null stands for use without an account: there is no auth, and the storage root is the library
 * folder itself, with a trailing slash cut off. An account gets its own folder under `stores`.
 */
const contextOf = (accountId: string | null): AccountOperationContext => ({
  accountId,
  dataStore: library.store,
  storageRoot: library.path(accountId ? `stores/${accountId}` : '').replace(/\/$/, ''),
  auth: accountId ? { getCurrentUserId: () => accountId } : null,
});
const inAccount = <T>(work: () => T): T => runWithAccountOperation(contextOf(selected), work);

function ask(address: string, headers: Record<string, string> = {}, method = 'GET'): Promise<Response> {
  const { port } = server.address() as AddressInfo;
  return fetch(`http://127.0.0.1:${port}${mediaAddress(address)}`, { headers, method });
}

beforeEach(async () => {
  library = createTestLibrary();
  selected = null;
  // Both functions read `selected` when they are called, so a later change takes effect without
  // configuring again.
  configureRecordingPlayback({ run: async (work) => inAccount(work), selected: () => selected });
  registerEditorMediaProtocol({
    serveFiles(_prefix, route) {
      server = createServer((request, response) => {
        // `request.url` holds only path and query, so `URL` needs a base; the route reads nothing
        // from the host.
        void route(request, response, new URL(request.url ?? '', 'http://orvo.localhost'));
      });
      return () => {};
    },
  });
  // Port 0 lets the system choose a free port. `ask` reads it from the server, so listening must
  // have begun before a test runs.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  await library.addNote('note');
  componentId = await addRecording('note', 'a.mp3');
});

afterEach(() => {
  server.close();
  library.remove();
});

async function addRecording(noteId: string, name: string): Promise<string> {
  writeFileSync(library.path(`recordings/${name}`), BYTES);
  const component = await new NoteComponentsRepository().createNoteComponentWithFile(
    { note_id: noteId, component_type: 'recording', title: name },
    library.path(`recordings/${name}`),
  );
  return component?.id as string;
}

test('a player gets the ranges that it asks for', async () => {
  const address = await inAccount(() => createRecordingPlaybackUrl(componentId));
  // An end past the file is clipped, as in `bytes=10-5000`, and a suffix longer than the file
  // means all of it. An empty suffix, a reversed range, a start at the size, several ranges and a
  // number too large to be exact are refused.
  const cases: [range: string, status: number, contentRange: string | null][] = [
    ['bytes=0-', 206, 'bytes 0-999/1000'],
    ['bytes=-100', 206, 'bytes 900-999/1000'],
    ['bytes=-5000', 206, 'bytes 0-999/1000'],
    ['bytes=10-5000', 206, 'bytes 10-999/1000'],
    ['BYTES=0-9', 206, 'bytes 0-9/1000'],
    ['bytes=-0', 416, 'bytes */1000'],
    ['bytes=500-100', 416, 'bytes */1000'],
    ['bytes=1000-', 416, 'bytes */1000'],
    ['bytes=0-9,20-29', 416, 'bytes */1000'],
    ['bytes=0-99999999999999999999', 416, 'bytes */1000'],
    ['bytes 0-9', 416, 'bytes */1000'],
  ];
  for (const [range, status, contentRange] of cases) {
    const response = await ask(address, { range });
    expect([range, response.status, response.headers.get('content-range')]).toEqual([
      range,
      status,
      contentRange,
    ]);
    if (status === 416) continue;
    // The body is checked against the range that the server announced. `bytes 900-999/1000` gives
    // 900 and 999, and `subarray` leaves out its end, hence the added 1.
    const [, start, end] = /(\d+)-(\d+)/.exec(contentRange ?? '') ?? [];
    expect(Buffer.from(await response.arrayBuffer())).toEqual(BYTES.subarray(Number(start), Number(end) + 1));
  }
  const head = await ask(`${address}?reload=3`, {}, 'HEAD');
  expect([head.status, head.headers.get('content-length')]).toEqual([200, '1000']);
  expect((await ask(address, {}, 'POST')).status).toBe(405);
  // `reload` passed above, but another parameter makes the same address invalid even though its
  // grant still holds.
  expect((await ask(`${address}?other=1`)).status).toBe(403);
});

test('a grant ends with what it stood on', async () => {
  const grant = () => inAccount(() => createRecordingPlaybackUrl(componentId));
  const status = async (address: string) => (await ask(address)).status;

  const first = await grant();
  // Another selected account only suspends the grant; it plays again once the first account is
  // back.
  selected = 'somebody';
  expect(await status(first)).toBe(403);
  selected = null;
  expect(await status(first)).toBe(200);
  invalidateRecordingPlayback();
  expect(await status(first)).toBe(403);

  const second = await grant();
  // The map holds 1024 grants at most and drops the oldest when a new one needs room. After 1024
  // more, `second` has been the oldest and is gone.
  for (let count = 0; count < 1024; count++) await grant();
  expect(await status(second)).toBe(403);

  // An account's recording in a team space, and its membership there.
  selected = 'me';
  library.database.exec(`INSERT INTO channels (id, name) VALUES ('space', 'Space');
    INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('membership', 'space', 'me', '')`);
  await library.addNote('shared', 'space');
  componentId = await addRecording('shared', 'b.mp3');
  const third = await grant();
  expect(await status(third)).toBe(200);
  // The id changes only while the grants are revalidated and is put back afterwards. A check at
  // the time of the request alone would find everything as granted, so the 403 shows that
  // revalidation removed the grant for good.
  library.database.exec("UPDATE channel_members SET id = 'another' WHERE id = 'membership'");
  await revalidateRecordingPlayback();
  library.database.exec("UPDATE channel_members SET id = 'membership' WHERE id = 'another'");
  expect(await status(third)).toBe(403);
  library.database.exec('DELETE FROM channel_members');
  await expect(grant()).rejects.toThrow('Recording access denied');
});

test('files are served by their path from the account’s own folders, recordings never', async () => {
  mkdirSync(library.path('stores/other/files'), { recursive: true });
  for (const name of ['files/a.png', 'files/page.html', 'stores/other/files/a.png', '../outside.png']) {
    writeFileSync(library.path(name), BYTES);
  }
  // The link lies in an allowed folder but leads out of the library, so its target must decide.
  symlinkSync(library.path('../outside.png'), library.path('files/link.png'));
  // A recording that lies elsewhere is still one.
  writeFileSync(library.path('files/lecture.mp3'), BYTES);
  await inAccount(() =>
    new NoteComponentsRepository().createNoteComponentWithFile(
      { note_id: 'note', component_type: 'recording', title: 'lecture' },
      library.path('files/lecture.mp3'),
    ),
  );
  // 404 and 403 differ on purpose: `gone.png` lies where files may be read but does not exist,
  // while the refused ones exist and may not be read this way. `lecture.mp3` lies in an allowed
  // folder and is refused because a recording component refers to it.
  const cases: [file: string, status: number][] = [
    ['files/a.png', 200],
    ['files/page.html', 200],
    ['files/gone.png', 404],
    ['files/link.png', 403],
    ['files/lecture.mp3', 403],
    ['recordings/a.mp3', 403],
    ['stores/other/files/a.png', 403],
    ['../outside.png', 403],
  ];
  for (const [file, status] of cases) {
    const response = await ask(createEditorMediaUrl(library.path(file)));
    expect([file, response.status]).toEqual([file, status]);
  }
  const image = await ask(createEditorMediaUrl(library.path('files/a.png')), { range: 'bytes=0-9' });
  expect([image.status, image.headers.get('content-type')]).toEqual([206, 'image/png']);
  const page = await ask(createEditorMediaUrl(library.path('files/page.html')));
  expect(page.headers.get('content-security-policy')).toContain('sandbox');
});
