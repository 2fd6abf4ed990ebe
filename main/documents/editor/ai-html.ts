import {
  isRichTextElement,
  type RichTextElement,
  type RichTextLeaf,
  type RichTextNode,
  WAVY_UNDERLINE_KEY,
} from '#shared/rich-text/value.ts';

/**
 * A note as language models read and write it: plain HTML in which every block carries its id, so that an edit can
 * name the block that it means.
 */

interface NodeForm {
  tag: string;
  attributes?: Record<string, string | undefined>;
  /** Only where they aren't simply the node's own children. */
  children?: string;
  selfClosing?: true;
}

/** The tags of elements whose form is just a tag; others have a function in `FORMS`. */
const ELEMENT_TAGS: Record<string, string> = {
  p: 'p',
  h1: 'h1',
  h2: 'h2',
  h3: 'h3',
  h4: 'h4',
  h5: 'h5',
  h6: 'h6',
  blockquote: 'blockquote',
  hr: 'hr',
  code_block: 'pre',
  table: 'table',
  tr: 'tr',
  td: 'td',
  th: 'th',
  toggle: 'details',
  img: 'img',
  video: 'video',
  audio: 'audio',
  callout: 'aside',
  a: 'a',
  mention: 'span',
};

/** From the innermost tag to the outermost. */
const MARK_TAGS: Record<string, string> = {
  bold: 'strong',
  italic: 'em',
  underline: 'u',
  code: 'code',
  strikethrough: 's',
  subscript: 'sub',
  superscript: 'sup',
  highlight: 'mark',
  // `u` is the plain underline already.
  [WAVY_UNDERLINE_KEY]: 'ins',
  kbd: 'kbd',
};

/** Tags that are written without an end. */
export const VOID_TAGS: ReadonlySet<string> = new Set(['hr', 'img']);

const FORMS: Record<string, (element: RichTextElement) => NodeForm> = {
  p(element) {
    const { listStyleType: style, checked } = element;
    const indent = typeof element.indent === 'number' && element.indent > 0 ? element.indent : undefined;
    if (!style) return { tag: 'p', attributes: { 'data-indent': indent?.toString() } };
    const attributes = {
      'data-indent': String(indent ?? 1),
      'data-list-style-type': style,
      'data-checked': style === 'todo' ? String(checked === true) : undefined,
    };
    return { tag: 'li', attributes };
  },
  code_block(element) {
    const lines = element.children.map((line) => (isRichTextElement(line) ? serializeChildren(line) : ''));
    const code = `<code>${lines.join('\n')}</code>`;
    return { tag: 'pre', attributes: { 'data-language': element.lang || undefined }, children: code };
  },
  hr: () => ({ tag: 'hr', selfClosing: true }),
  img: ({ url }) => ({ tag: 'img', attributes: { src: url ?? '' }, selfClosing: true }),
  a: ({ url }) => ({ tag: 'a', attributes: { href: url ?? '' } }),
};

export function serializeNode(node: RichTextNode): string {
  if (!isRichTextElement(node)) return serializeText(node);
  const form = FORMS[node.type]?.(node) ?? { tag: ELEMENT_TAGS[node.type] ?? 'div' };
  const open = `<${form.tag}${serializeAttributes({ 'data-node-id': node.id, ...form.attributes })}`;
  return form.selfClosing
    ? `${open} />`
    : `${open}>${form.children ?? serializeChildren(node)}</${form.tag}>`;
}

function serializeChildren(element: RichTextElement): string {
  return element.children.map(serializeNode).join('');
}

export function serializeText(leaf: RichTextLeaf): string {
  if (leaf.text === '') return '';
  return Object.entries(MARK_TAGS).reduce(
    (html, [mark, tag]) => (leaf[mark] ? `<${tag}>${html}</${tag}>` : html),
    escapeHtml(leaf.text),
  );
}

/** Each with a blank before it; those without a value are left out. */
export function serializeAttributes(attributes: Record<string, string | undefined>): string {
  return Object.entries(attributes)
    .map(([name, value]) =>
      value === undefined ? '' : ` ${name}="${escapeHtml(value).replaceAll('"', '&quot;')}"`,
    )
    .join('');
}

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

export function escapeHtml(text: string): string {
  return text.replace(/[&<>]/g, (character) => ESCAPES[character] as string);
}

/** What a model may write. */
export function getSupportedTags(): { elements: string[]; marks: string[] } {
  return { elements: Object.values(ELEMENT_TAGS), marks: Object.values(MARK_TAGS) };
}

/** What a model has to know of single kinds of content beyond their tags. */
export const NODE_INSTRUCTIONS: readonly string[] = [
  `Lists: every list item is a flat, top-level <li> with data-indent and data-list-style-type; never put it into <ul> or <ol>, which only the display adds. data-list-style-type is "disc" (bullet), "decimal" (numbered) or "todo" (checkbox); a "todo" item also has data-checked="true" or data-checked="false". Nest by a higher data-indent (1, 2, 3 …). To add an item to a list, insert after the item before it an <li> with the same data-indent and data-list-style-type.`,
  'Code: write a code block as <pre data-language="js"><code>code here</code></pre>.',
  'Images: write an image as <img src="url" />.',
  'Links: write a link as <a href="url">text</a>.',
  '<ins> is a red wavy underline: text flagged for attention. It is no tracked insertion.',
];
