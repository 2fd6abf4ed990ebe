/**
 * A typeset formula is a heap of small boxes to any other program. Copied text carries the source between dollar
 * signs instead.
 */

const FORMULA_CLASS = 'katex';

export function writeEquationsAsLatex(data: DataTransfer): void {
  const html = data.getData('text/html');
  if (!html.includes(FORMULA_CLASS)) return;
  const container = document.createElement('div');
  // A parsed document of its own runs no scripts and loads no pictures.
  const copied = new DOMParser().parseFromString(html, 'text/html').body;
  container.append(...copied.childNodes);
  for (const formula of container.querySelectorAll(`.${FORMULA_CLASS}`)) replaceBySource(formula);
  container.style.cssText = 'position: fixed; visibility: hidden; pointer-events: none';
  document.body.append(container);
  data.setData('text/html', container.innerHTML);
  data.setData('text/plain', domPlainText(container));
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
