import { getInjectedPlugins, type SlateEditor } from 'platejs';
import { createPlatePlugin } from 'platejs/react';
import { elementsOf } from '#shared/rich-text/block-changes.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import {
  isBlockElement,
  isLineOfText,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { FORMULA_MARKS, markFormulas } from './page-formulas.ts';

/** Text copied from a page arrives with the whole look of that page, white ground included. */
const ignoreLook = { parsers: { html: { deserializer: { parse: () => undefined } } } };

const readsFormula = (type: keyof typeof FORMULA_MARKS) => ({
  parsers: {
    html: {
      deserializer: {
        isElement: true,
        rules: [{ validClassName: FORMULA_MARKS[type].className }],
        parse: ({ element }: { element: HTMLElement }) => ({ type, texExpression: element.dataset.tex }),
      },
    },
  },
});

/** What is pasted keeps its structure and emphasis, and takes on the look of the note. */
export const PastedPagesPlugin = createPlatePlugin({
  key: 'pastedPages',
  inject: {
    plugins: {
      html: {
        parser: {
          transformData: ({ data }) => cleanPage(data),
          transformFragment: ({ fragment }) => tidyPage(fragment as RichTextValue) as never,
        },
      },
    },
  },
  override: {
    plugins: {
      color: ignoreLook,
      backgroundColor: ignoreLook,
      fontSize: ignoreLook,
      fontFamily: ignoreLook,
      code_block: { parsers: { html: { deserializer: { parse: ({ element }) => readCode(element) } } } },
      equation: readsFormula('equation'),
      inline_equation: readsFormula('inline_equation'),
    },
  },
});

/** Boxes that stand on lines of their own, which the editor's reader doesn't know as such. */
const LINES =
  'div, dt, dd, section, article, address, summary, legend, fieldset, figcaption, header, footer, main, aside, nav';
const BLOCKS = `${LINES}, p, ul, ol, dl, table, pre, blockquote, figure, h1, h2, h3, h4, h5, h6, hr`;

/** As many top-level parts of a page as are read at once. */
const PIECE = 100;

/** A long page, to be read piece by piece; nothing for one that is all in one part. */
export function readPageInPieces(editor: SlateEditor, html: string): (() => RichTextValue)[] | undefined {
  let page: Element = new DOMParser().parseFromString(prepareAsShortPage(editor, html), 'text/html').body;
  // Many programs put a box around it all.
  while (page.childNodes.length === 1 && page.firstElementChild) page = page.firstElementChild;
  const parts = [...page.children];
  // A line of text must not be cut.
  const hasText = [...page.childNodes].some((node) => node instanceof Text && node.data.trim() !== '');
  const isLong = parts.length > 2 * PIECE && !html.includes('data-slate-fragment');
  if (!isLong || hasText || !parts.every((part) => part.matches(`${BLOCKS}, img`))) return undefined;
  return Array.from({ length: Math.ceil(parts.length / PIECE) }, (_, index) => () => {
    const piece = document.createElement('div');
    piece.append(...parts.slice(index * PIECE, (index + 1) * PIECE));
    return tidyPage(normalizeRichTextValue(editor.api.html.deserialize({ element: piece })));
  });
}

/** Lists, for one, tell their levels only once their plugin has looked at the page. */
function prepareAsShortPage(editor: SlateEditor, html: string): string {
  return getInjectedPlugins(editor, editor.getPlugin({ key: 'html' })).reduce((data, { parser }) => {
    const transform = parser?.transformData as ((page: { data: string }) => string) | undefined;
    return transform?.({ data }) ?? data;
  }, html);
}

function cleanPage(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  // Their source would stand in the note as text.
  for (const element of body.querySelectorAll('script, style, template, title')) element.remove();
  for (const { style } of body.querySelectorAll<HTMLElement>('[style]')) {
    style.removeProperty('line-height');
    if (style.textAlign === 'start' || style.textAlign === 'left') style.removeProperty('text-align');
  }
  markFormulas(body);
  // In code and in the items of a list, lines stay parts of one block.
  for (const line of body.querySelectorAll('pre :is(div, p)')) line.replaceWith(...line.childNodes, '\n');
  for (const line of body.querySelectorAll('li > :is(div, p):has(+ :is(div, p))'))
    line.append(document.createElement('br'));
  if (body.querySelector(BLOCKS)) makeParagraphs(body);
  return body.innerHTML;
}

/** They hold only parts of their own kind, never text. */
const FRAMES = 'ul, ol, table, thead, tbody, tfoot, tr';

/** The lines of mails and chats are boxes, or text between boxes. */
function makeParagraphs(box: Element): void {
  if (box.matches(FRAMES)) {
    for (const part of box.children)
      if (!part.matches('li') && part.querySelector(BLOCKS)) makeParagraphs(part);
    return;
  }
  let line: Node[] = [];
  const endLine = (next: Node | null) => {
    // Pages are full of comments, which have a text, too.
    const isSeen = (node: Node) =>
      node instanceof Element
        ? node.textContent?.trim() !== '' || node.matches('br, img, :has(img)')
        : node instanceof Text && node.data.trim() !== '';
    if (line.some(isSeen)) box.insertBefore(paragraphOf(line), next);
    line = [];
  };
  for (const node of [...box.childNodes]) {
    const isBlock = node instanceof Element && (node.matches(BLOCKS) || node.querySelector(BLOCKS) !== null);
    if (!isBlock) {
      line.push(node);
      continue;
    }
    endLine(node);
    if (node.matches(LINES) && !node.querySelector(BLOCKS)) node.replaceWith(paragraphOf(node.childNodes));
    else if (!node.matches('p, pre, h1, h2, h3, h4, h5, h6')) makeParagraphs(node);
  }
  endLine(null);
}

function paragraphOf(line: Iterable<Node>): Element {
  const paragraph = document.createElement('p');
  paragraph.append(...line);
  // It would end the line that ends here anyway.
  if (paragraph.lastChild?.nodeName === 'BR') paragraph.lastChild.remove();
  return paragraph;
}

function readCode(element: HTMLElement): RichTextElement {
  const names = [element, ...element.querySelectorAll('code')].map(({ className }) => className).join(' ');
  const lang = /\blang(?:uage)?-([\w+#-]+)/.exec(names)?.[1];
  const lines = (element.textContent ?? '').replace(/\n$/, '').split('\n');
  return {
    type: 'code_block',
    ...(lang && { lang }),
    children: lines.map((text) => ({ type: 'code_line', children: [{ text }] })),
  };
}

function tidyPage(blocks: RichTextValue): RichTextValue {
  for (const [element] of elementsOf(blocks)) {
    // What kept the blanks around a formula apart.
    if (element.texExpression !== undefined) element.children = [{ text: '' }];
  }
  return liftBlocks(blocks);
}

/** A page has pictures inside its paragraphs; in a note they stand between them. */
function liftBlocks(blocks: RichTextValue): RichTextValue {
  return blocks.flatMap((block) => {
    const { children } = block;
    if (!isLineOfText(block) || !children.some(isBlockElement)) return [block];
    const lifted: RichTextValue = [];
    let line: RichTextNode[] = [];
    const endLine = () => {
      if (line.some((node) => typeof node.text !== 'string' || node.text.trim() !== ''))
        lifted.push({ ...block, children: line });
      line = [];
    };
    for (const child of children) {
      if (!isBlockElement(child)) {
        line.push(child);
        continue;
      }
      endLine();
      lifted.push(...liftBlocks([child]));
    }
    endLine();
    return lifted;
  });
}
