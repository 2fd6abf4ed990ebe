/*
 * Checks that `isTypesettable` lets ordinary formulas and definitions through, and refuses those
 * that would grow too large or never end.
 */
import { expect, test } from 'vitest';
import { isTypesettable } from './typesettable.ts';

// In the chain of nine definitions each uses the one before it nine times, plus one for itself:
// 10, 91, 820, 7,381, and with the fifth 66,430, past the limit of 10,000. The last case is one
// sign over it.
test.each([
  ['an ordinary one', String.raw`\frac{x}{y} + \sqrt[3]{z}`, true],
  ['a short name', String.raw`\newcommand{\RR}{\mathbb{R}} x \in \RR`, true],
  ['an argument', String.raw`\newcommand\norm[1]{\|#1\|} \norm{\norm{x}} \def\b#1#2{#2#1}\b{x}{y}`, true],
  ['an argument that multiplies', String.raw`\def\a#1{#1#1#1}\a{\a{\a{x}}}`, false],
  ['one that does so in another', String.raw`\def\b{\gdef\a##1{##1##1}}\b\a{\a{x}}`, false],
  [
    'definitions that multiply each other',
    `${'abcdefghi'.replace(/./g, (name, at) => `\\def\\${name}{${(at ? `\\${'abcdefghi'[at - 1]}` : 'x').repeat(9)}}`)}\\i`,
    false,
  ],
  ['one that never ends', String.raw`\def\a{\a x}\a`, false],
  ['another name for it', String.raw`\def\a{\b x}\let\b=\a \a`, false],
  ['a long one', 'x'.repeat(10_001), false],
])('knows whether a formula can be typeset: %s', (_, formula, expected) => {
  expect(isTypesettable(formula)).toBe(expected);
});
