/*
 * Replaces the plain text of a copy with one that shows list signs, formulas and table rows. The
 * editor first writes its own formats; the fragment among them is decoded, turned into lines of
 * marker and text, and joined. Pictures that aren't displayed yet are marked in the fragment on
 * the way, so the formats that carry it are written again.
 */
import type { TElement } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { elementsOf } from '#shared/rich-text/block-changes.ts';
import { formatRecordingTimestamp, getRecordingTimestampMs } from '#shared/rich-text/recording-timestamp.ts';
import {
  isBlockElement,
  isRichTextLeaf,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { isOrderedStyle } from './views/block-list.tsx';
import { dateLabel } from './views/date-label.ts';
import { captionText } from './views/media-blocks.tsx';

const ONE_LEVEL = '    ';
const FRAGMENT = 'application/x-slate-fragment';

/** What other programs take that know no formatting: the signs of lists that anybody reads, and tables as a sheet has them. */
export const copyReadableText: OverrideEditor = ({ editor, tf: { setFragmentData } }) => ({
  transforms: {
    setFragmentData(data, origin) {
      // Has to come first: it puts the fragment there that is read next, and the plain text that
      // is replaced at the end.
      setFragmentData(data, origin);
      const copied = data.getData(FRAGMENT);
      if (origin === 'drag' || !copied) return;
      const fragment = JSON.parse(decodeURIComponent(atob(copied)));
      const waiting = waitingPictures(editor);
      if (waiting.size > 0) {
        // The fragment is a parsed copy whose nodes aren't the editor's own objects, so pictures
        // are matched by url. Two with the same url are both marked if either is waiting.
        for (const [element] of elementsOf(fragment)) if (waiting.has(element.url)) element.unreviewed = true;
        const marked = btoa(encodeURIComponent(JSON.stringify(fragment)));
        data.setData(FRAGMENT, marked);
        // Slate also embeds the encoded fragment in the HTML and can read it from there when
        // pasting, so both places need the marked one.
        data.setData('text/html', data.getData('text/html').replaceAll(copied, marked));
      }
      data.setData('text/plain', readableText(fragment, beginsAtStart(editor)));
    },
  },
});

/** Those that are shown only on a click, since others put them there. Where they are pasted they go on waiting. */
function waitingPictures(editor: Editor): ReadonlySet<unknown> {
  // Without a location this searches the selection. A picture counts as waiting when its view
  // holds no img element, or when it has no view at all.
  const pictures = [...editor.api.nodes<TElement>({ match: { type: 'img' } })];
  return new Set(
    pictures.flatMap(([picture]) =>
      editor.api.toDOMNode(picture)?.querySelector('img') ? [] : [picture.url],
    ),
  );
}

export function readableText(fragment: RichTextValue, isWholeFirstLine = true): string {
  const lines = fragment.flatMap(linesOf);
  // Undefined for an empty fragment, which gives an empty text.
  const [first] = lines;
  // Words out of an item are no item.
  if (first && (lines.length === 1 || !isWholeFirstLine)) first.marker = '';
  return lines.map(({ marker, text }) => marker + text).join('\n');
}

type Editor = Parameters<OverrideEditor>[0]['editor'];

function beginsAtStart(editor: Editor): boolean {
  // Takes the earlier edge, also when the selection was made backwards. Without a selection the
  // answer is false, and the first line loses its marker.
  const start = editor.selection && editor.api.start(editor.selection);
  const block = start && editor.api.block({ at: start });
  return Boolean(block && editor.api.isStart(start, block[1]));
}

/**
 * The marker is kept apart from the text so that it can be dropped, for a first line that is only
 * partly copied and for lines in table cells.
 */
interface Line {
  marker: string;
  text: string;
}

function linesOf(block: RichTextElement): Line[] {
  const { type, children } = block;
  if (type === 'table') return linesOfTable(block);
  // A block that holds blocks adds no line or marker itself; its children are all taken for
  // blocks.
  if (children.some(isBlockElement)) return (children as RichTextElement[]).flatMap(linesOf);
  return [{ marker: markerOf(block), text: textOf(block) }];
}

function linesOfTable({ children }: RichTextElement): Line[] {
  const rows = (children as RichTextElement[]).map((row) => row.children as RichTextElement[]);
  const [only] = rows;
  // What was copied out of one cell is no table.
  if (only && rows.length === 1 && only.length === 1) return only.flatMap(linesOf);
  // A row must stay on one line for a sheet to read it, so line breaks and paragraphs within a
  // cell become spaces: cells with 'a', 'b' and with 'c' give 'a b', a tab, 'c'.
  return rows.map((cells) => ({
    marker: '',
    text: cells
      .map((cell) =>
        linesOf(cell)
          .map(({ text }) => text.replaceAll('\n', ' '))
          .join(' '),
      )
      .join('\t'),
  }));
}

function markerOf({ listStyleType, listStart = 1, checked, indent = 1 }: RichTextElement): string {
  if (!listStyleType) return '';
  // Depth starts at 1, which gets no spaces; an indent of 2 gets four.
  const level = ONE_LEVEL.repeat(indent - 1);
  if (listStyleType === 'todo') return `${level}- [${checked ? 'x' : ' '}] `;
  return `${level}${isOrderedStyle(listStyleType) ? `${listStart}.` : '-'} `;
}

function textOf(node: RichTextNode): string {
  if (isRichTextLeaf(node)) return node.text;
  switch (node.type) {
    case 'inline_equation':
      return `$${node.texExpression ?? ''}$`;
    case 'equation':
      return `$$${node.texExpression ?? ''}$$`;
    case 'date':
      return dateLabel(node.date);
    case 'mention':
      return `@${node.value ?? ''}`;
    case 'recording_timestamp':
      return `[${formatRecordingTimestamp(getRecordingTimestampMs(node))}]`;
    case 'hr':
      return '---';
    case 'media_embed':
      return node.url ?? '';
    case 'img':
    case 'video':
    case 'audio':
    case 'file':
      // An empty caption falls back to the file's name, and without one to an empty text.
      return captionText(node) || String(node.name ?? '');
    default:
      return node.children.map(textOf).join('');
  }
}
