/*
 * Runs the screen recording service against real ffmpeg output and a temporary note library;
 * ffmpeg and ffprobe must be installed. The variables below are set anew before each test and read
 * through closures, so a test can change the clock, the anchor or the transcoder under a running
 * service. `prepare` hands the service's listener to `onPiece`, and the tests feed the film
 * through it, so `prepare` has to come first.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectSystemTrash } from '#main/notes/files/file-disposal.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { deleteVideo, listVideos, persistVideo, readVideoMetadata } from './meeting-videos.ts';
import { type ScreenRecordingDependencies, ScreenRecordingService } from './screen-recording.ts';
import { transcodeVideoFile } from './video-transcode.ts';

/**
 * Months count from zero: this is 2 March, 10:00 UTC.
 */
const NOW = Date.UTC(2026, 2, 2, 10);
/** A film begins this much after it was asked for. */
const STARTS_LATE_MS = 300;

let library: TestLibrary;
let film: Buffer;
let sound: string;
let anchorMs: number | null;
let transcode: ScreenRecordingDependencies['transcode'];
let isRecording: boolean;
let now: number;
const stop = vi.fn(async () => {});
let onPiece: (piece: Uint8Array) => void;

beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
  sound = library.path('sound.mp3');
  // The tone must outlast the furthest seek, 60.3 seconds in the first case, which leaves 1.7
  // seconds of sound.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=duration=62', '-b:a', '96k', sound]);
  // A transport stream counts 90,000 ticks a second in 33 bits, so its clock begins anew after
  // about 95,444 seconds. The wall-clock time is reduced to that range, and `readFilmStart` has to
  // add the lost rounds again.
  const clock = ((NOW + STARTS_LATE_MS) / 1000) % (2 ** 33 / 90_000);
  const stream = [
    '-c:v',
    'libx264',
    '-muxdelay',
    '0',
    '-output_ts_offset',
    `${clock}`,
    '-f',
    'mpegts',
    'pipe:1',
  ];
  film = execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'testsrc=duration=2:rate=15',
    ...stream,
  ]);
  anchorMs = null;
  isRecording = true;
  now = NOW;
  transcode = (_noteId, request) => transcodeVideoFile(request, sound);
  stop.mockClear();
});

afterEach(() => library.remove());

/**
 * Each call makes a service without sessions over the same folder, just as a restart of the
 * program would.
 */
const start = () =>
  new ScreenRecordingService({
    getVideosDirectory: () => library.path('videos'),
    async film(_sourceId, listener) {
      onPiece = listener;
      return { stop };
    },
    // Wrapped, so that a transcoder swapped in later reaches services that already exist.
    transcode: (noteId, request, signal) => transcode(noteId, request, signal),
    persistVideo,
    listVideos,
    deleteVideo,
    getAudioTimelineAnchorMs: () => anchorMs,
    isRecording: () => isRecording,
    now: () => now,
    // The fixed id makes a second `prepare` collide for as long as the first session is open.
    createSessionId: () => 'session',
  });

const request = { noteId: 'note', sourceId: 'screen:1', sourceName: ' Meeting ', audioOffsetMs: 5000 };
const files = () => readdirSync(library.path('videos'));

const durationsOf = (path: string) =>
  execFileSync(
    'ffprobe',
    ['-v', 'error', '-show_entries', 'stream=codec_type,duration', '-of', 'csv=p=0', path],
    {
      encoding: 'utf8',
    },
  );

// An anchor 60 seconds back gives 60,000 + 300 and overrules the window's 5000. An anchor one
// second ahead gives -1000 + 300 = -700, which is stored as 0.
test.each([
  ['the recording’s own time', NOW - 60_000, 60_000 + STARTS_LATE_MS],
  ['the window’s estimate', null, 5000 + STARTS_LATE_MS],
  ['its beginning, for a film that began earlier', NOW + 1000, 0],
])('a film stands on the note’s timeline by %s', async (_name, anchor, timelineOffsetMs) => {
  anchorMs = anchor;
  const service = start();
  const { sessionId } = await service.prepare(request);
  await expect(service.prepare(request)).rejects.toThrow('Duplicate screen recording session: session');
  // The slices cut through stream packets, so the film is readable only if the pieces are written
  // whole and in order.
  for (let offset = 0; offset < film.length; offset += 10_000)
    onPiece(film.subarray(offset, offset + 10_000));
  const { fileName, componentId } = await service.finish(sessionId);
  await expect(service.finish(sessionId)).rejects.toThrow('Unknown screen recording session: session');
  expect(stop).toHaveBeenCalledOnce();
  expect(files()).toEqual([fileName]);
  // Both streams must last one or two seconds: the tone of 62 seconds is cut to the film's length.
  expect(durationsOf(library.path(`videos/${fileName}`))).toMatch(/video,[12]\..*\naudio,[12]\./);
  expect(await service.listVideos('note')).toMatchObject([
    {
      componentId,
      title: 'Meeting',
      sourceName: ' Meeting ',
      capturedAt: '2026-03-02T10:00:00.000Z',
      timelineOffsetMs,
    },
  ]);

  // Stands in for the system's trash, so that the test's files don't end up there.
  connectSystemTrash(async (path) => rmSync(path));
  expect(await service.deleteVideo('another', componentId)).toBe(false);
  expect(await service.deleteVideo('note', componentId)).toBe(true);
  expect(await service.listVideos('note')).toEqual([]);
});

test('a film outlives whatever fails after it, and is finished at a later start', async () => {
  const service = start();
  const working = transcode;
  transcode = async (_noteId, { outputPath }) => {
    // Leaves a partial output behind, which the service must remove while it keeps the film and
    // its details.
    writeFileSync(outputPath, 'half a video');
    throw new Error('Video transcoding failed with code 1');
  };
  await service.prepare(request);
  onPiece(film);
  await expect(service.finish('session')).rejects.toThrow('Video transcoding failed');
  expect(files().map((name) => name.split('.').at(-1))).toEqual(['json', 'part']);
  // The transcoder still fails, so no note is answered. This counts as the film's first failed
  // attempt, and the later start below may still try it.
  expect(await start().finishLeftFilms()).toEqual([]);

  // Another one ran when the program was killed.
  now += 1;
  // The clock has moved by 1 ms because the file name contains the time; with the same name, the
  // exclusive open would fail on the film left above.
  await service.prepare(request);
  onPiece(film);
  await service.close();
  transcode = working;
  expect(await start().finishLeftFilms()).toEqual(['note', 'note']);
  // Both films carry the same picture time, NOW + 300. The second was asked for 1 ms later, so its
  // picture comes only 299 ms after that: 5000 + 299.
  expect(await listVideos('note')).toMatchObject([{ timelineOffsetMs: 5300 }, { timelineOffsetMs: 5299 }]);
  expect(files()).toHaveLength(2);
});

test('nothing stays of a film that is empty or not wanted, and none runs for long without its recording', async () => {
  const service = start();
  await service.prepare(request);
  onPiece(new Uint8Array());
  await expect(service.finish('session')).rejects.toThrow('No video data was captured');
  // The same id and file name work again only because the failed `finish` gave up the session and
  // removed its files.
  await service.prepare(request);
  onPiece(film);
  await service.abort('session');
  await expect(service.abort('session')).rejects.toThrow('Unknown screen recording session');
  await expect(service.prepare({ ...request, noteId: '../note' })).rejects.toThrow('Unsafe note id');
  expect(files()).toEqual([]);

  await service.prepare(request);
  // The sessions before have already called it.
  stop.mockClear();
  isRecording = false;
  // The first piece without a recording only starts the count, so filming goes on until a later
  // piece finds the time exceeded.
  onPiece(film);
  expect(stop).not.toHaveBeenCalled();
  now += 61_000;
  onPiece(film);
  expect(stop).toHaveBeenCalled();
  await service.abort('session');
});

test('stored details of a video are read with care', () => {
  const unknown = { sourceName: '', capturedAt: null, timelineOffsetMs: 0 };
  const known = { sourceName: 'A', capturedAt: 't', timelineOffsetMs: 5 };
  expect(readVideoMetadata(JSON.stringify(known))).toEqual(known);
  for (const text of ['{"timelineOffsetMs":-5}', '{"timelineOffsetMs":"5"}', 'no JSON', 'null', null]) {
    expect(readVideoMetadata(text)).toEqual(unknown);
  }
});
