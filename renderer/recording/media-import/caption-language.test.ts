/*
 * Checks which caption track is preselected for a reader's locale.
 */
import { expect, test } from 'vitest';
import { selectDefaultCaptionLanguage } from './caption-language.ts';

// A star marks an automatic track. In "ja* fr de" neither Korean nor English is found, so the
// first written track, "fr", wins.
test.each([
  ['fr en ko', 'ko-KR', 'ko'],
  ['en ko*', 'ko', 'ko*'],
  ['ko* ko', 'ko', 'ko'],
  ['fr en* en-GB', 'ko', 'en-GB'],
  ['fr EN*', 'ko', 'EN*'],
  ['ja* fr de', 'ko', 'fr'],
  ['ja* zh-Hans*', 'ko', 'ja*'],
  ['', 'ko', undefined],
])('of the captions "%s" somebody who reads %s gets %s', (tracks, locale, expected) => {
  const languages = tracks
    .split(' ')
    .filter(Boolean)
    .map((track) => ({ code: track.replace('*', ''), name: track, isAuto: track.endsWith('*') }));
  expect(selectDefaultCaptionLanguage(languages, locale)?.name).toBe(expected);
});
