/*
 * Shows words in a chip that opens a popover with a text area for rewriting them. The field keeps
 * its own text while typing, and `keep` reads it through the ref when the popover closes or on
 * Ctrl or Cmd with Enter. Escape closes without `keep`, so the typed words are dropped.
 */
import { useId, useRef, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { TextArea } from '#renderer/kit/text-field.tsx';
import { focusAtEnd } from '../focus-at-end.ts';
import { CHIP, CHIP_BUTTON } from './chip.ts';

/** Words of a step's own, which open for rewriting. Without `onChange` they are only read. */
export function WordsChip({
  shown,
  text,
  hint,
  className,
  onChange,
}: {
  /**
   * Stands on the chip and may differ from `text`, which is what the field opens with.
   */
  shown: string;
  text: string;
  hint: string;
  className?: string;
  onChange?: (text: string) => void;
}) {
  const [isOpen, setIsOpen] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const hintId = useId();
  const words = <span className="truncate">{shown}</span>;
  // Stands below the hooks because React needs the same hooks to run at every drawing.
  if (!onChange) return <span className={cn(CHIP, className)}>{words}</span>;

  // Blank or unchanged words are not reported, so clearing the field leaves the old text in place.
  // What is reported keeps its outer spaces.
  const keep = () => {
    const typed = field.current?.value ?? '';
    if (typed.trim() !== '' && typed !== text) onChange(typed);
  };
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        if (!open) keep();
        setIsOpen(open);
      }}
    >
      <PopoverTrigger className={cn(CHIP, CHIP_BUTTON, className)}>{words}</PopoverTrigger>
      <PopoverContent
        className="w-80 p-2"
        onOpenAutoFocus={(event) => {
          // Stops the popover from placing the focus itself, so that the caret ends up behind the
          // last character.
          event.preventDefault();
          focusAtEnd(field.current);
        }}
        onEscapeKeyDown={(event) => {
          // The key drops the words by closing without the way that keeps them, and a syllable alone when one is open.
          event.preventDefault();
          if (!isComposing(event)) setIsOpen(false);
        }}
      >
        <TextArea
          ref={field}
          rows={4}
          defaultValue={text}
          aria-labelledby={hintId}
          className="select-text"
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
            // While a syllable is being composed, Enter belongs to the input method.
            if (isComposing(event.nativeEvent)) return;
            event.preventDefault();
            // Has to be called here, as closing through the state alone doesn't pass through
            // `onOpenChange`.
            keep();
            setIsOpen(false);
          }}
        />
        <p id={hintId} className="px-1 pt-1.5 text-muted-foreground text-xs">
          {hint}
        </p>
      </PopoverContent>
    </Popover>
  );
}
