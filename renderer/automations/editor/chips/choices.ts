import { type AutomationStep, type AutomationTrigger, innerSteps } from '#shared/automations/program.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import type { ResultNames } from '../sentence/value-names.ts';

/** A value that the user picks by its name. */
export interface Choice {
  /** What is written into the program, usually a reference. */
  readonly value: string;
  readonly label: string;
  /** Decides how a condition can test it. */
  readonly kind?: 'list' | 'date';
}

/** The value that is chosen now stays on offer, whatever has become of it. */
export const withCurrent = (choices: readonly Choice[], value: string, label: string): readonly Choice[] =>
  value === '' || choices.some((choice) => choice.value === value) ? choices : [{ value, label }, ...choices];

/**
 * What the steps before one have made. Those inside an earlier repeat or check are out of its reach. Nothing for a step
 * that isn't there.
 */
export function resultsBefore(
  steps: readonly AutomationStep[],
  stepId: string,
  names: ResultNames,
): Choice[] | undefined {
  const results: Choice[] = [];
  for (const step of steps) {
    if (step.id === stepId) return results;
    const inside = resultsBefore(innerSteps(step), stepId, names);
    if (inside) return [...results, ...inside];
    results.push(...resultsOf(step, names));
  }
  return undefined;
}

function resultsOf(step: AutomationStep, names: ResultNames): Choice[] {
  const choice = (path: string) => ({ value: `{{${path}}}`, label: names.get(path) ?? path });
  if (step.kind === 'ai' && step.fields) {
    return Object.keys(step.fields).map((key) => choice(`${step.id}.${key}`));
  }
  if (step.kind !== 'tool' && step.kind !== 'ai') return [];
  const isList = step.kind === 'ai' && step.output === 'list';
  return [{ ...choice(step.id), ...(isList && { kind: 'list' }) }];
}

/** With what a program has without making it. */
export function valueChoices(
  t: TextLookup,
  results: readonly Choice[],
  { trigger, inRepeat }: { trigger: AutomationTrigger; inRepeat: boolean },
): Choice[] {
  const choice = (path: string, key: string) => ({ value: `{{${path}}}`, label: t(key) });
  return [
    ...(inRepeat ? [choice('item', 'automationBlockItem')] : []),
    ...results,
    ...(trigger === 'recording.live' ? [choice('live', 'automationBlockLive')] : []),
    choice('note.title', 'automationBlockNoteTitle'),
    choice('note.summary', 'automationBlockSummary'),
    choice('note.transcript', 'automationBlockTranscript'),
    { ...choice('note.date', 'automationBlockNoteDate'), kind: 'date' },
    choice('note.folder', 'automationBlockNoteFolder'),
    choice('note.channel', 'automationBlockNoteChannel'),
    { ...choice('now.date', 'automationBlockToday'), kind: 'date' },
  ];
}
