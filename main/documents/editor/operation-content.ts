import type { SlateEditor } from 'platejs';
import { findBlock } from '#shared/rich-text/block-changes.ts';
import type { RichTextElement, RichTextNode, RichTextValue } from '#shared/rich-text/value.ts';
import { escapeHtml, serializeAttributes, serializeNode, VOID_TAGS } from './ai-html.ts';
import { parseModelHtml } from './editor-kit.ts';
import { type HtmlRoot, parseTopLevelRoots } from './html-roots.ts';
import { WHOLE_DOCUMENT } from './suggestions.ts';

export interface RichTextEditOperation {
  type: 'replace' | 'insertBefore' | 'insertAfter';
  /** The id of a block, or "doc" for the whole document. */
  target: string;
  /** HTML. */
  content: string;
}

/** They make a paragraph an item of a list: without them it would read back as something else. */
const STRUCTURAL_ATTRIBUTES = ['data-indent', 'data-list-style-type', 'data-checked'];

/** Reads what a model wrote for one place of the document. Fails with what the model has to do better. */
export function readOperationContent(editor: SlateEditor, operation: RichTextEditOperation): RichTextValue {
  const place = operation.target === WHOLE_DOCUMENT ? undefined : contextOf(editor, operation);
  const html = place ? fitToPlace(operation, place) : operation.content;
  const roots = parseTopLevelRoots(html);
  const nodes = parseModelHtml(editor, html) as RichTextValue;
  const isEmpty = roots.length === 0 && nodes.map(serializeNode).join('') === '<p></p>';
  if (nodes.length === 0 || isEmpty) {
    throw new Error(`Failed to deserialize HTML content: "${operation.content.slice(0, 100)}"`);
  }
  assertReadsBack(roots, nodes);
  for (const [index, { tag }] of roots.entries()) {
    const fitting = fittingTag(tag, place?.parent);
    if (fitting !== tag) throw readsBackOtherwise(index, tag, fitting);
  }
  return nodes;
}

/** Tables hold rows and nothing else, and rows cells: what is out of place there, or elsewhere, goes when the editor tidies up. */
function fittingTag(tag: string, parent: string | undefined): string {
  if (parent === 'table') return 'tr';
  if (parent === 'tr') return tag === 'th' ? tag : 'td';
  return /^t[rdh]$/.test(tag) ? 'p' : tag;
}

interface Place {
  /** The kind of the block that holds the target; absent for one of the document's own. */
  parent?: string;
  target: HtmlRoot | undefined;
  /** The target, the block before it and the one after it. */
  neighbours: HtmlRoot[];
}

function contextOf(editor: SlateEditor, { target }: RichTextEditOperation): Place {
  const found = findBlock(editor, target);
  if (!found) return { target: undefined, neighbours: [] };
  const [node, path] = found;
  const parent = (path.length > 1 ? editor.api.node(path.slice(0, -1))?.[0] : editor) as unknown;
  const { type, children: siblings } = parent as { type?: string; children: RichTextNode[] };
  const index = path.at(-1) as number;
  const neighbours = [node, siblings[index - 1], siblings[index + 1]].flatMap((block) =>
    block ? parseTopLevelRoots(serializeNode(block)).slice(0, 1) : [],
  );
  return { target: neighbours[0], neighbours, ...(type && { parent: type }) };
}

function fitToPlace({ type, content }: RichTextEditOperation, { target, neighbours }: Place): string {
  const isTagless = content.trim() !== '' && !/<[a-z/!]/i.test(content);
  if (isTagless) {
    const isHeading = /^h[1-6]$/.test(target?.tag ?? '');
    const fits = target && !VOID_TAGS.has(target.tag) && (type === 'replace' || !isHeading);
    const tag = fits ? target.tag : 'p';
    return fitToPlace(
      { type, target: '', content: `<${tag}>${escapeHtml(content.trim())}</${tag}>` },
      { target, neighbours },
    );
  }
  let html = content;
  for (const root of parseTopLevelRoots(content).reverse()) {
    const model = neighbours.find(({ tag }) => tag === root.tag);
    const lacking = STRUCTURAL_ATTRIBUTES.filter(
      (name) => !(name in root.attributes) && model?.attributes[name],
    );
    if (!model || lacking.length === 0) continue;
    const added = lacking.map((name) => {
      // What is added to a list has yet to be done.
      const isNew = name === 'data-checked' && type !== 'replace';
      return [name, isNew ? 'false' : model.attributes[name]] as const;
    });
    const isSelfClosing = root.openTag.endsWith('/>');
    const open = root.openTag.slice(0, isSelfClosing ? -2 : -1).trimEnd();
    const openTag = `${open}${serializeAttributes(Object.fromEntries(added))}${isSelfClosing ? ' />' : '>'}`;
    html = html.slice(0, root.start) + openTag + html.slice(root.start + root.openTag.length);
  }
  return html;
}

/** HTML that the editor understands otherwise than it was meant must not get into the note. */
function assertReadsBack(expected: readonly HtmlRoot[], nodes: readonly RichTextElement[]): void {
  if (expected.length === 0) return;
  if (nodes.length !== expected.length) {
    throw new Error(
      `The HTML content deserialized into ${nodes.length} top-level node(s), but ${expected.length} were expected.`,
    );
  }
  for (const [index, root] of expected.entries()) {
    const actual = parseTopLevelRoots(serializeNode(nodes[index] as RichTextElement))[0];
    if (!actual) throw new Error(`Missing deserialized node for expected <${root.tag}> content.`);
    if (actual.tag !== root.tag) throw readsBackOtherwise(index, root.tag, actual.tag);
    for (const name of STRUCTURAL_ATTRIBUTES) {
      const [wanted, received = ''] = [root.attributes[name], actual.attributes[name]];
      if (wanted === undefined || wanted === received) continue;
      throw new Error(
        `The structural attribute "${name}" on <${root.tag}> did not survive deserialization. Expected "${wanted}", received "${received}".`,
      );
    }
  }
}

const readsBackOtherwise = (index: number, expected: string, actual: string) =>
  new Error(
    `The HTML content for root #${index + 1} was normalized as <${expected}>, but deserialized back as <${actual}>. Ensure the structural attributes required by that element are present.`,
  );
