/*
 * Offers for editing what a step's sentence leaves out: the instruction of an AI step, or those
 * arguments of a tool step that no slot covers. The check whether anything is missing and the rows
 * themselves work from the same list of unsaid arguments, so both must be given the same words.
 * Changes go to the flow's update as a whole new step.
 */
import type { ReactNode } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import type { AiStep, ToolStep } from '#shared/automations/program.ts';
import { referencesIn } from '#shared/automations/references.ts';
import { PlaceChip } from '../chips/place-chip.tsx';
import { EditableText } from '../editable-text.tsx';
import { useFlow } from '../flow.ts';
import { unfilled } from '../flow-checks.ts';
import { placesFor } from '../place-lists.ts';
import { type StepWords, slotsOfWords } from '../sentence/sentence-words.ts';
import type { SentenceStep } from '../sentence/slots.ts';
import { useArgumentName } from '../sentence/step-sentence.tsx';
import { ValueView } from '../sentence/value-view.tsx';

/** The arguments that a sentence gives no way to change. */
function unsaidArguments(step: ToolStep, words: StepWords): string[] {
  // Only the first part of a slot's path counts, so a slot deep inside an argument marks the whole
  // argument as said. With arguments a and b and one slot at a, only b is left.
  const said = new Set(slotsOfWords(words).map(({ path }) => path[0]));
  return Object.keys(step.args).filter((argument) => !said.has(argument));
}

/** Whether something has to be filled in that the step's sentence doesn't offer. */
export function stepNeedsFilling(step: SentenceStep, words: StepWords): boolean {
  // An instruction made only of spaces counts as missing.
  if (step.kind === 'ai') return step.instruction.trim() === '';
  return unsaidArguments(step, words).some((argument) => unfilled(step.args[argument] ?? ''));
}

/** What a step still needs, under its sentence. */
export function StepDetails({ step, words }: { step: SentenceStep; words: StepWords }) {
  if (step.kind === 'ai') return <InstructionField step={step} />;
  return (
    <dl className="flex flex-col gap-1">
      {unsaidArguments(step, words).map((argument) => (
        <ArgumentRow key={argument} step={step} argument={argument} />
      ))}
    </dl>
  );
}

function InstructionField({ step }: { step: AiStep }) {
  const t = useTextLookup('common');
  const { update } = useFlow();
  const fields = Object.values(step.fields ?? {});
  return (
    <>
      <EditableText
        multiline
        value={step.instruction}
        placeholder={t('automationFlowInstructionHint')}
        className="w-full text-sm"
        onChange={(instruction) => update({ ...step, instruction })}
      />
      {fields.length > 0 && (
        <p className="text-muted-foreground text-xs">
          {t('automationBlockFields', { fields: fields.join(' · ') })}
        </p>
      )}
    </>
  );
}

function ArgumentRow({ step, argument }: { step: ToolStep; argument: string }) {
  const name = useArgumentName(step, argument);
  return (
    <div className="grid grid-cols-[5rem_1fr] items-center gap-2 text-sm">
      <dt title={name} className="truncate text-muted-foreground text-xs">
        {name}
      </dt>
      <dd className="flex min-w-0">
        <ArgumentValue step={step} argument={argument} name={name} />
      </dd>
    </div>
  );
}

/**
 * Picks the way to show one argument, and the first match wins: a place chip, a fixed label, a
 * read-only value, and last a text field.
 */
function ArgumentValue({
  step,
  argument,
  name,
}: {
  step: ToolStep;
  argument: string;
  name: string;
}): ReactNode {
  const t = useTextLookup('common');
  const { update } = useFlow();
  const value = step.args[argument] ?? '';
  const label = step.argLabels?.[argument];
  const load = placesFor(step, argument);
  if (load) return <PlaceChip step={step} argument={argument} load={load} onChange={update} />;
  // A label that differs from the value is a name for something else, say "General" for "42".
  // Typing over it would put a name where the other value belongs, so it is only shown.
  if (label !== undefined && label !== value) return <span className="truncate">{label}</span>;
  // Values that aren't text, and text with references in it, can't go through a plain text field,
  // so they are only displayed.
  if (typeof value !== 'string' || referencesIn(value).length > 0) return <ValueView value={value} />;
  // An existing label is overwritten with the same text as the value. If only the value changed,
  // the two would differ and the row would turn read-only at the label check above.
  return (
    <EditableText
      value={value}
      label={name}
      placeholder={t('automationFlowFill')}
      className={cn('min-h-7 w-full px-1')}
      onChange={(text) =>
        update({
          ...step,
          args: { ...step.args, [argument]: text },
          ...(label !== undefined && { argLabels: { ...step.argLabels, [argument]: text } }),
        })
      }
    />
  );
}
