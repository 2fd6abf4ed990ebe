import { DOMParser as LinkedomParser, parseHTML } from 'linkedom';

type HtmlGlobals = Record<'DOMParser' | 'document' | 'Node' | 'HTMLElement', unknown>;

let initialized = false;

/**
 * Gives the core a document object model: the editor framework reads a model's HTML through one. What exists
 * already is kept, but for the parser, which must fit the documents made here.
 */
export function initDomPolyfill(): void {
  if (initialized) return;
  initialized = true;
  const window = parseHTML('<!doctype html><html><head></head><body></body></html>');
  const globals = globalThis as unknown as HtmlGlobals;
  globals.document ??= window.document;
  globals.Node ??= window.Node;
  globals.HTMLElement ??= window.HTMLElement;
  globals.DOMParser = HtmlParser;
}

class HtmlParser {
  readonly #parser = new LinkedomParser();

  parseFromString(markup: string, type: 'text/html' | 'text/xml' | 'image/svg+xml') {
    // The library takes the first element for the whole document when the text is only a fragment.
    const isFragment = type === 'text/html' && !/<html[\s>]/i.test(markup);
    const source = isFragment ? `<!doctype html><html><head></head><body>${markup}</body></html>` : markup;
    return this.#parser.parseFromString(source, type);
  }
}
