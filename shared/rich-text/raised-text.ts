import type { RichTextLeaf } from './value.ts';

const PLAIN = '0123456789+-=()n';
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿ';
const LOWERED = '₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎ₙ';

/**
 * Plain text has no marks, and 10 to the power of 6 must not become 106: numbers are written with raised or
 * lowered digits.
 */
export function toRaisedText(leaf: RichTextLeaf): string {
  const digits = leaf.superscript ? RAISED : leaf.subscript ? LOWERED : undefined;
  if (!digits || leaf.code || ![...leaf.text].every((character) => PLAIN.includes(character)))
    return leaf.text;
  return [...leaf.text].map((character) => digits[PLAIN.indexOf(character)]).join('');
}
