/*
 * Drives ModelManager against a local server that plays the model hub, inside the folders of a
 * test program that is made before each test and removed after it. `offer` writes a catalogue and
 * builds a new manager on it, `publish` sets the hub's file list and addresses, and the tests then
 * compare the manager's answers with the disk and with the events in `heard`. The module's
 * variables are shared, so `offer` may only run once `running` and `resources` are set.
 */
import { createHash } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { ModelInfo } from '#bridge/contract/speech.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { hotelLoginPage } from '#tests/services/cloud.ts';
import { type ServiceServer, startServiceServer, streamOf } from '#tests/services/server.ts';
import { ModelManager } from './model-manager.ts';

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

let hub: ServiceServer;
let running: TestProgram;
let models: ModelManager;
/**
 * Events of the present manager in the order they came, each as a pair such as ['progress', 100];
 * `offer` starts the list anew.
 */
let heard: unknown[][];
let resources: string;
let folder: string;

/**
 * The folder is named by `downloadPath`, not by the id, so mixing up the two would show. Only the
 * decoder has a digest here, which leaves the encoder to the digest that the hub lists. The space
 * in the repository's name has to arrive as %20.
 */
const speech: ModelInfo = {
  id: 'speech',
  name: 'Speech',
  type: 'stt',
  version: '2',
  downloadPath: 'whisper',
  requiredFiles: ['decoder.onnx', 'parts/encoder.onnx'],
  legacyFiles: ['own.onnx'],
  repository: { type: 'huggingface', repoId: 'maker/speech model', revision: 'abc' },
  url: '',
  digests: { 'decoder.onnx': sha256('decoder') },
};

beforeAll(async () => {
  hub = await startServiceServer();
});
afterAll(() => hub.stop());
beforeEach(() => {
  running = createTestProgram({ modelHubUrl: `${hub.url}/` });
  resources = path.join(running.userData, 'resources');
  folder = path.join(running.userData, 'models', 'whisper');
  mkdirSync(path.join(resources, 'models'), { recursive: true });
  writeFileSync(path.join(resources, 'models', 'own.onnx'), 'own');
  offer(speech);
  publish({ 'decoder.onnx': 'decoder', 'parts/encoder.onnx': 'encoder', 'README.md': 'no model' });
});
afterEach(() => running.remove());

/** A program with this catalogue. */
function offer(...catalogue: ModelInfo[]): void {
  // A manager keeps the catalogue it has read and links the program's own models once, so a
  // changed file only counts for a new manager.
  writeFileSync(path.join(resources, 'models.json'), JSON.stringify({ models: catalogue }));
  models = new ModelManager({
    modelsDirectory: path.join(running.userData, 'models'),
    resourcesDirectory: resources,
  });
  heard = [];
  models.events.on('downloadProgress', ({ progress }) => heard.push(['progress', progress]));
  models.events.on('downloadCompleted', ({ path: place }) => heard.push(['completed', place]));
  models.events.on('downloadFailed', ({ error }) => heard.push(['failed', error]));
}

/** What the hub has; `listed` is what it says of the digests. */
function publish(files: Record<string, string>, listed: Record<string, string> = {}): void {
  hub.on('GET', '/api/models/maker/speech%20model/tree/abc', () =>
    Response.json([
      { path: 'parts', type: 'directory' },
      ...Object.entries(files).map(([name, content]) => {
        // Characters stand for bytes here, which holds as long as the contents are plain ASCII.
        const size = content.length;
        // A digest from `listed` wins over the true one, so a file can arrive whole and still
        // contradict the hub's list.
        return { path: name, type: 'file', lfs: { size, oid: listed[name] ?? sha256(content) } };
      }),
    ]),
  );
  for (const [name, content] of Object.entries(files)) {
    const address = `/maker/speech%20model/resolve/abc/${name}`;
    // The hub's address only redirects. The content comes from /cdn, where the tests count
    // requests and disturb them.
    hub.on('GET', address, () => new Response(null, { status: 302, headers: { location: `/cdn/${name}` } }));
    hub.on('GET', `/cdn/${name}`, () => {
      return new Response(content, { headers: { 'content-length': String(content.length) } });
    });
  }
}

it('starts with the program’s own model and moves on to the one that was downloaded', async () => {
  expect(await models.areSttModelsInstalled()).toBe(true);
  // The link to own.onnx makes the model count as installed, but not in its present form, since
  // both required files are missing.
  expect(await models.isPresentFormInstalled('speech')).toBe(false);
  expect(await models.getActiveModelFiles(speech)).toEqual(['own.onnx']);
  // It isn't old: the user has the choice of a larger one.
  expect(await models.getPendingMigrations()).toEqual([]);

  // What a window says of the paths changes nothing.
  const asked = { ...speech, downloadPath: '../..', legacyFiles: ['decoder.onnx'] };
  // Both calls run as far as their first wait before the next line, so they already share one
  // download. If the `legacyFiles` given here were followed, the migration would delete the new
  // decoder.onnx; the manager takes nothing but the id and deletes the catalogue's own.onnx.
  const done = Promise.all([models.executeMigration(asked), models.downloadModel(asked)]);
  expect(models.getRunningDownloads()).toEqual([{ modelId: 'speech', progress: 0 }]);
  await done;
  expect(models.getRunningDownloads()).toEqual([]);
  expect(await models.isPresentFormInstalled('speech')).toBe(true);
  // README.md isn't required and was never fetched, and the migration has taken away the link
  // own.onnx.
  expect(readdirSync(folder).sort()).toEqual(['decoder.onnx', 'files.json', 'parts', 'version.txt']);
  expect(readFileSync(path.join(folder, 'version.txt'), 'utf8')).toBe('2');
  expect(heard.at(-2)).toEqual(['progress', 100]);
  expect(heard.at(-1)).toEqual(['completed', folder]);
  expect(hub.received('GET', '/cdn/decoder.onnx')).toHaveLength(1);
  // Deleting the link leaves the file that it led to.
  expect(existsSync(path.join(resources, 'models', 'own.onnx'))).toBe(true);

  // The next start, from another place: the larger model stays; without it the own one is found again.
  offer(speech);
  expect(await models.getPendingMigrations()).toEqual([]);
  rmSync(path.join(folder, 'decoder.onnx'));
  // The manager before this one had done its linking while the decoder was there; a new one looks
  // again and links own.onnx.
  offer(speech);
  expect(await models.getActiveModelFiles(speech)).toEqual(['own.onnx']);
  expect(lstatSync(path.join(folder, 'own.onnx')).isSymbolicLink()).toBe(true);
});

/** A reply that breaks off once its beginning is on the disk. */
function cutAfter(beginning: string, meanwhile = () => {}): ReadableStream<Uint8Array> {
  const file = `${folder}.download/decoder.onnx`;
  async function* body() {
    yield beginning;
    // Without this wait the error could overtake the first bytes, and the download would have
    // nothing on the disk to go on from.
    await vi.waitUntil(() => existsSync(file) && readFileSync(file, 'utf8') === beginning);
    meanwhile();
    throw new Error('A tunnel');
  }
  return streamOf(body());
}

it('installs nothing that is damaged, and tells why a download failed', async () => {
  const file = '/cdn/decoder.onnx';
  const status = (code: number) => () => new Response(null, { status: code });
  // Each case names the code to expect and what spoils the download. In the first, the hub's list
  // agrees with its file and only the catalogue's digest objects; in the second it is the hub's
  // list that objects; in the third no required file is listed. The redirect that leads to itself
  // counts as a network error.
  const cases: [string, () => void][] = [
    ['DOWNLOAD_FAILED', () => publish({ 'decoder.onnx': 'decoder of another' })],
    ['DOWNLOAD_FAILED', () => publish({ 'parts/encoder.onnx': 'x' }, { 'parts/encoder.onnx': sha256('y') })],
    ['DOWNLOAD_FAILED', () => publish({ 'README.md': 'nothing else' })],
    ['NOT_FOUND', () => hub.disturb(file, status(404))],
    ['RATE_LIMITED', () => hub.disturb(file, status(429))],
    ['SERVER_ERROR', () => hub.disturb(file, status(503))],
    ['DOWNLOAD_FAILED', () => hub.disturb(file, status(403))],
    ['NETWORK_ERROR', () => hub.disturb(file, 'cut')],
    ['NETWORK_ERROR', () => hub.on('GET', file, () => Response.redirect(`${hub.url}${file}`))],
    [
      'DOWNLOAD_FAILED',
      () =>
        hub.on('GET', file, () => {
          // The folder vanishes during the transfer, so the trouble lies on the disk and the code
          // must not be NETWORK_ERROR, although the connection breaks too.
          const removeFolder = () => rmSync(`${folder}.download`, { recursive: true });
          return new Response(cutAfter('dec', removeFolder), { headers: { 'accept-ranges': 'bytes' } });
        }),
    ],
  ];
  for (const [code, spoil] of cases) {
    // Each case begins with sound files again, whatever the one before has spoilt.
    publish({ 'decoder.onnx': 'decoder', 'parts/encoder.onnx': 'encoder' });
    spoil();
    await expect(models.downloadModel(speech)).rejects.toMatchObject({ code });
    expect(heard.at(-1)).toEqual(['failed', code]);
    expect(await models.getActiveModelFiles(speech)).toEqual(['own.onnx']);
    // The folder ending in .download has to be gone after a failure as well.
    expect(readdirSync(path.dirname(folder))).toEqual(['whisper']);
  }
});

it('takes a model for damaged only when a file isn’t what was downloaded', async () => {
  // Without legacy files the program's own model can't stand in, so a damaged file means that
  // nothing is installed.
  const { legacyFiles: _, digests: __, ...writer } = speech;
  offer(writer);
  const file = path.join(folder, 'parts/encoder.onnx');
  await models.downloadModel(writer);
  expect(await models.removeIfDamaged('speech')).toBe(false);
  // As long as the true content, seven characters, so the size alone gives nothing away.
  writeFileSync(file, 'ENCODER');
  expect(await models.removeIfDamaged('speech')).toBe(true);
  expect(await models.isModelInstalled('speech')).toBe(false);

  await models.downloadModel(writer);
  expect(await models.isModelInstalled('speech')).toBe(true);
  // The damaged file that was put aside here is deleted when the next download begins.
  expect(readdirSync(path.join(folder, 'parts'))).toEqual(['encoder.onnx']);
  // Put there by hand: nobody knows what it has to be.
  rmSync(path.join(folder, 'files.json'));
  writeFileSync(file, 'another model');
  expect(await models.removeIfDamaged('speech')).toBe(false);
});

it('goes on with a file where the connection broke off, past a hotel’s login page', async () => {
  const content = 'decoder';
  const ranges: (string | null)[] = [];
  hub.on('GET', '/cdn/decoder.onnx', ({ headers }) => {
    ranges.push(headers.get('range'));
    // No header gives 0, and 'bytes=3-' gives 3.
    const from = Number(/\d+/.exec(headers.get('range') ?? '0'));
    // The first request gets 'dec' and then breaks off; one from byte 3 gets the rest, 'oder',
    // with status 206.
    const [status, body] = from > 0 ? [206, content.slice(from)] : [200, cutAfter(content.slice(0, 3))];
    return new Response(body, { status, headers: { 'accept-ranges': 'bytes' } });
  });
  hub.disturb(
    '/maker/speech%20model/resolve/abc/decoder.onnx',
    () => new Response(null, { status: 302, headers: { location: '/cdn/decoder.onnx' } }),
  );
  hub.disturb('/maker/speech%20model/resolve/abc/decoder.onnx', hotelLoginPage());
  await models.downloadModel(speech);
  // The login page answers at the hub's address, so it leaves no trace in this list; two requests
  // reached the file itself.
  expect(ranges).toEqual([null, 'bytes=3-']);
  expect(readFileSync(path.join(folder, 'decoder.onnx'), 'utf8')).toBe(content);

  // Orvo was quit in the middle of another one.
  mkdirSync(`${folder}.download`);
  writeFileSync(path.join(`${folder}.download`, 'decoder.onnx'), 'dec');
  await models.removeLeftDownloads();
  expect(readdirSync(path.dirname(folder))).toEqual(['whisper']);
});

it('writes and deletes only in its own folder', async () => {
  // Without required files everything in the hub's list is downloaded, so the path below gets as
  // far as the check.
  const { requiredFiles: _, digests: __, ...whole } = speech;
  offer(whole);
  // Seen from models/whisper.download, this path leads to the program's data folder, where the
  // last line looks for it.
  publish({ '../../escaped.txt': 'x' });
  await expect(models.downloadModel(speech)).rejects.toThrow('outside its folder');
  offer({ ...speech, downloadPath: '../elsewhere' });
  await expect(models.downloadModel(speech)).rejects.toThrow('outside its folder');
  expect(existsSync(path.join(running.userData, 'escaped.txt'))).toBe(false);
});
