/*
 * Checks the texts a user reads about transcription jobs: failures, refused link imports, files
 * left out of an import, the chip of a running job and the count on the bell. The functions get
 * real English texts through `textsOf`, so a changed wording can fail a test as well as changed
 * logic.
 */
import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { badgeCount } from '../texts/badge-count.ts';
import { addAudioFiles } from './audio-import.ts';
import { backgroundJobChip, backgroundJobStatus } from './background-job-texts.ts';
import {
  failedJobTexts,
  getBackgroundTranscriptionErrorMessage,
  mediaImportErrorText,
} from './transcription-job-error.ts';

const home = textsOf('emptyState');

test('a failed job names its cause, and shows the raw error only when it is unknown', () => {
  expect(failedJobTexts({ errorCode: 'STORAGE_FULL', error: 'ENOSPC' }, home)).toEqual({
    title: 'Not enough disk space',
    message: 'Orvo needs 2 GB of free space. Free some up, then try again.',
  });
  // This code has no text of its own: it shares the one for a server error, and the raw `x` must
  // not show through.
  expect(
    failedJobTexts({ errorCode: 'CLOUD_TRANSCRIPTION_INVALID_RESPONSE', error: 'x' }, home).message,
  ).toMatch(/^Cloud/);
  // Without a code the cause is found by how the core's Korean message begins, so these beginnings
  // must match the patterns in `ERROR_KEYS`.
  expect(failedJobTexts({ error: '오디오 파일을 찾을 수 없습니다.' }, home).message).toMatch(
    /^Couldn't find this file/,
  );
  expect(failedJobTexts({ error: '노트를 찾을 수 없습니다.' }, home).message).toBe(
    'This note is no longer here.',
  );
  // `toEqual` also proves that there is no title, which only certain codes bring.
  expect(failedJobTexts({ error: 'the raw error' }, home)).toEqual({ message: 'the raw error' });
  expect(getBackgroundTranscriptionErrorMessage('SOMETHING_NEW', home)).toBeUndefined();
});

test('only a machine that can transcribe is advised to do so itself', () => {
  const [local, cloudOnly] = [false, true].map((only) =>
    getBackgroundTranscriptionErrorMessage('CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED', home, only),
  );
  expect(local).toContain('on this device');
  expect(cloudOnly).not.toContain('on this device');
});

test('an import from a link says what was wrong with it', () => {
  expect(mediaImportErrorText('youtube', 'no_transcript', home)).toContain('captions');
  expect(mediaImportErrorText('instagram', 'not_accessible', home)).toContain('private');
  // Not a key of the YouTube table, which has `audio_extraction_failed`, so the general text for
  // YouTube is used.
  expect(mediaImportErrorText('youtube', 'extraction_failed', home)).toBe(
    "Couldn't import the video. Try again.",
  );
});

test('an import takes what it can and counts the rest by reason', () => {
  const limits = { extensions: ['mp3', 'wav'], maxFiles: 2 };
  const named = (...names: string[]) => names.map((name) => ({ name }));
  const chosen = named('a.mp3');

  // `b.MP3` passes despite its capitals and fills the second of two places. `notes.txt` is counted
  // by its type and takes no place, which leaves `c.wav` over the limit.
  expect(addAudioFiles(chosen, named('b.MP3', 'notes.txt', 'c.wav'), limits, home)).toEqual({
    files: named('a.mp3', 'b.MP3'),
    notice:
      "1 file was left out because its type isn't supported. 1 file was left out because an import takes up to 2.",
  });
  // When nothing can be added the result has an `error` instead of a `notice`, and the earlier
  // choice stays. A bare `mp3` has no extension, only a name that looks like one.
  expect(addAudioFiles(chosen, named('notes.txt', 'mp3'), limits, home)).toEqual({
    files: chosen,
    error: "This file type isn't supported. You can use: mp3, wav",
  });
  expect(addAudioFiles(chosen, named('b.wav'), limits, home)).toEqual({ files: named('a.mp3', 'b.wav') });
});

test('the chip of a job shortens its name and tells the place in a batch', () => {
  const t = textsOf('layout');
  const job = { status: 'transcribing', progress: 35, fileName: 'lecture-123.mp3' };
  expect(backgroundJobChip(job, t)).toEqual({ name: 'lecture-123.mp3', status: '35%' });
  // The name above has 15 characters and stays whole; this one has 16 and is cut to 12 plus three
  // dots, which makes 15 again.
  expect(
    backgroundJobChip({ ...job, fileName: 'lecture-1234.mp3', batch: { current: 2, total: 3 } }, t),
  ).toEqual({
    name: 'lecture-1234...',
    status: 'File 2 of 3 · 35%',
  });
  // At 0 the percentage is left out.
  expect(
    [0, 35].map((progress) => backgroundJobStatus({ ...job, status: 'downloading', progress }, t)),
  ).toEqual(['Downloading', 'Downloading 35%']);
});

test('the bell counts up to 99', () => {
  // The two counts are added: 97 + 2 still shows as 99, 95 + 5 becomes `99+`, and a sum of 0 gives
  // no badge.
  expect([badgeCount(0, 0), badgeCount(97, 2), badgeCount(95, 5)]).toEqual([undefined, '99', '99+']);
});
