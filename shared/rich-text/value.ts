/** A run of text with one property for each mark it carries. */
export interface RichTextLeaf {
  text: string;
  bold?: true;
  italic?: true;
  underline?: true;
  strikethrough?: true;
  code?: true;
  subscript?: true;
  superscript?: true;
  kbd?: true;
  highlight?: true;
  wavyUnderline?: true;
  color?: string;
  backgroundColor?: string;
  fontSize?: string;
  fontFamily?: string;
  /** Comments and tracked changes add a property named after each one's id. */
  [mark: string]: unknown;
}

export type AiSuggestionType = 'replace' | 'insertBefore' | 'insertAfter';

/** Marks a block that an AI suggestion awaiting review put into the note. */
export interface AiSuggestion {
  id: string;
  type: AiSuggestionType;
}

export interface RichTextElement {
  type: string;
  children: RichTextNode[];
  id?: string;
  aiSuggestion?: AiSuggestion;
  /** Lists are ordinary blocks with these properties; there is no container around them. */
  listStyleType?: string;
  listStart?: number;
  indent?: number;
  checked?: boolean;
  align?: string;
  lineHeight?: number;
  url?: string;
  /** A picture, film or sound that a program put there while nobody reviewed what it wrote. */
  unreviewed?: true;
  texExpression?: string;
  lang?: string;
  [property: string]: unknown;
}

export type RichTextNode = RichTextElement | RichTextLeaf;

/** The body of a note: its top-level blocks. */
export type RichTextValue = RichTextElement[];

/** Kinds that stand inside a line of text. */
const INLINE_TYPES = new Set(['a', 'mention', 'date', 'inline_equation', 'recording_timestamp']);

export const isInlineType = (type: unknown): boolean => INLINE_TYPES.has(type as string);

const BLOCK_TYPES = new Set([
  ...[
    'p',
    'h1',
    'h2',
    'h3',
    'h4',
    'h5',
    'h6',
    'blockquote',
    'hr',
    'code_block',
    'code_line',
    'toc',
    'toggle',
  ],
  ...['table', 'tr', 'td', 'th', 'column_group', 'column', 'callout', 'equation', 'placeholder'],
  ...['img', 'video', 'audio', 'file', 'media_embed'],
]);

/** Whether only a newer version knows this kind. */
export const isUnknownType = (type: string): boolean => !INLINE_TYPES.has(type) && !BLOCK_TYPES.has(type);

/** Of an unknown kind only its place tells, which `normalizeRichTextValue` notes as `inline`. */
export const isInlineElement = ({ type, inline }: RichTextElement): boolean =>
  INLINE_TYPES.has(type) || (inline === true && isUnknownType(type));

export const WAVY_UNDERLINE_KEY = 'wavyUnderline';

export function isRichTextLeaf(node: RichTextNode): node is RichTextLeaf {
  return !('children' in node);
}

export function isRichTextElement(node: RichTextNode): node is RichTextElement {
  return 'children' in node;
}

export function isBlockElement(node: RichTextNode): node is RichTextElement {
  return isRichTextElement(node) && !isInlineElement(node);
}

/** The letters of a node and all that is in it, as they follow each other. */
export function lettersOf(node: RichTextNode): string {
  return isRichTextLeaf(node) ? String(node.text ?? '') : node.children.map(lettersOf).join('');
}

const LINE_OF_TEXT = /^(?:p|h[1-6])$/;

/** Whether a block is a paragraph, an item of a list or a heading, which hold nothing but text. */
export function isLineOfText({ type }: Pick<RichTextElement, 'type'>): boolean {
  return LINE_OF_TEXT.test(type);
}

export function createEmptyRichTextValue(): RichTextValue {
  return [{ type: 'p', children: [{ text: '' }] }];
}

export function cloneRichTextValue(value: RichTextValue): RichTextValue {
  return structuredClone(value);
}

/** Elements that are content by themselves, with no text inside. */
const CONTENT_WITHOUT_TEXT = new Set([
  'hr',
  'toc',
  'img',
  'video',
  'audio',
  'file',
  'media_embed',
  'placeholder',
  'equation',
  'inline_equation',
  'date',
  'mention',
  'recording_timestamp',
]);

export const isContentWithoutText = (type: string): boolean => CONTENT_WITHOUT_TEXT.has(type);

/** Containers that a person made on purpose, also while nothing is written in them yet. */
const STRUCTURE = new Set(['table', 'column_group', 'code_block', 'callout', 'toggle']);

function someNode(nodes: readonly RichTextNode[], matches: (node: RichTextNode) => boolean): boolean {
  return nodes.some((node) => matches(node) || (isRichTextElement(node) && someNode(node.children, matches)));
}

/** True when the value holds no text, not even a blank, and nothing but text blocks. */
export function isEmptyRichTextValue(value: readonly RichTextNode[]): boolean {
  return !someNode(value, (node) =>
    isRichTextLeaf(node) ? node.text !== '' : CONTENT_WITHOUT_TEXT.has(node.type) || STRUCTURE.has(node.type),
  );
}

/** True when losing the value would lose nothing: blanks, rules and empty containers don't count. */
export function richTextHasNothingToKeep(nodes: readonly RichTextNode[]): boolean {
  return !someNode(nodes, (node) =>
    isRichTextLeaf(node)
      ? typeof node.text === 'string' && node.text.trim() !== ''
      : node.type !== 'hr' && CONTENT_WITHOUT_TEXT.has(node.type),
  );
}

/** A copy without the properties that tie a node to its place: block ids and suggestion markers. */
export function stripNodeIdentity<Node extends RichTextNode>(node: Node): Node {
  if (!isRichTextElement(node)) return { ...node };
  const { id: _id, aiSuggestion: _suggestion, ...rest } = node;
  return { ...rest, children: node.children.map(stripNodeIdentity) } as unknown as Node;
}

/**
 * A text that two values share exactly when they hold the same content. What an editor changes by itself when it opens
 * a note is no difference, for it is neither worth saving nor worth drawing the note anew. Editors ask for the text
 * while somebody is typing.
 */
export function serializeRichTextContentIdentity(value: readonly RichTextNode[]): string {
  const parts: string[] = [];
  let marks = '';
  let text = '';
  const endText = () => {
    if (text !== '') parts.push(marks + JSON.stringify(text));
    text = '';
  };
  for (const node of value) {
    if (isRichTextElement(node)) {
      endText();
      parts.push(`{${propertiesIdentity(node)}[${serializeRichTextContentIdentity(node.children)}]}`);
    } else if (node.text !== '') {
      const ownMarks = propertiesIdentity(node);
      if (ownMarks !== marks) endText();
      marks = ownMarks;
      text += node.text;
    }
  }
  endText();
  return parts.join();
}

/** An editor gives blocks their ids, and counts the items of a list through. */
const NOT_CONTENT = new Set(['id', 'listStart', 'children', 'text']);

function propertiesIdentity(node: RichTextNode): string {
  const names = Object.keys(node);
  // Nearly every node is a plain text.
  if (names.length === 1) return '';
  return names
    .filter((name) => !NOT_CONTENT.has(name) && node[name] !== undefined)
    .sort()
    .map((name) => `${name}:${JSON.stringify(sorted(node[name]))}`)
    .join();
}

function sorted(value: unknown): unknown {
  if (!value || typeof value !== 'object') return value;
  if (Array.isArray(value)) return value.map(sorted);
  const entries = Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1));
  return Object.fromEntries(entries.map(([name, part]) => [name, sorted(part)]));
}
