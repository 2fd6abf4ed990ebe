/*
 * Renders the result of one quiz question: a verdict line, the essay grade or the accepted answers
 * where the type has them, the explanation, and the evidence behind the answer. VerdictCard picks
 * the parts by question type and progress and passes the session on to EssayGrade, which looks up
 * the grade there. Nothing is stored here: accepting one's own answer goes through
 * session.accept(), and a click on evidence is handed up through onShowSource. The verdict line
 * and the key point icons take their colours from the same table.
 */
import { Check, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import type { StudyEvidence, StudyQuestion } from '#shared/study/study-records.ts';
import { studyEvidencePlace } from '#shared/study/study-texts.ts';
import { choiceLetter } from './answer-fields.tsx';
import { type QuestionProgress, writtenAnswer } from './session-state.ts';
import type { QuizSession } from './use-quiz-session.ts';

/**
 * The Record type asks for a class for each progress, so a new member of QuestionProgress won't
 * compile until it has an entry here. A pending question keeps the plain text colour.
 */
const VERDICT_COLORS: Readonly<Record<QuestionProgress, string>> = {
  pending: '',
  correct: 'text-success',
  partial: 'text-warning',
  wrong: 'text-destructive',
};

/**
 * Gives the right answer as short text for the verdict.wrongAnswerIs sentence. VerdictCard doesn't
 * call it for essays, whose model answer EssayGrade shows in full.
 */
function answerOf({ type, answer_index, answer_text }: StudyQuestion): string {
  if (type === 'multiple_choice') return choiceLetter(answer_index ?? 0);
  // Index 0 gives O; 1 gives X.
  if (type === 'true_false') return answer_index === 0 ? 'O' : 'X';
  return answer_text ?? '';
}

/** Whether an answer was right, why, and where that stands in the notes. */
export function VerdictCard({
  session,
  question,
  progress,
  changedNotes,
  onShowSource,
}: {
  session: QuizSession;
  question: StudyQuestion;
  progress: QuestionProgress;
  changedNotes: ReadonlySet<string>;
  onShowSource: (evidence: StudyEvidence) => void;
}) {
  const { t } = useTranslation('study');
  const isEssay = question.type === 'essay';
  // Only typed answers can be accepted by hand. The button further needs a result that isn't right
  // and no review under way, which is state.reviewing being null.
  const isWritten = isEssay || question.type === 'short_answer';
  const isRight = progress === 'correct';
  // A right answer and any essay get a verdict named after the progress; other questions that
  // aren't right name the right answer instead. An essay that is still pending reads as wrong, but
  // its line stays uncoloured, since the colour is looked up by the real progress.
  const verdict =
    isRight || isEssay
      ? t(`verdict.${progress === 'pending' ? 'wrong' : progress}`)
      : t('verdict.wrongAnswerIs', { answer: answerOf(question) });
  // The record may have no list, and an empty one hides the line below. With answer_text "cell"
  // and the list ["cells"], that line names "cell, cells".
  const accepted = question.accepted_answers ?? [];
  return (
    <section className="mt-5 flex flex-col gap-4 rounded-lg bg-secondary/60 p-4 text-sm">
      <div className="flex items-center justify-between gap-3">
        <p role="status" className={cn('font-semibold', VERDICT_COLORS[progress])}>
          {verdict}
        </p>
        {isWritten && !isRight && session.state.reviewing === null && (
          <Button
            variant="outline"
            size="sm"
            aria-label={t('session.acceptMine')}
            onClick={() => session.accept()}
          >
            {t('session.acceptMineShort')}
          </Button>
        )}
      </div>
      {isEssay && <EssayGrade session={session} question={question} isRight={isRight} />}
      {question.type === 'short_answer' && accepted.length > 0 && (
        <p className="text-muted-foreground">
          {t('session.acceptedAnswers', { answers: [question.answer_text, ...accepted].join(', ') })}
        </p>
      )}
      {question.explanation && <p className="whitespace-pre-wrap">{question.explanation}</p>}
      <EvidenceList
        evidence={question.evidence ?? []}
        hasSeveralNotes={session.quiz.source_note_ids.length > 1}
        changedNotes={changedNotes}
        onShowSource={onShowSource}
      />
    </section>
  );
}

/**
 * Shows the feedback, the model answer and the key points of an essay. The grade is found by the
 * session's questionIndex and not by the question given, so both must mean the same question.
 */
function EssayGrade({
  session: { state, questionIndex },
  question,
  isRight,
}: {
  session: QuizSession;
  question: StudyQuestion;
  isRight: boolean;
}) {
  const { t } = useTranslation('study');
  // There may be no grade at this index. Then no feedback appears, and unless the essay counts as
  // right each key point shows as missed.
  const grade = state.essay[questionIndex];
  const isBlank = writtenAnswer(state, questionIndex).trim() === '';
  // Feedback from the grade comes first. Without it a blank answer gets a fixed sentence, but only
  // once there is a grade, so a blank essay that wasn't graded shows nothing.
  const feedback = grade?.feedback || (grade && isBlank ? t('session.essayBlank') : '');
  const points = question.key_points ?? [];
  return (
    <>
      {feedback && <p className="whitespace-pre-wrap">{feedback}</p>}
      <div>
        <h3 className="mb-1 font-medium text-muted-foreground text-xs">{t('session.modelAnswer')}</h3>
        <p className="whitespace-pre-wrap">{question.answer_text}</p>
      </div>
      {points.length > 0 && (
        <div>
          <h3 className="mb-1 font-medium text-muted-foreground text-xs">{t('session.keyPoints')}</h3>
          <ul className="flex flex-col gap-1">
            {points.map((point, index) => {
              // met_points holds indices into key_points: [0, 2] marks the first and the third of
              // three points as met and the second as missed. An essay that counts as right has
              // all its points met, whatever the grade lists.
              const isMet = isRight || grade?.met_points?.includes(index) === true;
              // The icon's label is given the point's text along with whether it was met, so the
              // visible text beside it is aria-hidden and isn't read out twice.
              const Icon = isMet ? Check : X;
              return (
                <li key={point} className="flex gap-2">
                  <Icon
                    role="img"
                    aria-label={t(isMet ? 'session.pointMet' : 'session.pointMissed', { point })}
                    className={cn(
                      'mt-0.5 size-4 shrink-0',
                      isMet ? VERDICT_COLORS.correct : VERDICT_COLORS.wrong,
                    )}
                  />
                  <span aria-hidden>{point}</span>
                </li>
              );
            })}
          </ul>
        </div>
      )}
    </>
  );
}

/**
 * Draws each piece of evidence as a button that hands its own record to onShowSource. The note
 * title appears only when the quiz has several source notes, as with one it would say the same on
 * each button.
 */
function EvidenceList({
  evidence,
  hasSeveralNotes,
  changedNotes,
  onShowSource,
}: {
  evidence: readonly StudyEvidence[];
  hasSeveralNotes: boolean;
  changedNotes: ReadonlySet<string>;
  onShowSource: (evidence: StudyEvidence) => void;
}) {
  const t = useTextLookup('study');
  // Leaves before the heading is drawn, so a question without evidence has no bare title.
  if (evidence.length === 0) return null;
  return (
    <div>
      <h3 className="mb-2 font-medium text-muted-foreground text-xs">{t('session.evidence')}</h3>
      <div className="flex flex-col gap-2">
        {evidence.map((one) => (
          <button
            key={JSON.stringify(one)}
            type="button"
            onClick={() => onShowSource(one)}
            className="rounded-md border bg-background px-3 py-2 text-left outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring"
          >
            <span className="flex justify-between gap-3 text-xs">
              <span className="font-medium">{studyEvidencePlace(t, one)}</span>
              <span className="shrink-0 text-primary">{t('evidence.viewSource')}</span>
            </span>
            {hasSeveralNotes && one.note_title && (
              <span className="block truncate text-muted-foreground text-xs">{one.note_title}</span>
            )}
            {one.excerpt && <span className="mt-1 line-clamp-6">{one.excerpt}</span>}
            {changedNotes.has(one.note_id) && (
              <span className="mt-1 block text-warning text-xs">{t('evidence.noteChanged')}</span>
            )}
          </button>
        ))}
      </div>
    </div>
  );
}
