import { useEffect, useState } from 'react';
import { followStudyQuiz } from '#shared/study/follow-quiz.ts';
import type { StudyQuiz } from '#shared/study/study-records.ts';
import type { StudyApi } from '../generation/generation-store.ts';
import type { StudySessionSeed } from './session-seed.ts';

/** The quiz with all questions that there are by now, and whether more are to come. */
export function useWrittenQuiz(
  { quiz, liveKey }: StudySessionSeed,
  api: StudyApi,
): { quiz: StudyQuiz; isWriting: boolean } {
  const [followed, setFollowed] = useState<{ quiz?: StudyQuiz | undefined; isOver: boolean }>({
    isOver: false,
  });
  // One that this window doesn't make itself: opened from the history, or after the connection broke.
  const isElsewhere = quiz.writing && !liveKey;
  useEffect(() => {
    if (!isElsewhere) return;
    const leaving = new AbortController();
    const read = () =>
      api.get(quiz.id).catch(() => ({ ok: false as const, error: { kind: 'network' as const } }));
    const onMore = (more: StudyQuiz) => setFollowed({ quiz: more, isOver: false });
    void followStudyQuiz(read, { signal: leaving.signal, onMore }).then((last) => {
      if (!leaving.signal.aborted) setFollowed((before) => ({ quiz: last ?? before.quiz, isOver: true }));
    });
    return () => leaving.abort();
  }, [isElsewhere, quiz.id, api]);
  const hasMore = isElsewhere && followed.quiz && followed.quiz.questions.length > quiz.questions.length;
  return {
    quiz: hasMore && followed.quiz ? followed.quiz : quiz,
    isWriting: liveKey !== undefined || (isElsewhere && !followed.isOver),
  };
}
