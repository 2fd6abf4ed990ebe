/*
 * Holds the wording of quiz screens to exact English sentences: history rows, places in a note,
 * results and errors, along with the focus field and the judging of short answers. The expected
 * strings come from the real `study` texts through one shared lookup, so rewording a text there
 * breaks a case here. History cases lay their changes over one base quiz, and the focus cases feed
 * the result of one tap into the next.
 */
import { describe, expect, it, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { isShortAnswerCorrect } from './short-answer.ts';
import { studyErrorMessage, studyGenerationErrorMessage } from './study-errors.ts';
import { focusPresetValue, STUDY_FOCUS_LIMIT, tapFocusPreset, truncateUtf16 } from './study-focus.ts';
import {
  formatStudyTimestamp,
  type StudyQuizMeta,
  studyEvidencePlace,
  studyQuizMetaLine,
  studyResultTexts,
} from './study-texts.ts';

const t = textsOf('study');

const quiz: StudyQuizMeta = {
  schema_version: 2,
  source_label: 'Cells',
  source_note_ids: ['a'],
  question_count: 10,
  kinds: ['multiple_choice', 'essay'],
  difficulty: 'easy',
  latest_attempt: null,
};
const attempt = { question_indices: [0, 1, 2], answered_count: 2, correct_count: 1 };

// An attempt's part leads the row and vanishes without an attempt, since empty parts are filtered
// out before joining. Three source ids read as the first title "and 2 more". Version 3 is above
// the supported 2, so the update notice replaces the whole row.
test.each([
  [{}, 'Cells · 10 questions · Multiple choice·Essay · Easy'],
  [
    { source_note_ids: ['a', 'b', 'c'], question_count: 1, latest_attempt: { ...attempt, finished: false } },
    '2 of 3 answered · Cells and 2 more · 1 question · Multiple choice·Essay · Easy',
  ],
  [
    { latest_attempt: { ...attempt, finished: true } },
    '1 of 3 right · Cells · 10 questions · Multiple choice·Essay · Easy',
  ],
  [{ schema_version: 3 }, 'Update Orvo to open this quiz'],
] as [Partial<StudyQuizMeta>, string][])('a row of the history: %j', (changes, line) => {
  expect(studyQuizMetaLine(t, { ...quiz, ...changes })).toBe(line);
});

test('places in a note', () => {
  // 3,725,000 ms is 1 h 2 min 5 s; a negative time is raised to 0 first.
  expect([5000, 65_000, 3_725_000, -1].map(formatStudyTimestamp)).toEqual([
    '0:05',
    '1:05',
    '1:02:05',
    '0:00',
  ]);
  expect(studyEvidencePlace(t, { kind: 'pdf' })).toBe('p.1');
  expect(studyEvidencePlace(t, { kind: 'pdf', page: 4, document_title: 'Week 2' })).toBe('Week 2 · p.4');
  expect(studyEvidencePlace(t, { kind: 'transcript' })).toBe('Transcript at 0:00');
});

test('the result counts what is left to retry', () => {
  expect(studyResultTexts(t, { partial: 2, wrong: 1 })).toEqual({
    detail: '2 partly right · 1 wrong',
    retry: 'Retry 3 questions',
  });
  expect(studyResultTexts(t, { partial: 0, wrong: 1 }).retry).toBe('Retry 1 wrong answer');
  expect(studyResultTexts(t, { partial: 0, wrong: 0 }).retry).toBeUndefined();
});

test('errors: the making of a quiz speaks of the quiz, the other screens of what failed', () => {
  expect(studyErrorMessage(t, 'too_many_notes', '')).toBe('Choose no more than 100 notes.');
  expect(studyErrorMessage(t, 'network', 'fallback')).toBe('fallback');
  expect(studyErrorMessage(t, 'quota_exceeded', 'fallback')).toBeUndefined();
  expect(studyGenerationErrorMessage(t, 'login_required')).toBeUndefined();
  expect(studyGenerationErrorMessage(t, 'network')).toBe("Couldn't make the quiz. Try again.");
  expect(studyGenerationErrorMessage(t, 'grading_failed')).toBe("Couldn't make the quiz. Try again.");
});

describe('the focus of a quiz', () => {
  it('brings back what was typed once a ready-made sentence is switched off', () => {
    const first = tapFocusPreset({ text: 'the second half' }, 'terms', t);
    // Going from one ready-made sentence to another must carry `typed` along; storing the current
    // text instead would lose "the second half".
    const second = tapFocusPreset(first, 'reasoning', t);
    expect(focusPresetValue(second.text, t)).toBe('reasoning');
    expect(tapFocusPreset(second, 'reasoning', t)).toEqual({ text: 'the second half' });
  });

  it('counts a sentence in another language as typed, and never cuts one of its own', () => {
    const ko = textsOf('study', 'ko');
    // A sentence cut at the limit would no longer equal its own text and would read as custom, so
    // getting "confusing" back shows that the Korean one fits.
    const { text } = tapFocusPreset({ text: '' }, 'confusing', ko);
    expect([focusPresetValue(text, ko), focusPresetValue(text, t), focusPresetValue(' ', t)]).toEqual([
      'confusing',
      'custom',
      'none',
    ]);
  });

  it('never cuts a character in two', () => {
    // 199 letters and a two-unit emoji make 201 units. Unit 200 is the emoji's first half, so the
    // cut falls back to 199.
    const text = `${'a'.repeat(STUDY_FOCUS_LIMIT - 1)}😀`;
    expect(truncateUtf16(text, STUDY_FOCUS_LIMIT)).toBe('a'.repeat(STUDY_FOCUS_LIMIT - 1));
  });
});

test.each([
  ['covid 19', 'COVID-19', true],
  ['10 ~ 20', '10-20', true],
  ['10–20', '1020', false],
  ['3.14', '314', false],
  ['U.S.A.', 'usa', true],
  ['-5', '5', false],
  ['-5', '−5', true],
  ['1/2', '12', false],
  ['5-3', '5−3', true],
  ['?!', '...', false],
])('a short answer: %s for %s is right: %s', (given, answer, isRight) => {
  // The main answer is a decoy, so a match has to come from the accepted ones.
  expect(isShortAnswerCorrect(given, { answer_text: 'another', accepted_answers: [answer] })).toBe(isRight);
  // Swapping the two sides must give the same verdict.
  expect(isShortAnswerCorrect(answer, { answer_text: given })).toBe(isRight);
});
