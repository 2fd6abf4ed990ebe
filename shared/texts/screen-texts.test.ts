/*
 * Checks how codes, list states and error messages turn into what Slack, export, slide and wiki
 * screens show. Functions that return a key are run through the real texts as well, which ties
 * each key to a text that exists.
 */
import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { exportErrorKey } from './export-errors.ts';
import { channelListNotice, postErrorKey, summaryErrorKey } from './slack-texts.ts';
import { isPdfFile, slideTextNotice } from './slide-texts.ts';
import { getActionableFailureReasons } from './wiki-texts.ts';

test('lists tell loading, failed, and empty apart', () => {
  const slack = textsOf('slack');
  const states = [
    { list: undefined, hasFailed: false },
    { list: undefined, hasFailed: true },
    { list: [], hasFailed: false },
    { list: ['one'], hasFailed: false },
  ];
  // The second state has no list either, so it reads as failed only because `hasFailed` is checked
  // before the missing list.
  expect(
    states.map(({ list, hasFailed }) => channelListNotice({ channels: list, hasFailed }, slack)),
  ).toEqual([
    'Loading channels…',
    "Couldn't load the channels.",
    'This Slack workspace has no channels you can send to.',
    undefined,
  ]);
});

test('a note that was not sent away says why, and a code that nobody knows reads as a plain failure', () => {
  // A key without a text throws.
  const slack = textsOf('slack');
  for (const code of ['not_in_channel', 'not_connected', 'channel_not_found', 'share_failed']) {
    // `network_error` has no entry of its own and stands for the fallback. Comparing texts instead
    // of keys also catches two keys that say the same.
    expect(slack(postErrorKey(code))).not.toBe(slack(postErrorKey('network_error')));
  }
  for (const code of ['note_not_found', 'no_content', 'extra_ai_off', 'quota_exceeded']) {
    expect(slack(summaryErrorKey(code))).not.toBe(slack(summaryErrorKey('generation_failed')));
  }
  // `as const` keeps the two names as literal types; plain strings would not be accepted as a
  // service.
  for (const service of ['notion', 'hubspot'] as const) {
    const t = textsOf(service);
    for (const code of ['not_connected', 'not_authenticated', 'rate_limited', 'note_not_found']) {
      // Every plain object inherits `constructor`, so looking the code up as a property would find
      // a function. Searching the list of codes finds nothing and gives `error.generic`.
      expect(t(exportErrorKey(service, code))).not.toBe(t(exportErrorKey(service, 'constructor')));
    }
  }
});

test('slides: a notice names the language, and a PDF is known by type or name', () => {
  const t = textsOf('slideViewer');
  // Both limits are set, so the notices below also show that a missing language wins over slides
  // skipped while recording.
  const missing = { languageUnavailable: true, unavailableLanguage: 'ja', skippedWhileRecording: true };
  const notices = ['win32', 'linux'].map((platform) =>
    slideTextNotice({ ...missing, platform }, () => 'Japanese', t),
  );
  // The Windows text names the language in two places, and both must be filled in.
  expect(notices[0]?.match(/Japanese/g)).toHaveLength(2);
  expect(notices[1]).toMatch(/this computer has no text recognition for Japanese/);
  expect(isPdfFile({ type: '', name: 'SLIDES.PDF' })).toBe(true);
  expect(isPdfFile({ type: 'application/vnd.ms-powerpoint', name: 'slides.ppt' })).toBe(false);
});

test('the wiki tells what the user can put right, most frequent first', () => {
  // The counts are two for `usageLimit` and one for `noModel`; the Codex message matches no
  // pattern and is dropped. `noModel` comes first in the input, so the expected order can only
  // come from sorting by count.
  const reasons = getActionableFailureReasons(
    [
      'No wiki model selected',
      "You've hit your usage limit.",
      'Codex produced no wiki article changes',
      'usage limit reached',
    ].map((error) => ({ error })),
  );
  expect(reasons).toEqual(['usageLimit', 'noModel']);
  const t = textsOf('wiki');
  // The reason is itself part of the key, so renaming one means renaming its texts too.
  expect(t(`failureReason.${reasons[0]}.action`)).toBe('Continue once it resets.');
});
