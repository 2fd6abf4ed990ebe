import type { SlateEditor } from 'platejs';
import { createPlatePlugin } from 'platejs/react';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import {
  isBlockElement,
  isLineOfText,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';

/** Text copied from a page arrives with the whole look of that page, white ground included. */
const ignoreLook = { parsers: { html: { deserializer: { parse: () => undefined } } } };

/** What is pasted keeps its structure and emphasis, and takes on the look of the note. */
export const PastedPagesPlugin = createPlatePlugin({
  key: 'pastedPages',
  inject: {
    plugins: {
      html: {
        parser: {
          transformData: ({ data }) => cleanPage(data),
          transformFragment: ({ fragment }) => liftBlocks(fragment as RichTextValue) as never,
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
    },
  },
});

/** Tags that stand on lines of their own, which the editor's reader doesn't know as such. */
const LINES =
  'dt, dd, section, article, address, summary, legend, fieldset, figcaption, header, footer, main, aside, nav';
const BLOCKS = 'p, div, ul, ol, dl, table, pre, blockquote, figure, h1, h2, h3, h4, h5, h6, hr, img';

/** As many top-level parts of a page as are read at once. */
const PIECE = 100;

/** A long page, to be read piece by piece; nothing for one that is all in one part. */
export function readPageInPieces(editor: SlateEditor, html: string): (() => RichTextValue)[] | undefined {
  let page: Element = new DOMParser().parseFromString(cleanPage(html), 'text/html').body;
  // Many programs put a box around it all.
  while (page.childNodes.length === 1 && page.firstElementChild) page = page.firstElementChild;
  const parts = [...page.children];
  // A line of text must not be cut.
  const hasText = [...page.childNodes].some((node) => node instanceof Text && node.data.trim() !== '');
  const isLong = parts.length > 2 * PIECE && !html.includes('data-slate-fragment');
  if (!isLong || hasText || !parts.every((part) => part.matches(BLOCKS))) return undefined;
  return Array.from({ length: Math.ceil(parts.length / PIECE) }, (_, index) => () => {
    const piece = document.createElement('div');
    piece.append(...parts.slice(index * PIECE, (index + 1) * PIECE));
    return liftBlocks(normalizeRichTextValue(editor.api.html.deserialize({ element: piece })));
  });
}

function cleanPage(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  // Their source would stand in the note as text.
  for (const element of body.querySelectorAll('script, style, template, title')) element.remove();
  for (const { style } of body.querySelectorAll<HTMLElement>('[style]')) {
    style.removeProperty('line-height');
    if (style.textAlign === 'start' || style.textAlign === 'left') style.removeProperty('text-align');
  }
  for (const line of body.querySelectorAll(LINES)) {
    if (line.querySelector(`${BLOCKS}, ${LINES}`)) continue;
    const paragraph = document.createElement('p');
    paragraph.append(...line.childNodes);
    line.replaceWith(paragraph);
  }
  return body.innerHTML;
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
