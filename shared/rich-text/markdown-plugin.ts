/*
 * Makes two conversion functions reachable through an editor; writing without an argument takes
 * what the editor holds at that call.
 */
import { createSlatePlugin } from 'platejs';
import { markdownToRichTextValue, richTextValueToMarkdown } from './markdown.ts';

/** Markdown in an editor: `editor.api.markdown`. */
export const MarkdownKit = [
  createSlatePlugin({ key: 'markdown' }).extendApi(({ editor }) => ({
    deserialize: markdownToRichTextValue,
    serialize: (value: unknown = editor.children) => richTextValueToMarkdown(value),
  })),
];
