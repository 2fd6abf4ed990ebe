import type { TextLookup } from '../texts/text-lookup.ts';

/** A quiz is made from at most this many notes. */
export const STUDY_MAX_NOTES = 100;

export type StudyErrorKind =
  | 'login_required'
  | 'rate_limited'
  | 'quota_exceeded'
  | 'generation_in_progress'
  | 'too_long'
  | 'too_many_notes'
  | 'no_source'
  | 'pdf_not_on_device'
  | 'nothing_generated'
  | 'generation_failed'
  | 'grading_failed'
  | 'not_found'
  | 'cancelled'
  | 'network'
  | 'api_error';

const ERROR_KEYS: Readonly<Partial<Record<StudyErrorKind, string>>> = {
  login_required: 'error.loginRequired',
  rate_limited: 'error.rateLimited',
  generation_in_progress: 'error.generationInProgress',
  no_source: 'error.noSource',
  pdf_not_on_device: 'error.pdfNotOnDevice',
  too_long: 'error.tooLong',
  nothing_generated: 'error.nothingGenerated',
  generation_failed: 'error.generationFailed',
  grading_failed: 'error.gradingFailed',
};

/**
 * What a quiz screen says for a failure. A used-up quota has a notice of its own and a cancelled request needs no
 * word, so both give nothing; a failure that tells nothing about quizzes gives `fallback`.
 */
export function studyErrorMessage(t: TextLookup, kind: StudyErrorKind, fallback: string): string | undefined {
  if (kind === 'quota_exceeded' || kind === 'cancelled') return undefined;
  if (kind === 'too_many_notes') return t('error.tooManyNotes', { count: STUDY_MAX_NOTES });
  const key = ERROR_KEYS[kind];
  return key ? t(key) : fallback;
}

/** The same above the button that makes a quiz; there a missing sign-in opens the sign-in form instead. */
export function studyGenerationErrorMessage(t: TextLookup, kind: StudyErrorKind): string | undefined {
  if (kind === 'login_required') return undefined;
  if (kind === 'grading_failed') return t('error.generationFailed');
  return studyErrorMessage(t, kind, t('error.generationFailed'));
}
