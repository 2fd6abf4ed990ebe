import * as v from 'valibot';
import type { StoredStudyQuiz } from '#shared/study/follow-quiz.ts';
import {
  STUDY_DIFFICULTIES,
  STUDY_QUESTION_KINDS,
  type StudyAnswerReply,
  type StudyAnswerSubmission,
  type StudyAttempt,
  type StudyGeneration,
  type StudyNoteAvailability,
  type StudyQuiz,
  type StudyQuizSources,
  type StudyQuizSummary,
  type StudyResult,
} from '#shared/study/study-records.ts';
import { accountDomain, named, operation } from './operation.ts';

const quizId = named('quizId', v.string());
const noteId = named('noteId', v.string());
const requestId = named('requestId', v.string());
const index = v.pipe(v.number(), v.integer(), v.minValue(0));
const page = v.pipe(v.number(), v.integer(), v.minValue(1));
const documentId = named('documentId', v.nullish(v.string()));

const submission = v.union([
  v.object({ question_index: index, choice_index: index }),
  v.object({ question_index: index, answer_text: v.string() }),
  v.object({ question_index: index, accept: v.literal(true) }),
]) satisfies v.GenericSchema<StudyAnswerSubmission>;

const generation = v.object({
  requestId,
  noteIds: v.array(noteId),
  /** Stands for the title of notes that have none. */
  untitledTitle: v.string(),
  settings: v.object({
    kinds: v.pipe(v.array(v.picklist(STUDY_QUESTION_KINDS)), v.minLength(1)),
    count: v.pipe(v.number(), v.integer(), v.minValue(1)),
    difficulty: v.picklist(STUDY_DIFFICULTIES),
    model: v.string(),
    focus: v.string(),
    language: v.string(),
  }),
});
export type StudyGenerateRequest = v.InferInput<typeof generation>;

/** Quizzes made from notes. What the study service is asked for never fails, but tells what went wrong. */
export const study = accountDomain<StudyEvents>().operations({
  /** Those made from one note, or all; the number is that of the quizzes before the first. */
  list: operation([v.nullable(noteId), index]).answers<
    StudyResult<{ quizzes: StudyQuizSummary[]; hasMore: boolean }>
  >(),
  get: operation([quizId]).answers<StudyResult<StoredStudyQuiz>>(),
  rename: operation([quizId, v.nullable(v.string())]).answers<StudyResult<null>>(),
  delete: operation([quizId]).answers<StudyResult<null>>(),
  /** Over the whole quiz, or the questions named, in this order. */
  startAttempt: operation([quizId, v.optional(v.array(index))]).answers<StudyResult<StudyAttempt>>(),
  submitAnswer: operation([v.string(), submission]).answers<StudyResult<StudyAnswerReply>>(),
  getSources: operation([quizId]).answers<StudyResult<StudyQuizSources>>(),
  /** Null where the service has none of that name. */
  getMedia: operation([quizId, v.string()]).answers<StudyResult<Uint8Array | null>>({ answersBytes: true }),
  getNoteAvailability: operation([]).answers<Record<string, StudyNoteAvailability>>(),
  getLocalFingerprints: operation([v.array(noteId)]).answers<Record<string, string>>(),
  /** Null where the recording or the PDF isn't on this device. */
  getLocalRecordingUrl: operation([noteId]).answers<string | null>(),
  getLocalPdfPage: operation([noteId, page, documentId]).answers<Uint8Array | null>({ answersBytes: true }),
  /** Answers at the end; events tell of it meanwhile. */
  generate: operation([generation]).answers<StudyGenerateAnswer>(),
  cancelGenerate: operation([requestId]).answers<void>(),
});

/** With the number of characters that the notes hold, if it came to counting them. */
export type StudyGenerateAnswer = StudyResult<StudyGeneration> & { inputChars: number | null };

interface OfGeneration {
  accountId: string | null;
  requestId: string;
}

export interface StudyEvents {
  /** To the window that asked. */
  generateProgress: OfGeneration & { done: number; total: number };
  /** To the window that asked: as much of the quiz as can be answered by now. */
  generateLive: OfGeneration & { quiz: StudyQuiz; attempt: StudyAttempt };
  /** Quizzes of the account came, changed or went. */
  changed: { accountId: string | null };
}
