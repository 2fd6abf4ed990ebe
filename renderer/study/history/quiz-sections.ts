/*
 * Splits a list of quiz summaries into titled sections. Quizzes with an unfinished attempt that
 * already has answers come first under one heading; the rest are grouped by the local day on which
 * they were created. An empty list gives no sections.
 */
import type { StudyQuizSummary } from '#shared/study/study-records.ts';
import { getDateLabel, getLocalDateString, parseSqliteDatetime } from '#shared/texts/dates.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

export interface QuizSection {
  key: string;
  title: string;
  quizzes: StudyQuizSummary[];
}

export const studyQuizTitle = ({ title, first_stem }: StudyQuizSummary) => title || first_stem;

const isInProgress = ({ latest_attempt: attempt }: StudyQuizSummary) =>
  attempt !== null && !attempt.finished && attempt.answered_count > 0;

/**
 * A creation time that can't be parsed names no day; quizSections gathers such quizzes under
 * 'saved'.
 */
function dayOf({ created_at }: StudyQuizSummary): string {
  const time = parseSqliteDatetime(created_at);
  return Number.isNaN(time.getTime()) ? '' : getLocalDateString(time);
}

/** Those to go on with, then the others by the day on which they were made. */
export function quizSections(
  quizzes: readonly StudyQuizSummary[],
  t: TextLookup,
  tSidebar: TextLookup,
): QuizSection[] {
  const begun = quizzes.filter(isInProgress);
  // Map.groupBy keeps groups in order of first appearance, so days follow the order of the input.
  const days = Map.groupBy(
    quizzes.filter((quiz) => !isInProgress(quiz)),
    dayOf,
  );
  return [
    ...(begun.length > 0 ? [{ key: 'continue', title: t('list.continue'), quizzes: begun }] : []),
    ...[...days].map(([day, those]) => ({
      key: day || 'saved',
      title: day ? getDateLabel(day, tSidebar) : t('list.saved'),
      quizzes: those,
    })),
  ];
}
