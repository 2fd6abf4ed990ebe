import { NodeApi, type SlateEditor } from 'platejs';
import { markdownToRichTextValue } from '#shared/rich-text/markdown.ts';
import { splitMarkdown } from '#shared/rich-text/markdown-sections.ts';
import {
  createEmptyRichTextValue,
  type RichTextElement,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from '#shared/rich-text/value.ts';

/** A long part that took longer is read again only when it has grown by half, else it would hold up each piece. */
const SLOW_MS = 50;
const LONG_PART = 2000;

/**
 * Writes markdown into an editor while it arrives. The last part of the text is parsed again with every piece, as
 * more text can change what it means; what lies before is settled and no longer touched.
 */
export class MarkdownStream {
  readonly #editor: SlateEditor;
  #unsettled = '';
  /** The top-level blocks that the unsettled text has become. */
  #blocks: RichTextValue = [];
  #position: number | undefined;
  /** How long the unsettled text must be to be read again. */
  #nextLength = 0;

  constructor(editor: SlateEditor) {
    this.#editor = editor;
  }

  insert(markdown: string): void {
    this.#unsettled += markdown;
    if (this.#unsettled.length >= this.#nextLength) this.#show();
  }

  /** Shows also what would have waited for more. */
  finish(): void {
    if (this.#nextLength > 0) this.#show();
  }

  #show(): void {
    const start = performance.now();
    const sections = splitMarkdown(this.#unsettled, 1);
    const last = sections.pop() ?? '';
    this.#editor.tf.withoutNormalizing(() => {
      if (sections.length > 0) {
        const settled = markdownToRichTextValue(sections.join(''));
        this.#replace(settled);
        this.#position = (this.#position ?? 0) + settled.length;
        this.#blocks = [];
      }
      this.#unsettled = last;
      if (last.trim() !== '') this.#replace(markdownToRichTextValue(last));
    });
    const isSlow = last.length > LONG_PART && performance.now() - start > SLOW_MS;
    this.#nextLength = isSlow ? last.length * 1.5 : 0;
  }

  /** Changes only the blocks that differ from what stands there. */
  #replace(blocks: RichTextValue): void {
    const { tf } = this.#editor;
    const position = this.#start();
    let same = 0;
    while (same < this.#blocks.length && isSameBlock(this.#blocks[same], blocks[same])) same++;
    for (let index = this.#blocks.length - 1; index >= same; index--)
      tf.removeNodes({ at: [position + index] });
    if (same < blocks.length) tf.insertNodes(blocks.slice(same), { at: [position + same] });
    this.#blocks = blocks;
  }

  /** The stream begins at the caret; an empty paragraph there makes room for it. */
  #start(): number {
    if (this.#position !== undefined) return this.#position;
    const { children, selection } = this.#editor;
    const index = Math.min(selection?.focus.path[0] ?? children.length - 1, children.length - 1);
    const block = children[index];
    const isFree =
      block?.type === 'p' &&
      !block.listStyleType &&
      NodeApi.string(block) === '' &&
      block.children.length === 1;
    this.#position = isFree ? index : index + 1;
    if (isFree) this.#blocks = [{ type: 'p', children: [{ text: '' }] }];
    return this.#position;
  }
}

function isSameBlock(one: RichTextElement | undefined, other: RichTextElement | undefined): boolean {
  return (
    one !== undefined &&
    other !== undefined &&
    serializeRichTextContentIdentity([one]) === serializeRichTextContentIdentity([other])
  );
}

/** Empties the editor and puts the caret at its start. */
export function emptyEditor(editor: SlateEditor): void {
  editor.tf.setValue(createEmptyRichTextValue());
  editor.tf.select({ path: [0, 0], offset: 0 });
}
