import { createSlatePlugin, isUrl } from 'platejs';
import { markdownToRichTextValue, richTextValueToMarkdown } from './markdown.ts';

/** Markdown in an editor: `editor.api.markdown`, and pasted plain text is read as markdown. */
export const MarkdownPlugin = createSlatePlugin({
  key: 'markdown',
  parser: {
    format: 'text/plain',
    deserialize: ({ data }) => markdownToRichTextValue(data),
    // Formatted text comes with HTML, which keeps more; a lone address becomes a link.
    query: ({ data, dataTransfer }) => !dataTransfer.getData('text/html') && !isUrl(data),
  },
}).extendApi(({ editor }) => ({
  deserialize: markdownToRichTextValue,
  serialize: (value: unknown = editor.children) => richTextValueToMarkdown(value),
}));
