/*
 * Draws the list of earlier quizzes, with a row for each that opens it or offers renaming and
 * deleting. The data and the calls to the service come from useQuizList; quizSections turns the
 * quizzes into headed groups. Rows only report what was clicked: opening goes straight to the
 * hook, deleting passes through a confirmation first, and renaming puts the quiz into state, which
 * opens the dialog. While more quizzes are to be had, an element at the end of the list asks for
 * the next page once it is scrolled into view.
 */
import { CircleAlert, Ellipsis, Pencil, Trash2 } from 'lucide-react';
import { type FormEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from '#renderer/kit/context-menu.tsx';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import type { StudyQuizSummary } from '#shared/study/study-records.ts';
import { STUDY_SUPPORTED_SCHEMA_VERSION, studyQuizMetaLine } from '#shared/study/study-texts.ts';
import type { StudySessionSeed } from '../session/session-seed.ts';
import { quizSections, studyQuizTitle } from './quiz-sections.ts';
import { useQuizList } from './use-quiz-list.ts';

const TITLE_LIMIT = 300;

/** Earlier quizzes, to go on with or to take again. */
export function StudyQuizList({
  noteId,
  accountId,
  onOpenQuiz,
}: {
  /** Absent: those of all notes. */
  noteId?: string;
  accountId: AccountId;
  onOpenQuiz: (seed: StudySessionSeed) => void;
}) {
  const t = useTextLookup('study');
  const tSidebar = useTextLookup('sidebar');
  const { t: tCommon } = useTranslation('common');
  const list = useQuizList(noteId, accountId, onOpenQuiz);
  const { confirm, confirmDialog } = useConfirmDialog();
  // The quiz being renamed is also what opens the dialog: undefined means closed.
  const [renaming, setRenaming] = useState<StudyQuizSummary>();
  const { quizzes } = list;

  // The promise of confirm resolves once the user has answered, so nothing is deleted before that.
  // A failed deletion shows up in list.error, not as an exception here.
  const remove = async (quiz: StudyQuizSummary) => {
    const isSure = await confirm({
      title: t('list.deleteTitle'),
      description: t('list.deleteDescription'),
      confirmLabel: tCommon('delete'),
      variant: 'destructive',
    });
    if (isSure) await list.remove(quiz.id);
  };

  // As long as quizzes is undefined nothing has been loaded yet, and either the retry button or
  // the spinner shows, depending on hasFailed. An empty array is a different case: loading worked
  // and there is nothing to list. Once quizzes are there, a later load that fails leaves them on
  // show, without the retry button.
  return (
    <div className="flex min-w-0 flex-col gap-4">
      {list.error && (
        <p role="alert" className="flex items-center gap-2 text-destructive text-sm">
          <CircleAlert className="size-4 shrink-0" aria-hidden />
          {list.error}
        </p>
      )}
      {!quizzes && list.hasFailed && (
        <div className="flex flex-col items-center gap-3 py-12 text-sm">
          {t('list.loadFailed')}
          <Button variant="outline" size="sm" onClick={() => void list.load()}>
            {tCommon('retry')}
          </Button>
        </div>
      )}
      {!quizzes && !list.hasFailed && <Spinner className="mx-auto my-12 size-5 text-muted-foreground" />}
      {quizzes?.length === 0 && (
        <div className="py-12 text-center text-sm">
          <p className="font-medium">{t('list.emptyTitle')}</p>
          <p className="mt-1 text-muted-foreground">{t('list.emptyDescription')}</p>
        </div>
      )}
      {quizSections(quizzes ?? [], t, tSidebar).map((section) => (
        <section key={section.key}>
          <h3 className="px-3 pb-1 font-medium text-muted-foreground text-xs">{section.title}</h3>
          {section.quizzes.map((quiz) => (
            <QuizRow
              key={quiz.id}
              quiz={quiz}
              isOpening={quiz.id === list.openingId}
              onOpen={() => void list.open(quiz.id)}
              onRename={() => setRenaming(quiz)}
              onDelete={() => void remove(quiz)}
            />
          ))}
        </section>
      ))}
      {quizzes && list.hasMore && <ListEnd key={quizzes.length} onReached={() => void list.loadMore()} />}
      <RenameDialog
        quiz={renaming}
        onClose={() => setRenaming(undefined)}
        onRename={(text) => renaming && void list.rename(renaming.id, text)}
      />
      {confirmDialog}
    </div>
  );
}

function QuizRow({
  quiz,
  isOpening,
  onOpen,
  onRename,
  onDelete,
}: {
  quiz: StudyQuizSummary;
  isOpening: boolean;
  onOpen: () => void;
  onRename: () => void;
  onDelete: () => void;
}) {
  const t = useTextLookup('study');
  const { t: tSidebar } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  // A quiz stored with a newer schema than this program reads can't be opened: its button is
  // disabled and its title greyed. The menus don't look at this, so it can still be renamed or
  // deleted.
  const isSupported = quiz.schema_version <= STUDY_SUPPORTED_SCHEMA_VERSION;
  // Both the menu behind the button and the context menu are drawn from this one array, so an
  // action added here appears in both.
  const actions = [
    { key: 'rename', text: tSidebar('rename'), Icon: Pencil, variant: 'default', run: onRename },
    { key: 'delete', text: tCommon('delete'), Icon: Trash2, variant: 'destructive', run: onDelete },
  ] as const;
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <div className="flex items-center rounded-md pr-1 hover:bg-accent/60">
          <button
            type="button"
            disabled={!isSupported}
            onClick={onOpen}
            className="min-w-0 flex-1 rounded-md px-3 py-2 text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
          >
            <span
              className={cn('block truncate font-medium text-sm', !isSupported && 'text-muted-foreground')}
            >
              {studyQuizTitle(quiz)}
            </span>
            <span className="block truncate text-muted-foreground text-xs">{studyQuizMetaLine(t, quiz)}</span>
          </button>
          {isOpening && <Spinner className="mx-2 size-4 shrink-0 text-muted-foreground" />}
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button
                variant="ghost"
                size="icon-sm"
                aria-label={`${studyQuizTitle(quiz)} ${tCommon('more')}`}
              >
                <Ellipsis aria-hidden />
              </Button>
            </DropdownMenuTrigger>
            <DropdownMenuContent align="end">
              {actions.map(({ key, text, Icon, variant, run }) => (
                <DropdownMenuItem key={key} variant={variant} onSelect={run}>
                  <Icon aria-hidden />
                  {text}
                </DropdownMenuItem>
              ))}
            </DropdownMenuContent>
          </DropdownMenu>
        </div>
      </ContextMenuTrigger>
      <ContextMenuContent>
        {actions.map(({ key, text, Icon, variant, run }) => (
          <ContextMenuItem key={key} variant={variant} onSelect={run}>
            <Icon aria-hidden />
            {text}
          </ContextMenuItem>
        ))}
      </ContextMenuContent>
    </ContextMenu>
  );
}

/** Asks for more whenever it comes into view. */
function ListEnd({ onReached }: { onReached: () => void }) {
  // The parent gives this element the number of quizzes as its key, so a page that lengthens the
  // list, say from 20 to 40, mounts a new one with a new observer. An observer reports when it
  // starts to observe, so if the end is still in view the next page is asked for at once. Without
  // the key, an end that never left the view would not report again.
  const element = useRef<HTMLDivElement>(null);
  // Calls the onReached of the latest render, though the effect below runs only on mounting. A
  // plain closure would keep asking with the quizzes of the first render.
  const reach = useEffectEvent(onReached);
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) reach();
    });
    observer.observe(element.current as HTMLDivElement);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={element} className="grid h-10 place-content-center">
      <Spinner className="size-4 text-muted-foreground" />
    </div>
  );
}

function RenameDialog({
  quiz,
  onClose,
  onRename,
}: {
  /**
   * Undefined keeps the dialog closed.
   */
  quiz: StudyQuizSummary | undefined;
  onClose: () => void;
  onRename: (text: string) => void;
}) {
  const { t } = useTranslation('study');
  const { t: tSidebar } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  // Closing first does not lose the quiz: the parent's onRename is a closure from the current
  // render, in which renaming is still set. The state update takes effect only with a later
  // render, so the form can still be read as well. The dialog does not wait for the service; a
  // failure appears above the list.
  const save = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    onClose();
    onRename(String(new FormData(event.currentTarget).get('title') ?? ''));
  };
  // The field starts from the stored title, not from studyQuizTitle. A quiz without a title shows
  // its first stem in the list but an empty field here. The field is uncontrolled: what was typed
  // is read from the form on saving.
  return (
    <Dialog open={quiz !== undefined} onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-w-[400px]" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{tSidebar('rename')}</DialogTitle>
        </DialogHeader>
        <form className="flex flex-col gap-4" onSubmit={save}>
          <TextField
            name="title"
            defaultValue={quiz?.title ?? ''}
            maxLength={TITLE_LIMIT}
            placeholder={t('list.renamePlaceholder')}
            aria-label={t('list.renamePlaceholder')}
          />
          <DialogFooter>
            <Button variant="outline" onClick={onClose}>
              {tCommon('cancel')}
            </Button>
            <Button type="submit">{tCommon('save')}</Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
