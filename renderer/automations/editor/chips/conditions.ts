/*
 * Puts a filter's conditions into words and says which tests suit which kind of value. A sentence
 * is built per condition from the value's label, the translated test and the compared words, then
 * `whenSentence` links them with the joining word. Nothing is kept between calls.
 */
import { conditionsOf, type FilterStep, type ProgramCondition } from '#shared/automations/program.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { blankHint } from '../flow-checks.ts';
import { textForEditing, textFromEditing, type ValueLabel } from '../sentence/value-names.ts';
import type { Choice } from './choices.ts';

type Test = ProgramCondition['test'];

/**
 * The tuple type demands at least one entry, so the first can be taken as a default without a
 * check.
 */
const TESTS_OF_TEXT: readonly [Test, ...Test[]] = [
  'contains',
  'not_contains',
  'equals',
  'starts_with',
  'ends_with',
  'not_empty',
  'empty',
  'greater_than',
  'less_than',
  'ai',
];

/** A list is more or less than a number by how many items it has. */
const TESTS_OF_KIND: Readonly<Record<NonNullable<Choice['kind']>, readonly [Test, ...Test[]]>> = {
  list: ['not_empty', 'empty', 'greater_than', 'less_than', 'contains', 'not_contains', 'ai'],
  date: ['before', 'after', 'equals', 'not_empty', 'empty'],
};

/** The first is taken when the value changes to one of another kind. */
export const testsFor = (kind: Choice['kind']): readonly [Test, ...Test[]] =>
  kind ? TESTS_OF_KIND[kind] : TESTS_OF_TEXT;

/**
 * `blankHint` decides whether the compared words appear. 'contains' with blank text shows '…' in
 * their place, while 'not_empty' gives just the value and the test.
 */
export function conditionSentence(
  { value, test, text = '' }: ProgramCondition,
  valueLabel: ValueLabel,
  t: TextLookup,
): string {
  const words = {
    value: valueLabel(value),
    test: t(`automationFlowTest_${test}`),
    text: wordsForEditing(text, valueLabel).trim() || '…',
  };
  return blankHint(test) ? t('automationFlowCondition', words) : `${words.value} ${words.test}`;
}

/** The words of a condition may hold references too. */
export const wordsForEditing = (text: string, valueLabel: ValueLabel): string =>
  textForEditing(text, (reference) => valueLabel(`{{${reference}}}`));

/**
 * Puts the braces back around a reference before naming it, as `wordsForEditing` does, because
 * `valueLabel` takes whole values such as '{{note.title}}'.
 */
export const wordsFromEditing = (typed: string, text: string, valueLabel: ValueLabel): string =>
  textFromEditing(typed, text, (reference) => valueLabel(`{{${reference}}}`));

/**
 * A bare condition has no join, and 'all' stands in for it.
 */
export const joinOf = (when: FilterStep['when']): 'all' | 'any' => ('join' in when ? when.join : 'all');

/**
 * One word joins all neighbours, so a mix of 'all' and 'any' can't occur in a filter.
 */
export function whenSentence(when: FilterStep['when'], valueLabel: ValueLabel, t: TextLookup): string {
  return conditionsOf(when)
    .map((condition) => conditionSentence(condition, valueLabel, t))
    .join(` ${t(`automationFlowJoinWord_${joinOf(when)}`)} `);
}
