import { randomUUID } from 'node:crypto';
import type { SlateEditor } from 'platejs';
import type { AiSuggestionFeedback, AiSuggestionStatus } from '#shared/notes/meeting-notes.ts';
import {
  elementsOf,
  findBlock,
  insertBlocks,
  replaceBlock,
  setBlocks,
} from '#shared/rich-text/block-changes.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import {
  type AiSuggestionType,
  createEmptyRichTextValue,
  type RichTextElement,
  type RichTextValue,
  serializeRichTextContentIdentity,
  stripNodeIdentity,
} from '#shared/rich-text/value.ts';

/** Stands for the anchor of a suggestion that writes the whole document anew. */
export const WHOLE_DOCUMENT = 'doc';

/** An edit of the AI: it is in the document already, and the user may take it back. */
export interface Suggestion {
  readonly id: string;
  readonly type: AiSuggestionType;
  /** The block that was replaced, or beside which something was added. */
  readonly anchorNodeId: string;
  /** What rejecting brings back: the replaced block, or all blocks of the document. */
  readonly originalNodes: RichTextValue;
  /** The blocks that the edit added. A replacement's first one isn't among them: it has taken the anchor's place. */
  readonly insertedNodeIds: readonly string[];
  /** Of a new document: which of its blocks before are gone. */
  readonly removedNodeIds: readonly string[];
  readonly createdAt: number;
  readonly updatedAt: number;
  /** The suggested blocks in their stored form, as the AI left them. */
  readonly appliedSnapshot: string;
  /** Tells whether they still are what the AI wrote. */
  readonly appliedContent: string;
}

export type NewSuggestion = Pick<Suggestion, 'type' | 'anchorNodeId' | 'insertedNodeIds'> &
  Partial<Pick<Suggestion, 'originalNodes' | 'removedNodeIds'>>;

/**
 * The suggestions of one document that await review. What the user has changed in one is the user's text: from then on
 * it can't be rejected, and no later edit of the AI is merged into it.
 */
export class Suggestions {
  readonly #editor: SlateEditor;
  #suggestions: ReadonlyMap<string, Suggestion> = new Map();
  /** While the AI or a review changes the document: how the suggestions stood before. */
  #before: ReadonlyMap<string, AiSuggestionStatus> | undefined;

  constructor(editor: SlateEditor) {
    this.#editor = editor;
  }

  get size(): number {
    return this.#suggestions.size;
  }

  all(): Suggestion[] {
    return [...this.#suggestions.values()];
  }

  statuses(): Map<string, AiSuggestionStatus> {
    if (this.size === 0) return new Map();
    const blocks = this.#blocks();
    return new Map(this.all().map((suggestion) => [suggestion.id, statusOf(suggestion, blocks)]));
  }

  /** What happens inside is no change by the user. When it fails or answers false, no suggestion has changed. */
  change(work: () => boolean): boolean {
    const suggestions = this.#suggestions;
    const before = this.statuses();
    let hasWorked = false;
    this.#before = before;
    try {
      hasWorked = work();
    } finally {
      this.#before = undefined;
      if (!hasWorked) this.#suggestions = suggestions;
    }
    if (hasWorked && this.size > 0) this.#takeSnapshots(before);
    return hasWorked;
  }

  /** A further edit at the same place belongs to the first one, unless the user has changed that meanwhile. */
  add(added: NewSuggestion): void {
    const same = this.all().find(
      ({ type, anchorNodeId }) => type === added.type && anchorNodeId === added.anchorNodeId,
    );
    const isUsers = same && (this.#before?.get(same.id) ?? 'active') !== 'active';
    if (isUsers) this.#settle([same]);
    const merged = isUsers ? undefined : same;
    const now = Date.now();
    const addsUp = added.type !== 'replace' || added.anchorNodeId === WHOLE_DOCUMENT;
    const blocks = this.#blocks();
    const inserted = [...(addsUp && merged ? merged.insertedNodeIds : []), ...added.insertedNodeIds];
    const suggestion: Suggestion = {
      type: added.type,
      anchorNodeId: added.anchorNodeId,
      id: merged?.id ?? randomUUID(),
      originalNodes: merged?.originalNodes ?? added.originalNodes ?? [],
      insertedNodeIds: [...new Set(inserted)].filter((id) => blocks.has(id)),
      removedNodeIds: [...(merged?.removedNodeIds ?? []), ...(added.removedNodeIds ?? [])],
      createdAt: merged?.createdAt ?? now,
      updatedAt: now,
      appliedSnapshot: '[]',
      appliedContent: '',
    };
    // Its blocks are marked anew below.
    if (merged && added.type === 'replace') this.#settle([merged]);
    this.#suggestions = new Map(this.#suggestions).set(suggestion.id, suggestion);
    const marker = { id: suggestion.id, type: suggestion.type };
    for (const id of targetsOf(suggestion)) {
      const path = blocks.get(id)?.path;
      if (path) this.#editor.tf.setNodes({ aiSuggestion: marker } as never, { at: path });
    }
  }

  accept(id?: string): AiSuggestionFeedback[] {
    const accepted = this.all().filter((suggestion) => id === undefined || suggestion.id === id);
    this.change(() => this.#settle(accepted));
    return accepted.map((suggestion) => ({ suggestionId: suggestion.id, decision: 'accepted' }));
  }

  /** One suggestion and what builds on it, or all: but for those that the user has changed. */
  reject(id?: string): AiSuggestionFeedback[] {
    const feedback = this.#rejectActive(id);
    // One that is taken back may bring blocks back that an earlier one had added.
    return id === undefined && feedback.length > 0 ? [...feedback, ...this.reject()] : feedback;
  }

  #rejectActive(id?: string): AiSuggestionFeedback[] {
    const feedback: AiSuggestionFeedback[] = [];
    const statuses = this.statuses();
    const places = new Map([...this.#blocks().keys()].map((block, place) => [block, place]));
    const place = ({ anchorNodeId }: Suggestion) => places.get(anchorNodeId) ?? -1;
    const rejectOne = (suggestion: Suggestion) => {
      if (!this.#suggestions.has(suggestion.id) || statuses.get(suggestion.id) !== 'active') return;
      const removed = this.#takeBack(suggestion);
      feedback.push({ suggestionId: suggestion.id, decision: 'rejected' });
      for (const other of this.all()) if (removed.has(other.anchorNodeId)) rejectOne(other);
    };
    this.change(() => {
      this.#editor.tf.withoutNormalizing(() => {
        const rejected = this.all().filter((suggestion) => id === undefined || suggestion.id === id);
        // What builds on other suggestions stands after them, and goes first.
        if (rejected.length > 1) rejected.sort((one, other) => place(other) - place(one));
        for (const suggestion of rejected) rejectOne(suggestion);
        // What came back may bear one.
        this.#clearOldMarkers();
        if (this.#editor.children.length === 0) insertBlocks(this.#editor, [0], createEmptyRichTextValue());
      });
      return true;
    });
    return feedback;
  }

  /** Answers the ids of the blocks that are gone or are something else now. */
  #takeBack(suggestion: Suggestion): Set<string> {
    const { type, anchorNodeId, originalNodes, insertedNodeIds } = suggestion;
    this.#settle([suggestion]);
    if (anchorNodeId === WHOLE_DOCUMENT) {
      setBlocks(this.#editor, documentWithout(suggestion, this.#editor.children as unknown as RichTextValue));
      return new Set(insertedNodeIds);
    }
    const removed = new Set<string>();
    for (const id of insertedNodeIds) {
      const found = findBlock(this.#editor, id);
      if (!found) continue;
      for (const [{ id: inner }] of elementsOf([found[0]])) if (inner) removed.add(inner);
      this.#editor.tf.removeNodes({ at: found[1] });
    }
    if (type !== 'replace') return removed;
    const anchor = findBlock(this.#editor, anchorNodeId);
    // It is gone together with the suggestion in which it stood.
    if (anchor) replaceBlock(this.#editor, anchor[1], originalNodes);
    return removed.add(anchorNodeId);
  }

  /** The text stays and belongs to the note. */
  #settle(suggestions: readonly Suggestion[]): true {
    const remaining = new Map(this.#suggestions);
    for (const { id } of suggestions) remaining.delete(id);
    this.#suggestions = remaining;
    this.#clearOldMarkers();
    return true;
  }

  /** Takes the marker off every block on which nothing is left to decide. */
  #clearOldMarkers(): void {
    this.#editor.tf.withoutNormalizing(() => {
      for (const [{ aiSuggestion }, path] of elementsOf(this.#editor.children as unknown as RichTextValue)) {
        if (!aiSuggestion || this.#suggestions.has(aiSuggestion.id)) continue;
        this.#editor.tf.unsetNodes('aiSuggestion' as never, { at: path });
      }
    });
  }

  #takeSnapshots(before: ReadonlyMap<string, AiSuggestionStatus>): void {
    const blocks = this.#blocks();
    const renewed = this.all().map((suggestion) => {
      const nodes = nodesOf(suggestion, blocks);
      const isUsers = (before.get(suggestion.id) ?? 'active') !== 'active';
      if (!nodes || isUsers) return suggestion;
      return {
        ...suggestion,
        appliedSnapshot: serializeStoredRichText(nodes),
        appliedContent: contentOf(nodes),
      };
    });
    this.#suggestions = new Map(renewed.map((suggestion) => [suggestion.id, suggestion]));
  }

  #blocks(): Blocks {
    const elements = elementsOf(this.#editor.children as unknown as RichTextValue);
    return new Map(elements.map(([node, path]) => [node.id ?? '', { node, path }]));
  }
}

/** In the order of the document. */
type Blocks = ReadonlyMap<string, { node: RichTextElement; path: number[] }>;

function targetsOf({ type, anchorNodeId, insertedNodeIds }: Suggestion): readonly string[] {
  const hasAnchor = type === 'replace' && anchorNodeId !== WHOLE_DOCUMENT;
  return hasAnchor ? [anchorNodeId, ...insertedNodeIds] : insertedNodeIds;
}

/** Nothing when one of them is gone. */
function nodesOf(suggestion: Suggestion, blocks: Blocks): RichTextValue | undefined {
  const nodes = targetsOf(suggestion).map((id) => blocks.get(id)?.node);
  return nodes.every((node) => node !== undefined) ? nodes : undefined;
}

function statusOf(suggestion: Suggestion, blocks: Blocks): AiSuggestionStatus {
  const nodes = nodesOf(suggestion, blocks);
  if (!nodes) return 'stale';
  return contentOf(nodes) === suggestion.appliedContent ? 'active' : 'conflicted';
}

/** Ids and markers change with every review. */
const contentOf = (nodes: RichTextValue) => serializeRichTextContentIdentity(nodes.map(stripNodeIdentity));

/** The document with the AI's blocks taken out and the blocks from before put back, the user's own left alone. */
function documentWithout(
  { originalNodes, insertedNodeIds, removedNodeIds }: Suggestion,
  now: RichTextValue,
): RichTextValue {
  const originals = new Map(originalNodes.map((node) => [node.id, node]));
  const [inserted, removed] = [new Set(insertedNodeIds), new Set(removedNodeIds)];
  const blocks = now.flatMap((block) => {
    if (!block.id || !inserted.has(block.id)) return [block];
    return originals.get(block.id) ?? [];
  });
  for (const [index, node] of originalNodes.entries()) {
    if (!node.id || !removed.has(node.id)) continue;
    const before = originalNodes
      .slice(0, index)
      .findLast(({ id }) => blocks.some((block) => block.id === id));
    blocks.splice(before ? blocks.findIndex((block) => block.id === before.id) + 1 : 0, 0, node);
  }
  return blocks;
}
