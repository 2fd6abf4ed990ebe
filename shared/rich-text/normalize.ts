import { createEmptyRichTextValue, type RichTextNode, type RichTextValue } from './value.ts';

/** Kinds that stand inside a line of text; at the top level they need a paragraph around them. */
const INLINE_TYPES = new Set(['a', 'mention', 'date', 'inline_equation', 'recording_timestamp']);

/** The open command menu of an editor stands in its document, but is no part of the note. */
const MENU_TYPE = 'slash_input';

/**
 * Makes any stored or edited value one that an editor can open: blocks at the top level, no element without
 * children, no leaf without text. What is well-formed comes back as it is, the same objects.
 */
export function normalizeRichTextValue(value: unknown): RichTextValue {
  if (!Array.isArray(value)) return createEmptyRichTextValue();
  const nodes = normalizeNodes(value);
  if (nodes.length === 0) return createEmptyRichTextValue();
  return nodes.some(isInlineContent) ? wrapInlineRuns(nodes) : (nodes as RichTextValue);
}

function isInlineContent(node: RichTextNode): boolean {
  return !('children' in node) || INLINE_TYPES.has(node.type as string);
}

function normalizeNodes(nodes: readonly unknown[]): RichTextNode[] {
  const normalized = nodes.map(normalizeNode);
  const unchanged = normalized.every((node, index) => node === nodes[index]);
  return unchanged ? (nodes as RichTextNode[]) : normalized.filter((node) => node !== undefined);
}

function normalizeNode(node: unknown): RichTextNode | undefined {
  if (typeof node === 'string') return { text: node };
  if (!node || typeof node !== 'object' || Array.isArray(node)) return undefined;
  const record = node as Record<string, unknown>;
  if (!('children' in record) && !('type' in record)) {
    if (typeof record.text === 'string') return record as RichTextNode;
    return 'text' in record ? { ...record, text: '' } : undefined;
  }
  if (record.type === MENU_TYPE) return undefined;
  const children = Array.isArray(record.children) ? normalizeNodes(record.children) : [];
  const type = typeof record.type === 'string' && record.type !== '' ? record.type : 'p';
  if (type === record.type && children === record.children && children.length > 0) {
    return record as RichTextNode;
  }
  return { ...record, type, children: children.length > 0 ? children : [{ text: '' }] } as RichTextNode;
}

function wrapInlineRuns(nodes: readonly RichTextNode[]): RichTextValue {
  const blocks: RichTextValue = [];
  let paragraph: RichTextNode[] | undefined;
  for (const node of nodes) {
    if (!isInlineContent(node)) {
      paragraph = undefined;
      blocks.push(node as RichTextValue[number]);
      continue;
    }
    if (!paragraph) {
      paragraph = [];
      blocks.push({ type: 'p', children: paragraph });
    }
    paragraph.push(node);
  }
  return blocks;
}
