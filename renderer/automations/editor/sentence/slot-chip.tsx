/*
 * Draws one slot of a step as a chip that fits its kind: a value, a channel or page, or words. The
 * flow context says whether it can be changed, and a change goes back through its update as a
 * whole new step. A value chip also marks the step that made the value as hovered while the
 * pointer is on it, and its tooltip tells what the value was in the run shown.
 */
import { FileText } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { stepOutput } from '#shared/automations/program.ts';
import { referencesIn, resolveText, rootOf } from '#shared/automations/references.ts';
import { shorten } from '#shared/rich-text/plain-text.ts';
import { CHIP } from '../chips/chip.ts';
import { PlaceChip } from '../chips/place-chip.tsx';
import { ValueSelect } from '../chips/value-select.tsx';
import { WordsChip } from '../chips/words-chip.tsx';
import { useFlow } from '../flow.ts';
import { StepIcon } from '../palette/step-icon.tsx';
import { placesFor } from '../place-lists.ts';
import {
  NOTE_ALL,
  type SentenceStep,
  type Slot,
  textOfSlot,
  type ValueSlot,
  withPickedValue,
  withSlotValue,
} from './slots.ts';
import { chipName, textForEditing, textFromEditing } from './value-names.ts';

/** A piece of a step that the user changes where its sentence says it. */
export function SlotChip({ step, slot }: { step: SentenceStep; slot: Slot }) {
  const t = useTextLookup('common');
  const { editable, names, update } = useFlow();
  if (slot.kind === 'value') return <ValueChip step={step} slot={slot} />;

  if (slot.kind === 'place') {
    const [argument = ''] = slot.path;
    const load = step.kind === 'tool' ? placesFor(step, argument) : undefined;
    // Picking needs an editable tool step whose service has a list to load. Otherwise the place is
    // only named.
    if (!editable || step.kind !== 'tool' || !load) return <PlainChip name={slot.name} />;
    return <PlaceChip step={step} argument={argument} load={load} onChange={update} />;
  }

  // Both conversions below need the same stored words and names. With s1 named Plan, "On {{s1}}"
  // is edited as "On 「Plan」", and the typed text is matched against the stored one to get the
  // reference back.
  const words = textOfSlot(step, slot);
  const nameOf = (reference: string) => chipName(reference, names, t);
  const isInstruction = step.kind === 'ai' && slot.path[0] === 'instruction';
  // Spaces alone count as empty too, since a chip showing only them would be hard to see or hit.
  const isEmpty = slot.name.trim() === '';
  return (
    <WordsChip
      shown={isEmpty ? t('automationFlowFill') : isInstruction ? `“${slot.name}”` : slot.name}
      text={textForEditing(words, nameOf)}
      hint={t('automationFlowWordsHint')}
      className={cn(isEmpty && 'text-muted-foreground')}
      {...(editable && {
        onChange: (typed: string) => update(withSlotValue(step, slot, textFromEditing(typed, words, nameOf))),
      })}
    />
  );
}

/**
 * Takes the place of a picker wherever there is nothing to pick.
 */
export const PlainChip = ({ name, icon }: { name: string; icon?: ReactNode }) => (
  <span className={CHIP}>
    {icon}
    <span className="truncate">{name}</span>
  </span>
);

/** What a tooltip shows of a value. */
const MAX_LAST_VALUE_CHARS = 120;

function ValueChip({ step, slot }: { step: SentenceStep; slot: ValueSlot }) {
  const t = useTextLookup('common');
  const { editable, steps, valuesFor, update, setHovered, run } = useFlow();
  const { name, reference } = slot;
  const isWholeNote = reference === NOTE_ALL;
  // The first reference decides where the value comes from. {{note.title}} leads to note, and a
  // result leads to the id of its step, which is how the maker is found.
  const root = rootOf(referencesIn(reference)[0] ?? '');
  const maker = steps.get(root);
  const isOfNote = isWholeNote || root === 'note';

  const output = maker && run?.result(maker.id)?.output;
  // The note is left empty and only the maker's output is filled in, under the id that the
  // reference starts with. Without a run or an output, or when the text is blank, the tooltip
  // leaves this line out.
  const lastValue =
    output && resolveText(reference, { note: {}, steps: new Map([[root, stepOutput(output)]]) }).trim();

  const icon = maker ? (
    <StepIcon step={maker} className="size-3" />
  ) : (
    isOfNote && <FileText aria-hidden className="size-3 shrink-0 text-muted-foreground" />
  );
  const choices = valuesFor(step.id);
  // An AI step gets the whole note as an extra choice ahead of the others.
  const offered =
    step.kind === 'ai' ? [{ value: NOTE_ALL, label: t('automationFlowNoteAll') }, ...choices] : choices;
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span
          className="inline-flex min-w-0 max-w-full"
          onPointerEnter={() => maker && setHovered(maker.id)}
          onPointerLeave={() => setHovered(undefined)}
        >
          {editable ? (
            <ValueSelect
              value={reference}
              label={name}
              ariaLabel={name}
              choices={offered}
              icon={icon}
              onChange={(value) => {
                // The name goes along with the value, so that a step whose label says the old name
                // can be given the new one.
                const label = offered.find((choice) => choice.value === value)?.label;
                update(withPickedValue(step, slot, { value, label }));
              }}
            />
          ) : (
            <PlainChip name={name} icon={icon} />
          )}
        </span>
      </TooltipTrigger>
      <TooltipContent>
        {maker
          ? t('automationFlowMadeBy', { step: maker.label })
          : t(isOfNote ? 'automationFlowFromNote' : 'automationFlowEachRun')}
        {lastValue && (
          <span className="block">
            {t('automationFlowLastRun', { text: shorten(lastValue, MAX_LAST_VALUE_CHARS) })}
          </span>
        )}
      </TooltipContent>
    </Tooltip>
  );
}
