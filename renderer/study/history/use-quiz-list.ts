/*
 * Loads quizzes page by page and offers the actions on them, for one note or for all. The first
 * page is read on mounting and again whenever the service reports a change, which replaces the
 * pages held so far. Calls go through settled, so a rejected promise is handled like an error
 * result. Renaming and removing update the held list after the service has agreed. Opening hands a
 * quiz together with an attempt to onOpenQuiz.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { studyErrorMessage } from '#shared/study/study-errors.ts';
import type { StudyError, StudyQuizSummary, StudyResult } from '#shared/study/study-records.ts';
import type { StudySessionSeed } from '../session/session-seed.ts';

/** A call that was refused before it reached the study service is one that failed. */
const settled = <Value>(call: Promise<StudyResult<Value>>): Promise<StudyResult<Value>> =>
  call.catch(() => ({ ok: false, error: { kind: 'api_error' } }));

/** The quizzes that were made from a note, or all. */
export function useQuizList(
  noteId: string | undefined,
  accountId: AccountId,
  onOpenQuiz: (seed: StudySessionSeed) => void,
) {
  const api = useAccountDataApi(accountId).study;
  const t = useTextLookup('study');
  const { t: tCommon } = useTranslation('common');
  const [quizzes, setQuizzes] = useState<readonly StudyQuizSummary[]>();
  const [hasMore, setHasMore] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const [error, setError] = useState<string>();
  const [openingId, setOpeningId] = useState<string>();
  // A ref, because it has to count at once: state would change only with the next render, and two
  // calls before it would both pass.
  const isLoadingMore = useRef(false);
  // Number of the latest load. An answer that comes back under an older number is dropped.
  const latestLoad = useRef(0);

  const explain = ({ kind }: StudyError) =>
    setError(studyErrorMessage(t, kind, tCommon('serverErrorDescription')));

  const load = useCallback(async () => {
    latestLoad.current += 1;
    const number = latestLoad.current;
    const page = await settled(api.list(noteId ?? null, 0));
    // If load 1 answers after load 2 has begun, 1 is not 2, and its older page is ignored.
    if (number !== latestLoad.current) return;
    setHasFailed(!page.ok);
    if (!page.ok) return;
    setQuizzes(page.value.quizzes);
    setHasMore(page.value.hasMore);
  }, [api, noteId]);
  useEffect(() => {
    void load();
    return api.onChanged(() => void load());
  }, [api, load]);

  const change = (quizId: string, updates: Partial<StudyQuizSummary>) =>
    setQuizzes((held) => held?.map((quiz) => (quiz.id === quizId ? { ...quiz, ...updates } : quiz)));

  return {
    ...{ quizzes, hasMore, hasFailed, error, openingId, load },

    async loadMore(): Promise<void> {
      if (isLoadingMore.current || !quizzes) return;
      isLoadingMore.current = true;
      const number = latestLoad.current;
      const page = await settled(api.list(noteId ?? null, quizzes.length));
      // Released before the check below, or a dropped page would block all later ones.
      isLoadingMore.current = false;
      // The list has begun anew meanwhile.
      if (number !== latestLoad.current) return;
      if (!page.ok) {
        // Takes the end of the list away, so that it doesn't ask again; the next successful load
        // sets this anew.
        setHasMore(false);
        explain(page.error);
        return;
      }
      // Pages are asked for by offset, so a quiz added meanwhile shifts the rest and the page may
      // repeat some that are held.
      const known = new Set(quizzes.map(({ id }) => id));
      setQuizzes([...quizzes, ...page.value.quizzes.filter(({ id }) => !known.has(id))]);
      setHasMore(page.value.hasMore && page.value.quizzes.length > 0);
    },

    async open(quizId: string): Promise<void> {
      if (openingId) return;
      setOpeningId(quizId);
      setError(undefined);
      const stored = await settled(api.get(quizId));
      const latest = stored.ok ? stored.value.latest_attempt : null;
      // An unfinished attempt is continued; otherwise a new one is started. False means that the
      // quiz itself could not be read.
      const attempt =
        latest && !latest.finished
          ? { ok: true as const, value: latest }
          : stored.ok && (await settled(api.startAttempt(quizId)));
      setOpeningId(undefined);
      if (!stored.ok) return explain(stored.error);
      if (!attempt) return;
      if (!attempt.ok) return explain(attempt.error);
      const { latest_attempt: _, ...quiz } = stored.value;
      onOpenQuiz({ quiz, attempt: attempt.value, accountId });
    },

    async rename(quizId: string, text: string): Promise<void> {
      // A blank title is stored as null, and the list falls back to the first stem.
      const title = text.trim() || null;
      const renamed = await settled(api.rename(quizId, title));
      if (renamed.ok) change(quizId, { title });
      else explain(renamed.error);
    },

    async remove(quizId: string): Promise<void> {
      const removed = await settled(api.delete(quizId));
      if (removed.ok) setQuizzes((held) => held?.filter(({ id }) => id !== quizId));
      else explain(removed.error);
    },
  };
}
