/**
 * A typeset formula is a heap of small boxes to any other program. Copied text carries the source between dollar
 * signs instead.
 */

const FORMULA_CLASS = 'katex';

export function writeEquationsAsLatex(data: DataTransfer): void {
  if (!data.getData('text/html').includes(FORMULA_CLASS)) return;
  rewriteCopy(data, (container) => {
    for (const formula of container.querySelectorAll(`.${FORMULA_CLASS}`)) replaceBySource(formula);
    data.setData('text/html', container.innerHTML);
  });
}

/** Chips carry an invisible place for the caret, which would break their line in the copied text. */
const CARET_PLACE = '[data-slate-spacer]';
/** Buttons, boxes and hints that stand in the text, but are none of it. */
const CONTROL = '[data-not-copied]';

export function copyOnlyContent(data: DataTransfer): void {
  if (!/data-slate-spacer|data-not-copied/.test(data.getData('text/html'))) return;
  rewriteCopy(data, (container) => {
    for (const control of container.querySelectorAll(CONTROL)) control.remove();
    data.setData('text/html', container.innerHTML);
  });
}

/** Lets the copied HTML be changed and gives its text anew. */
function rewriteCopy(data: DataTransfer, change: (container: HTMLElement) => void): void {
  const container = document.createElement('div');
  // A parsed document of its own runs no scripts and loads no pictures.
  const copied = new DOMParser().parseFromString(data.getData('text/html'), 'text/html').body;
  container.append(...copied.childNodes);
  change(container);
  for (const place of container.querySelectorAll(CARET_PLACE)) place.remove();
  container.style.cssText = 'position: fixed; visibility: hidden; pointer-events: none';
  document.body.append(container);
  const text = domPlainText(container);
  // Words from the middle of a line don't end it.
  const endsLine = data.getData('text/plain').endsWith('\n');
  data.setData('text/plain', endsLine ? text : text.replace(/\n$/, ''));
  container.remove();
}

function replaceBySource(formula: Element): void {
  const source = formula.querySelector('annotation[encoding="application/x-tex"]')?.textContent;
  if (!source) return;
  const inline = formula.closest('[data-slate-inline="true"]');
  if (inline) inline.replaceWith(`$${source}$`);
  else (formula.closest('.katex-display') ?? formula).replaceWith(`$$${source}$$`);
}

/** The text as it reads on screen: a line for each block. */
export function domPlainText(node: Node): string {
  if (node instanceof Text) return node.data;
  if (!(node instanceof Element)) return '';
  const text = [...node.childNodes].map(domPlainText).join('');
  const endsLine = node.tagName === 'BR' || getComputedStyle(node).display === 'block';
  return endsLine ? `${text}\n` : text;
}
