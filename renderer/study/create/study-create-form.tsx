/*
 * Collects the settings of a quiz, starts its generation in a store that outlives the component,
 * and hands what comes back to the owner through `onGenerated`. `useQuizOptions` holds the choices
 * and `QuizOptions` draws them; `create` turns them into one request under a key made from account
 * and scope. The store's entry for that key then drives the button, the progress line and
 * `useOutcome`, which delivers seeds and shows errors. An entry that has ended is removed when it
 * is taken, so a remount doesn't deliver it a second time.
 */
import { AudioLines, CircleAlert } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { AUTO_MODEL_ID, VESK_MODEL_ID } from '#shared/models/model-catalog.ts';
import { studyGenerationErrorMessage } from '#shared/study/study-errors.ts';
import { focusPresetValue, type StudyFocus } from '#shared/study/study-focus.ts';
import {
  STUDY_DIFFICULTIES,
  STUDY_QUESTION_KINDS,
  type StudyDifficulty,
  type StudyQuestionKind,
} from '#shared/study/study-records.ts';
import { studyKindLabel } from '#shared/study/study-texts.ts';
import { StudyGeneratingStatus } from '../generation/generating-status.tsx';
import {
  clearStudyGeneration,
  type StudyGenerationStart,
  startStudyGeneration,
  studyGenerationKey,
  studyGenerationSeed,
  useStudyGeneration,
} from '../generation/generation-store.ts';
import type { StudySessionSeed } from '../session/session-seed.ts';
import { useStudyAccess } from '../study-access.ts';
import { readStoredQuizLanguage, resolveStudyQuizLanguage, storeQuizLanguage } from './quiz-languages.ts';
import { StudyFocusField } from './study-focus-field.tsx';
import { StudyLanguagePicker } from './study-language-picker.tsx';
import { StudyOptionChip } from './study-option-chip.tsx';

/**
 * The first one is what the form starts with.
 */
const QUESTION_COUNTS = [5, 10, 20];
/** In a panel beside slides there is little room for words. */
const NARROW_TABS = '@max-md:[&_button]:px-1 @max-md:[&_button]:text-xs';
/** Beside a note's slides they have two lines. */
const NARROW_COUNTS =
  '@max-xs:h-11 @max-xs:text-center @max-xs:leading-tight @max-xs:[&_button]:px-0 @max-xs:[&_button_span]:whitespace-normal';
/**
 * The order is that of the chips; the starting choice is the second, set in `useQuizOptions`.
 */
const MODELS = [
  { id: AUTO_MODEL_ID, name: 'Auto' },
  { id: VESK_MODEL_ID, name: 'Vesk' },
];

interface StudyCreateFormProps {
  /** In the order in which they were chosen. */
  noteIds: readonly string[];
  /** Tells the quizzes of this place from those made elsewhere. */
  scopeKey: string;
  /**
   * Goes into the analytics event of the request and has no effect on the quiz.
   */
  entry: StudyGenerationStart['entry'];
  accountId: AccountId;
  /** Of the quiz that is being answered: another one waits until that is closed. */
  openAttemptId?: string | undefined;
  /** Also with each further question of a quiz that is being written. */
  onGenerated: (seed: StudySessionSeed) => void;
  /**
   * Called instead of a start when `noteIds` is empty; without it the press does nothing.
   */
  onNeedNotes?: () => void;
  className?: string;
  header?: ReactNode;
}

/** How a quiz is to be, and the button that has it made. */
export function StudyCreateForm({
  noteIds,
  scopeKey,
  entry,
  accountId,
  openAttemptId,
  onGenerated,
  onNeedNotes,
  className,
  header,
}: StudyCreateFormProps) {
  const { t } = useTranslation('study');
  const { t: tModal } = useTranslation('modal');
  const lookUp = useTextLookup('study');
  const { busyNoteIds } = useStudyAccess();
  const api = useAccountDataApi(accountId).study;
  const options = useQuizOptions();
  // Two forms with the same account and scope read the same entry, so both show the one running
  // quiz.
  const key = studyGenerationKey(accountId, scopeKey);
  const generation = useStudyGeneration(key);
  const error = useOutcome(key, openAttemptId, onGenerated);
  const isRunning = generation?.state === 'running';
  // One busy note among several is enough to dim the options and block the start.
  const isBusy = noteIds.some((id) => busyNoteIds.has(id));

  // Repeats the conditions under which the button is hidden or disabled, because the keyboard
  // shortcut comes here without the button.
  const create = () => {
    if (isRunning || isBusy) return;
    if (noteIds.length === 0) {
      onNeedNotes?.();
      return;
    }
    // `useOutcome` sets its text on a failure but doesn't reset it on a new start, so the old
    // error would stay beside the new progress.
    error.clear();
    // Not awaited: the outcome arrives through the store, and the form may be gone by then.
    void startStudyGeneration(key, {
      api,
      accountId,
      entry,
      focusPreset: focusPresetValue(options.focus.text, lookUp),
      input: { noteIds: [...noteIds], untitledTitle: tModal('titleDefault'), settings: options.settings() },
    });
  };
  // Ctrl+Enter or Cmd+Enter bubbles up from the fields to the wrapping div. A plain Enter passes
  // untouched, so the focus text can take a new line.
  const createByKeys = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    create();
  };

  // `inert` keeps the options out of reach of pointer and keyboard while a quiz is made or a note
  // is busy; the dimming comes with busy notes alone.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys work in each of its fields
    <div
      className={cn('mx-auto flex w-full max-w-[640px] flex-col gap-6', className)}
      onKeyDown={createByKeys}
    >
      {header}
      {isBusy && (
        <p className="flex items-center gap-2 text-muted-foreground text-sm">
          <AudioLines className="size-4 shrink-0" aria-hidden />
          {t('create.busyNotice')}
        </p>
      )}
      <div inert={isRunning || isBusy} className={cn('flex flex-col gap-6', isBusy && 'opacity-50')}>
        <QuizOptions options={options} />
      </div>
      <div className="flex flex-col gap-2">
        {error.text && (
          <p role="alert" className="flex items-center gap-2 text-destructive text-sm">
            <CircleAlert className="size-4 shrink-0" aria-hidden />
            {error.text}
          </p>
        )}
        {isRunning ? (
          <StudyGeneratingStatus progress={generation.progress} />
        ) : (
          <Button size="lg" className="w-full" disabled={isBusy} onClick={create}>
            {t('create.button')}
          </Button>
        )}
      </div>
    </div>
  );
}

/** Takes what came of the key's last quiz, also of one that was begun before this form was there. */
function useOutcome(
  key: string,
  openAttemptId: string | undefined,
  onGenerated: (seed: StudySessionSeed) => void,
) {
  const lookUp = useTextLookup('study');
  const generation = useStudyGeneration(key);
  const { openLogin } = useStudyAccess();
  const [text, setText] = useState<string>();
  // An effect event sees the newest `onGenerated` and `lookUp` without making them reasons to run
  // again, so a new callback from the owner doesn't deliver the same seed twice.
  const take = useEffectEvent(() => {
    if (!generation) return;
    const seed = studyGenerationSeed(generation, lookUp);
    // While another attempt is open, the seed is held back and its entry stays in the store; when
    // `openAttemptId` changes, the effect tries again. A seed of the open attempt itself passes,
    // which is how further questions reach it.
    if (seed && openAttemptId !== undefined && openAttemptId !== seed.attempt.id) return;
    // The seed was read above, so it can still be handed over after the entry is gone. Clearing
    // tells the listeners, and the next run finds no entry and returns.
    if (generation.state !== 'running') clearStudyGeneration(key);
    if (seed) onGenerated(seed);
    // A failure after the first question sets no error text: what was written went out as a seed,
    // or the user had closed that quiz.
    if (generation.state !== 'failed' || generation.live) return;
    const { kind } = generation.error;
    if (kind === 'login_required') openLogin();
    setText(studyGenerationErrorMessage(lookUp, kind));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each state of it is taken once
  useEffect(() => take(), [generation, openAttemptId]);
  return { text, clear: () => setText(undefined) };
}

function useQuizOptions() {
  const { i18n } = useTranslation('study');
  const [kinds, setKinds] = useState<readonly StudyQuestionKind[]>(['multiple_choice']);
  const [count, setCount] = useState(QUESTION_COUNTS[0] ?? 5);
  const [difficulty, setDifficulty] = useState<StudyDifficulty>('medium');
  const [model, setModel] = useState(VESK_MODEL_ID);
  const [focus, setFocus] = useState<StudyFocus>({ text: '' });
  // Read once for each mount; a later change of the interface language leaves the choice as it is.
  const [language, setLanguage] = useState(
    () => resolveStudyQuizLanguage(readStoredQuizLanguage(), i18n.language).name,
  );
  return {
    kinds,
    /** One always stays. */
    toggleKind(kind: StudyQuestionKind): void {
      // With `multiple_choice` alone, a tap on it changes nothing and a tap on another kind
      // appends that one; from two on, a tap on a chosen kind takes it out.
      if (!kinds.includes(kind)) setKinds([...kinds, kind]);
      else if (kinds.length > 1) setKinds(kinds.filter((one) => one !== kind));
    },
    ...{ count, setCount, difficulty, setDifficulty, model, setModel, focus, setFocus, language },
    // Inside the body, `setLanguage` is still the setter from `useState`, so the method doesn't
    // call itself. The choice is stored right away, even if no quiz is made.
    setLanguage(name: string): void {
      setLanguage(name);
      storeQuizLanguage(name);
    },
    // Put together when the quiz is started. Filtering `STUDY_QUESTION_KINDS` gives the kinds in
    // that list's order, not in the order of the taps.
    settings: () => ({
      kinds: STUDY_QUESTION_KINDS.filter((kind) => kinds.includes(kind)),
      ...{ count, difficulty, model, language },
      focus: focus.text.trim(),
    }),
  };
}

/**
 * The count tabs use string keys, so 10 goes out as '10' and comes back through `Number`. The cast
 * of the difficulty holds because its tabs are built from `STUDY_DIFFICULTIES`.
 */
function QuizOptions({ options }: { options: ReturnType<typeof useQuizOptions> }) {
  const { t } = useTranslation('study');
  const lookUp = useTextLookup('study');
  return (
    <>
      <Option title={t('create.kinds')}>
        <div className="flex flex-wrap gap-2">
          {STUDY_QUESTION_KINDS.map((kind) => (
            <StudyOptionChip
              key={kind}
              label={studyKindLabel(lookUp, kind)}
              selected={options.kinds.includes(kind)}
              onClick={() => options.toggleKind(kind)}
            />
          ))}
        </div>
      </Option>
      <Option title={t('create.count')}>
        <TabSwitcher
          fullWidth
          className={cn(NARROW_TABS, NARROW_COUNTS)}
          tabs={QUESTION_COUNTS.map((count) => ({
            key: String(count),
            label: t('questionCount', { count }),
          }))}
          activeTab={String(options.count)}
          onTabChange={(key) => options.setCount(Number(key))}
        />
      </Option>
      <Option title={t('create.difficulty')}>
        <TabSwitcher
          fullWidth
          className={NARROW_TABS}
          tabs={STUDY_DIFFICULTIES.map((key) => ({ key, label: t(`difficulty.${key}`) }))}
          activeTab={options.difficulty}
          onTabChange={(key) => options.setDifficulty(key as StudyDifficulty)}
        />
      </Option>
      <Option title={t('create.model')}>
        <div className="flex gap-2">
          {MODELS.map(({ id, name }) => (
            <StudyOptionChip
              key={id}
              label={name}
              selected={options.model === id}
              onClick={() => options.setModel(id)}
            />
          ))}
        </div>
      </Option>
      <StudyLanguagePicker value={options.language} onChange={options.setLanguage} />
      <Option title={t('create.focus')}>
        <StudyFocusField focus={options.focus} onChange={options.setFocus} />
      </Option>
    </>
  );
}

function Option({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-2 font-medium text-sm">{title}</h3>
      {children}
    </section>
  );
}
