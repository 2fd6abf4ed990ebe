import type { TextLookup } from '../texts/text-lookup.ts';
import { formatTimestamp } from '../transcript/text.ts';
import type { StudyEvidence, StudyQuestionKind, StudyQuizSummary } from './study-records.ts';

/** Quizzes of a newer format can't be opened until the program is updated. */
export const STUDY_SUPPORTED_SCHEMA_VERSION = 2;

const KIND_KEYS: Readonly<Record<StudyQuestionKind, string>> = {
  multiple_choice: 'kind.multipleChoice',
  true_false: 'kind.trueFalse',
  short_answer: 'kind.shortAnswer',
  essay: 'kind.essay',
};

export function studyKindLabel(t: TextLookup, kind: StudyQuestionKind): string {
  return t(KIND_KEYS[kind]);
}

/** The notes that a quiz was made from: the title of the first, and how many more. */
export function studySourceDisplay(
  t: TextLookup,
  quiz: { source_label: string; source_note_ids: readonly string[] },
): string {
  const more = quiz.source_note_ids.length - 1;
  return more > 0 ? t('sourceMore', { name: quiz.source_label, more }) : quiz.source_label;
}

/** What a row of the quiz history reads of its quiz. */
export type StudyQuizMeta = Pick<
  StudyQuizSummary,
  | 'schema_version'
  | 'source_label'
  | 'source_note_ids'
  | 'question_count'
  | 'kinds'
  | 'difficulty'
  | 'latest_attempt'
>;

function attemptText(t: TextLookup, attempt: StudyQuizMeta['latest_attempt']): string {
  if (!attempt) return '';
  const total = attempt.question_indices.length;
  if (attempt.finished) return t('list.latestScore', { correct: attempt.correct_count, total });
  const answered = attempt.answered_count;
  return answered > 0 ? t('list.inProgress', { answered, total }) : '';
}

/** The second line of a row in the quiz history. */
export function studyQuizMetaLine(t: TextLookup, quiz: StudyQuizMeta): string {
  if (quiz.schema_version > STUDY_SUPPORTED_SCHEMA_VERSION) return t('list.updateRequired');
  return [
    attemptText(t, quiz.latest_attempt),
    studySourceDisplay(t, quiz),
    t('questionCount', { count: quiz.question_count }),
    quiz.kinds.map((kind) => studyKindLabel(t, kind)).join('·'),
    t(`difficulty.${quiz.difficulty}`),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** A place in a recording: minutes and seconds, with hours from one hour on. */
export function formatStudyTimestamp(ms: number): string {
  return formatTimestamp(Math.max(0, ms));
}

export type StudyEvidencePlace = Pick<StudyEvidence, 'kind' | 'start_ms' | 'page' | 'document_title'>;

/** Where in a note an answer comes from. */
export function studyEvidencePlace(t: TextLookup, evidence: StudyEvidencePlace): string {
  if (evidence.kind === 'note') return t('evidence.note');
  if (evidence.kind === 'transcript') {
    return t('evidence.transcriptAt', { time: formatStudyTimestamp(evidence.start_ms ?? 0) });
  }
  const page = t('evidence.pdfPage', { page: evidence.page ?? 1 });
  return evidence.document_title ? `${evidence.document_title} · ${page}` : page;
}

/** The line under a finished quiz's score, and what its button reads; no retry when everything was right. */
export function studyResultTexts(
  t: TextLookup,
  { partial, wrong }: { partial: number; wrong: number },
): { detail: string; retry: string | undefined } {
  const count = partial + wrong;
  if (count === 0) return { detail: t('result.allCorrect'), retry: undefined };
  if (partial === 0) {
    return { detail: t('result.reviewWrong', { count }), retry: t('result.retryWrong', { count }) };
  }
  return {
    detail: t('result.partialAndWrong', { partial, wrong }),
    retry: t('result.retryWrongOrPartial', { count }),
  };
}

/** Told when a quiz came out shorter than asked for. */
export function studyShortQuizNotice(t: TextLookup, made: number, requested: number): string | undefined {
  return made < requested ? t('create.partialNotice', { made, requested }) : undefined;
}
