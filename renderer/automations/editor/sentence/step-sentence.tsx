/*
 * Draws a step as a sentence of plain words and chips. The first line is set larger and runs on
 * into the values in rest, grouped by argument, while the other lines follow small and muted. Each
 * line is a list of parts, and the step is handed down to every slot's chip together with the
 * slot. No state is kept here.
 */
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { SentenceLine, SentencePart, StepWords } from './sentence-words.ts';
import { PlainChip, SlotChip } from './slot-chip.tsx';
import type { SentenceStep, Slot } from './slots.ts';
import { argumentName } from './value-names.ts';

/** A step as one sentence, whose values are changed in place. */
export function StepSentence({ step, words: { lines, rest } }: { step: SentenceStep; words: StepWords }) {
  // With no lines at all, first falls back to an empty list, and the groups from rest still show.
  const [first = [], ...others] = lines;
  // Slots at paths such as parent.id and parent.name share the group parent, so their argument is
  // named once. Groups keep the order in which their first slot comes.
  const groups = Map.groupBy(rest, ({ path: [argument = ''] }) => argument);
  return (
    // Korean breaks between words too.
    <div className="min-w-0 break-keep text-sm">
      <div className="leading-7">
        <Line step={step} parts={first} />
        {[...groups].map(([argument, slots]) => (
          <RestGroup key={argument} step={step} argument={argument} slots={slots} />
        ))}
      </div>
      {others.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing else to go by
        <div key={index} className="text-muted-foreground text-xs leading-7">
          <Line step={step} parts={line} />
        </div>
      ))}
    </div>
  );
}

/** A word that follows a chip stays on its line, such as a Korean particle. */
const FIRST_WORD = /^\S*/;
/**
 * Empty for a chip, for the end of the line and for text that starts with a space, so in these
 * cases nothing is drawn beside the chip before it.
 */
const firstWord = (part: SentencePart | undefined) =>
  typeof part === 'string' ? (FIRST_WORD.exec(part)?.[0] ?? '') : '';

function Line({ step, parts }: { step: SentenceStep; parts: SentenceLine }) {
  return parts.map((part, index) => {
    // The chip before has already drawn this text's first word, so it is cut here: "를 읽고" gives
    // "를" to the chip and leaves " 읽고". Text at index 0 has no chip before it and stays whole. Two
    // strings in a row would break this, as the second one's first word would show nowhere.
    if (typeof part === 'string') return index === 0 ? part : part.slice(firstWord(part).length);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: parts keep their places while the sentence does
      <span key={index} className="inline-flex max-w-full items-center align-middle">
        {part.kind === 'fixed' ? <PlainChip name={part.name} /> : <SlotChip step={step} slot={part} />}
        <span className="shrink-0">{firstWord(parts[index + 1])}</span>
      </span>
    );
  });
}

function RestGroup({
  step,
  argument,
  slots,
}: {
  step: SentenceStep;
  argument: string;
  slots: readonly Slot[];
}) {
  return (
    <span className="inline-flex max-w-full flex-wrap items-center gap-1 align-middle text-muted-foreground">
      <span className="whitespace-pre"> · {useArgumentName(step, argument)}</span>
      {slots.map((slot) => (
        <SlotChip key={slot.path.join('.')} step={step} slot={slot} />
      ))}
    </span>
  );
}

/**
 * The lookup hook runs ahead of the branch, so hooks keep their order whatever the step's kind.
 */
export function useArgumentName(step: SentenceStep, argument: string): string {
  const t = useTextLookup('common');
  if (step.kind === 'tool') return step.argNames?.[argument] ?? argumentName(argument);
  return t(argument === 'input' ? 'automationFlowReads' : 'automationFlowInstruction');
}
