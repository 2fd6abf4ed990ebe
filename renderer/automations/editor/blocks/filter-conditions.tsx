import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { FilterStep } from '#shared/automations/program.ts';
import { referencesIn } from '#shared/automations/references.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { ConditionEditor } from '../chips/condition-editor.tsx';
import { whenSentence } from '../chips/conditions.ts';
import { useFlow } from '../flow.ts';
import { chipName, type ResultNames } from '../sentence/value-names.ts';

/** Names what a condition tests. */
export const valueLabel = (names: ResultNames, t: TextLookup) => (value: string) =>
  chipName(referencesIn(value)[0] ?? '', names, t) || value;

export function FilterConditions({ step }: { step: FilterStep }) {
  const t = useTextLookup('common');
  const { editable, names, valuesFor, update } = useFlow();
  const labelOf = valueLabel(names, t);
  if (!editable) return <span>{whenSentence(step.when, labelOf, t)}</span>;
  return (
    <ConditionEditor
      when={step.when}
      valueLabel={labelOf}
      choices={valuesFor(step.id)}
      onChange={(when) => update({ ...step, when, label: whenSentence(when, labelOf, t) })}
    />
  );
}
