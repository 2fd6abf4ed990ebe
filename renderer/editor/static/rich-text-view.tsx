/*
 * Turns a rich text value into React nodes by walking its tree. drawNode and drawNodes call each
 * other down to the text leaves; a code block leaves that path, and drawCode and colourLine cut
 * its lines into coloured pieces. The highlighter behind the colours is loaded on demand, and the
 * end of that load draws the view again.
 */
import { Fragment, type ReactNode, useEffect, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import {
  isInlineElement,
  isRichTextElement,
  lettersOf,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { CodeSyntaxLeafStatic } from '../code/code-block-view.tsx';
import { hasHighlighter, loadHighlighter, tokenizeCode } from '../code/highlighting.ts';
import { AiSuggestionNodeWrapper } from '../views/ai-suggestion.tsx';
import { ParagraphElementStatic } from '../views/basic-blocks.tsx';
import { BlockListStatic } from '../views/block-list.tsx';
import { findView } from '../views/element-view.ts';
import { STATIC_ELEMENT_VIEWS } from '../views/element-views.ts';
import { UnknownInlineElement } from '../views/inline-elements.tsx';
import { drawMarks, fontStyle } from '../views/marks.tsx';
import { DocumentContext } from '../views/table-of-contents.tsx';

/** A note drawn to be read, without an editor behind it. */
export function RichTextView({ value, className }: { value: RichTextValue; className?: string }) {
  useCodeColours(value);
  return (
    <DocumentContext value={{ children: value }}>
      <div className={cn('select-text text-base leading-relaxed', className)}>{drawNodes(value)}</div>
    </DocumentContext>
  );
}

function useCodeColours(value: RichTextValue): void {
  // The function itself is passed, so React asks it for the first state only. With the highlighter
  // already there, nothing is loaded.
  const [isReady, setIsReady] = useState(hasHighlighter);
  // A value without a top-level code block that names a language does not start the load.
  const needsColours = !isReady && value.some((block) => block.type === 'code_block' && block.lang);
  useEffect(() => {
    // Nothing reads isReady while drawing; setting it is what makes the view render again and
    // tokenizeCode run anew. A failed load is logged and leaves needsColours true, so the effect
    // does not run again for it.
    if (needsColours) loadHighlighter().then(() => setIsReady(true), console.error);
  }, [needsColours]);
}

function drawNodes(nodes: readonly RichTextNode[]): ReactNode {
  // biome-ignore lint/suspicious/noArrayIndexKey: nothing here moves, and leaves have no identity of their own
  return nodes.map((node, index) => <Fragment key={index}>{drawNode(node)}</Fragment>);
}

function drawNode(node: RichTextNode): ReactNode {
  if (!isRichTextElement(node)) {
    const style = fontStyle(node);
    const drawn = drawMarks(node, node.text);
    return style ? <span style={style}>{drawn}</span> : drawn;
  }
  // A type without a static view keeps its content: it is drawn as an unknown inline element
  // inside a line, or else as a paragraph.
  const View =
    findView(STATIC_ELEMENT_VIEWS, node.type) ??
    (isInlineElement(node) ? UnknownInlineElement : ParagraphElementStatic);
  // Code takes its text from lettersOf and its colours from the tokens, so marks on its leaves are
  // not drawn.
  const children = node.type === 'code_block' ? drawCode(node) : drawNodes(node.children);
  return (
    <AiSuggestionNodeWrapper element={node}>
      <BlockListStatic element={node}>
        <View element={node}>{children}</View>
      </BlockListStatic>
    </AiSuggestionNodeWrapper>
  );
}

function drawCode(block: RichTextElement): ReactNode {
  // Tokens belong to lines by index. A line without an entry gets an empty list and appears as
  // plain text.
  const tokens = tokenizeCode(block);
  return block.children.map((line, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a line is its position
    <div className="min-h-[1.5em]" key={index}>
      {colourLine(lettersOf(line), tokens[index] ?? [])}
    </div>
  ));
}

/**
 * Puts the plain text between the tokens back in: "let x" with one token from 0 to 3 gives an
 * empty string, a coloured "let" and " x". The tokens must come in ascending order and not
 * overlap, or letters would be repeated.
 */
function colourLine(text: string, tokens: ReturnType<typeof tokenizeCode>[number]): ReactNode {
  const parts: ReactNode[] = [];
  let position = 0;
  for (const { start, end, className } of tokens) {
    parts.push(
      text.slice(position, start),
      <CodeSyntaxLeafStatic className={className} key={start}>
        {text.slice(start, end)}
      </CodeSyntaxLeafStatic>,
    );
    position = end;
  }
  return [...parts, text.slice(position)];
}
