import type { StudyErrorKind } from './study-errors.ts';

/**
 * Quizzes as the study service keeps them. They reach the windows as the service wrote them, so the fields have its
 * names.
 */

/** Also the order in which they are offered and asked for. */
export const STUDY_QUESTION_KINDS = ['multiple_choice', 'true_false', 'short_answer', 'essay'] as const;
export type StudyQuestionKind = (typeof STUDY_QUESTION_KINDS)[number];

export const STUDY_DIFFICULTIES = ['easy', 'medium', 'hard'] as const;
export type StudyDifficulty = (typeof STUDY_DIFFICULTIES)[number];

/** Where in the notes an answer comes from. */
export interface StudyEvidence {
  kind: 'transcript' | 'note' | 'pdf';
  note_id: string;
  note_title?: string | null;
  /** The words of the note. */
  excerpt?: string | null;
  /** On the timeline of the note's recording. */
  start_ms?: number | null;
  /** Counted from 1. */
  page?: number | null;
  /** Which PDF of a note that has several. */
  document_id?: string | null;
  document_title?: string | null;
}

export interface StudyQuestion {
  type: StudyQuestionKind;
  stem: string;
  choices?: string[];
  /** Of the right choice; for true or false, 0 is true. */
  answer_index?: number | null;
  answer_text?: string | null;
  /** Further short answers that are right. */
  accepted_answers?: string[];
  /** What an essay should say. */
  key_points?: string[];
  explanation?: string | null;
  evidence?: StudyEvidence[];
}

export interface StudyQuiz {
  id: string;
  /** Until the user names it, its first question stands for it. */
  title: string | null;
  /** 2 when a note with several PDFs is among its sources. */
  schema_version: number;
  source_note_ids: string[];
  /** The title of the first source. */
  source_label: string;
  /** By note: what it was when the quiz was made. */
  source_hashes: Record<string, string>;
  kinds: StudyQuestionKind[];
  difficulty: StudyDifficulty;
  /** By its own name. */
  language: string;
  model: string;
  question_count: number;
  created_at: string;
  updated_at: string;
  /** More questions are to come. */
  writing: boolean;
  questions: StudyQuestion[];
}

export interface StudyStoredAnswer {
  question_index: number;
  choice_index?: number | null;
  answer_text?: string | null;
  /** The user has counted an earlier answer as right. */
  accepted_by_user?: boolean;
  created_at: string;
}

/** What lists tell of an attempt. */
export interface StudyAttemptSummary {
  /** The questions in the order in which they are asked. */
  question_indices: number[];
  finished: boolean;
  answered_count: number;
  correct_count: number;
}

export interface StudyAttempt extends StudyAttemptSummary {
  id: string;
  quiz_id: string;
  created_at: string;
  /** By question: whether it was answered right. */
  results?: Record<string, boolean>;
  answers?: StudyStoredAnswer[];
  /** Questions whose answer was partly right. */
  partial?: number[];
}

export interface StudyQuizSummary
  extends Pick<
    StudyQuiz,
    | 'id'
    | 'title'
    | 'schema_version'
    | 'source_note_ids'
    | 'source_label'
    | 'question_count'
    | 'kinds'
    | 'difficulty'
    | 'created_at'
  > {
  first_stem: string;
  latest_attempt: StudyAttemptSummary | null;
}

export interface StudyError {
  kind: StudyErrorKind;
  /** Of the service's reply, when there was one. */
  status?: number;
  serverCode?: string;
}

export type StudyResult<Value> = { ok: true; value: Value } | { ok: false; error: StudyError };

/** What the user chose for a quiz. */
export interface StudySettings {
  kinds: StudyQuestionKind[];
  count: number;
  difficulty: StudyDifficulty;
  model: string;
  focus: string;
  language: string;
}

export interface StudyGenerateInput {
  noteIds: string[];
  /** Stands for the title of notes that have none. */
  untitledTitle: string;
  settings: StudySettings;
}

export interface StudyGeneration {
  quiz: StudyQuiz;
  attempt: StudyAttempt;
  requested_count: number;
}

/** A note as the questions are made from it. */
export interface StudyNoteSource {
  note_id: string;
  title: string;
  content_hash: string;
  transcript: { start_ms: number; text: string }[];
  note_text: string;
  /** Empty when the note has several PDFs: they are in `pdfs`. */
  pdf_pages: string[];
  pdfs?: { document_id: string; title: string; sha256: string; pages: string[] }[];
}

/** What the service keeps for showing where answers come from. */
export interface StudyQuizSources {
  sources: StudyNoteSource[];
  /** Names of sound clips and pages. */
  media: string[];
}

export type StudyAnswerSubmission = { question_index: number } & (
  | { choice_index: number }
  | { answer_text: string }
  /** The user counts the answer that was given as right. */
  | { accept: true }
);

/** How an answer was judged. */
export interface StudyAnswerReply {
  question_result: boolean;
  /** Of an essay. */
  grade?: 'correct' | 'partial' | 'wrong';
  feedback?: string;
  /** Those of the question's key points that the answer has. */
  met_points?: number[];
}

/** What a quiz can be made from. */
export interface StudyNoteAvailability {
  transcript: boolean;
  note: boolean;
  pdf: boolean;
}
