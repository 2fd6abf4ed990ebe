/**
 * Formulas of web pages. They come twice: as a heap of small boxes to look at, and as MathML for who reads with the
 * ears. Only the latter says what is meant.
 */

const DISPLAYED = '.katex-display, .MathJax_Display, mjx-container[display="true"]';
const BOX = `${DISPLAYED}, mjx-container, .mwe-math-element, .katex, .MathJax`;

/** Tags that everybody knows: between blanks an unknown one would pass for a block. */
export const FORMULA_MARKS = {
  equation: { tag: 'figure', className: 'orvo-equation' },
  inline_equation: { tag: 'span', className: 'orvo-inline-equation' },
} as const;

/** Puts an element with the source in the place of each formula. */
export function markFormulas(page: HTMLElement): void {
  for (const math of page.querySelectorAll('math')) {
    let box: Element = math;
    for (let outer = math.closest(BOX); outer; outer = outer.parentElement?.closest(BOX) ?? null) box = outer;
    const source = latexOf(math);
    if (source === '') continue;
    const isDisplayed = box.matches(DISPLAYED) || math.getAttribute('display') === 'block';
    const { tag, className } = FORMULA_MARKS[isDisplayed ? 'equation' : 'inline_equation'];
    const mark = page.ownerDocument.createElement(tag);
    mark.className = className;
    mark.setAttribute('data-tex', source);
    // An empty one would take the blank behind it away.
    mark.textContent = source;
    box.replaceWith(mark);
  }
}

function latexOf(math: Element): string {
  const annotation = math.querySelector('annotation[encoding="application/x-tex"]')?.textContent;
  const source = (annotation ?? math.getAttribute('alttext') ?? '').trim();
  return /^\{\\(?:display|text)style\s([\s\S]*)\}$/.exec(source)?.[1]?.trim() ?? (source || readMathMl(math));
}

const ACCENTS: Readonly<Record<string, string>> = {
  '^': 'hat',
  ˆ: 'hat',
  '~': 'tilde',
  '˜': 'tilde',
  '→': 'vec',
  '⃗': 'vec',
  '˙': 'dot',
  '.': 'dot',
  '¨': 'ddot',
  '¯': 'overline',
  '‾': 'overline',
  _: 'underline',
  '⏞': 'overbrace',
  '⏟': 'underbrace',
};

/** Signs that programs put between a function and what it is applied to. */
const INVISIBLE = /[\u2061-\u2064\u200b]/g;
const escapeSigns = (text: string) => text.replaceAll(INVISIBLE, '').replaceAll(/[{}$%#&_]/g, '\\$&');

/** For pages without the source. Letters such as α and signs such as ≤ mean themselves in LaTeX, too. */
export function readMathMl(node: Element): string {
  const parts = [...node.children];
  const part = (index: number) => (parts[index] ? readMathMl(parts[index]) : '');
  const text = (node.textContent ?? '').trim();
  switch (node.localName) {
    case 'mi':
      return [...text].length > 1 ? `\\operatorname{${escapeSigns(text)}}` : escapeSigns(text);
    case 'mn':
    case 'mo':
      return escapeSigns(text);
    case 'mtext':
    case 'ms':
      return `\\text{${escapeSigns(node.textContent ?? '')}}`;
    case 'mspace':
      return '\\ ';
    case 'mfrac':
      return `\\frac{${part(0)}}{${part(1)}}`;
    case 'msqrt':
      return `\\sqrt{${parts.map(readMathMl).join('')}}`;
    case 'mroot':
      return `\\sqrt[${part(1)}]{${part(0)}}`;
    case 'msub':
      return `${base(part(0))}_{${part(1)}}`;
    case 'msup':
      return `${base(part(0))}^{${part(1)}}`;
    case 'msubsup':
      return `${base(part(0))}_{${part(1)}}^{${part(2)}}`;
    case 'munder':
      return withAccent(part(0), part(1), '_');
    case 'mover':
      return withAccent(part(0), part(1), '^');
    case 'munderover':
      return `${limited(part(0))}_{${part(1)}}^{${part(2)}}`;
    case 'mtable':
      return `\\begin{matrix}${parts.map(readMathMl).join(' \\\\ ')}\\end{matrix}`;
    case 'mtr':
      return parts.map(readMathMl).join(' & ');
    case 'mfenced': {
      const [open, close] = [node.getAttribute('open') ?? '(', node.getAttribute('close') ?? ')'];
      return `${escapeSigns(open)}${parts.map(readMathMl).join(',')}${escapeSigns(close)}`;
    }
    case 'annotation':
    case 'annotation-xml':
    case 'mphantom':
      return '';
    default:
      return parts.map(readMathMl).join('');
  }
}

const base = (text: string) => ([...text].length === 1 ? text : `{${text}}`);

/** What stands above and below such a name is no index of it. */
const limited = (text: string) => text.replace(/^\\operatorname\{/, '\\operatorname*{');

function withAccent(text: string, sign: string, place: '_' | '^'): string {
  const accent = ACCENTS[sign.replace(/^\\/, '')];
  if (accent) return `\\${accent}{${text}}`;
  const isOperator = /^(?:\\operatorname\{.*\}|[∑∏∐⋃⋂⋁⋀∫∮⨁⨂])$/.test(text);
  if (isOperator) return `${limited(text)}${place}{${sign}}`;
  return `\\${place === '_' ? 'underset' : 'overset'}{${sign}}{${text}}`;
}
