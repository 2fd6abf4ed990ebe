/*
 * Shows one of three views for quizzes made from notes: a picker while no view is named, a form
 * for the chosen notes, or the list of past quizzes. The chosen note ids live in the page
 * component, so they pass from the picker to the form as the view changes. usePageSession watches
 * the generation held in the store under the same key and opens its quiz in the dialog, which lies
 * over whichever view is shown. While the form is up, the hook leaves the generation alone.
 */
import { ArrowLeft } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { StudyCreateForm } from './create/study-create-form.tsx';
import { StudyLoginCta } from './create/study-login-cta.tsx';
import {
  clearStudyGeneration,
  getStudyGeneration,
  studyGenerationKey,
  studyGenerationSeed,
  useStudyGeneration,
} from './generation/generation-store.ts';
import { StudyQuizList } from './history/study-quiz-list.tsx';
import { StudyNotePicker } from './picker/study-note-picker.tsx';
import type { StudySessionSeed } from './session/session-seed.ts';
import { StudySessionDialog } from './session/study-session-dialog.tsx';
import { useStudyAccess } from './study-access.ts';

/** Quizzes that are made here, and not in a note. */
const PAGE_SCOPE = 'page';

/**
 * Order doesn't matter but repeats do: b,a and a,b both become "a,b", while a,a and a stay
 * different. toSorted copies, so neither list is changed.
 */
const isSameSet = (one: readonly string[], other: readonly string[]) =>
  one.toSorted().join() === other.toSorted().join();

/** Makes quizzes of any notes, and has all quizzes that were made. */
export function StudyView({ view }: { view: 'settings' | 'history' | undefined }) {
  const { t } = useTranslation('study');
  const { navigate, replace, goBack } = useNavigation();
  const { status, accountId, openLogin } = useStudyAccess();
  const key = studyGenerationKey(accountId, PAGE_SCOPE);
  // Read once, when the page mounts: a generation still in the store gives its notes back, so the
  // settings view has something to show after the user was elsewhere.
  const [noteIds, setNoteIds] = useState<readonly string[]>(() => getStudyGeneration(key)?.noteIds ?? []);
  const hasNoNotes = view === 'settings' && noteIds.length === 0;
  const isFormShown = view === 'settings' && !hasNoNotes;
  const { session, openSession, closeSession, listVersion } = usePageSession(key, noteIds, isFormShown);
  const showPicker = useEffectEvent(() => replace({ section: 'study' }));
  // Settings without notes has no form to render, so the picker takes its place. This waits for
  // the ready status, and runs again when the status changes.
  useEffect(() => {
    if (hasNoNotes && status === 'ready') showPicker();
  }, [hasNoNotes, status]);

  if (status === 'login') return <StudyLoginCta onLogin={openLogin} />;
  return (
    <div className="h-full overflow-y-auto px-6 pt-10 pb-8 [scrollbar-gutter:stable_both-edges]">
      {view === undefined && (
        <StudyNotePicker
          selectedNoteIds={noteIds}
          onChange={setNoteIds}
          onNext={() => navigate({ section: 'study', view: 'settings' })}
          onShowHistory={() => navigate({ section: 'study', view: 'history' })}
        />
      )}
      {isFormShown && (
        <StudyCreateForm
          noteIds={noteIds}
          scopeKey={PAGE_SCOPE}
          entry="home_banner"
          accountId={accountId}
          openAttemptId={session?.attempt.id}
          onGenerated={openSession}
          onNeedNotes={() => replace({ section: 'study' })}
          header={
            <Button variant="ghost" className="-ml-3 self-start" onClick={goBack}>
              <ArrowLeft aria-hidden />
              {t('picker.chooseTitle')}
            </Button>
          }
        />
      )}
      {view === 'history' && (
        <div className="mx-auto w-full max-w-[640px]">
          <h1 className="mb-4 font-semibold text-xl">{t('history')}</h1>
          <StudyQuizList key={listVersion} accountId={accountId} onOpenQuiz={openSession} />
        </div>
      )}
      <StudySessionDialog seed={session} onClose={closeSession} />
    </div>
  );
}

/** The quiz that is open over the page. One that was made meanwhile opens by itself, unless another is being taken. */
function usePageSession(key: string, noteIds: readonly string[], isFormShown: boolean) {
  const lookUp = useTextLookup('study');
  const generation = useStudyGeneration(key);
  const [session, openSession] = useState<StudySessionSeed>();
  const [listVersion, setListVersion] = useState(0);
  // The number is the key of the quiz list, so a new one mounts the list afresh.
  const reloadList = () => setListVersion((version) => version + 1);

  // As an effect event it sees the latest session and notes. When the form goes away, the effect
  // runs again and takes what the form has left.
  const takeGeneration = useEffectEvent(() => {
    // The form takes it itself.
    if (!generation || isFormShown) return;
    const seed = studyGenerationSeed(generation, lookUp);
    if (seed) {
      // Another quiz is open, so the generation stays in the store. Closing that quiz changes
      // session, which runs the effect again and opens this one.
      if (session && session.attempt.id !== seed.attempt.id) return;
      clearStudyGeneration(key);
      openSession(seed);
      return;
    }
    // Still running and without a seed: the next change of the generation brings us back here.
    if (generation.state === 'running') return;
    reloadList();
    // A failure without live is kept as long as its notes are the chosen ones, so that the form
    // can still tell of it. With other notes chosen it is dropped.
    const isOver = generation.state === 'done' || generation.live !== undefined;
    // What went wrong is told by the form for these notes.
    if (isOver || !isSameSet(generation.noteIds, noteIds)) clearStudyGeneration(key);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is something new to take
  useEffect(() => takeGeneration(), [generation, isFormShown, session]);

  return {
    session,
    openSession,
    listVersion,
    // The list is mounted anew after each closing, as an attempt may have changed what it shows.
    closeSession: () => {
      openSession(undefined);
      reloadList();
    },
  };
}
