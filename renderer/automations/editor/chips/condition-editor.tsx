/*
 * Draws a filter's conditions as a row of chips, with a button between neighbours that switches
 * the joining word. The filter belongs to the parent: an edit builds a new list from the current
 * props and hands it up through `write`. The only state here is the index of the open chip, with
 * -1 for none.
 */
import { Fragment, useState } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { conditionsOf, type FilterStep, type ProgramCondition } from '#shared/automations/program.ts';
import { conditionUnfilled } from '../flow-checks.ts';
import type { ValueLabel } from '../sentence/value-names.ts';
import { CHIP_BUTTON } from './chip.ts';
import type { Choice } from './choices.ts';
import { ConditionChip } from './condition-chip.tsx';
import { joinOf } from './conditions.ts';

/**
 * Its blank words make `conditionUnfilled` true, so a filter with this condition counts as
 * unfinished until words are typed.
 */
const NEW_CONDITION: ProgramCondition = { value: '{{note.title}}', test: 'contains', text: '' };

/** All conditions of a filter, one after another. */
export function ConditionEditor({
  when,
  valueLabel,
  choices,
  onChange,
}: {
  when: FilterStep['when'];
  valueLabel: ValueLabel;
  choices: readonly Choice[];
  onChange: (when: FilterStep['when']) => void;
}) {
  const t = useTextLookup('common');
  const conditions = conditionsOf(when);
  const join = joinOf(when);
  // One that was just added asks for its words at once.
  const [openIndex, setOpenIndex] = useState(() => conditions.findIndex(conditionUnfilled));

  // A single condition is handed up bare, without a join. Taking one of two conditions joined by
  // 'any' away therefore drops the 'any', and `joinOf` starts again from 'all' when another is
  // added.
  const write = (next: readonly ProgramCondition[], nextJoin = join) => {
    const [only] = next;
    onChange(only && next.length === 1 ? only : { join: nextJoin, conditions: next });
  };
  return (
    // The chips wrap with the words that stand beside them.
    <div className="contents">
      {conditions.map((condition, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: conditions have nothing else to go by
        <Fragment key={index}>
          {index > 0 && (
            <button
              type="button"
              aria-label={t('automationFlowJoin')}
              className={cn('rounded-sm px-1 text-muted-foreground text-xs leading-6', CHIP_BUTTON)}
              onClick={() => write(conditions, join === 'all' ? 'any' : 'all')}
            >
              {t(`automationFlowJoinWord_${join}`)}
            </button>
          )}
          <ConditionChip
            condition={condition}
            valueLabel={valueLabel}
            choices={choices}
            open={openIndex === index}
            onOpenChange={(isOpen) =>
              setOpenIndex((current) => (isOpen ? index : current === index ? -1 : current))
            }
            onChange={(changed) => write(conditions.with(index, changed))}
            onAdd={(changed) => {
              // The changed condition and the new one go up in one write. Two writes would both
              // start from the same old list, and the second would undo the first.
              write([...conditions.with(index, changed), NEW_CONDITION]);
              // This is still the old length, which is the new condition's index: with two chips
              // at 0 and 1, the added one opens at 2.
              setOpenIndex(conditions.length);
            }}
            onRemove={conditions.length > 1 ? () => write(conditions.toSpliced(index, 1)) : undefined}
          />
        </Fragment>
      ))}
    </div>
  );
}
