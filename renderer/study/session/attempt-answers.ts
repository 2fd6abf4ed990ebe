import type { StudyAnswerReply, StudyAnswerSubmission, StudyResult } from '#shared/study/study-records.ts';
import type { QuizSessionAction } from './session-state.ts';

/**
 * What the user has answered and typed in an attempt, kept for as long as the window lives: answers that couldn't be
 * saved go on being saved after the quiz is closed, and all of it is there again when it is opened.
 */

type Submit = (submission: StudyAnswerSubmission) => Promise<StudyResult<StudyAnswerReply>>;

/** Between two tries to save what failed; each further one waits twice as long. */
const FIRST_RETRY_MS = 5000;
const LAST_RETRY_MS = 60_000;

export class AttemptAnswers {
  readonly attemptId: string;
  /** Everything that has happened here, by what it was about. The last of a kind counts. */
  readonly #kept = new Map<string, QuizSessionAction>();
  /** The saves of one question run one after another. */
  readonly #chains = new Map<number, Promise<void>>();
  readonly #failed = new Map<string, () => Promise<void>>();
  readonly #accepted = new Set<number>();
  readonly #listeners = new Set<(action?: QuizSessionAction) => void>();
  readonly #submit: Submit;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #retryMs = FIRST_RETRY_MS;

  constructor(attemptId: string, submit: Submit) {
    this.attemptId = attemptId;
    this.#submit = submit;
  }

  /** What brings a session that was opened anew to where the last one was. */
  get kept(): QuizSessionAction[] {
    return [...this.#kept.values()];
  }

  get hasFailed(): boolean {
    return this.#failed.size > 0;
  }

  /** Hears what the service says of answers, and when `hasFailed` may have changed. */
  subscribe(listener: (action?: QuizSessionAction) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  keep(action: QuizSessionAction & { index: number }): void {
    this.#kept.set(`${action.type} ${action.index}`, action);
  }

  /** In the background. The user may answer the next question meanwhile. */
  save(submission: StudyAnswerSubmission): void {
    const index = submission.question_index;
    if ('accept' in submission) this.#accepted.add(index);
    this.#enqueue(index, `${index}:${'accept' in submission ? 'accept' : 'answer'}`, submission);
  }

  /** For an essay, which nobody but the service can judge. */
  async grade(index: number, text: string): Promise<StudyResult<StudyAnswerReply>> {
    const result = await this.#send({ question_index: index, answer_text: text });
    if (result.ok) {
      this.#take({
        type: 'server',
        attemptId: this.attemptId,
        index,
        reply: result.value,
        given: { kind: 'text', text },
      });
    }
    return result;
  }

  /** Tries once more to save what failed; answers whether everything is saved now. */
  async retry(): Promise<boolean> {
    clearTimeout(this.#retryTimer);
    await Promise.all(this.#chains.values());
    await Promise.all([...this.#failed.values()].map((again) => again()));
    return !this.hasFailed;
  }

  #enqueue(index: number, key: string, submission: StudyAnswerSubmission): Promise<void> {
    const run = async () => {
      const result = await this.#send(submission);
      if (result.ok) {
        this.#failed.delete(key);
        this.#retryMs = FIRST_RETRY_MS;
        // A verdict that comes late doesn't undo that the user was right.
        const isOverruled = !('accept' in submission) && this.#accepted.has(index);
        const { attemptId } = this;
        if (!isOverruled) this.#take({ type: 'server', attemptId, index, reply: result.value });
      } else {
        this.#failed.set(key, () => this.#enqueue(index, key, submission));
        // What the service no longer knows can't be saved later either.
        if (result.error.kind !== 'not_found') this.#retryLater();
      }
      this.#tell();
    };
    const done = (this.#chains.get(index) ?? Promise.resolve()).then(run);
    this.#chains.set(index, done);
    return done;
  }

  #send(submission: StudyAnswerSubmission): Promise<StudyResult<StudyAnswerReply>> {
    // The account may have been left meanwhile.
    return this.#submit(submission).catch(() => ({ ok: false, error: { kind: 'network' } }));
  }

  #retryLater(): void {
    clearTimeout(this.#retryTimer);
    this.#retryTimer = setTimeout(() => void this.retry(), this.#retryMs);
    this.#retryMs = Math.min(this.#retryMs * 2, LAST_RETRY_MS);
  }

  #take(action: QuizSessionAction & { index: number }): void {
    this.keep(action);
    this.#tell(action);
  }

  #tell(action?: QuizSessionAction): void {
    for (const listener of this.#listeners) listener(action);
  }
}

const attempts = new Map<string, AttemptAnswers>();

export function answersOf(attemptId: string, submit: Submit): AttemptAnswers {
  const answers = attempts.get(attemptId) ?? new AttemptAnswers(attemptId, submit);
  attempts.set(attemptId, answers);
  return answers;
}
