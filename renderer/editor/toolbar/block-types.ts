import { toggleCodeBlock, unwrapCodeBlock } from '@platejs/code-block';
import { type NodeEntry, type Path, PathApi, type SlateEditor, type TElement } from 'platejs';

const LIST_KINDS = new Set(['disc', 'decimal', 'todo']);

/**
 * What a block is to the person who writes it: a list item is a "disc", "decimal" or "todo", whatever block carries
 * it, and a paragraph in a quote is a quote.
 */
export function getBlockType(editor: SlateEditor, [block, path]: NodeEntry<TElement>): string {
  const { listStyleType } = block;
  if (typeof listStyleType === 'string') return LIST_KINDS.has(listStyleType) ? listStyleType : 'decimal';
  if (block.type === 'code_line') return 'code_block';
  return block.type === 'p' && quoteAround(editor, path) ? 'blockquote' : block.type;
}

function quoteAround(editor: SlateEditor, path: Path): Path | undefined {
  const parent = path.length > 1 ? editor.api.node<TElement>(PathApi.parent(path)) : undefined;
  return parent?.[0].type === 'blockquote' ? parent[1] : undefined;
}

/** The blocks of the selection that hold text themselves. */
export function selectedBlocks(editor: SlateEditor): NodeEntry<TElement>[] {
  if (!editor.selection) return [];
  return [...editor.api.nodes<TElement>({ block: true, mode: 'lowest' })];
}

/** Kinds that need more than another type name. */
const setBlockMap: Record<string, (editor: SlateEditor, path: Path) => void> = {
  disc: (editor, path) => setList(editor, path, 'disc'),
  decimal: (editor, path) => setList(editor, path, 'decimal'),
  todo: (editor, path) => setList(editor, path, 'todo'),
  code_block: (editor, path) => {
    editor.tf.setNodes({ type: 'code_line' }, { at: path });
    editor.tf.wrapNodes({ type: 'code_block', children: [] }, { at: path });
  },
  blockquote: (editor, path) => {
    editor.tf.setNodes({ type: 'p' }, { at: path });
    editor.tf.wrapNodes({ type: 'blockquote', children: [] }, { at: path });
  },
};

function setList(editor: SlateEditor, at: Path, listStyleType: string): void {
  const checked = listStyleType === 'todo' ? { checked: false } : {};
  editor.tf.setNodes({ type: 'p', indent: 1, listStyleType, ...checked }, { at });
}

/** Turns the selected blocks, or the one at the path, into another kind. */
export function setBlockType(editor: SlateEditor, type: string, { at }: { at?: Path } = {}): void {
  editor.tf.withoutNormalizing(() => {
    const isInCode = !at && editor.api.some({ match: { type: 'code_block' } });
    if (isInCode && type === 'code_block') return;
    if (isInCode) unwrapCodeBlock(editor);
    if (!at && type === 'code_block') {
      // Several blocks become the lines of one piece of code.
      for (const [, path] of selectedBlocks(editor))
        editor.tf.unsetNodes(['listStyleType', 'indent', 'checked'], { at: path });
      toggleCodeBlock(editor);
      return;
    }
    const target = at ? editor.api.node<TElement>(at) : undefined;
    const targets = target ? [target] : selectedBlocks(editor);
    // Later blocks first: taking one out of its quote moves those after it.
    for (const [block, path] of targets.reverse()) setOne(editor, block, path, type);
  });
}

function setOne(editor: SlateEditor, block: TElement, path: Path, type: string): void {
  let at = path;
  const quote = quoteAround(editor, path);
  if (quote) {
    if (type === 'blockquote') return;
    const place = editor.api.pathRef(path);
    editor.tf.liftNodes({ at: path });
    at = place.unref() ?? path;
  }
  if (block.listStyleType) editor.tf.unsetNodes(['listStyleType', 'indent', 'checked', 'listStart'], { at });
  const set = setBlockMap[type];
  if (set) set(editor, at);
  else if (block.type !== type) editor.tf.setNodes({ type }, { at });
}
