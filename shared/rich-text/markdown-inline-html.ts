import type { Nodes, Parents, PhrasingContent } from 'mdast';
import type { Handle } from 'mdast-util-to-markdown';

/**
 * Highlights and underlines have no markdown of their own: they are written as `mark` and `u` tags. A parser
 * gives such tags as single raw nodes around the text, so they are paired again after parsing.
 */

export const INLINE_HTML_OPEN_TAG = /^<(mark|u)(\s[^>]*)?>$/i;
export const INLINE_HTML_CLOSE_TAG = /^<\/(mark|u)\s*>$/i;
export const WAVY_STYLE = /text-decoration[^;"']*\bwavy\b/i;
export const WAVY_UNDERLINE_OPEN_TAG = '<u style="text-decoration: underline wavy red">';
export const INLINE_HTML_MARK_NODE = 'inlineHtmlMark';

export interface InlineHtmlMark {
  type: typeof INLINE_HTML_MARK_NODE;
  open: string;
  close: string;
  children: PhrasingContent[];
}

/** The text of a tag pair, read back as the mark that the tag stands for. */
interface PairedMark {
  type: 'mark' | 'u' | 'wavyUnderline';
  children: Nodes[];
}

interface OpenTag {
  name: string;
  kind: PairedMark['type'];
  /** Where the opening tag stands in the output. */
  position: number;
}

export function pairInlineHtmlMarks(children: readonly Nodes[]): Nodes[] {
  const output: Nodes[] = [];
  const openTags: OpenTag[] = [];
  for (const child of children) {
    const html = child.type === 'html' ? child.value : '';
    const opening = INLINE_HTML_OPEN_TAG.exec(html);
    if (opening) {
      const name = (opening[1] as string).toLowerCase() as 'mark' | 'u';
      const kind = name === 'u' && WAVY_STYLE.test(opening[2] ?? '') ? 'wavyUnderline' : name;
      openTags.push({ name, kind, position: output.length });
      output.push(child);
      continue;
    }
    const closing = INLINE_HTML_CLOSE_TAG.exec(html)?.[1]?.toLowerCase();
    const index = closing === undefined ? -1 : openTags.findLastIndex((tag) => tag.name === closing);
    const open = openTags[index];
    if (!open) {
      output.push(child);
      continue;
    }
    // Tags opened inside the pair and not closed there stay as they are.
    openTags.length = index;
    const [, ...content] = output.splice(open.position);
    output.push({ type: open.kind, children: content } as unknown as Nodes);
  }
  return output;
}

/** Pairs the tags among the children of every node of the tree. */
export function pairInlineHtmlMarksDeep(node: Nodes): void {
  if (!('children' in node)) return;
  const parent = node as Parents;
  if (parent.children.some((child) => child.type === 'html')) {
    parent.children = pairInlineHtmlMarks(parent.children) as typeof parent.children;
  }
  for (const child of parent.children) pairInlineHtmlMarksDeep(child);
}

export const stringifyInlineHtmlMark: Handle = (node: InlineHtmlMark, _parent, state, info) => {
  const tracker = state.createTracker(info);
  const open = tracker.move(node.open);
  const content = tracker.move(
    state.containerPhrasing(
      { type: 'paragraph', children: node.children },
      { ...tracker.current(), before: '>', after: '<' },
    ),
  );
  return open + content + tracker.move(node.close);
};

/** Without it the writer can't see that the next character is a tag's, and escapes what stands before. */
(stringifyInlineHtmlMark as Handle & { peek?: () => string }).peek = () => '<';
