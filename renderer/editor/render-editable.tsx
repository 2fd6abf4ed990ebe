import type { NodeEntry, TRange } from 'platejs';
import { useEditorRef } from 'platejs/react';
import { cloneElement, type JSX, type ReactElement, useLayoutEffect, useMemo, useRef } from 'react';
import { isInlineElement, type RichTextElement, type RichTextLeaf } from '#shared/rich-text/value.ts';
import { estimateHeight, measureWhenIdle } from './chunk-heights.ts';
import { CodeSyntaxLeaf } from './code/code-block-view.tsx';
import { NoteSearchPlugin } from './search/note-search-plugin.ts';
import { AiSuggestionNodeWrapper } from './views/ai-suggestion.tsx';
import { BlockList, EDITABLE_ELEMENT_VIEWS, ParagraphElement } from './views/editable-views.tsx';
import { findView } from './views/element-view.ts';
import { UnknownInlineElement } from './views/inline-elements.tsx';
import { drawMarks, fontStyle } from './views/marks.tsx';

/**
 * Draws the document by itself instead of through the framework's plugins: those wrap every block in a store of its
 * own, and a key press in a note of 2,000 blocks then takes three frames.
 */
export function drawDocumentDirectly(editable: ReactElement): ReactElement {
  return <DirectEditable editable={editable as ReactElement<{ decorate?: Decorate }>} />;
}

type Decorate = (entry: NodeEntry) => TRange[];

const NO_DECORATIONS: TRange[] = [];

function DirectEditable({ editable }: { editable: ReactElement<{ decorate?: Decorate }> }) {
  const editor = useEditorRef();
  const decorateByPlugins = editable.props.decorate;
  // A request to decorate again arrives as a new function, so the query may be read once for each.
  const decorate = useMemo<Decorate>(() => {
    const isSearching = editor.getOption(NoteSearchPlugin, 'query') !== '';
    return (entry) => {
      // The editor adds to the document's own list what it marks at the caret.
      if (entry[1].length === 0) return [];
      return decorateByPlugins && (isSearching || entry[0].type === 'code_block')
        ? decorateByPlugins(entry)
        : NO_DECORATIONS;
    };
  }, [editor, decorateByPlugins]);
  return cloneElement(editable, { decorate, renderElement, renderLeaf, renderChunk } as object);
}

interface RenderElementProps {
  element: RichTextElement;
  attributes: Record<string, unknown>;
  children: JSX.Element;
}

function renderElement({ element, attributes, children }: RenderElementProps): JSX.Element {
  const View =
    findView(EDITABLE_ELEMENT_VIEWS, element.type) ??
    (isInlineElement(element) ? UnknownInlineElement : ParagraphElement);
  const drawn = element.listStyleType ? (
    <BlockList attributes={attributes} element={element}>
      <View element={element}>{children}</View>
    </BlockList>
  ) : (
    <View attributes={attributes} element={element}>
      {children}
    </View>
  );
  if (!element.aiSuggestion) return drawn;
  return <AiSuggestionNodeWrapper element={element}>{drawn}</AiSuggestionNodeWrapper>;
}

interface RenderLeafProps {
  leaf: RichTextLeaf & { noteSearchMatch?: boolean; noteSearchCurrent?: boolean; className?: string };
  /** What the leaf is a part of, as it stands in the document. */
  text: RichTextLeaf;
  attributes: Record<string, unknown>;
  children: JSX.Element;
}

export function renderLeaf({
  leaf,
  text: { className: stored },
  attributes,
  children,
}: RenderLeafProps): JSX.Element {
  const text = leaf.noteSearchMatch ? (
    <NoteSearchLeaf isCurrent={leaf.noteSearchCurrent === true}>{children}</NoteSearchLeaf>
  ) : (
    children
  );
  // Only the highlighter names classes: one that a text brings along could lay it over the whole window.
  if (leaf.className && leaf.className !== stored)
    return (
      <CodeSyntaxLeaf attributes={attributes} className={leaf.className}>
        {text}
      </CodeSyntaxLeaf>
    );
  return (
    <span {...attributes} style={fontStyle(leaf)}>
      {drawMarks(leaf, text)}
    </span>
  );
}

/** Not a mark element: text copied during a search would take the highlight along. */
export function NoteSearchLeaf({ isCurrent, children }: { isCurrent: boolean; children: JSX.Element }) {
  return (
    <span
      className={isCurrent ? 'rounded-xs bg-orange-400/70 text-foreground' : 'rounded-xs bg-yellow-300/50'}
      data-note-search-current={isCurrent ? '' : undefined}
    >
      {children}
    </span>
  );
}

interface RenderChunkProps {
  lowest: boolean;
  attributes: Record<string, unknown>;
  children: JSX.Element;
}

const CHUNK_STYLE = { contain: 'layout style', contentVisibility: 'auto' } as const;

/** Blocks far from the window are neither laid out nor painted, and a key press needn't look through them. */
function Chunk({ lowest, attributes, children }: RenderChunkProps): JSX.Element {
  const chunk = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!chunk.current) return;
    estimateHeight(chunk.current);
    if (lowest) measureWhenIdle(chunk.current);
  }, [lowest]);
  return (
    <div {...attributes} ref={chunk} style={CHUNK_STYLE}>
      {children}
    </div>
  );
}

function renderChunk(props: RenderChunkProps): JSX.Element {
  return <Chunk {...props} />;
}
