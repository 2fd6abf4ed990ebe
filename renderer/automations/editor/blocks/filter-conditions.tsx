/*
 * Shows what a filter step tests, as a plain sentence when the flow can't be edited and as an
 * editor otherwise.
 */
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { FilterStep } from '#shared/automations/program.ts';
import { ConditionEditor } from '../chips/condition-editor.tsx';
import { whenSentence } from '../chips/conditions.ts';
import { useFlow } from '../flow.ts';
import { valueLabel } from '../sentence/value-names.ts';

export function FilterConditions({ step }: { step: FilterStep }) {
  const t = useTextLookup('common');
  const { editable, names, valuesFor, update } = useFlow();
  const labelOf = valueLabel(names, t);
  if (!editable) return <span>{whenSentence(step.when, labelOf, t)}</span>;
  // The label is rebuilt from the new conditions within the same update, so that the step's stored
  // text doesn't lag behind them.
  return (
    <ConditionEditor
      when={step.when}
      valueLabel={labelOf}
      choices={valuesFor(step.id)}
      onChange={(when) => update({ ...step, when, label: whenSentence(when, labelOf, t) })}
    />
  );
}
