/*
 * Draws a find bar with a query field, a count of matches, buttons to step through them and, if
 * replace is given, a second row for replacing. It neither searches nor holds any text: values
 * come in as props, and typing, stepping and closing go out through callbacks. What it does look
 * after is the focus, which it takes when mounted, moves to the replacement field when that row
 * opens, and gives back when unmounted. Keys in the fields go through onKey; Escape on the buttons
 * is caught by the element around them.
 */
import { ChevronDown, ChevronUp, Replace, X } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { isFocusFree } from '#renderer/kit/return-focus.ts';
import { ToolButton } from '#renderer/kit/tool-button.tsx';

export interface ReplaceState {
  isOpen: boolean;
  toggle(): void;
  value: string;
  setValue(text: string): void;
  replaceAll(): void;
  /**
   * While this is true, neither Enter nor the button can start another replacement.
   */
  isReplacing: boolean;
}

const FIELD = 'h-7 min-w-0 flex-1 bg-transparent text-[13px] outline-none placeholder:text-muted-foreground';

function BarButton(props: Omit<ComponentProps<typeof ToolButton>, 'className'>) {
  return <ToolButton {...props} className="size-6 text-inherit disabled:opacity-40 aria-pressed:bg-accent" />;
}

/** The find bar of transcripts, and of notes too. */
export function TranscriptSearchBar({
  query,
  onQueryChange,
  totalMatchCount,
  currentMatchIndex,
  onNext,
  onPrev,
  onClose,
  replace,
  placeholder,
  className,
}: {
  query: string;
  onQueryChange: (text: string) => void;
  totalMatchCount: number;
  /**
   * Counts from 0, while the user's count starts at 1: index 2 of 7 matches is shown as 3 and 7.
   */
  currentMatchIndex: number;
  onNext: () => void;
  onPrev: () => void;
  onClose: () => void;
  replace?: ReplaceState;
  placeholder?: string;
  className?: string;
}) {
  const { t } = useTranslation('transcript');
  const queryField = useRef<HTMLInputElement>(null);
  const replacementField = useRef<HTMLInputElement>(null);
  const isReplaceOpen = replace?.isOpen ?? false;
  useEffect(() => {
    // Has to be read before the next line, which makes the query field the active element.
    const before = document.activeElement;
    queryField.current?.focus();
    return () => {
      // If the user has moved on to another element, the focus is left there. preventScroll keeps
      // the page where the search has led, instead of jumping back to the element that gets the
      // focus.
      if (isFocusFree() && before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, []);
  useEffect(() => {
    // Runs on mount too, after the effect above, so a bar that appears with the row already open
    // starts in the replacement field.
    if (isReplaceOpen) replacementField.current?.focus();
  }, [isReplaceOpen]);

  // Blanks are trimmed for this test only. A query of mere spaces is still passed on as typed, but
  // shows no count and can't be replaced.
  const hasQuery = query.trim() !== '';
  const hasMatches = totalMatchCount > 0;
  // Replacing a text with itself would change nothing, so equal values are refused. They are
  // compared exactly: "cat" to "Cat" is allowed, and so is an empty replacement.
  const canReplace =
    hasQuery && hasMatches && replace !== undefined && !replace.isReplacing && replace.value !== query;
  // Makes the key handler of a field: Escape closes the bar, Enter does what the field passes in,
  // and other keys return early, so that typing goes on as usual.
  const onKey = (onEnter: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
    // During composition with an input method, Enter and Escape belong to that method: an Enter
    // that accepts a Japanese word must not jump to the next match.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') onClose();
    else if (event.key === 'Enter') onEnter(event);
    else return;
    event.preventDefault();
    // Without this, Escape would bubble to the handler of the whole bar and call onClose a second
    // time.
    event.stopPropagation();
  };

  return (
    <search
      // From its buttons too; the fields know the key themselves.
      onKeyDown={(event) => {
        // Enter is left alone here, since on a focused button it presses that button.
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
        event.stopPropagation();
        onClose();
      }}
      className={cn(
        'flex w-80 flex-col gap-1 rounded-lg bg-popover p-1.5 text-popover-foreground shadow-overlay',
        className,
      )}
    >
      <div className="flex items-center gap-0.5">
        {replace && (
          <BarButton label={t('toggleReplace')} onClick={replace.toggle} aria-pressed={replace.isOpen}>
            <Replace className="size-4" aria-hidden />
          </BarButton>
        )}
        <input
          ref={queryField}
          value={query}
          placeholder={placeholder ?? t('searchPlaceholder')}
          aria-label={placeholder ?? t('searchPlaceholder')}
          onChange={(event) => onQueryChange(event.target.value)}
          onKeyDown={onKey((event) => (event.shiftKey ? onPrev() : onNext()))}
          className={cn(FIELD, 'px-1.5')}
        />
        {hasQuery && (
          <span aria-live="polite" className="shrink-0 px-1 text-muted-foreground text-xs tabular-nums">
            {hasMatches
              ? t('searchMatchCount', { current: currentMatchIndex + 1, total: totalMatchCount })
              : t('searchNoResults')}
          </span>
        )}
        <BarButton label={t('previousSearchMatch')} onClick={onPrev} disabled={!hasMatches}>
          <ChevronUp className="size-3.5" aria-hidden />
        </BarButton>
        <BarButton label={t('nextSearchMatch')} onClick={onNext} disabled={!hasMatches}>
          <ChevronDown className="size-3.5" aria-hidden />
        </BarButton>
        <BarButton label={t('closeSearch')} onClick={onClose}>
          <X className="size-3.5" aria-hidden />
        </BarButton>
      </div>
      {replace?.isOpen && (
        <div className="flex items-center gap-1 border-t pt-1">
          <input
            ref={replacementField}
            value={replace.value}
            placeholder={t('replacePlaceholder')}
            aria-label={t('replacePlaceholder')}
            onChange={(event) => replace.setValue(event.target.value)}
            onKeyDown={onKey(() => {
              // Enter gets here even while the button is disabled, so the condition is checked
              // again.
              if (canReplace) replace.replaceAll();
            })}
            className={cn(FIELD, 'px-1.5')}
          />
          <Button
            variant="secondary"
            size="sm"
            className="h-7 text-xs"
            disabled={!canReplace}
            onClick={replace.replaceAll}
          >
            {t('replaceAll')}
          </Button>
        </div>
      )}
    </search>
  );
}
