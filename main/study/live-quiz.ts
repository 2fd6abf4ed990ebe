/*
 * Collects the events of a quiz that is being written and builds a quiz from them that can already
 * be answered. The id, the attempt and the questions arrive as separate events; take stores each
 * one, and gives a quiz back once there is an id, an attempt and at least one question. What the
 * events don't tell comes from the request.
 */
import type {
  StudyAttempt,
  StudyNoteSource,
  StudyQuestion,
  StudyQuiz,
  StudySettings,
} from '#shared/study/study-records.ts';
import type { StreamEvent } from './event-lines.ts';
import { readJson, readStudyAttempt } from './study-service.ts';

export interface StudyRequest {
  readonly settings: StudySettings;
  readonly notes: readonly StudyNoteSource[];
}

export interface LiveStudyQuiz {
  quiz: StudyQuiz;
  attempt: StudyAttempt;
}

/** Makes a quiz that can be answered of what the service has sent so far. */
export class QuizInProgress {
  readonly #request: StudyRequest;
  /**
   * Only grows, and a question's position here equals the index that the service gave it.
   */
  readonly #questions: StudyQuestion[] = [];
  #quizId: string | undefined;
  #attempt: StudyAttempt | undefined;

  constructor(request: StudyRequest) {
    this.#request = request;
  }

  /** Undefined until the service has named it. */
  get quizId(): string | undefined {
    return this.#quizId;
  }

  /** Answers the quiz when the event has brought it on, and there is something to answer. */
  take({ name, data }: StreamEvent): LiveStudyQuiz | undefined {
    const isTaken = this.#takeData(name, readJson(data));
    if (!isTaken || !this.#quizId || !this.#attempt || this.#questions.length === 0) return undefined;
    return { quiz: this.#quiz(this.#quizId, this.#attempt), attempt: this.#attempt };
  }

  /**
   * False for data that isn't an object, an unknown name or a malformed event; the state then
   * stays as it was.
   */
  #takeData(name: string | null, data: unknown): boolean {
    if (typeof data !== 'object' || data === null) return false;
    const { quiz_id, index, question } = data as Record<string, unknown>;
    if (name === 'quiz' && typeof quiz_id === 'string') {
      this.#quizId = quiz_id;
      return true;
    }
    if (name === 'attempt' && readStudyAttempt(data)) {
      this.#attempt = data as StudyAttempt;
      return true;
    }
    // One that comes out of turn would stand at another's place.
    const isNext = name === 'question' && index === this.#questions.length;
    // With two questions held, only index 2 is taken; index 1 again, or index 3, is dropped.
    if (!isNext || typeof question !== 'object' || question === null) return false;
    this.#questions.push(question as StudyQuestion);
    return true;
  }

  /**
   * The list of questions is copied, so a quiz handed out earlier doesn't grow when the next
   * question comes.
   */
  #quiz(id: string, attempt: StudyAttempt): StudyQuiz {
    const { settings, notes } = this.#request;
    const { kinds, difficulty, language, model } = settings;
    return {
      id,
      title: null,
      schema_version: notes.some(({ pdfs }) => pdfs) ? 2 : 1,
      source_note_ids: notes.map(({ note_id }) => note_id),
      source_label: notes[0]?.title ?? '',
      source_hashes: Object.fromEntries(notes.map(({ note_id, content_hash }) => [note_id, content_hash])),
      kinds,
      difficulty,
      language,
      model,
      question_count: this.#questions.length,
      created_at: attempt.created_at,
      updated_at: attempt.created_at,
      writing: true,
      questions: [...this.#questions],
    };
  }
}
