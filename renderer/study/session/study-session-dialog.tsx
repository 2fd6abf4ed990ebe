/*
 * Shows an attempt at a quiz in a dialog, from its questions to the result. The outer component
 * holds on to the last seed and mounts a body for its attempt; the body makes one session with
 * useQuizSession and shares it with the header, the question or result, the footer and the key
 * handler. The main button and the keys take their callbacks from the session actions, so both
 * follow the same rules. Looking at a question again from the results brings back the question
 * view, although the attempt stays finished.
 */
import { X } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isEditableTarget } from '#renderer/foundation/keyboard/editable-target.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { StudyEvidence } from '#shared/study/study-records.ts';
import { studyShortQuizNotice } from '#shared/study/study-texts.ts';
import { dismissStudyGeneration } from '../generation/generation-store.ts';
import { StudySourceDialog } from '../source/study-source-dialog.tsx';
import { SessionErrorRow } from './notices.tsx';
import { AwaitingQuestion, QuestionView } from './question-view.tsx';
import { QuizResult } from './quiz-result.tsx';
import { canGoBack, keyAction, mainActionOf } from './session-actions.ts';
import type { StudySessionSeed } from './session-seed.ts';
import { progressStates } from './session-state.ts';
import { StudyProgressCells } from './study-progress-cells.tsx';
import { type QuizSession, useQuizSession } from './use-quiz-session.ts';
import { useChangedNotes, useSourceLoader } from './use-quiz-sources.ts';

/** A quiz that is being answered; open while there is a seed. */
export function StudySessionDialog({
  seed,
  onClose,
}: {
  seed: StudySessionSeed | undefined;
  onClose: () => void;
}) {
  // It keeps what it shows while it fades away.
  const [shown, setShown] = useState(seed);
  // Setting state during render makes React start over with the new seed before it draws the
  // children. When the seed becomes undefined the condition fails, so the old one stays for the
  // closing dialog.
  if (seed && seed !== shown) setShown(seed);
  const close = () => {
    // Else the quiz would open again with its next question.
    if (seed?.liveKey) dismissStudyGeneration(seed.liveKey);
    onClose();
  };
  return (
    <Dialog open={seed !== undefined} onOpenChange={(open) => !open && close()}>
      <DialogContent
        showCloseButton={false}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => event.preventDefault()}
        className="flex h-[min(760px,calc(100%-4rem))] w-[min(880px,calc(100%-4rem))] max-w-none flex-col gap-0 overflow-hidden p-0"
      >
        {shown && <SessionBody key={shown.attempt.id} seed={shown} onClose={close} />}
      </DialogContent>
    </Dialog>
  );
}

/**
 * Mounted with the attempt's id as its key, because useQuizSession reads the seed's attempt only
 * when it starts; a seed with another attempt therefore gets fresh state. A retry inside the
 * session changes state.attemptId without a new mount, which is why the question view has that id
 * in its own key.
 */
function SessionBody({ seed, onClose }: { seed: StudySessionSeed; onClose: () => void }) {
  const t = useTextLookup('study');
  const api = useAccountDataApi(seed.accountId).study;
  const session = useQuizSession(seed, api);
  const { quiz, state, question } = session;
  const [evidence, setEvidence] = useState<StudyEvidence>();
  const changedNotes = useChangedNotes(quiz, api);
  const loadSources = useSourceLoader(quiz, api);
  const isResult = state.finished && state.reviewing === null;

  // Each early return leaves the key to the browser or to the focused element. The default is
  // prevented only once there is an action, so an arrow key that means nothing here can still
  // scroll.
  const handleKey = (event: KeyboardEvent<HTMLDivElement>) => {
    // React passes events up the component tree, even from a portal whose elements lie elsewhere
    // in the page, so the target has to be compared with this element.
    const { target, currentTarget, nativeEvent } = event;
    // Also hears what is pressed in the dialog over it.
    if (!(target instanceof Element) || !currentTarget.contains(target)) return;
    if (isResult || event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return;
    if (isEditableTarget(target)) return;
    // A focused button turns these keys into a click itself. Without this line Enter would run the
    // main action instead, and preventing the default would swallow the button's click.
    if ((event.key === 'Enter' || event.key === ' ') && target.closest('button')) return;
    const act = keyAction(session, nativeEvent);
    if (!act) return;
    event.preventDefault();
    act();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys work wherever the focus is
    <div className="flex min-h-0 flex-1 flex-col" onKeyDown={handleKey}>
      <SessionHeader session={session} isResult={isResult} onClose={onClose} />
      {isResult ? (
        <QuizResult session={session} notice={noticeFor(session, seed, t, 'result')} onClose={onClose} />
      ) : (
        <>
          <div className="min-h-0 flex-1 overflow-y-auto px-6 py-5 [scrollbar-gutter:stable]">
            {question ? (
              <QuestionView
                key={`${state.attemptId} ${session.questionIndex}`}
                session={session}
                question={question}
                notice={noticeFor(session, seed, t, 'question')}
                changedNotes={changedNotes}
                onShowSource={setEvidence}
              />
            ) : (
              <AwaitingQuestion />
            )}
          </div>
          <SessionFooter session={session} />
        </>
      )}
      <StudySourceDialog
        evidence={evidence}
        quizId={quiz.id}
        api={api}
        loadSources={loadSources}
        onClose={() => setEvidence(undefined)}
      />
    </div>
  );
}

/** Told where it matters: where the quiz ends sooner than thought, else at its start. */
function noticeFor(
  { quiz, state, questionIndex }: QuizSession,
  seed: StudySessionSeed,
  t: ReturnType<typeof useTextLookup>,
  place: 'question' | 'result',
): string | undefined {
  // After a retry the attempt is no longer the one of the seed, so neither its notice nor its
  // number of questions applies.
  if (state.attemptId !== seed.attempt.id || state.reviewing !== null) return undefined;
  if (state.shortAt === null) {
    // The notice goes away as soon as the first question is answered, and doesn't return when the
    // user steps back to it.
    const isStart = state.position === 0 && state.results[questionIndex] === undefined;
    return place === 'question' && isStart ? seed.notice : undefined;
  }
  // If five questions were asked for and three were written while the user waited at place 4,
  // shortAt is 2: the notice stands at place 2 and on the result, but not at place 1.
  if (place === 'question' && state.position !== state.shortAt) return undefined;
  // Read from the seed, since state.order has already lost the questions that were not written: 5
  // here, while the order holds 3.
  const requested = seed.attempt.question_indices.length;
  return seed.notice ?? studyShortQuizNotice(t, quiz.questions.length, requested);
}

function SessionHeader({
  session: { state },
  isResult,
  onClose,
}: {
  session: QuizSession;
  isResult: boolean;
  onClose: () => void;
}) {
  const { t } = useTranslation('study');
  const { t: tCommon } = useTranslation('common');
  // Place 0 can be reviewed too, so only null may fall back to the position. Both count from 0,
  // and place 2 of 5 therefore reads 3 / 5.
  const shown = state.reviewing ?? state.position;
  const title = isResult ? t('session.result') : `${shown + 1} / ${state.order.length}`;
  return (
    <header className="grid shrink-0 grid-cols-[2rem_1fr_2rem] items-center gap-x-3 gap-y-2 border-b px-4 py-3">
      <IconButton label={tCommon('close')} onClick={onClose}>
        <X aria-hidden />
      </IconButton>
      <DialogTitle aria-live="polite" className="text-center text-sm tabular-nums">
        {title}
      </DialogTitle>
      <div className="col-span-3">
        <StudyProgressCells
          states={progressStates(state)}
          current={isResult ? null : shown}
          label={t('session.result')}
        />
      </div>
    </header>
  );
}

function SessionFooter({ session }: { session: QuizSession }) {
  const { t } = useTranslation('study');
  const { state, grading } = session;
  // Worked out anew at each render, so the button follows the state; without a callback it is
  // disabled. During a review the other button is left out, because it moves the position, which
  // is not the place on the screen then.
  const main = mainActionOf(session);
  return (
    <footer className="flex shrink-0 flex-col gap-3 border-t px-6 py-4">
      <SessionErrorRow session={session} />
      <div className="flex items-center justify-between gap-3">
        {state.reviewing === null && (
          <Button
            variant="outline"
            disabled={!canGoBack(session)}
            onClick={() => session.go(state.position - 1)}
          >
            {t('session.previous')}
          </Button>
        )}
        {grading ? (
          <span role="status" className="ml-auto flex h-9 items-center gap-2 text-muted-foreground text-sm">
            <Spinner className="size-4" />
            {t('session.grading')}
          </span>
        ) : (
          <Button className="ml-auto" disabled={!main.run} onClick={main.run}>
            {t(main.text)}
          </Button>
        )}
      </div>
    </footer>
  );
}
