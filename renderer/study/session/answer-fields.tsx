/*
 * Draws the controls that a question is answered with: lettered choices, a pair of true and false
 * buttons, or a text field. What was given and how it was judged is read from the session's state,
 * and clicks, typing and submitting go back through its choose, type and submitText. Both kinds of
 * buttons get their look from useChoiceLook and are drawn by Choice, so they open and close by the
 * same rule. No answer is held in component state here.
 */
import { Check, X } from 'lucide-react';
import { type ReactNode, type Ref, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { TextArea, TextField } from '#renderer/kit/text-field.tsx';
import type { StudyQuestion } from '#shared/study/study-records.ts';
import { type QuestionProgress, writtenAnswer } from './session-state.ts';
import type { QuizSession } from './use-quiz-session.ts';

/**
 * Counts on from the code of A: 0 gives A and 3 gives D. The result is a letter for 0 to 25.
 */
export const choiceLetter = (index: number) => String.fromCharCode('A'.charCodeAt(0) + index);

/** Unanswered: `undefined`. */
type ChoiceLook = 'correct' | 'wrong' | 'dimmed' | undefined;

/**
 * Gives a function from a choice's index to its look. With a right answer of 2 and a given one of
 * 0, choice 2 is correct, 0 is wrong and the others are dimmed. The right answer is checked first,
 * so picking it can't show as wrong.
 */
function useChoiceLook({ state, questionIndex, question }: QuizSession): (index: number) => ChoiceLook {
  const given = state.given[questionIndex];
  return (index) => {
    // The result decides, not the given answer: without a result nothing is revealed.
    if (state.results[questionIndex] === undefined) return undefined;
    if (index === question?.answer_index) return 'correct';
    return given?.kind === 'choice' && given.index === index ? 'wrong' : 'dimmed';
  };
}

const CHOICE =
  'relative flex w-full items-center gap-3 rounded-lg border pr-10 text-left text-sm outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring';
const MARK = 'absolute inset-y-0 right-3 my-auto size-4';
const LOOKS: Readonly<Record<'open' | 'correct' | 'wrong' | 'dimmed', string>> = {
  open: 'cursor-pointer hover:bg-accent/60',
  correct: 'cursor-default border-success bg-success/12',
  wrong: 'cursor-default border-destructive bg-destructive/12',
  dimmed: 'cursor-default opacity-50',
};

/**
 * Uses aria-disabled and not disabled, so an answered choice can still be focused and read out,
 * and clicks still reach onChoose. The name replaces the content for screen readers.
 */
function Choice({
  name,
  look,
  isOpen,
  onChoose,
  className,
  children,
}: {
  name: string;
  look: ChoiceLook;
  isOpen: boolean;
  onChoose: () => void;
  className: string;
  children: ReactNode;
}) {
  return (
    <button
      type="button"
      aria-label={name}
      aria-disabled={!isOpen}
      onClick={onChoose}
      className={cn(CHOICE, LOOKS[look ?? 'open'], className)}
    >
      {children}
      {look === 'correct' && <Check className={cn(MARK, 'text-success')} aria-hidden />}
      {look === 'wrong' && <X className={cn(MARK, 'text-destructive')} aria-hidden />}
    </button>
  );
}

export function ChoiceList({ session, choices }: { session: QuizSession; choices: readonly string[] }) {
  const lookOf = useChoiceLook(session);
  return (
    <div className="flex flex-col gap-2">
      {choices.map((choice, index) => (
        <Choice
          // biome-ignore lint/suspicious/noArrayIndexKey: a choice is told by its letter
          key={index}
          name={`${choiceLetter(index)}. ${choice}`}
          look={lookOf(index)}
          isOpen={lookOf(index) === undefined}
          onChoose={() => session.choose(index)}
          className="py-2.5 pl-3"
        >
          <span className="grid size-6 shrink-0 place-items-center rounded-md bg-secondary font-medium text-xs">
            {choiceLetter(index)}
          </span>
          <span className="min-w-0">{choice}</span>
        </Choice>
      ))}
    </div>
  );
}

/**
 * True is index 0 and false is index 1, both for choose and when compared with answer_index.
 * Swapping the pair would swap the verdicts.
 */
export function TrueOrFalse({ session }: { session: QuizSession }) {
  const { t } = useTranslation('study');
  const lookOf = useChoiceLook(session);
  return (
    <div className="grid grid-cols-2 gap-3">
      {(['true', 'false'] as const).map((answer, index) => {
        const sign = index === 0 ? 'O' : 'X';
        const label = t(`session.${answer}`);
        return (
          <Choice
            key={answer}
            name={`${sign}, ${label}`}
            look={lookOf(index)}
            isOpen={lookOf(index) === undefined}
            onChoose={() => session.choose(index)}
            className="h-24 justify-center px-10 text-base"
          >
            <span className="font-semibold text-2xl" aria-hidden>
              {sign}
            </span>
            {label}
          </Choice>
        );
      })}
    </div>
  );
}

const FRAMES: Readonly<Record<QuestionProgress, string>> = {
  pending: '',
  correct: 'border-success dark:border-success',
  partial: 'border-warning dark:border-warning',
  wrong: 'border-destructive dark:border-destructive',
};

/** For a word or two, or for an essay. */
export function WrittenAnswer({
  session,
  question,
  progress,
  field,
}: {
  session: QuizSession;
  question: StudyQuestion;
  progress: QuestionProgress;
  /**
   * The intersection lets one ref fit either element; only one of the two is mounted at a time.
   */
  field: Ref<HTMLInputElement & HTMLTextAreaElement>;
}) {
  const { t } = useTranslation('study');
  const id = useId();
  const isEssay = question.type === 'essay';
  const { state, questionIndex, grading } = session;
  // The text is locked once there is a verdict, while looking back, and for an essay also during
  // grading, so that it can't drift from what is being judged. Read-only text can still be focused
  // and copied.
  const shared = {
    id,
    ref: field,
    value: writtenAnswer(state, questionIndex),
    readOnly: progress !== 'pending' || state.reviewing !== null || (isEssay && grading),
    onChange: (event: { target: { value: string } }) => session.type(event.target.value),
    className: FRAMES[progress],
  };
  const label = t(isEssay ? 'session.essayPlaceholder' : 'session.answerPlaceholder');
  return (
    <form
      onSubmit={(event) => {
        // Keeps the browser from loading the page anew. Enter in the single-line field arrives
        // here, even though the form has no button.
        event.preventDefault();
        void session.submitText();
      }}
    >
      {isEssay ? (
        <TextArea
          {...shared}
          rows={4}
          placeholder={label}
          aria-label={label}
          onKeyDown={(event) => {
            // Enter alone starts a new line in an essay; only with Ctrl or Cmd does it hand the
            // text in.
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
            // While an input method is composing, Enter confirms characters and must not submit
            // half a word.
            if (isComposing(event.nativeEvent)) return;
            event.preventDefault();
            void session.submitText();
          }}
        />
      ) : (
        <TextField {...shared} placeholder={label} aria-label={label} autoComplete="off" spellCheck={false} />
      )}
    </form>
  );
}
