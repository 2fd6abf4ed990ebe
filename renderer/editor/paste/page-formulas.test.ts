/*
 * Runs small MathML snippets through `readMathMl` and checks both the exact LaTeX it gives and
 * that KaTeX can render it.
 */
import katex from 'katex';
import { parseHTML } from 'linkedom';
import { expect, test } from 'vitest';
import { readMathMl } from './page-formulas.ts';

/**
 * One element per name: `mi('b', 'c')` is read as `bc`, whereas a single `bc` would become an
 * `\operatorname`.
 */
const mi = (...names: string[]) => names.map((name) => `<mi>${name}</mi>`).join('');
/**
 * Fractions and scripts take their parts by position, so several signs must be wrapped to count as
 * one.
 */
const row = (content: string) => `<mrow>${content}</mrow>`;

test.each([
  [
    `<mfrac>${row(`${mi('a')}<mo>+</mo><mn>1</mn>`)}<msqrt>${mi('b', 'c')}</msqrt></mfrac>`,
    '\\frac{a+1}{\\sqrt{bc}}',
  ],
  [`<msup>${mi('x')}<mn>2</mn></msup><msubsup>${mi('α', 'i')}<mo>′</mo></msubsup>`, 'x^{2}α_{i}^{′}'],
  [`<munderover><mo>∑</mo>${row(`${mi('i')}<mo>=</mo><mn>1</mn>`)}${mi('n')}</munderover>`, '∑_{i=1}^{n}'],
  [`<munder>${mi('lim')}${row(`${mi('x')}<mo>→</mo><mn>0</mn>`)}</munder>`, '\\operatorname*{lim}_{x→0}'],
  [`${mi('sin')}<mo>\u2061</mo><mover>${mi('v')}<mo>→</mo></mover>`, '\\operatorname{sin}\\vec{v}'],
  [`<mo>{</mo><mtext>50 %</mtext><mo>}</mo>`, '\\{\\text{50 \\%}\\}'],
  [
    `<mtable><mtr><mtd>${mi('a')}</mtd><mtd>${mi('b')}</mtd></mtr><mtr><mtd>${mi('c')}</mtd><mtd>${mi('d')}</mtd></mtr></mtable>`,
    '\\begin{matrix}a & b \\\\ c & d\\end{matrix}',
  ],
])('the MathML of a page is read as LaTeX: %#', (content, expected) => {
  const { document } = parseHTML(`<html><body><math>${content}</math></body></html>`);
  const source = readMathMl(document.querySelector('math') as unknown as Element);
  expect(source).toBe(expected);
  // An equal string may still be bad LaTeX; `throwOnError` makes that fail, while `strict` lets
  // Unicode such as α pass silently.
  expect(() => katex.renderToString(source, { throwOnError: true, strict: 'ignore' })).not.toThrow();
});
