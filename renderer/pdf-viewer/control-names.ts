import i18next from 'i18next';

/** By the names of the toolkit's own texts, which it marks its controls with but doesn't bring. */
const NAMES = [
  [/^pdfjs-free-text/, 'textMode'],
  [/^pdfjs-editor-ink-editor/, 'inkMode'],
  [/^pdfjs-editor-highlight-editor/, 'highlightMode'],
  [/^pdfjs-editor-remove-/, 'commentDelete'],
  [/^pdfjs-editor-color-?picker-(button|dropdown|.*-input)$/, 'annotationColor'],
] as const;

/** Gives the toolkit's controls on the pages the names that screen readers tell. */
export function nameControls(pages: HTMLElement, signal: AbortSignal): void {
  const name = (element: Element) => {
    const id = element.getAttribute('data-l10n-id');
    const key = id && NAMES.find(([ids]) => ids.test(id))?.[1];
    if (key) element.setAttribute('aria-label', i18next.t(key, { ns: 'slideViewer' }));
  };
  const observer = new MutationObserver((changes) => {
    for (const added of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(added instanceof Element)) continue;
      name(added);
      added.querySelectorAll('[data-l10n-id]').forEach(name);
    }
  });
  observer.observe(pages, { childList: true, subtree: true });
  signal.addEventListener('abort', () => observer.disconnect());
}
