/*
 * Shows a condition as a sentence on a chip and edits its value, test and words in a popover. A
 * picked value or test is reported at once, while typed words stay in an uncontrolled field until
 * a pick, an added condition or the closing collects them. Those paths share one helper that
 * merges the words into the condition; removing skips it. The parent owns both the condition and
 * the open state, so nothing changes here until it acts on the callbacks.
 */
import { Plus } from 'lucide-react';
import { type ReactNode, useId, useRef } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger } from '#renderer/kit/select.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import type { ProgramCondition } from '#shared/automations/program.ts';
import { blankHint, conditionUnfilled } from '../flow-checks.ts';
import type { ValueLabel } from '../sentence/value-names.ts';
import { CHIP, CHIP_BUTTON } from './chip.ts';
import { type Choice, withCurrent } from './choices.ts';
import { conditionSentence, testsFor, wordsForEditing, wordsFromEditing } from './conditions.ts';

/** One condition, as a short sentence that opens for changing. */
export function ConditionChip({
  condition,
  valueLabel,
  choices,
  open,
  onOpenChange,
  onChange,
  onAdd,
  onRemove,
}: {
  condition: ProgramCondition;
  valueLabel: ValueLabel;
  choices: readonly Choice[];
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onChange: (condition: ProgramCondition) => void;
  /** Wants another one after this, which comes with the words typed so far. */
  onAdd: (condition: ProgramCondition) => void;
  /**
   * Without it there is no remove button.
   */
  onRemove?: (() => void) | undefined;
}) {
  const t = useTextLookup('common');
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const { value, test } = condition;
  // The stored text in the form the field shows. It is also what typed words are compared with, to
  // tell whether they changed.
  const text = wordsForEditing(condition.text ?? '', valueLabel);
  // With choices a and b and a current value x, this offers x, a, b. The added x has no kind, so
  // it gets the tests for a value without one.
  const offered = withCurrent(choices, value, valueLabel(value));
  const current = offered.find((choice) => choice.value === value);
  const suited = testsFor(current?.kind);
  // A test that doesn't suit the value's kind is still listed while it is in use, or the select
  // would have no item for it.
  const tests = suited.includes(test) ? suited : [test, ...suited];
  const hint = blankHint(test);

  /** The field is only there while the test takes words. */
  const typed = (): ProgramCondition => {
    // Without a field the stored words stand in, and the condition comes back as it was.
    const words = field.current?.value.trim() ?? text;
    // Returns the very same object when nothing was typed; close() compares by identity to decide
    // whether there is something to report.
    if (words === text) return condition;
    return { ...condition, text: wordsFromEditing(words, condition.text ?? '', valueLabel) };
  };
  const close = () => {
    const changed = typed();
    // Opening and closing a chip without an edit mustn't count as a change to the program.
    if (changed !== condition) onChange(changed);
    onOpenChange(false);
  };
  const pickValue = (picked: string) => {
    const suitable = testsFor(offered.find((choice) => choice.value === picked)?.kind);
    // Built on typed(), since the words in the field aren't in the condition yet and would be
    // missing from the update. The test survives if it suits the new value's kind; otherwise the
    // first suitable one replaces it.
    onChange({ ...typed(), value: picked, test: suitable.includes(test) ? test : suitable[0] });
  };
  const pickTest = (picked: string) => {
    // The words are taken out and put back only for a test that asks for them, so switching to one
    // that doesn't leaves no stale text in the program.
    const { text: words, ...rest } = typed();
    // The select hands back a plain string, but its items come from the tests above, so the cast
    // holds.
    const next = { ...rest, test: picked as ProgramCondition['test'] };
    onChange(blankHint(next.test) && words !== undefined ? { ...next, text: words } : next);
  };

  // When the popover asks to close, this goes through close(), so the words typed so far are
  // reported first.
  return (
    <Popover open={open} onOpenChange={(isOpen) => (isOpen ? onOpenChange(true) : close())}>
      <PopoverTrigger
        className={cn(CHIP, CHIP_BUTTON, conditionUnfilled(condition) && 'text-muted-foreground')}
      >
        <span className="truncate">{conditionSentence(condition, valueLabel, t)}</span>
      </PopoverTrigger>
      <PopoverContent
        align="start"
        className="flex flex-col gap-3 p-3 text-sm"
        onOpenAutoFocus={(event) => {
          // Words are what a new condition lacks.
          if (!field.current) return;
          // Stops the popover from placing the focus itself. Where the test takes no words there
          // is no field, and its own choice stands.
          event.preventDefault();
          field.current.focus();
        }}
        onEscapeKeyDown={(event) => {
          // During composition Escape belongs to the input method; without this it would close the
          // popover as well.
          if (isComposing(event)) event.preventDefault();
        }}
      >
        <Row id={`${id}-value`} label={t('automationFlowConditionValue')}>
          <Select value={value} onValueChange={pickValue}>
            <SelectTrigger aria-labelledby={`${id}-value`} className="h-8 w-full px-2.5" />
            <SelectContent className="max-w-80">
              {offered.map((choice) => (
                <SelectItem key={choice.value} value={choice.value}>
                  {choice.label}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </Row>
        <Row id={`${id}-test`} label={t('automationFlowConditionTest')}>
          <Select value={test} onValueChange={pickTest}>
            <SelectTrigger aria-labelledby={`${id}-test`} className="h-8 w-full px-2.5" />
            <SelectContent>
              {tests.map((one) => (
                <SelectItem key={one} value={one}>
                  {t(`automationFlowTest_${one}`)}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </Row>
        {hint && (
          <TextField
            ref={field}
            defaultValue={text}
            placeholder={t(hint)}
            aria-label={t(hint)}
            className="h-8 px-2.5"
            onKeyDown={(event) => {
              // Enter may only be confirming composed text, as when typing Japanese, and must not
              // end the editing then.
              if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return;
              event.preventDefault();
              close();
            }}
          />
        )}
        <div className="flex justify-between gap-2">
          <Button variant="ghost" className="h-7 gap-1 px-2 text-xs" onClick={() => onAdd(typed())}>
            <Plus aria-hidden className="size-3.5" />
            {t('automationFlowAddCondition')}
          </Button>
          {onRemove && (
            <Button
              variant="ghost"
              className="h-7 px-2 text-muted-foreground text-xs"
              onClick={() => {
                // Calls the parent directly rather than close(), which would first report typed
                // words for a condition that is about to go.
                onOpenChange(false);
                onRemove();
              }}
            >
              {t('automationFlowRemoveCondition')}
            </Button>
          )}
        </div>
      </PopoverContent>
    </Popover>
  );
}

/**
 * The id sits on the label's text, so that the select beside it can take its accessible name from
 * there.
 */
function Row({ id, label, children }: { id: string; label: string; children: ReactNode }) {
  return (
    <div className="grid grid-cols-[4rem_1fr] items-center gap-2">
      <span id={id} className="truncate text-muted-foreground text-xs">
        {label}
      </span>
      {children}
    </div>
  );
}
