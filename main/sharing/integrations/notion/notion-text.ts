import {
  formatRecordingTimestamp,
  getRecordingTimestampMs,
  RECORDING_TIMESTAMP_KEY,
} from '#shared/rich-text/recording-timestamp.ts';
import {
  isBlockElement,
  isRichTextLeaf,
  lettersOf,
  type RichTextElement,
  type RichTextLeaf,
  type RichTextNode,
} from '#shared/rich-text/value.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';

/** Lines of a note as Notion takes them. It refuses a whole page for a single text that is too long. */

/** In 16-bit units, as everywhere in Notion. */
const NOTION_RICH_TEXT_LIMIT = 2000;
const NOTION_EQUATION_LIMIT = 1000;
const NOTION_LINK_LIMIT = 2000;
/** Of texts in a line, blocks in a block, rows of a table and cells of a row. */
export const NOTION_ARRAY_LIMIT = 100;

interface Annotations {
  bold?: true;
  italic?: true;
  strikethrough?: true;
  underline?: true;
  code?: true;
  color?: string;
}

interface Context {
  link?: string | undefined;
  annotations?: Annotations;
}

export type NotionText = { annotations?: Annotations } & (
  | { type: 'text'; text: { content: string; link?: { url: string } } }
  | { type: 'equation'; equation: { expression: string } }
);

export function notionRichText(content: string, { link, annotations = {} }: Context = {}): NotionText[] {
  return piecesOf(content).map((piece) => ({
    type: 'text',
    text: { content: piece, ...(link && { link: { url: link } }) },
    ...carried(annotations),
  }));
}

const carried = (annotations: Annotations) => (Object.keys(annotations).length > 0 ? { annotations } : {});

function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    const end = start + NOTION_RICH_TEXT_LIMIT;
    // Half an emoji at the end of one piece, and half at the start of the next, would be two broken signs.
    const isInEmoji = end < text.length && /[\uD800-\uDBFF]/.test(text.charAt(end - 1));
    const piece = text.slice(start, isInEmoji ? end - 1 : end);
    pieces.push(piece);
    start += piece.length;
  }
  return pieces;
}

/** A formula as one, or as text when it is too long to be one. */
export function formula(expression: unknown, context: Context = {}): NotionText[] {
  const tex = typeof expression === 'string' ? expression.trim() : '';
  if (tex === '') return [];
  if (tex.length > NOTION_EQUATION_LIMIT) return notionRichText(tex, context);
  return [{ type: 'equation', equation: { expression: tex }, ...carried(context.annotations ?? {}) }];
}

/** The address of a page on the web; Notion refuses all others, and the page with them. */
export function webLink(address: unknown): string | undefined {
  const url = typeof address === 'string' ? URL.parse(address.trim()) : null;
  if (!url || !/^https?:$/.test(url.protocol) || url.href.length > NOTION_LINK_LIMIT) return undefined;
  return url.href;
}

export const MEDIA_TYPES: ReadonlySet<string> = new Set(['img', 'media_embed', 'video', 'audio', 'file']);

/** What is said of a picture, film or file. Its address on this device isn't written: it names the user. */
export function mediaText(element: RichTextElement): NotionText[] {
  const link = webLink(element.url);
  const caption = captionOf(element, { link });
  if (caption.length > 0) return caption;
  const name = typeof element.name === 'string' ? element.name.trim() : '';
  return notionRichText(name || link || '', { link });
}

export function captionOf({ caption }: RichTextElement, context: Context = {}): NotionText[] {
  return Array.isArray(caption) ? trimRichTextEnd(inlineRichText(caption as RichTextNode[], context)) : [];
}

/** What stands in a line. Blocks in it, as in the cell of a table, begin lines of their own. */
export function inlineRichText(nodes: readonly RichTextNode[], context: Context = {}): NotionText[] {
  const texts: NotionText[] = [];
  let isAfterBlock = false;
  for (const node of nodes) {
    const own = inlineOf(node, context);
    if (own.length === 0) continue;
    const isBlock = isBlockElement(node);
    if (texts.length > 0 && (isBlock || isAfterBlock)) texts.push(...notionRichText('\n'));
    texts.push(...own);
    isAfterBlock = isBlock;
  }
  return texts;
}

function inlineOf(node: RichTextNode, context: Context): NotionText[] {
  if (isRichTextLeaf(node)) {
    const annotations = mergeAnnotations(context.annotations ?? {}, node);
    return notionRichText(String(node.text ?? ''), { ...context, annotations });
  }
  if (MEDIA_TYPES.has(node.type)) return mediaText(node);
  switch (node.type) {
    case 'equation':
    case 'inline_equation':
      return formula(node.texExpression, context);
    case 'date':
      return notionRichText(dateText(node.date), context);
    case 'mention':
      return node.value ? notionRichText(`@${node.value}`, context) : [];
    case RECORDING_TIMESTAMP_KEY:
      return notionRichText(`[${formatRecordingTimestamp(getRecordingTimestampMs(node))}]`, context);
    default:
      return inlineRichText(node.children, { ...context, link: webLink(node.url) ?? context.link });
  }
}

function dateText(date: unknown): string {
  const written = String(date ?? '');
  // A date alone would be read as midnight in Greenwich, which is the day before in the Americas.
  if (/^\d{4}-\d{2}-\d{2}$/.test(written)) return written;
  const day = new Date(written);
  return Number.isNaN(day.getTime()) ? written : getLocalDateString(day);
}

function mergeAnnotations(inherited: Annotations, leaf: RichTextLeaf): Annotations {
  return {
    ...inherited,
    ...(leaf.bold && { bold: true }),
    ...(leaf.italic && { italic: true }),
    ...(leaf.strikethrough && { strikethrough: true }),
    ...(leaf.underline && { underline: true }),
    ...((leaf.code || leaf.kbd) && { code: true }),
    ...(leaf.highlight && { color: 'yellow_background' }),
  };
}

export function trimRichTextEnd(texts: readonly NotionText[]): NotionText[] {
  const trimmed = [...texts];
  for (let last = trimmed.pop(); last; last = trimmed.pop()) {
    if (last.type === 'equation') return [...trimmed, last];
    const content = last.text.content.trimEnd();
    if (content) return [...trimmed, { ...last, text: { ...last.text, content } }];
  }
  return [];
}

/** For a place that can't be split, such as a cell: what is too much for it loses its looks, not its words. */
export function capRichText(texts: readonly NotionText[]): NotionText[] {
  if (texts.length <= NOTION_ARRAY_LIMIT) return [...texts];
  for (let kept = NOTION_ARRAY_LIMIT - 1; kept > 0; kept--) {
    const rest = notionRichText(texts.slice(kept).map(contentOf).join(''));
    if (kept + rest.length <= NOTION_ARRAY_LIMIT) return [...texts.slice(0, kept), ...rest];
  }
  return notionRichText(texts.map(contentOf).join('')).slice(0, NOTION_ARRAY_LIMIT);
}

export const contentOf = (text: NotionText) =>
  text.type === 'text' ? text.text.content : text.equation.expression;

/** The lines of a block of code, or of whatever holds lines. */
export const linesOf = ({ children }: RichTextElement) =>
  children.map(lettersOf).join(children.every(isRichTextLeaf) ? '' : '\n');
