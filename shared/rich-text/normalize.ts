import { createEmptyRichTextValue, isBlockElement, type RichTextNode, type RichTextValue } from './value.ts';

/** Open menus of an editor stand in its document, but are no part of the note. */
const MENU_TYPES = new Set(['slash_input', 'mention_input']);

/**
 * Makes any stored or edited value one that an editor can open: blocks at the top level, no element without
 * children, no leaf without text. What is well-formed comes back as it is, the same objects.
 */
export function normalizeRichTextValue(value: unknown): RichTextValue {
  if (!Array.isArray(value)) return createEmptyRichTextValue();
  const nodes = normalizeNodes(value);
  if (nodes.length === 0) return createEmptyRichTextValue();
  return nodes.every(isBlockElement) ? nodes : wrapInlineRuns(nodes);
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
  if (MENU_TYPES.has(record.type as string)) return undefined;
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
    if (isBlockElement(node)) {
      paragraph = undefined;
      blocks.push(node);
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
