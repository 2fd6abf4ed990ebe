import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import type { StudyAttempt, StudyQuiz } from '#shared/study/study-records.ts';

/** What opens a quiz for answering. */
export interface StudySessionSeed {
  quiz: StudyQuiz;
  attempt: StudyAttempt;
  accountId: AccountId;
  /** The generation that is still writing the quiz. */
  liveKey?: string;
  /** Told once in the session. */
  notice?: string;
}
