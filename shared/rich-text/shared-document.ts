import { slateNodesToInsertDelta, withYjs, YjsEditor, yTextToSlateElement } from '@slate-yjs/core';
import { createSlatePlugin, NodeIdPlugin, type Point, type SlateEditor } from 'platejs';
import type {
  Descendant,
  Editor,
  InsertNodeOperation,
  InsertTextOperation,
  Operation,
  RemoveNodeOperation,
  RemoveTextOperation,
} from 'slate';
import type { XmlText, YEvent } from 'yjs';
import { changeMarks } from './block-changes.ts';
import { findShown, readOthersLetters } from './others-letters.ts';
import { findSharedPlace } from './shared-places.ts';
import {
  isBlockElement,
  isLineOfText,
  isRichTextElement,
  lettersOf,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from './value.ts';

/** The name of the shared text inside a note's document: the core and every window use the same. */
export const SHARED_ROOT = 'content';

interface SharedDocumentOptions {
  localOrigin: unknown;
  /**
   * Puts in order what others wrote, such as a line that stands outside any paragraph. One editor alone may have it: two
   * would each put the same text into a paragraph, and it would stand there twice.
   */
  tidy?: (text: RichTextValue) => RichTextValue;
}

/**
 * Binds an editor to a document that others write in at the same time. The binding sees what really happens to the
 * text, so it stands below every plugin that changes an operation on its way: the one that gives blocks their ids above
 * all, else each editor would make up ids of its own for the same block.
 */
export function createSharedDocumentPlugin(root: XmlText, options: SharedDocumentOptions) {
  const { localOrigin, tidy } = options;
  return createSlatePlugin({
    key: 'sharedDocument',
    // Plugins that come first are called last; only the editor's own root comes before.
    priority: 9999,
    extendEditor: ({ editor }) => {
      const shared = withYjs(editor as unknown as Editor, root, { autoConnect: false, localOrigin });
      // What others write brings its ids along.
      editor.setOption(NodeIdPlugin, 'filter', () => YjsEditor.isLocal(shared));

      writeDirectly(shared, root);

      const { applyRemoteEvents, connect, normalizeNode: keepReadable } = shared;
      shared.applyRemoteEvents = (events, origin) => {
        const { normalizeNode } = shared;
        if (!tidy) shared.normalizeNode = keepReadable;
        const caret = readCaret(shared);
        try {
          YjsEditor.flushLocalChanges(shared);
          const letters = readOthersLetters(events, root, shared);
          if (letters) {
            editor.tf.withoutNormalizing(() =>
              YjsEditor.withOrigin(shared, origin, () => shared.apply(letters)),
            );
          } else if (isLarge(events)) {
            showDocument(editor as unknown as SlateEditor, root);
            shared.normalizeNode = keepReadable;
            if (tidy) tidyBlocks(editor as unknown as SlateEditor, tidy);
          } else {
            const lines = events.filter(mayMixMarks).map(({ target }) => target);
            editor.tf.withoutNormalizing(() => {
              applyRemoteEvents(events, origin);
              for (const line of lines) showMarks(editor as unknown as SlateEditor, shared, line, origin);
            });
          }
          // What was put in order here must not wait for the next change of others, which it wouldn't fit any more.
          YjsEditor.flushLocalChanges(shared);
        } catch (error) {
          console.error(
            '[NoteEditor] A change by others could not be followed; showing the text anew:',
            error,
          );
          showDocument(editor as unknown as SlateEditor, root);
        } finally {
          shared.normalizeNode = normalizeNode;
          if (caret) returnCaret(shared, caret);
        }
      };
      shared.connect = () => {
        // Opening a note must not change it.
        editor.tf.withoutNormalizing(connect);
        editor.children = withTextAroundInlines(editor.children as never) as never;
      };
      return shared as never;
    },
  });
}

/**
 * To find the place of a change the binding reads the whole list of blocks. For letters, and for blocks that come and go,
 * that is needless: each letter would wait longer in a longer note, and a paste of thousands would take half a minute.
 */
function writeDirectly(shared: YjsEditor, root: XmlText): void {
  const { storeLocalChange, flushLocalChanges } = shared;
  let waiting: DirectChange[] = [];
  let origin: unknown;
  shared.storeLocalChange = (operation) => {
    const isBlock = isBlockChange(operation) && shared.children.every(isElement);
    const leavesToBinding = YjsEditor.localChanges(shared).length > 0;
    if (origin !== YjsEditor.origin(shared) || (isBlock && leavesToBinding)) shared.flushLocalChanges();
    origin = YjsEditor.origin(shared);
    if (isBlock) waiting.push({ operation });
    else if (isLetterChange(operation) && !leavesToBinding)
      waiting.push({ operation, nodes: shared.children });
    else storeLocalChange(operation);
  };
  shared.flushLocalChanges = () => {
    const changes = waiting;
    waiting = [];
    if (changes.length === 0) {
      flushLocalChanges();
      return;
    }
    // What belongs together arrives together.
    root.doc?.transact(() => {
      for (const change of changes) write(root, change);
      flushLocalChanges();
    }, origin);
  };
}

type BlockChange = InsertNodeOperation | RemoveNodeOperation;
type LetterChange = InsertTextOperation | RemoveTextOperation;
/** Letters are found by the text as it was before them. */
type DirectChange = { operation: BlockChange } | { operation: LetterChange; nodes: readonly Descendant[] };

const isElement = (node: object) => 'children' in node;

function isBlockChange(operation: Operation): operation is BlockChange {
  const isChange = operation.type === 'insert_node' || operation.type === 'remove_node';
  return isChange && operation.path.length === 1 && isElement(operation.node);
}

function isLetterChange(operation: Operation): operation is LetterChange {
  return operation.type === 'insert_text' || operation.type === 'remove_text';
}

function write(root: XmlText, change: DirectChange): void {
  if ('nodes' in change) writeLetters(root, change.operation, change.nodes);
  else writeBlock(root, change.operation);
}

function writeBlock(root: XmlText, { type, path, node }: BlockChange): void {
  const index = path[0] as number;
  if (type === 'remove_node') root.delete(index, 1);
  else root.insertEmbed(index, slateNodesToInsertDelta([node])[0]?.insert as XmlText);
}

function writeLetters(
  root: XmlText,
  { type, path, offset, text }: LetterChange,
  nodes: readonly Descendant[],
): void {
  const place = findSharedPlace(root, nodes, path);
  if (!place?.node || !('text' in place.node)) throw new Error('The shared document has no text there');
  const { text: _, ...marks } = place.node;
  if (type === 'remove_text') place.text.delete(place.start + offset, text.length);
  else place.text.insert(place.start + offset, text, marks);
}

/** An editor needs a text on both sides of a link or a chip; the document doesn't keep empty ones. */
function withTextAroundInlines(nodes: readonly RichTextNode[]): RichTextNode[] {
  return nodes.flatMap((node, index) => {
    if (!isRichTextElement(node)) return [node];
    const element = { ...node, children: withTextAroundInlines(node.children) };
    if (isBlockElement(node)) return [element];
    const next = nodes[index + 1];
    const isFirst = index === 0;
    const endsHere = next === undefined || isRichTextElement(next);
    return [...(isFirst ? [{ text: '' }] : []), element, ...(endsHere ? [{ text: '' }] : [])];
  });
}

/**
 * Each block by itself: an editor that has to put a thousand tables in order at once goes through all that is left to do at
 * each step, and takes many seconds.
 */
function tidyBlocks(editor: SlateEditor, tidy: (text: RichTextValue) => RichTextValue): void {
  for (const [index, node] of [...editor.children.entries()].reverse()) {
    const block = node as unknown as RichTextElement;
    const tidied = tidy([block]);
    const isSame = tidied.length === 1 && tidied[0] === block;
    if (isSame || serializeRichTextContentIdentity(tidied) === serializeRichTextContentIdentity([block]))
      continue;
    editor.tf.withoutNormalizing(() => {
      editor.tf.removeNodes({ at: [index] });
      editor.tf.insertNodes(tidied as never, { at: [index] });
    });
  }
}

/** Followed step by step, each looks at all that is there: taking back a paste of 3,000 lines lasted a minute. */
const LARGE_CHANGE = 200;

function isLarge(events: readonly YEvent<XmlText>[]): boolean {
  let changes = 0;
  for (const event of events) {
    changes++;
    // Of letters any number is one step.
    for (const { insert, delete: removed = 0 } of event.delta) {
      if (typeof insert === 'object') changes++;
      if (event.path.length === 0) changes += removed;
    }
    if (changes > LARGE_CHANGE) return true;
  }
  return false;
}

/**
 * Where new letters come before some that get other marks in the same change, the binding gives those to both: a word in bold
 * behind a new one made the whole line bold.
 */
function mayMixMarks({ delta }: YEvent<XmlText>): boolean {
  return (
    delta.some(({ insert }) => typeof insert === 'string') &&
    delta.some(({ retain, attributes }) => retain && attributes)
  );
}

function showMarks(editor: SlateEditor, shared: YjsEditor, line: XmlText, origin: unknown): void {
  const shown = findShown(shared.sharedRoot, shared.children, line);
  if (!shown) return;
  const next = yTextToSlateElement(line).children as unknown as RichTextNode[];
  YjsEditor.withOrigin(shared, origin, () => changeMarks(editor, shown.path, next));
}

/** Shows the text as the document has it. Blocks that are the same stay so, and aren't drawn again. */
function showDocument(editor: SlateEditor, root: XmlText): void {
  const before = new Map(editor.children.map((block) => [block.id, block]));
  editor.children = withTextAroundInlines(yTextToSlateElement(root).children as never).map((block) => {
    const known = isRichTextElement(block) && before.get(block.id);
    return known && JSON.stringify(known) === JSON.stringify(block) ? known : block;
  }) as never;
  editor.selection = null;
  editor.api.onChange();
}

/** Where somebody writes: a place between the letters of a block. */
interface CaretInBlock {
  block: RichTextElement;
  lettersBefore: number;
  /** All that were there. */
  blocks: readonly unknown[];
}

function readCaret({ selection, children }: Editor): CaretInBlock | undefined {
  if (!selection) return undefined;
  const [top = 0, ...path] = selection.focus.path;
  const block = children[top] as unknown as RichTextElement | undefined;
  if (!block) return undefined;
  let lettersBefore = selection.focus.offset;
  let node: RichTextNode = block;
  for (const index of path) {
    if (!isRichTextElement(node)) return undefined;
    for (const before of node.children.slice(0, index)) lettersBefore += lettersOf(before).length;
    node = node.children[index] as RichTextNode;
  }
  return { block, lettersBefore, blocks: children };
}

/**
 * A paragraph that somebody else makes a quote is another block to the document. Whoever writes in it goes on in the new one,
 * and not in the paragraph before it.
 */
function returnCaret(editor: Editor, { block, lettersBefore, blocks }: CaretInBlock): void {
  const children = editor.children as unknown as RichTextValue;
  const now = editor.selection && children[editor.selection.focus.path[0] as number];
  if (now && now.id === block.id && isLineOfText(now) === isLineOfText(block)) return;
  const [known, letters] = [new Set(blocks), lettersOf(block)];
  const index = children.findIndex(
    (one) => one.id === block.id || (letters !== '' && !known.has(one) && lettersOf(one) === letters),
  );
  const point = index >= 0 && findLetter(children[index] as RichTextElement, lettersBefore, [index]);
  if (point) editor.selection = { anchor: point, focus: point };
}

/** The place behind so many letters, or behind the last one. */
function findLetter(node: RichTextElement, letters: number, path: number[]): Point | undefined {
  let left = letters;
  let last: Point | undefined;
  for (const [index, child] of node.children.entries()) {
    const place = [...path, index];
    const length = lettersOf(child).length;
    const point = isRichTextElement(child)
      ? findLetter(child, left, place)
      : { path: place, offset: Math.min(left, length) };
    if (point && left <= length) return point;
    last = point ?? last;
    left -= length;
  }
  return last;
}
