/*
 * Draws a code block, its lines and its coloured pieces as plain elements, without hooks or
 * buttons. The line and the piece serve the editor too, under the names exported at the end.
 */
import './code-colours.css';
import type { ReactNode } from 'react';
import type { ElementViewProps, NodeAttributes } from '../views/element-view.ts';

export function CodeBlockElementStatic({ attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="my-1 rounded-md bg-muted/60">
      <pre className="overflow-x-auto p-4 font-mono text-sm leading-normal [tab-size:2] print:break-inside-avoid">
        <code>{children}</code>
      </pre>
    </div>
  );
}

/**
 * A `div` for the line gives it a row of its own, with no newline character needed in the text.
 */
export function CodeLineElementStatic({ attributes, children }: ElementViewProps) {
  return <div {...attributes}>{children}</div>;
}

interface CodeSyntaxLeafProps {
  /** What the highlighter calls this piece of code. */
  className: string;
  /**
   * May be left out, for pieces drawn outside an editor: spreading undefined adds nothing.
   */
  attributes?: NodeAttributes;
  children: ReactNode;
}

/**
 * `className` comes after the spread, so it replaces a class that `attributes` might bring.
 */
export function CodeSyntaxLeafStatic({ className, attributes, children }: CodeSyntaxLeafProps) {
  return (
    <span {...attributes} className={className}>
      {children}
    </span>
  );
}

// Nothing about them changes where they can be written in.
export { CodeLineElementStatic as CodeLineElement, CodeSyntaxLeafStatic as CodeSyntaxLeaf };
