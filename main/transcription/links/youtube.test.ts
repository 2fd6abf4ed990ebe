/*
 * Drives the import of a linked video from address to stored note against a simulated video site,
 * with the real job, caption and yt-dlp code between them. One library, one `video` and one yt-dlp
 * folder are set up once and shared, so the tests depend on their order: a yt-dlp version
 * installed by one is where the next begins. Jobs run in the background, and each test that starts
 * one waits for its end or its clean-up before it looks at the result.
 */
import { existsSync, globSync, readdirSync } from 'node:fs';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { SiteVideo } from '#tests/services/media-sites.ts';
import { cancelBackgroundJob, getActiveBackgroundJob } from '../jobs/background-job.ts';
import { YT_DLP_SETTINGS } from '../settings.ts';
import { createImportTest, type ImportTest } from '../test-import.ts';
import { startLinkJob } from './link-import.ts';
import { runYoutubeAudioTranscription, YOUTUBE_AUDIO_FAILURE } from './youtube-audio.ts';
import { extractYoutubeTranscript } from './youtube-captions.ts';
import { classifyYtDlpFailure } from './youtube-error.ts';
import {
  extractPlayerResponse,
  fetchAvailableLanguages,
  parseCaptionLanguages,
  parseYoutubeVideoId,
} from './youtube-video.ts';
import { getYtDlpBinary, removeOlderUpdates, updateYtDlp } from './yt-dlp-binary.ts';

/**
 * Holds both `-` and `_`, so a pattern that takes letters and digits alone would miss it.
 */
const ID = 'dQ-4w9WgX_Q';
const LINK = `https://www.youtube.com/watch?v=${ID}`;

let imports: ImportTest;
let video: SiteVideo;

beforeAll(async () => {
  for (const level of ['log', 'warn', 'error', 'debug'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
  imports = await createImportTest();
  // Must come before the first import: yt-dlp's own folder is found through it, and the last test
  // lists the files there.
  locateUserData(() => imports.library.path('../user'));
  settingsStorage.registerNamespace(YT_DLP_SETTINGS);
  // The dot, braces and quotes in the title are there on purpose: they would mislead code that
  // cuts off an extension or counts braces without minding strings.
  video = {
    title: 'Why v1.5 {and "more"}?',
    sound: imports.makeSound('talk.m4a', 2, [[0, 2]]),
    captions: {
      ko: { name: '한국어', events: [] },
      en: {
        name: 'English',
        isAuto: true,
        events: [
          { tStartMs: 0, dDurationMs: 90_000, id: 1 },
          { tStartMs: 500, dDurationMs: 31_000, segs: [{ utf8: 'Good ' }, { utf8: 'morning' }] },
          { tStartMs: 31_500, segs: [{ utf8: '\n' }] },
          { tStartMs: 32_000, dDurationMs: 1000, segs: [{}, { utf8: ' everyone ' }] },
        ],
      },
    },
  };
  // The site gets the object itself, so a test can change `video` later, as with `isLive`.
  imports.cloud.mediaSites.videos[ID] = video;
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await imports.remove();
});
// Only these are reset between tests. The published version, the installed files and the time of
// the last update check carry over.
beforeEach(() => {
  Object.assign(imports.cloud.mediaSites.ytDlp, { hangs: false, isTampered: false });
  imports.cloud.mediaSites.ytDlp.runs.length = 0;
});

/**
 * The tests take the last row for the newest note, which holds as long as ids sort in the order
 * they were made.
 */
const notes = () =>
  imports.library.database.prepare('SELECT id, title FROM lecture_notes ORDER BY id').all() as {
    id: string;
    title: string;
  }[];
/**
 * Returns as soon as the job is started, not when it is done; callers wait with `jobEnds` or watch
 * the active job.
 */
const begin = () => {
  const request = { url: LINK, language: 'en', diarizationEnabled: false };
  const run = (jobId: string) => runYoutubeAudioTranscription(jobId, request);
  return imports.inNotes(() => startLinkJob('YouTube', request, run, YOUTUBE_AUDIO_FAILURE));
};
/**
 * Looks two levels down, so the folder that holds the work folders may stay. It polls, since a
 * job's end can be seen before its files are gone.
 */
const workFoldersGo = () =>
  vi.waitUntil(() => globSync(imports.library.path('../user/temporary/*/*')).length === 0, {
    timeout: 20_000,
  });

test.each([
  [` ${ID} `, true],
  [LINK, true],
  [`https://M.YouTube.com/watch?list=x&v=${ID}#t=1`, true],
  [`https://youtu.be/${ID}?t=4`, true],
  [`https://www.youtube.com/shorts/${ID}/`, true],
  [`https://youtu.be/about?v=${ID}`, false],
  [`https://www.youtube.com/playlist?list=${ID}`, false],
  [`https://youtube.com.example/watch?v=${ID}`, false],
  [`https://example.com/shorts/${ID}`, false],
  ['a video', false],
])('%s leads to a video: %s', (link, isVideo) => {
  if (isVideo) expect(parseYoutubeVideoId(link)).toBe(ID);
  else expect(() => parseYoutubeVideoId(link)).toThrow('invalid_url');
});

test('a video’s captions become a note', async () => {
  const { title, languages } = await fetchAvailableLanguages(LINK, 'ko');
  expect(title).toBe(video.title);
  expect(languages).toEqual([
    { code: 'ko', name: '한국어', isAuto: false },
    { code: 'en', name: 'English', isAuto: true },
  ]);

  const before = notes().length;
  // A bare id does for the address, and the blank title makes the note fall back to "YouTube".
  const importCaptions = (lang: string, isAuto: boolean) =>
    imports.inNotes(() => extractYoutubeTranscript({ url: ID, lang, isAuto, title: ' ' }));
  const made = await importCaptions('en', true);
  expect(made).toEqual({ noteId: notes().at(-1)?.id, title: 'YouTube', segmentCount: 2 });
  const lines = await getExistingEntries(made.noteId);
  // Four events give two lines: the one without `segs` and the one with only a line break drop
  // out. Ends are start plus duration, 500 + 31,000 = 31,500 and 32,000 + 1000 = 33,000, and the
  // text is trimmed.
  expect(lines.map(({ relativeStart, segments }) => [relativeStart, segments])).toEqual([
    [500, [{ start: 500, end: 31_500, text: 'Good morning' }]],
    [32_000, [{ start: 32_000, end: 33_000, text: 'everyone' }]],
  ]);

  // Korean is listed but has no events, French isn't listed at all; both end in the same code.
  await expect(importCaptions('ko', false)).rejects.toThrow('no_transcript');
  await expect(importCaptions('fr', false)).rejects.toThrow('no_transcript');
  // A complaint spoils one run and is then used up, so it has to be pushed right before the import
  // it is meant for.
  imports.cloud.mediaSites.ytDlp.complaints.push('ERROR: HTTP Error 429: Too Many Requests');
  await expect(importCaptions('en', true)).rejects.toThrow('rate_limited');
  // One note from four imports: a failed one leaves none behind.
  expect(notes()).toHaveLength(before + 1);
  await workFoldersGo();
});

test('pages without captions, and refused ones', async () => {
  expect(parseCaptionLanguages('<html>')).toEqual({ title: 'YouTube', languages: [] });
  // The braces never close, which has to give null instead of an exception.
  expect(extractPlayerResponse('ytInitialPlayerResponse = {"a": {')).toBeNull();
  const refuse = (status: number) =>
    imports.cloud.disturb('/youtube/watch', () => new Response('No', { status }));
  // Only the 429 is told apart; a missing page and a dropped connection both count as a failed
  // extraction.
  refuse(429);
  await expect(fetchAvailableLanguages(LINK, 'en')).rejects.toThrow('rate_limited');
  refuse(404);
  await expect(fetchAvailableLanguages(LINK, 'en')).rejects.toThrow('extraction_failed');
  imports.cloud.disturb('/youtube/watch', 'drop');
  await expect(fetchAvailableLanguages(LINK, 'en')).rejects.toThrow('extraction_failed');
});

// The first output fits two reasons, and the bot check wins over the status. Where no limit is
// recognised, the code handed in comes back unchanged.
test.each([
  ['Sign in to confirm you’re not a bot. HTTP Error 429', 'rate_limited', 'bot_check'],
  ['HTTP Error 403: Forbidden', 'audio_extraction_failed', 'http_403'],
  ['[SSL: CERTIFICATE_VERIFY_FAILED]', 'audio_extraction_failed', 'certificate'],
  ['Video unavailable', 'audio_extraction_failed', 'other'],
])('yt-dlp’s "%s" means %s, %s', (output, code, reason) => {
  expect(classifyYtDlpFailure(output, 'audio_extraction_failed')).toMatchObject({ code, reason });
});

test('what is said in a video becomes a note with its whole title', async () => {
  begin();
  // The real title isn't known yet, so the job goes by a general name until the download tells it.
  expect(getActiveBackgroundJob()).toMatchObject({ fileName: 'YouTube', status: 'downloading' });
  expect(await imports.jobEnds()).toMatchObject({ status: 'completed', fileName: video.title });
  const made = notes().at(-1);
  expect(made?.title).toBe(video.title);
  const lines = await getExistingEntries(made?.id ?? '');
  expect(lines.flatMap(({ segments = [] }) => segments.map(({ text }) => text))).toEqual([
    'word 0',
    'word 1',
  ]);
  await workFoldersGo();
});

test('a cancel stops the download and stays the job’s end', async () => {
  imports.cloud.mediaSites.ytDlp.hangs = true;
  const { jobId } = begin();
  // Progress from yt-dlp's output proves that the process is running, so the cancel meets a
  // download under way and not one about to start.
  await vi.waitUntil(() => getActiveBackgroundJob()?.progress === 42, { timeout: 20_000 });
  await imports.inNotes(() => cancelBackgroundJob(jobId));
  // Waiting first gives the stopped download time to fail; only then does the check show that its
  // failure didn't replace "cancelled".
  await workFoldersGo();
  expect(getActiveBackgroundJob()).toMatchObject({ id: jobId, status: 'cancelled' });
});

test('a refused download is tried again with a newer yt-dlp, if there is one', async () => {
  const { ytDlp } = imports.cloud.mediaSites;
  const refusal = 'ERROR: unable to download video data: HTTP Error 403: Forbidden';
  ytDlp.complaints.push(refusal);
  begin();
  expect(await imports.jobEnds()).toMatchObject({ status: 'error', errorCode: 'YOUTUBE_AUDIO_FAILED' });
  // The site still publishes the installed version, so there is nothing to try again with, and one
  // run is all.
  expect(ytDlp.runs).toEqual(['2026.01.01']);

  ytDlp.complaints.push(refusal);
  ytDlp.version = '2026.02.03';
  begin();
  expect(await imports.jobEnds()).toMatchObject({ status: 'completed' });
  // The list is emptied per test, not per job: the first entry is the earlier failure, then come
  // the refused run and its repeat with the update.
  expect(ytDlp.runs).toEqual(['2026.01.01', '2026.01.01', '2026.02.03']);

  video.isLive = true;
  begin();
  expect(await imports.jobEnds()).toMatchObject({ status: 'error', errorCode: 'YOUTUBE_AUDIO_FAILED' });
  ytDlp.complaints.push('ERROR: Sign in to confirm you’re not a bot');
  begin();
  expect(await imports.jobEnds()).toMatchObject({ status: 'error', errorCode: 'YOUTUBE_RATE_LIMITED' });
  // Later imports would otherwise find a live video, as `video` is shared.
  video.isLive = false;
});

test('an update that isn’t what was published never runs', async () => {
  const { ytDlp } = imports.cloud.mediaSites;
  // This is the 2026.02.03 that the previous test installed.
  const before = await getYtDlpBinary();
  Object.assign(ytDlp, { version: '2026.03.04', isTampered: true });
  expect(await updateYtDlp({ force: true })).toBe(false);
  expect(await getYtDlpBinary()).toEqual(before);

  ytDlp.isTampered = false;
  // The failed attempt has already stored the time of its check, so without `force` none is due
  // for a day.
  expect(await updateYtDlp()).toBe(false);
  // The second call joins the first one's promise. Run on its own, it would find 2026.03.04
  // installed and answer false.
  expect(await Promise.all([updateYtDlp({ force: true }), updateYtDlp({ force: true })])).toEqual([
    true,
    true,
  ]);
  const { version, path } = await getYtDlpBinary();
  expect(version).toBe('2026.03.04');
  expect(existsSync(path)).toBe(true);
  const files = () => readdirSync(imports.library.path('../user/yt-dlp')).sort();
  // The older update is still there because the clean-up in `getYtDlpBinary` runs once per
  // process, before this one was installed. No scratch file is left either.
  expect(files()).toEqual(['yt-dlp', 'yt-dlp-2026.02.03', 'yt-dlp-2026.03.04']);
  await removeOlderUpdates('2026.03.04');
  // The plain `yt-dlp` stays, as its name carries no version to compare.
  expect(files()).toEqual(['yt-dlp', 'yt-dlp-2026.03.04']);
});
