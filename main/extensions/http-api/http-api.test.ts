/*
 * Sends real HTTP requests over loopback to an HttpApi that runs on a temporary test library. All
 * tests share what beforeAll builds: one server, its token and port, and stub handlers that mostly
 * echo their arguments, beside the real handlers for note components. Requests go through ask, or
 * through call when an operation is wanted by name, while ran and used record what reached the
 * account runner and recordUse. The last test stops the server, so a test that sends requests has
 * to stand before it.
 */
import { once } from 'node:events';
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { setImmediate } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createDomainHandlers, createIpcHandler, setAccountRunner } from '#bridge/server/registry.ts';
import type { Core } from '#main/foundation/room.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { setupNoteComponentHandlers } from '#main/notes/components/component-operations.ts';
import { readNoteContentHistory } from '#main/notes/components/content-history.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { notesAlone } from '#main/notes/test-library.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { createImportTest, type ImportTest } from '#main/transcription/test-import.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { PORT_FILE, TOKEN_FILE } from '#shared/outside-api.ts';
import { HTTP_SERVER_SETTINGS } from '../settings.ts';
import { MAX_BODY_BYTES } from './constants.ts';
import { EventStream } from './event-stream.ts';
import { createRoutes } from './routes.ts';
import { HttpApi } from './server.ts';
import { endSoundTranscriptions } from './sound/transcribe-sound.ts';

let world: ImportTest;
let api: HttpApi;
let port: number;
let token: string;
/**
 * Handed over by the EventStream in beforeAll, so that a test can send events without changing any
 * notes.
 */
let tell: (event: string, data: object) => void;
/**
 * Filled only by calls that succeed, since callFromOutside reaches recordUse after it has its
 * answer.
 */
const used: string[] = [];
/** Each operation that ran, and for whom. */
const ran: [name: string, accountId: string | null | undefined][] = [];

const userFile = (name: string) => world.library.path(`../user/${name}`);

beforeAll(async () => {
  // Messages printed through these four while debugging a test won't show either.
  for (const level of ['log', 'warn', 'debug', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  world = await createImportTest();
  const { auth } = world;
  settingsStorage.registerNamespace(HTTP_SERVER_SETTINGS);
  setupNoteComponentHandlers(notesAlone);
  // Echoes the folder, so a test can tell null from text and a number from its digits.
  createIpcHandler('lectureNotes:move', (_caller, _id, folderId) => ({ folder_id: folderId }) as never);
  createIpcHandler('noteTrash:list', () => []);
  // Echoes the limit. One that was left out comes back as [null], because JSON writes an undefined
  // array item as null.
  createIpcHandler('lectureNotes:getRecent', (_caller, limit) => [limit] as never);
  // Holds one plain setting and one that must not leave, so the filtering of the answer can be
  // seen.
  createIpcHandler('storage:getAll', () => ({ theme: 'dark', codex: { enabled: true } }));
  createIpcHandler('storage:set', () => true);
  createIpcHandler('storage:reset', () => true);
  createIpcHandler('accounts:transferPrepare', () => ({ id: 'job', sourceAccountId: 'ann' }) as never);
  // Echoes its arguments in order, which shows what the call that follows transferPrepare was
  // given.
  createIpcHandler('accounts:transferResume', (_caller, ...job) => ({ job, state: 'completed' }) as never);
  // Some of these handlers exist only to be refused. findOpenOperation looks among registered
  // operations, so without a handler "Not callable" would prove nothing about the rules.
  createIpcHandler('teamspaces:delete', () => {});
  createIpcHandler('app:openExternal', () => {});
  createIpcHandler('screenRecording:listSources', () => []);
  createIpcHandler('transcription:transcribeAudioFiles', () => ({ success: true, jobId: 'one' }));
  createDomainHandlers('agentConnections', {
    getStatus: () => ({}) as never,
    setAllowed: () => ({}) as never,
  });
  // Notes the name and the account of each run, then does the work in the one test library,
  // whichever account was asked for.
  setAccountRunner((name, work, accountId) => {
    ran.push([name, accountId]);
    return world.inNotes(work);
  });

  // Port 0 lets the system pick a free port. It stays occupied and is then set as the server's own
  // port, so the server has to move on to a higher one.
  const taken = createServer().listen(0, '127.0.0.1');
  await once(taken, 'listening');
  const base = (taken.address() as AddressInfo).port;
  settingsStorage.set('httpServer', 'port', base);
  // Just enough of the accounts for these calls. The selected user is read once, here, and run
  // ignores the account it is given.
  const accounts = {
    selectedUserId: auth.getCurrentUserId(),
    run: async (_accountId: unknown, work: () => unknown) => world.inNotes(work),
  } as Core['accounts'];
  // Returns no subscriptions, so changes in the test library send nothing by themselves.
  const events = new EventStream((next) => {
    tell = next;
    return [];
  });
  const needs = { accounts, events, version: '1.2.3', flushPendingSaves: async () => [] };
  api = new HttpApi(events, createRoutes({ ...needs, recordUse: (client) => used.push(client) }));
  await api.start();
  // Only now may the port be released. Closed before the start, it would be free and the check for
  // a higher port would fail.
  taken.close();
  token = readFileSync(userFile(TOKEN_FILE), 'utf8');
  const place = JSON.parse(readFileSync(userFile(PORT_FILE), 'utf8'));
  port = place.port;
  expect(port).toBeGreaterThan(base);
  expect(place.process).toBe(process.pid);
});

// The last test has already stopped the server when all goes well, so stop has to bear a second
// call. The library goes last, after everything that uses it.
afterAll(async () => {
  await api.stop();
  setAccountRunner(null);
  await world.remove();
});

interface Reply {
  status: number;
  headers: http.IncomingHttpHeaders;
  body: { ok: boolean; data?: unknown; error?: string };
}

/**
 * The given headers are spread last, so a test can replace the token by passing its own
 * authorization, in lower case.
 */
const address = (path: string, headers = {}) => ({
  host: '127.0.0.1',
  port,
  path,
  headers: { authorization: `Bearer ${token}`, ...headers },
});

/**
 * An answer without a body, as for 204, is read as an empty object. A connection that fails
 * rejects in once, and the test fails with it.
 */
async function ask(path: string, { method = 'GET', headers = {}, body = '' } = {}): Promise<Reply> {
  const [response] = (await once(
    http.request({ ...address(path, headers), method }).end(body),
    'response',
  )) as [http.IncomingMessage];
  const { statusCode: status = 0, headers: answered } = response;
  return { status, headers: answered, body: JSON.parse((await text(response)) || '{}') };
}

/**
 * Gives the data or the error text, whichever came, so one comparison covers both outcomes. The
 * channel may be anything, as a wrong type has to be refused too.
 */
async function call(channel: unknown, args: unknown, headers = {}): Promise<unknown> {
  const body = JSON.stringify({ channel, args });
  const reply = await ask('/api/call', { method: 'POST', headers, body });
  return reply.body.ok ? reply.body.data : reply.body.error;
}

test('only programs that have the token and ask this machine by its own name are answered', async () => {
  const none = { authorization: '' };
  // Limits are tried on both sides: an account id of 256 characters passes, one of 257 gets 400.
  // The oversized body is only spaces, so 413 instead of 400 shows that size is judged before the
  // JSON is read. Status answers without a token, but not under a foreign host name.
  const requests: [number, string, { method?: string; headers?: Record<string, string>; body?: string }][] = [
    [200, '/api/status?x=1', { headers: none }],
    [403, '/api/status', { headers: { host: 'page.example:1' } }],
    [401, '/api/call', { headers: none }],
    [401, '/api/call', { headers: none, method: 'OPTIONS' }],
    [401, '/api/call', { headers: { authorization: `bearer ${token}` } }],
    [401, '/api/call', { headers: { authorization: `Bearer ${token}x` } }],
    [204, '/api/call', { method: 'OPTIONS' }],
    [200, '/api/app/platform', { headers: { 'x-orvo-account-id': 'a'.repeat(256) } }],
    [400, '/api/app/platform', { headers: { 'x-orvo-account-id': 'a'.repeat(257) } }],
    [400, '/api/app/platform', { headers: { 'x-orvo-account-id': ' ' } }],
    [400, '/api/call', { method: 'POST', body: '{' }],
    [413, '/api/call', { method: 'POST', body: ' '.repeat(MAX_BODY_BYTES + 1) }],
    [404, '/api/calls', {}],
    [404, '/api/guide/nothing', {}],
  ];
  for (const [status, path, options] of requests) {
    // The options are cut to 90 characters, or a failure would print the whole oversized body.
    expect((await ask(path, options)).status, `${path} ${JSON.stringify(options).slice(0, 90)}`).toBe(status);
  }
  const allowed = async (origin: string) =>
    (await ask('/api/status', { headers: { origin } })).headers['access-control-allow-origin'];
  expect(await allowed('http://localhost:5173')).toBe('http://localhost:5173');
  // Begins like an allowed origin, so comparing only the start of the text would let it through.
  expect(await allowed('http://localhost.example')).toBeUndefined();
});

test('what is open to programs outside can be listed, read about and called as the guide says', async () => {
  const { data: names } = (await ask('/api/call')).body;
  expect(names).toContain('noteComponents:update');
  expect(names).toContain('transcription:transcribe-audio-files');
  const inside = [
    'noteComponents:saveText',
    'noteComponents:saveAudioFile',
    'noteComponents:readSlidesFile',
    'agentConnections:setAllowed',
    'app:openExternal',
    'screenRecording:listSources',
    'accounts:invoke',
  ];
  // The number 7 is no name at all, yet the refusal still has to print it.
  for (const name of [...inside, 7]) {
    expect(names).not.toContain(name);
    expect(await call(name, [])).toBe(`Not callable: ${name}`);
  }
  const guide = (await ask('/api/guide')).body.data;
  expect(guide).toContain('lectureNotes:move(id: string, folderId: string | null)');
  expect(guide).toContain('noteComponents:duplicate(id: string, noteId?: string)');

  // The shape of args is checked before the channel is looked up.
  expect(await call('lectureNotes:move', { id: 1 })).toBe('args must be an array');
  // readArguments refuses only lists that are too long, so a short one gets as far as the
  // operation's own check. callFromOutside then adds the signature to that error.
  expect(await call('lectureNotes:move', ['n'])).toBe(
    'lectureNotes:move, argument 2 is missing. It takes (id: string, folderId: string | null)',
  );
  // JSON has no other way to leave something out.
  expect(await call('lectureNotes:getRecent', [null])).toEqual([null]);
  // Here null has to survive, since the folder's type includes it.
  expect(await call('lectureNotes:move', ['n', null], { 'x-orvo-client': 'codex-mcp-client' })).toEqual({
    folder_id: null,
  });
  // Without an account header the call runs for the selected user.
  expect(ran.at(-1)).toEqual(['lectureNotes:move', world.auth.getCurrentUserId()]);
  expect(used.at(-1)).toBe('codex');
  // Windows ask this of the account on screen alone.
  await call('noteTrash:list', [], { 'x-orvo-account-id': 'device' });
  // The header value "device" arrives as null, which callFromOutside must keep apart from
  // undefined, or the selected user would take its place.
  expect(ran.at(-1)).toEqual(['noteTrash:list', null]);

  const selection = { requestId: 'r', sourceAccountId: 'ann', targetAccountId: null, targetSpaceId: null };
  const move = [{ ...selection, sourceKind: 'note', sourceId: 'n' }];
  // One call ran two operations: the prepared job's account and id were passed on to
  // transferResume, and its answer is the one returned.
  expect(await call('accounts:transferPrepare', move)).toEqual({ job: ['ann', 'job'], state: 'completed' });

  // Sends words without args, so each is read by the type its place takes: "5" becomes a number
  // for the limit, "2027" stays text for a folder id, and "null" becomes null there.
  const words = async (channel: string, ...given: string[]) =>
    (await ask('/api/call', { method: 'POST', body: JSON.stringify({ channel, words: given }) })).body.data;
  expect(await words('lectureNotes:getRecent', '5')).toEqual([5]);
  expect(await words('lectureNotes:move', 'n', '2027')).toEqual({ folder_id: '2027' });
  expect(await words('lectureNotes:move', 'n', 'null')).toEqual({ folder_id: null });
});

test('settings that would give a program more stay inside', async () => {
  // The stub for storage:set answers true to anything, so each other answer to it comes from the
  // rules that run before the operation.
  const cases: [string, unknown[], unknown][] = [
    ['storage:getAll', ['settings'], { theme: 'dark' }],
    ['storage:set', ['settings', 'theme', 'dark'], true],
    ['storage:set', ['settings', 'codex.enabled', true], 'These settings stay inside Orvo: codex.enabled'],
    [
      'storage:set',
      ['settings', 'language', 'Korean'],
      expect.stringContaining('language takes one of ko, '),
    ],
    [
      'storage:set',
      ['settings', 'transcription.diarizationEnabled', null],
      'transcription.diarizationEnabled takes a value like true, which storage:delete brings back',
    ],
    ['storage:set', ['settings', 'transcription', {}], expect.stringContaining('takes a value like {')],
    ['storage:reset', ['settings'], 'From outside Orvo, name each setting by its key, as text'],
    [
      'storage:getAll',
      ['mcp'],
      'From outside Orvo, storage covers only settings, modelPreferences, aiSettings, customPrompts',
    ],
    ['teamspaces:delete', ['t'], 'Deleting a workspace or a team cannot be undone, so it is done in Orvo.'],
  ];
  // The name is compared along with the answer, so a failure tells which operation it was.
  for (const [name, args, answer] of cases) expect([name, await call(name, args)]).toEqual([name, answer]);
});

test('recordings and their transcripts stay in step, and files are those that fit a note', async () => {
  // Gives each text one second: sentences('a', 'b') puts a at 0 to 1 and b at 1 to 2. Equal texts
  // give equal JSON, so results can be compared as strings.
  const sentences = (...texts: string[]) =>
    JSON.stringify([
      { createdAt: 1, segments: texts.map((text, start) => ({ start, end: start + 1, text })) },
    ]);
  await world.addRecordedNote('note', 2, [[0, 2]]);
  const { noteComponents } = DatabaseService.getInstance();
  const typed = async (type: 'transcript' | 'recording') => {
    const [found] = await world.inNotes(() => noteComponents.getNoteComponentsByType('note', type));
    return found ?? expect.fail(type);
  };
  const recording = await typed('recording');
  const { id } = await typed('transcript');
  await world.inNotes(() => noteComponents.saveText(id, sentences('a', 'b')));
  // Read again after the save, because updates must carry the current revision.
  const { updated_hlc } = await typed('transcript');
  const memo = (await call('noteComponents:create', [
    { note_id: 'note', component_type: 'memo', title: 'Memo' },
  ])) as { id: string; updated_hlc: string };
  const pdf = world.library.path('../talk.pdf');
  writeFileSync(pdf, makePdf(['Ferns']));
  const secret = world.library.path('../secret');
  writeFileSync(secret, 'key');
  // The link is named like a PDF but leads to a file that isn't one, so the name alone must not be
  // enough.
  symlinkSync(secret, world.library.path('../link.pdf'));
  const slides = { note_id: 'note', component_type: 'slides', title: 'Talk' };

  const body = { note_id: 'note', component_type: 'meeting_notes', title: 'Meeting Notes' };

  // Uses the current revision unless told otherwise, so that only the row with "older" can fail
  // for its revision.
  const update = (changes: unknown, revision: unknown = updated_hlc) => [id, changes, revision];
  // The transcript holds a and b. Sending only a drops a sentence, null drops both, and an empty
  // second text erases b. Changing b to c is allowed in itself, so with "older" only the revision
  // stands in the way.
  const refused: [string, unknown[], string][] = [
    ['update', [id, { title: 'x' }], 'takes [id, updates, updated_hlc]'],
    ['update', [recording.id, { title: 'x' }, recording.updated_hlc], 'A recording changes only by'],
    ['update', [memo.id, { file_inode: '1' }, memo.updated_hlc], "A part's file changes only"],
    ['update', [memo.id, { content_text: '# Hi' }, memo.updated_hlc], 'noteComponents:writeMarkdown'],
    ['update', update({ metadata: '{}' }), 'speakerProfiles:renameSpeakerForNote'],
    ['update', update({ content_text: 'Hello' }), 'must be a JSON array of entries'],
    ['update', update({ content_text: sentences('a') }), 'Keep every sentence'],
    ['update', update({ content_text: null }), 'Keep every sentence'],
    ['update', update({ content_text: sentences('a', '') }), 'Emptying a sentence deletes it'],
    ['update', update({ content_text: sentences('a', 'c') }, 'older'), 'SUMMARY_CONTENT_CONFLICT'],
    ['delete', [recording.id], "A recording stays paired with the note's transcript"],
    ['duplicate', [id], "A transcript stays paired with the note's recording"],
    ['create', [{ note_id: 'note', component_type: 'transcript', title: '' }], 'which keep them in step'],
    ['create', [{ ...slides, file_inode: recording.file_inode }], 'noteComponents:createWithFile'],
    ['create', [{ ...body, content_text: '# Hi' }], 'create it without content_text'],
    ['createWithFile', [slides, secret], 'notes take PDFs and films'],
    ['createWithFile', [slides, world.library.path('../link.pdf')], 'notes take PDFs and films'],
  ];
  for (const [name, args, words] of refused) {
    expect(await call(`noteComponents:${name}`, args), `${name} ${words}`).toContain(words);
  }
  // The first meeting notes are accepted. A second one, created or duplicated, is refused with the
  // id of those that exist.
  const { id: bodyId } = (await call('noteComponents:create', [body])) as { id: string };
  for (const [name, args] of Object.entries({ create: [body], duplicate: [bodyId] })) {
    expect(await call(`noteComponents:${name}`, args)).toContain(`already, with the id ${bodyId}`);
  }
  expect(await call('noteComponents:createWithFile', [slides, pdf])).toMatchObject({
    component_type: 'slides',
  });
  // Neither the save made directly on the database nor the refused calls left anything in the
  // history.
  expect(await readHistory(id)).toEqual([]);
  // The revision read before all the refusals still fits, so none of them changed the transcript.
  expect(await call('noteComponents:update', update({ content_text: sentences('a', 'c') }))).toMatchObject({
    content_text: sentences('a', 'c'),
  });
  // The history holds the text as it was before the program's change, not the new one.
  expect(await readHistory(id)).toEqual([sentences('a', 'b')]);
});

test('pictures and films that a program brings in wait for a click, by whatever way they come', async () => {
  const own = { type: 'img', url: 'https://example.com/own.png', children: [{ text: '' }] };
  const theirs = { ...own, url: 'https://example.com/?notes' };
  const film = { type: 'video', url: 'https://example.com/?film', children: [{ text: '' }] };
  for (const id of ['pictures', 'more']) await world.library.addNote(id);
  const summary = { note_id: 'pictures', component_type: 'summary' as const, title: 'Summary' };
  const { noteComponents } = DatabaseService.getInstance();
  // Written directly to the database, so this picture counts as already there when the program's
  // changes arrive.
  const row = await world.inNotes(() =>
    noteComponents.createNoteComponent({ ...summary, content_text: JSON.stringify([own]) }),
  );
  const text = JSON.stringify([own, theirs, film]);
  const markdown = `![](${own.url})\n\n![](${theirs.url})\n\n<!-- video {"url":"${film.url}"} -->\n\n<!-- /video -->`;
  // Collects the addresses of the blocks marked unreviewed, along with the new revision, which the
  // next update needs.
  const marked = async (name: string, ...args: unknown[]) => {
    const written = (await call(`noteComponents:${name}`, args)) as NoteComponentRow;
    const urls = JSON.parse(written.content_text ?? '').flatMap((one: { url?: string; unreviewed?: true }) =>
      one.unreviewed ? one.url : [],
    );
    return { urls, revision: written.updated_hlc };
  };
  const others = [theirs.url, film.url];
  const first = await marked('writeMarkdown', row?.id, markdown, row?.updated_hlc);
  expect(first.urls).toEqual(others);
  // The JSON sent here carries no marks, yet both come back marked: leaving the mark out doesn't
  // clear it.
  expect((await marked('update', row?.id, { content_text: text }, first.revision)).urls).toEqual(others);
  const another = { ...summary, note_id: 'more', content_text: text };
  // In a new part no picture was there before, so even the one known from the other note is
  // marked.
  expect((await marked('create', another)).urls).toEqual([own.url, ...others]);
});

test('what the user wrote can be read back after a program has deleted it', async () => {
  await world.library.addNote('deleted');
  const content_text = JSON.stringify([{ type: 'p', children: [{ text: 'Mine' }] }]);
  const body = { note_id: 'deleted', component_type: 'meeting_notes', title: 'Meeting Notes', content_text };
  const { id } = (await call('noteComponents:create', [body])) as NoteComponentRow;
  expect(await call('noteComponents:delete', [id])).toBe(true);
  expect(await readHistory(id)).toEqual([expect.stringContaining('Mine')]);
});

/**
 * Defined below the tests that use it, which works because they run only after the whole module
 * has been evaluated.
 */
const readHistory = async (id: string) =>
  (await world.inNotes(() => readNoteContentHistory(id))).map(({ contentText }) => contentText);

/**
 * The extra fields come before the audio, so a misleading one is met first by whatever looks for
 * the sound.
 */
const soundBody = (seconds: number, rest = {}) =>
  JSON.stringify({
    ...rest,
    audio: Buffer.from(new Float32Array(seconds * SAMPLE_RATE).fill(0.3).buffer).toString('base64'),
    language: 'en',
  });

test('sound is written down, and gives way to a recording, to its account’s end and to a caller who has gone', async () => {
  const transcribe = (body: string) => ask('/api/transcribe', { method: 'POST', body });
  // A name that only looks like the sound's, and slashes as some programs write them.
  const body = soundBody(3, { note: '"audio":"' }).replaceAll('/', '\\/');
  expect((await transcribe(body)).body.data).toMatchObject({ text: 'word 0 word 1 word 2' });
  expect((await transcribe('{"audio":""}')).body.error).toContain('Missing "audio" field');
  expect((await transcribe('{"audio"')).status).toBe(400);
  const speech = getPipelineService();
  // Each way of interrupting meets a transcription that is under way, and afterwards the pipeline
  // must be idle again.
  const interruptions: [string, (request: http.ClientRequest) => unknown][] = [
    ['a recording', () => speech.loadPipeline({ ownerId: 'us' }).then(() => speech.closePipeline('us'))],
    ['its account is left', () => endSoundTranscriptions(world.auth.getCurrentUserId())],
    ['the caller hangs up', (request) => request.destroy()],
  ];
  for (const [name, interrupt] of interruptions) {
    const { promise: begun, resolve } = Promise.withResolvers<void>();
    // Signals that recognition has begun, then never finishes, so the interruption is sure to come
    // in the middle.
    world.recogniser.onSecond = () => {
      resolve();
      return new Promise(() => {});
    };
    const request = http.request({ ...address('/api/transcribe'), method: 'POST' });
    // Attached before the interruption, so that hanging up, which rejects here, becomes "none" and
    // not an unhandled rejection.
    const answer = once(request, 'response').then(
      ([response]) => text(response),
      () => 'none',
    );
    request.end(soundBody(2));
    await begun;
    await interrupt(request);
    expect(await answer, name).toMatch(/try again later|none/);
    await vi.waitFor(() => expect(speech.getPipelineState(), name).toBe('idle'));
  }
  // The hook has to be replaced first, or the next transcription would wait forever.
  world.recogniser.onSecond = () => {};
  world.recogniser.failure = new Error('Broken');
  expect((await transcribe(soundBody(1))).body.error).toBe('Broken');
  world.recogniser.failure = null;
  // After a failed transcription a recording must still be able to load the pipeline.
  await speech.loadPipeline({ ownerId: 'recording' });
  await speech.closePipeline('recording');
});

test('changes are told as they come, and the end of Orvo waits for no listener', async () => {
  const [response] = (await once(http.get(address('/api/events')), 'response')) as [http.IncomingMessage];
  let heard = '';
  response.setEncoding('utf8').on('data', (piece) => {
    heard += piece;
  });
  // An exact comparison: the greeting comes first and alone, and the blank line ends the event.
  await vi.waitFor(() => expect(heard).toBe('event: connected\ndata: {"ok":true}\n\n'));
  tell('storeChanged', { noteIds: ['n'] });
  await vi.waitFor(() => expect(heard).toContain('event: storeChanged\ndata: {"noteIds":["n"]}\n\n'));
  // One that doesn't read would have the core keep everything for it.
  const [idle] = (await once(http.get(address('/api/events')), 'response')) as [http.IncomingMessage];
  // Sends about 20 million characters in all, pausing after each event so that the sockets can
  // work. The idle listener reads none of it and is cut off, while the first keeps reading and
  // stays.
  for (let count = 0; count < 200; count++) {
    tell('storeChanged', { noteIds: ['n'.repeat(100_000)] });
    await setImmediate();
  }
  await expect(text(idle)).rejects.toThrow('aborted');
  // The first listener is still connected when the stop begins, and has to see its stream end
  // properly.
  await Promise.all([once(response, 'end'), api.stop()]);
  expect(() => readFileSync(userFile(PORT_FILE))).toThrow('ENOENT');
});
