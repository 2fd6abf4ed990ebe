/*
 * Runs `suggestedProfession` over a table of profiles and compares whole results, so the school
 * address is pinned as well as the profession.
 */
import { expect, test } from 'vitest';
import { suggestedProfession } from './professions.ts';

/**
 * Goes in with each row, but only the student row expects it back.
 */
const email = 'ann@school.edu';

test.each([
  ['what the account says', { profession: 'legal' }, { profession: 'legal', schoolEmail: null }],
  ['nothing for what only the user could say', { profession: 'other' }, null],
  ['nothing for a profession from elsewhere', { profession: 'astronaut', is_edu_email: true }, null],
  [
    'a student at a school',
    { profession: null, is_edu_email: true },
    { profession: 'student', schoolEmail: email },
  ],
  ['nothing anywhere else', { profession: null, is_edu_email: false }, null],
  ['nothing without a profile', null, null],
])('suggests %s', (_name, profile, suggestion) => {
  expect(suggestedProfession(profile, email)).toEqual(suggestion);
});
