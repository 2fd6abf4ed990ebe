import { unwrapCodeBlock } from '@platejs/code-block';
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
  const blocks = [...editor.api.nodes<TElement>({ block: true, mode: 'lowest' })];
  // A picture or a formula would be gone as anything else.
  return blocks.filter(([block]) => !editor.api.isVoid(block));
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
    const target = at ? editor.api.node<TElement>(at) : undefined;
    if (target) {
      setOne(editor, target[1], type);
      return;
    }
    const isInCode = editor.api.some({ match: { type: 'code_block' } });
    if (isInCode && type === 'code_block') return;
    if (isInCode) unwrapCodeBlock(editor);
    const blocks = selectedBlocks(editor).map(([, path]) => editor.api.pathRef(path));
    for (const block of blocks)
      if (block.current) setOne(editor, block.current, JOINED.has(type) ? 'p' : type);
    const paths = blocks.map((block) => block.unref()).filter((path) => path !== null);
    // Several blocks become one quote, or the lines of one piece of code.
    if (type === 'blockquote') quoteTogether(editor, paths);
    if (type === 'code_block') {
      for (const at of paths) editor.tf.setNodes({ type: 'code_line' }, { at });
      for (const run of siblingRuns(paths)) wrapRun(editor, run, 'code_block');
    }
  });
}

const JOINED = new Set(['blockquote', 'code_block']);

/** Quotes the selected blocks, or takes them out of their quotes. */
export function toggleQuote(editor: SlateEditor): void {
  const isQuoted = selectedBlocks(editor).every((entry) => getBlockType(editor, entry) === 'blockquote');
  setBlockType(editor, isQuoted ? 'p' : 'blockquote');
}

/** What only holds its own rows, cells or columns: a quote around some of them would end it. */
const FIXED_PARTS = new Set(['table', 'tr', 'column_group']);

function quoteTogether(editor: SlateEditor, paths: readonly Path[]): void {
  const [first, last] = [paths[0], paths.at(-1)];
  if (!first || !last) return;
  const common = PathApi.equals(first, last) ? PathApi.parent(first) : PathApi.common(first, last);
  const around = common.length > 0 ? editor.api.node<TElement>(common)?.[0] : undefined;
  const depth = common.length;
  const runs =
    around && FIXED_PARTS.has(around.type)
      ? siblingRuns(paths)
      : [{ start: first.slice(0, depth + 1), count: (last[depth] ?? 0) - (first[depth] ?? 0) + 1 }];
  for (const run of runs) wrapRun(editor, run, 'blockquote');
}

/** Blocks that follow each other in the same place. */
interface Run {
  start: Path;
  count: number;
}

function siblingRuns(paths: readonly Path[]): Run[] {
  const runs: Run[] = [];
  let previous: Path | undefined;
  for (const path of paths) {
    const run = runs.at(-1);
    if (run && previous && PathApi.equals(PathApi.next(previous), path)) run.count++;
    else runs.push({ start: path, count: 1 });
    previous = path;
  }
  // From the end, where no other place moves.
  return runs.reverse();
}

function wrapRun(editor: SlateEditor, { start, count }: Run, type: string): void {
  editor.tf.wrapNodes({ type, children: [] }, { at: start });
  for (let index = 1; index < count; index++) {
    editor.tf.moveNodes({ at: PathApi.next(start), to: [...start, index] });
  }
}

function setOne(editor: SlateEditor, path: Path, type: string): void {
  const place = editor.api.pathRef(path);
  if (quoteAround(editor, path)) editor.tf.liftNodes({ at: path });
  const at = place.unref() ?? path;
  const block = editor.api.node<TElement>(at)?.[0];
  if (block?.listStyleType) editor.tf.unsetNodes(['listStyleType', 'indent', 'checked', 'listStart'], { at });
  const set = setBlockMap[type];
  if (set) set(editor, at);
  else if (block?.type !== type) editor.tf.setNodes({ type }, { at });
}
