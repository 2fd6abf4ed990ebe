/**
 * A typeset formula is a heap of small boxes to any other program. Copied text carries the source between dollar
 * signs instead.
 */

const FORMULA_CLASS = 'katex';

export function writeEquationsAsLatex(data: DataTransfer): void {
  if (!data.getData('text/html').includes(FORMULA_CLASS)) return;
  rewriteCopy(data, (copied) => {
    for (const formula of copied.querySelectorAll(`.${FORMULA_CLASS}`)) replaceBySource(formula);
  });
}

/** Buttons, boxes and hints that stand in the text, but are none of it. */
const CONTROL = '[data-not-copied]';

export function copyOnlyContent(data: DataTransfer): void {
  if (!data.getData('text/html').includes('data-not-copied')) return;
  rewriteCopy(data, (copied) => {
    for (const control of copied.querySelectorAll(CONTROL)) control.remove();
  });
}

function rewriteCopy(data: DataTransfer, change: (copied: HTMLElement) => void): void {
  // A parsed document of its own runs no scripts and loads no pictures.
  const { body } = new DOMParser().parseFromString(data.getData('text/html'), 'text/html');
  change(body);
  data.setData('text/html', body.innerHTML);
}

function replaceBySource(formula: Element): void {
  const source = formula.querySelector('annotation[encoding="application/x-tex"]')?.textContent;
  if (!source) return;
  const inline = formula.closest('[data-slate-inline="true"]');
  if (inline) inline.replaceWith(`$${source}$`);
  else (formula.closest('.katex-display') ?? formula).replaceWith(`$$${source}$$`);
}
