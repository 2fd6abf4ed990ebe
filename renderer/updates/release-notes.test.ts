/*
 * Checks how release notes are split into sections and which language of them is chosen.
 */
import { expect, test } from 'vitest';
import { localizedReleaseNotes, parseReleaseNotes } from './release-notes.ts';

test('sorts release notes by kind and keeps the rest as text', () => {
  const body = [
    'Thank you for using Orvo.',
    '',
    '### Fixed',
    '- A crash that came',
    '  with long notes',
    '',
    '* Typing in Korean',
    '## New',
    '',
    '### Improved',
    'See the manual first.',
    '### fixed',
    '- Lost pictures',
    '### Known issues',
    '- None yet',
  ].join('\r\n');
  // "New" has no items and vanishes. Text right after "Improved" ends that section, and the second
  // "fixed" adds to the first.
  expect(parseReleaseNotes(body)).toEqual({
    sections: [
      { kind: 'fixed', items: ['A crash that came with long notes', 'Typing in Korean', 'Lost pictures'] },
    ],
    extraMarkdown: 'Thank you for using Orvo.\n\nSee the manual first.\n### Known issues\n- None yet',
  });
});

// "zh-Hant" has no text of its own and falls back to "zh"; "de" has neither and gets the body.
test.each([
  ['zh-Hant', { zh: '新', 'zh-hans': '简' }, '新'],
  ['zh-Hans', { zh: '新', 'zh-hans': '简' }, '简'],
  ['de', { zh: '新' }, 'new'],
  ['de', undefined, 'new'],
])('notes for readers of %s', (language, localizedBodies, expected) => {
  expect(localizedReleaseNotes({ body: 'new', ...(localizedBodies && { localizedBodies }) }, language)).toBe(
    expected,
  );
});
