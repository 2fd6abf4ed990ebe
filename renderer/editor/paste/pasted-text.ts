import { isUrl, type SlateEditor } from 'platejs';
import { createPlatePlugin, type PlateEditor } from 'platejs/react';
import type { KeyboardEvent } from 'react';
import { latinKey } from '#renderer/foundation/keyboard/latin-key.ts';
import { allowPictures } from '#renderer/kit/picture.tsx';
import { elementsOf } from '#shared/rich-text/block-changes.ts';
import { listedLanguage } from '#shared/rich-text/code-languages.ts';
import {
  isMarkdownText,
  literalTextToRichText,
  pastedTextPieces,
  splitLines,
  textWithLinks,
} from '#shared/rich-text/pasted-text.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import {
  createEmptyRichTextValue,
  isLineOfText,
  type RichTextElement,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { isInCode } from '../code/typed-code.ts';
import { takeInEmbeddedPicture } from '../media/media-plugin.ts';
import { readPageInPieces } from './pasted-pages.ts';
import { insertPieces, type PastedPiece } from './pasted-pieces.ts';
import { textAround } from './text-around.ts';

/** Letters of source from which on reading a page would be felt. */
const LONG_PAGE = 50_000;

/** The menus press these keys too. The page hears of a paste, but not of which one it is. */
function isPasteAsText(event: KeyboardEvent): boolean {
  return event.shiftKey && (event.ctrlKey || event.metaKey) && latinKey(event) === 'v';
}

export const PastedTextPlugin = createPlatePlugin({
  key: 'pastedText',
  options: { asText: false },
  handlers: {
    onKeyDown: ({ event, setOption }) => setOption('asText', isPasteAsText(event)),
  },
}).overrideEditor(({ editor, getOptions, tf: { insertData, insertFragment } }) => ({
  transforms: {
    insertData(data) {
      const pieces = editor.selection && readPastedText(editor, data, getOptions().asText);
      if (!pieces) return insertData(data);
      const prepared = pieces.map((read) => () => read().map(prepareBlock));
      insertPieces(editor as PlateEditor, prepared);
    },
    insertFragment(fragment) {
      const blocks = (fragment as RichTextValue).map(prepareBlock);
      insertFragment(fillBlock(editor, blocks) as never);
    },
  },
}));

function prepareBlock(block: RichTextElement): RichTextElement {
  // Whoever pastes a picture wants to see it, in a summary, too. One that waits for a click is only moved.
  allowPictures(
    [...elementsOf([block])].flatMap(([{ type, url, unreviewed }]) =>
      type === 'img' && url && !unreviewed ? [url] : [],
    ),
  );
  return takeInEmbeddedPicture(nameLanguage(block));
}

/** Nothing for what has formatting, or is no text. */
function readPastedText(editor: SlateEditor, data: DataTransfer, asText: boolean): PastedPiece[] | undefined {
  const text = data.getData('text/plain');
  if (text === '') return undefined;
  if (isInCode(editor)) return [() => splitLines(text).map(toCodeLine)];
  if (asText) return [() => literalTextToRichText(text)];
  const language = languageOfCodeEditor(data);
  if (language) {
    const children = splitLines(text).map(toCodeLine);
    return standAlone(editor, [() => [{ type: 'code_block', lang: language, children }]]);
  }
  // A lone address becomes a link, or makes one of the selected text.
  if (data.getData('application/x-slate-fragment') || isUrl(text)) return undefined;
  const html = data.getData('text/html');
  if (html) return html.length > LONG_PAGE ? readPageInPieces(editor, html) : undefined;
  const { before, after } = textAround(editor);
  const isPartOfLine = before + after !== '' && splitLines(text).length === 1 && !isMarkdownText(text);
  return isPartOfLine
    ? [() => [{ type: 'p', children: textWithLinks(text) }]]
    : standAlone(
        editor,
        // Who copies an answer has seen no picture yet, only what may be in its address: it goes on waiting for a click.
        pastedTextPieces(text).map((read) => () => markNewPictures(read(), [])),
      );
}

function languageOfCodeEditor(data: DataTransfer): string | undefined {
  try {
    const { mode } = JSON.parse(data.getData('vscode-editor-data'));
    return typeof mode === 'string' ? mode : undefined;
  } catch {
    return undefined;
  }
}

function toCodeLine(text: string): RichTextElement {
  return { type: 'code_line', children: [{ text }] };
}

function nameLanguage(block: RichTextElement): RichTextElement {
  return block.type === 'code_block' && block.lang ? { ...block, lang: listedLanguage(block.lang) } : block;
}

/** The editor joins what is pasted with the text on both sides of the caret, where a heading or an item would end. */
function standAlone(editor: SlateEditor, pieces: PastedPiece[]): PastedPiece[] {
  const { before, after } = textAround(editor);
  const [first, last] = [pieces[0]?.() ?? [], pieces.length > 1 ? (pieces.at(-1)?.() ?? []) : []];
  const beginsApart = before !== '' && !isPlainParagraph(first[0]);
  const endsApart = after !== '' && !isPlainParagraph((last.length > 0 ? last : first).at(-1));
  return [
    () => [...(beginsApart ? createEmptyRichTextValue() : []), ...first],
    ...pieces.slice(1, -1),
    () => [...last, ...(endsApart ? createEmptyRichTextValue() : [])],
  ];
}

function isPlainParagraph(block: RichTextElement | undefined): boolean {
  return block?.type === 'p' && !block.listStyleType;
}

/** An empty heading or item stays one when text is put into it; in a list each line is an item. */
function fillBlock(editor: SlateEditor, fragment: RichTextElement[]): RichTextElement[] {
  const block = editor.api.block()?.[0] as RichTextElement | undefined;
  if (!block || !isLineOfText(block) || !fragment.every(isPlainParagraph)) return fragment;
  const { children: _children, id: _id, ...kind } = block;
  const item = block.checked === undefined ? kind : { ...kind, checked: false };
  return fragment.map((line, index) => (index === 0 || block.listStyleType ? { ...line, ...item } : line));
}
