/*
 * Shows a question with a few answers as buttons, and on request a searchable list of them all.
 * Both draw from the same ordered options, with the recommended one first, and both report a pick
 * through onPick. Where onAnswer is given, the list also takes words that match no option. Nothing
 * picked is remembered here: the caller says through its props what is picked or answered.
 */
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MessageResponse } from '#renderer/chat/markdown/message-response.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { TextField } from '#renderer/kit/text-field.tsx';

/**
 * The key tells options apart, in React's lists as well as against recommended and picked, so it
 * has to be unique within a question. The label is what is shown and searched.
 */
export interface QuestionOption {
  key: string;
  label: string;
}

interface QuestionChipsProps<Option extends QuestionOption> {
  question: string;
  options: readonly Option[];
  /** The key of the one that stands first. */
  recommended: string | undefined;
  /** The key of the one that was picked, where one can pick again. */
  picked?: string | undefined;
  /**
   * Leaves only the question, dimmed, without anything to press.
   */
  isAnswered?: boolean;
  isDisabled: boolean;
  onPick: (option: Option) => void;
  /** Takes the recommended answer, here and from then on. */
  onPickAll?: (option: Option) => void;
  /** Takes an answer in the user's own words. */
  onAnswer?: (text: string) => void;
}

/** More than these are found in a list. */
const BUTTONS = 4;

/** One question, with its answers to press. */
export function QuestionChips<Option extends QuestionOption>({
  question,
  options,
  recommended,
  picked,
  isAnswered = false,
  isDisabled,
  onPick,
  onPickAll,
  onAnswer,
}: QuestionChipsProps<Option>) {
  const { t } = useTranslation('common');
  // Nothing sets it back to false, so the list stays open for as long as the component is mounted.
  const [showsAll, setShowsAll] = useState(false);
  // Sorts a copy, as the options belong to the caller. The sort is stable: keys 0, 1, 2 with 2
  // recommended become 2, 0, 1, and without a recommended one the order stays as given.
  const ordered = options.toSorted(
    (one, other) => Number(other.key === recommended) - Number(one.key === recommended),
  );
  // The recommended option or, where none is, the first one given. With no options it is
  // undefined, which hides the button that goes with the recommendation.
  const [first] = ordered;
  const text = <MessageResponse className="text-sm">{question}</MessageResponse>;
  if (isAnswered) return <div className="text-muted-foreground">{text}</div>;
  // An earlier pick takes the filled look from the recommended option, which still keeps its mark.
  const strongest = picked ?? recommended;
  const mark = ({ key }: Option) => key === recommended && <RecommendedMark />;
  // Six options give four buttons and one that opens all 6. Three options give no such button,
  // unless own words are accepted: then it offers to find another answer.
  return (
    <div className="flex flex-col gap-2">
      {text}
      <div className="flex flex-wrap gap-1.5">
        {ordered.slice(0, BUTTONS).map((option) => (
          <Button
            key={option.key}
            size="sm"
            variant={option.key === strongest ? 'default' : 'outline'}
            disabled={isDisabled}
            className="max-w-full"
            title={option.label}
            onClick={() => onPick(option)}
          >
            <span className="truncate">{option.label}</span>
            {mark(option)}
          </Button>
        ))}
        {!showsAll && (options.length > BUTTONS || onAnswer) && (
          <Button size="sm" variant="outline" disabled={isDisabled} onClick={() => setShowsAll(true)}>
            {options.length > BUTTONS
              ? t('automationBuilderShowAll', { count: options.length })
              : t('automationBuilderFindOther')}
          </Button>
        )}
        {onPickAll && first && (
          <Button size="sm" variant="ghost" disabled={isDisabled} onClick={() => onPickAll(first)}>
            {t('automationBuilderGoRecommended')}
          </Button>
        )}
      </div>
      {showsAll && (
        <AllAnswers
          options={ordered}
          isDisabled={isDisabled}
          mark={mark}
          onPick={onPick}
          {...(onAnswer && { onAnswer })}
        />
      )}
    </div>
  );
}

function RecommendedMark() {
  const { t } = useTranslation('common');
  return <span className="shrink-0 text-xs opacity-70">{t('automationBuilderRecommended')}</span>;
}

/** A list to search; what isn't in it can be said all the same. */
function AllAnswers<Option extends QuestionOption>({
  options,
  isDisabled,
  mark,
  onPick,
  onAnswer,
}: Pick<QuestionChipsProps<Option>, 'options' | 'isDisabled' | 'onPick' | 'onAnswer'> & {
  /**
   * Comes from the caller, so that the list marks the recommended option just as the buttons do.
   */
  mark: (option: Option) => ReactNode;
}) {
  const { t } = useTranslation('common');
  const [search, setSearch] = useState('');
  const listId = useId();
  const list = useRef<HTMLDivElement>(null);
  // The list opens below the buttons and may be out of view. It is scrolled to once, on mount, and
  // no further than needed.
  useEffect(() => {
    list.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, []);
  const query = search.trim();
  // An empty search is part of every label, so the whole list shows until something is typed.
  // Upper and lower case make no difference.
  const found = options.filter(({ label }) => label.toLowerCase().includes(query.toLowerCase()));
  const [only] = found;
  const row =
    'flex w-full items-center gap-2 rounded-sm px-2 py-1.5 text-left text-sm outline-none enabled:hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring disabled:opacity-50';
  return (
    <div ref={list} className="flex flex-col gap-1 rounded-lg border bg-card p-1.5">
      <TextField
        autoFocus
        value={search}
        disabled={isDisabled}
        placeholder={t('automationBuilderFindPlaceholder')}
        aria-label={t('automationBuilderFindPlaceholder')}
        aria-controls={listId}
        onChange={({ target }) => setSearch(target.value)}
        onKeyDown={(event) => {
          // An Enter that ends the composing of a character, as in Japanese input, must not pick
          // an answer.
          if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return;
          event.preventDefault();
          // Enter acts only where its meaning is clear. With Ann, Anna and Bea, "be" picks Bea,
          // "ann" finds two and does nothing, and "Carl" finds none and is handed on as the user's
          // own words.
          if (only && found.length === 1) onPick(only);
          else if (found.length === 0 && query) onAnswer?.(query);
        }}
      />
      <ul id={listId} className="max-h-56 overflow-y-auto">
        {found.map((option) => (
          <li key={option.key}>
            <button type="button" disabled={isDisabled} className={row} onClick={() => onPick(option)}>
              <span className="min-w-0 truncate">{option.label}</span>
              {mark(option)}
            </button>
          </li>
        ))}
      </ul>
      {onAnswer &&
        (query ? (
          <button
            type="button"
            disabled={isDisabled}
            className={cn(row, 'font-medium')}
            onClick={() => onAnswer(query)}
          >
            <span className="truncate">{t('automationBuilderLookFor', { query })}</span>
          </button>
        ) : (
          <p className="px-2 py-1 text-muted-foreground text-xs">{t('automationBuilderNotListed')}</p>
        ))}
    </div>
  );
}
