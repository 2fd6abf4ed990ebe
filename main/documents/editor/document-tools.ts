/*
 * Lets a language model read one document as HTML and change it by batches of block operations,
 * and tells it in words why a batch failed. A batch passes three stages: every operation's content
 * is read and checked, the whole batch is tried on a copy, and only then is it applied to the live
 * editor, with each step reported to the suggestions in review mode. What was last read and when
 * windows last wrote are kept between calls, so that a replace can be refused when its basis is
 * out of date or somebody is typing there. All of this leans on Slate giving a changed block a new
 * object and leaving untouched ones as they are.
 */
import type { SlateEditor } from 'platejs';
import {
  elementsOf,
  findBlock,
  insertBlocks,
  replaceBlock,
  setBlocks,
} from '#shared/rich-text/block-changes.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import type { RichTextElement, RichTextNode, RichTextValue } from '#shared/rich-text/value.ts';
import { PAUSE_IN_WRITING_MS, STILL_WRITING_MS } from '../constants.ts';
import { serializeNode } from './ai-html.ts';
import { createHeadlessEditor } from './editor-kit.ts';
import { parseTopLevelRoots } from './html-roots.ts';
import { type RichTextEditOperation, readOperationContent } from './operation-content.ts';
import { OwnLines } from './own-lines.ts';
import { Suggestions, WHOLE_DOCUMENT } from './suggestions.ts';
import { richTextEditSchema, richTextReadSchema } from './tool-schemas.ts';

export interface ReviewOptions {
  /** In review every edit is also a suggestion, which the user accepts or rejects. */
  mode: 'review' | 'disabled';
}

export interface OperationResult {
  target: string;
  success: boolean;
  error: string | null;
}

export interface RichTextEditResult {
  docChanged: boolean;
  operationResults: OperationResult[];
}

export interface AiToolResult {
  /** What the model is told. */
  output: unknown;
  hasError: boolean;
  docChanged: boolean;
  /** The document as it stood, when the edit has taken text out of it that the model hadn't written. */
  overwritten?: RichTextValue;
  unknownTool?: true;
}

interface PreparedOperation extends RichTextEditOperation {
  nodes: RichTextValue;
}

/** The block that was last inserted after a target: the next one comes after it. */
type Batch = Map<string, string>;

const NOT_EXECUTED = 'Not executed because an earlier operation failed and the batch was aborted.';
/**
 * Given to the operations that had no fault of their own. If the second of three can't be read,
 * the first and third get this text.
 */
const TAKEN_BACK = 'Not applied because another operation of the batch failed.';

/** With these a language model works on one document: it reads it, and changes it block by block. */
export class DocumentTools {
  readonly #editor: SlateEditor;
  readonly suggestions: Suggestions;
  /**
   * Made on first use and then shared by the trial run of a batch and by interruptsWriter. Its
   * children are set anew each time, so nothing may be kept in it between calls.
   */
  #trial: SlateEditor | undefined;
  /** What the model knows of the document: users go on typing while it thinks. */
  #seen = new Map<string | undefined, RichTextElement>();
  readonly #ownLines = new OwnLines();
  /** When a window last wrote in a block. */
  readonly #writtenAt = new Map<string | undefined, number>();

  constructor(editor: SlateEditor) {
    this.#editor = editor;
    this.suggestions = new Suggestions(editor);
  }

  /** Never throws: a model is told what went wrong, and tries again. */
  executeTool(call: { toolName: string; input: unknown; reviewOptions: ReviewOptions }): AiToolResult {
    const { toolName, input, reviewOptions } = call;
    try {
      if (toolName === richTextReadSchema.name) {
        return { output: this.richTextRead(), hasError: false, docChanged: false };
      }
      if (toolName === richTextEditSchema.name) return this.#edit(input, reviewOptions);
      const output = { error: `Unknown tool: "${toolName}"` };
      return { output, hasError: true, docChanged: false, unknownTool: true };
    } catch (error) {
      return { output: { error: (error as Error).message }, hasError: true, docChanged: false };
    }
  }

  richTextRead(): { content: string; nodeCount: number } {
    const blocks = this.#blocks();
    // Replaces the whole map, so blocks that have gone since the last read are forgotten too.
    this.#seen = new Map(elementsOf(blocks).map(([element]) => [element.id, element]));
    return { content: blocks.map(serializeNode).join('\n'), nodeCount: blocks.length };
  }

  /** All of the operations, or none. */
  richTextEdit(operations: readonly RichTextEditOperation[], { mode }: ReviewOptions): RichTextEditResult {
    if (operations.length === 0) return { docChanged: false, operationResults: [] };
    // Every operation is read before the outcome is looked at, so the model hears of all
    // unreadable ones at once. Nothing has been changed up to here.
    const read = operations.map((operation) =>
      attempt(() => {
        if (operation.type === 'replace') {
          this.#assertSeen(operation.target);
          this.#assertNobodyWrites(operation.target);
        }
        const nodes = readOperationContent(this.#editor, operation);
        return mode === 'review' ? nodes : markNewPictures(nodes, this.#blocks());
      }),
    );
    if (read.some(({ error }) => error !== null)) return failedBatch(operations, read);
    const prepared = operations.map((operation, index) => ({
      ...operation,
      nodes: read[index]?.value ?? [],
    }));

    // On a copy first. The document itself is never changed back if that can be helped: others are typing in it.
    const failures = tryInTurn(this.#copy(), prepared);
    if (failures) return failedBatch(operations, failures);

    // A reference is enough to go back to, since Slate puts new nodes in place of the old ones and
    // doesn't alter them.
    const before = this.#blocks();
    try {
      this.suggestions.change(() => {
        // A fresh map, because the one of the trial holds ids that were read from the copy.
        const batch: Batch = new Map();
        // Slate tidies up once the last operation has run. Tidying in between could move or remove
        // blocks that a later operation still has to find.
        this.#editor.tf.withoutNormalizing(() => {
          for (const operation of prepared) {
            apply(this.#editor, operation, batch, mode === 'review' ? this.suggestions : undefined);
          }
        });
        return true;
      });
    } catch (error) {
      setBlocks(this.#editor, before);
      throw error;
    }
    // Has to follow the change: it reads the new blocks from the editor and tells them from the
    // old ones by their ids.
    this.#seeOwn(operations, before);
    return {
      docChanged: true,
      operationResults: operations.map(({ target }) => ({ target, success: true, error: null })),
    };
  }

  /** What a window has just written: its next letters are on their way, and fit the block only as it is. */
  followWindow(before: RichTextValue, after: RichTextValue): void {
    // Blocks are compared as objects, so both values must share the ones that didn't change. If B
    // of A, B, C becomes B', only B' is looked into, and of its elements only those that B didn't
    // already hold are marked as written.
    const [old, now] = [new Set(before), new Set(after)];
    const known = new Set(elementsOf(before.filter((block) => !now.has(block))).map(([element]) => element));
    for (const [element] of elementsOf(after.filter((block) => !old.has(block)))) {
      if (!known.has(element)) this.#writtenAt.set(element.id, Date.now());
    }
  }

  /** The blocks in which a window has written a moment ago. */
  get written(): ReadonlySet<string> {
    const since = Date.now() - PAUSE_IN_WRITING_MS;
    // Elements without an id are tracked as well, under one common key, but can't be named here
    // and are left out.
    return new Set([...this.#writtenAt].flatMap(([id, at]) => (id && at > since ? [id] : [])));
  }

  /** Whether this text takes one of those out. */
  interruptsWriter(makeText: () => RichTextValue): boolean {
    const { written } = this;
    if (written.size === 0) return false;
    const trial = this.#copy();
    // Slate empties this list only after the running code has ended, so steps of an earlier trial
    // might still be in it and be taken for this text's.
    trial.operations = [];
    setBlocks(trial, makeText());
    // A removed node counts when it, or an element inside it, was just written in. Changes to the
    // text within a node that stays don't count.
    return trial.operations.some(
      (operation) =>
        operation.type === 'remove_node' &&
        elementsOf([operation.node as unknown as RichTextNode]).some(([{ id }]) => id && written.has(id)),
    );
  }

  #copy(): SlateEditor {
    this.#trial ??= createHeadlessEditor();
    // The nodes are shared, not cloned. That works because Slate's changes leave the old nodes
    // alone, so the document doesn't notice what happens to the copy.
    this.#trial.children = this.#editor.children;
    return this.#trial;
  }

  #assertNobodyWrites(target: string): void {
    // Entries past the limit are dropped first, so whatever is left counts as being written in.
    // One that is exactly at the limit still does.
    for (const [id, at] of this.#writtenAt) {
      if (Date.now() - at > STILL_WRITING_MS) this.#writtenAt.delete(id);
    }
    const isWhole = target === WHOLE_DOCUMENT;
    if (isWhole ? this.#writtenAt.size === 0 : !this.#writtenAt.has(target)) return;
    throw new Error(
      `The user is writing in ${isWhole ? 'the document' : 'it'} right now. Leave it as it is for now.`,
    );
  }

  /** A new version of a block that was made from an older one would take away what was written in it since. */
  #assertSeen(target: string): void {
    if (target === WHOLE_DOCUMENT) {
      const isChanged = this.#blocks().some((block) => this.#isChanged(block));
      if (isChanged) throw new Error('The document has changed since it was read. Read it again.');
      return;
    }
    const block = findBlock(this.#editor, target)?.[0];
    if (!block || !this.#isChanged(block)) return;
    // The error carries the new HTML, so the model now knows this version and its next replace of
    // the block gets through. For the whole document no such HTML is sent, and it has to read
    // again.
    this.#seen.set(target, block);
    throw new Error(`The user has changed it since it was read. It is now: ${serializeNode(block)}`);
  }

  #isChanged(block: RichTextElement): boolean {
    // With nothing read there is nothing to compare with, and no block counts as changed.
    if (this.#seen.size === 0) return false;
    const seen = this.#seen.get(block.id);
    // The same object can't have changed, which saves writing it out as HTML. Otherwise the HTML
    // decides, so a change that it doesn't show is no obstacle; a block that was never seen counts
    // as changed.
    return seen !== block && (!seen || serializeNode(seen) !== serializeNode(block));
  }

  /** The model knows what it has written itself. */
  #seeOwn(operations: readonly RichTextEditOperation[], before: RichTextValue): void {
    // Filling an empty map here would make every block that the model hadn't written look changed
    // at the next replace.
    if (this.#seen.size === 0) return;
    const replaced = new Set(operations.filter(({ type }) => type === 'replace').map(({ target }) => target));
    const old = new Set([...elementsOf(before)].map(([{ id }]) => id));
    for (const [element] of elementsOf(this.#blocks())) {
      // If B is replaced and D inserted beside A, then B and D are entered, while A keeps the
      // version last read. What a user has written in A is thus still noticed.
      const isOwn = !element.id || replaced.has(element.id) || !old.has(element.id);
      if (isOwn || replaced.has(WHOLE_DOCUMENT)) this.#seen.set(element.id, element);
    }
  }

  #blocks(): RichTextValue {
    return this.#editor.children as unknown as RichTextValue;
  }

  #edit(input: unknown, reviewOptions: ReviewOptions): AiToolResult {
    const operations = (input as { operations?: unknown } | null)?.operations;
    if (!Array.isArray(operations)) {
      const output = {
        error: `${richTextEditSchema.name} requires an "operations" array.`,
        action: 'Fix the input format and try again.',
      };
      return { output, hasError: true, docChanged: false };
    }
    const before = this.#blocks();
    const result = this.richTextEdit(operations.map(toOperation), reviewOptions);
    // Follows only a batch that went through. Both values are needed, so the one before must be
    // fetched ahead of the edit.
    const hasTaken = result.docChanged && this.#ownLines.follow(before, this.#blocks());
    const errors = result.operationResults.flatMap(({ target, error }) =>
      error === null ? [] : [`Operation on target "${target}" failed: ${error}`],
    );
    if (errors.length === 0) {
      const { docChanged } = result;
      return { output: result, hasError: false, docChanged, ...(hasTaken && { overwritten: before }) };
    }
    const action =
      'Some operations failed. Review the error messages above and the system prompt for supported HTML formats, then retry with corrected content.';
    return { output: { ...result, errors, action }, hasError: true, docChanged: false };
  }
}

/**
 * Odd input is turned into strings and not refused here, so that it fails later as one operation
 * with its own message. The cast of the type checks nothing.
 */
function toOperation(input: unknown): RichTextEditOperation {
  const { type, target, content } = (input ?? {}) as Record<string, unknown>;
  return {
    type: String(type ?? '') as RichTextEditOperation['type'],
    target: String(target ?? ''),
    content: typeof content === 'string' ? content : '',
  };
}

interface Attempt<T> {
  value?: T;
  /** Null when it has worked. */
  error: string | null;
}

function attempt<T>(work: () => T): Attempt<T> {
  try {
    return { value: work(), error: null };
  } catch (error) {
    return { error: (error as Error).message };
  }
}

/** Nothing when all of them work. */
function tryInTurn(
  editor: SlateEditor,
  operations: readonly PreparedOperation[],
): Attempt<unknown>[] | undefined {
  const batch: Batch = new Map();
  const attempts: Attempt<unknown>[] = [];
  editor.tf.withoutNormalizing(() => {
    for (const operation of operations) {
      const hasFailed = attempts.some(({ error }) => error !== null);
      // Later operations may build on the failed one, so they aren't tried. With a failure in the
      // second of three, the errors are null, its message and NOT_EXECUTED; failedBatch then turns
      // the null into TAKEN_BACK.
      attempts.push(hasFailed ? { error: NOT_EXECUTED } : attempt(() => apply(editor, operation, batch)));
    }
  });
  return attempts.some(({ error }) => error !== null) ? attempts : undefined;
}

function failedBatch(
  operations: readonly RichTextEditOperation[],
  attempts: readonly Attempt<unknown>[],
): RichTextEditResult {
  const operationResults = operations.map(({ target }, index) => ({
    target,
    success: false,
    error: attempts[index]?.error ?? TAKEN_BACK,
  }));
  return { docChanged: false, operationResults };
}

function apply(
  editor: SlateEditor,
  operation: PreparedOperation,
  batch: Batch,
  suggestions?: Suggestions,
): void {
  const { type, target, nodes } = operation;
  if (target === WHOLE_DOCUMENT) {
    // The ids remembered so far belong to blocks of the text that is about to be replaced.
    batch.clear();
    writeAnew(editor, operation, suggestions);
    return;
  }
  // Keeps the order of the calls: X and then Y inserted after A give A, X, Y. Without the map Y
  // would come to stand between A and X.
  const id = type === 'insertAfter' ? (batch.get(target) ?? target) : target;
  const found = findBlock(editor, id);
  if (!found) throw new Error(`Node with id "${id}" not found`);
  const [node, path] = found;
  const [parent, index] = [path.slice(0, -1), path.at(-1) as number];
  // Reads the ids back from the editor, so it must run right after the insertion, while the new
  // blocks still stand at these places.
  const idsFrom = (start: number, count: number) =>
    Array.from({ length: count }, (_, offset) => {
      const block = editor.api.node([...parent, start + offset])?.[0] as unknown as RichTextElement;
      return block.id as string;
    });

  if (type === 'replace') {
    batch.delete(target);
    // Taken before the block is replaced, as this is the version that the suggestion holds on to.
    const original = structuredClone(node);
    // There is at least one node, since readOperationContent throws when the content yields none.
    const [first, ...others] = nodes as [RichTextElement, ...RichTextElement[]];
    replaceBlock(editor, path, [{ ...whatHtmlHides(node, first), ...first }, ...others]);
    // The first node takes the target's own place and isn't listed. Three nodes for the block at
    // index 4 give the ids at 5 and 6.
    const insertedNodeIds = idsFrom(index + 1, others.length);
    suggestions?.add({ type, anchorNodeId: target, originalNodes: [original], insertedNodeIds });
    return;
  }
  if (type !== 'insertBefore' && type !== 'insertAfter') throw new Error(`Unknown operation type: "${type}"`);
  const start = type === 'insertBefore' ? index : index + 1;
  insertBlocks(editor, [...parent, start], nodes);
  const insertedNodeIds = idsFrom(start, nodes.length);
  if (type === 'insertAfter') batch.set(target, insertedNodeIds.at(-1) as string);
  suggestions?.add({ type, anchorNodeId: target, insertedNodeIds });
}

/**
 * What the HTML does tell is not carried over from the old block: if the new version of a code
 * block names no lang, the old lang isn't added to it.
 */
const IN_HTML = new Set([
  'id',
  'children',
  'aiSuggestion',
  'indent',
  'listStyleType',
  'listStart',
  'checked',
  'lang',
]);

/** A model doesn't see how a block is aligned, or what a video shows: its new version keeps that. */
function whatHtmlHides(now: RichTextElement, next: RichTextElement): Partial<RichTextElement> {
  if (now.type !== next.type) return {};
  return Object.fromEntries(Object.entries(now).filter(([name]) => !IN_HTML.has(name)));
}

function writeAnew(
  editor: SlateEditor,
  { type, target, content, nodes }: PreparedOperation,
  suggestions?: Suggestions,
): void {
  const before = editor.children as unknown as RichTextValue;
  const withoutIds = (html: string) => html.replaceAll(/ data-node-id="[^"]*"/g, '');
  // Blocks that read the same share one list, in document order. Each is handed out once: with two
  // equal paragraphs before and three now, the third is a new node.
  const blocks = Map.groupBy(before, (block) => withoutIds(serializeNode(block)));
  const roots = parseTopLevelRoots(content);
  // Roots and nodes can be paired by index only when there are equally many. Otherwise the node's
  // own HTML is compared, not the model's wording.
  const isWhole = roots.length === nodes.length;
  // What the model wrote as it had read it stays the same block, with all that the HTML doesn't tell.
  const next = nodes.map((node, index) => {
    const root = isWhole ? roots[index] : undefined;
    const written = root ? content.slice(root.start, root.end) : serializeNode(node);
    return blocks.get(withoutIds(written))?.shift() ?? node;
  });
  setBlocks(editor, next);

  const after = editor.children as unknown as RichTextValue;
  const old = new Map(before.map((block) => [block.id, block]));
  const kept = new Set(after.map(({ id }) => id));
  // Inserted are the blocks whose object is not the one that had this id before, so changed ones
  // are among them. If 1, 2, 3 become 1, 4, 3 and 1 and 3 are still the same objects, 4 is
  // inserted and 2 removed.
  suggestions?.add({
    type,
    anchorNodeId: target,
    originalNodes: structuredClone(before),
    insertedNodeIds: after.flatMap((block) => (block.id && old.get(block.id) !== block ? [block.id] : [])),
    removedNodeIds: before.flatMap(({ id }) => (id && !kept.has(id) ? [id] : [])),
  });
}
