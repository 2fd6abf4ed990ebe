/*
 * Puts the form that makes quizzes of a note, the history of its quizzes and the session dialog
 * together in one tab. A quiz just generated and one picked from the history both arrive as a seed
 * in the same session state, which is handed to StudySessionDialog; closing that dialog clears it.
 * Without a login only the prompt for it is shown.
 */
import { History } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { StudyCreateForm } from './create/study-create-form.tsx';
import { StudyLoginCta } from './create/study-login-cta.tsx';
import { StudyQuizList } from './history/study-quiz-list.tsx';
import type { StudySessionSeed } from './session/session-seed.ts';
import { StudySessionDialog } from './session/study-session-dialog.tsx';
import { useStudyAccess } from './study-access.ts';

/** Makes quizzes of one note, in the note itself. */
export function StudyNoteTab({ noteId }: { noteId: string }) {
  const { t } = useTranslation('study');
  const { status, accountId, openLogin } = useStudyAccess();
  // Undefined means that no quiz is open. The form is told the id of the open attempt as well.
  const [session, setSession] = useState<StudySessionSeed>();
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each note
  useEffect(() => {
    // Sent even if the login prompt is what shows, because the effect is set up before that
    // return. Nothing waits for the result.
    void trackProductEvent('study_opened', { entry: 'note_tab', new_badge_visible: false });
  }, [noteId]);

  // Must stay below the hooks: React needs the same ones in the same order on each render, and a
  // login switches the branch while the tab is mounted.
  if (status === 'login') return <StudyLoginCta onLogin={openLogin} />;
  // The form's key is the note, so another note gets a fresh form and nothing entered for the
  // previous one carries over.
  return (
    <>
      <StudyCreateForm
        key={noteId}
        noteIds={[noteId]}
        scopeKey={`note:${noteId}`}
        entry="note_tab"
        accountId={accountId}
        openAttemptId={session?.attempt.id}
        onGenerated={setSession}
        header={
          <div className="flex flex-wrap items-center justify-between gap-3">
            <h2 className="font-semibold text-lg">{t('noteTab.title')}</h2>
            <Button variant="outline" size="sm" onClick={() => setIsHistoryOpen(true)}>
              <History aria-hidden />
              {t('history')}
            </Button>
          </div>
        }
      />
      <Dialog open={isHistoryOpen} onOpenChange={setIsHistoryOpen}>
        <DialogContent className="max-h-[80%] grid-rows-[auto_1fr]" aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>{t('history')}</DialogTitle>
          </DialogHeader>
          <div className="-mx-1 min-h-0 overflow-y-auto px-1 pb-1">
            <StudyQuizList
              noteId={noteId}
              accountId={accountId}
              onOpenQuiz={(seed) => {
                // Closes the history as the quiz is set, so that the two dialogs don't lie on top
                // of each other. React applies both updates in one render.
                setIsHistoryOpen(false);
                setSession(seed);
              }}
            />
          </div>
        </DialogContent>
      </Dialog>
      <StudySessionDialog seed={session} onClose={() => setSession(undefined)} />
    </>
  );
}
