/*
 * Draws formulas from the same element props as the editable views, but without popover, selection
 * or caret, so nothing here asks the editor for its state.
 */
import { Radical } from 'lucide-react';
import type { ElementViewProps } from '../views/element-view.ts';
import { Formula } from './formula.tsx';

/**
 * The mark data-not-copied lets copyOnlyContent take this prompt out of copied text.
 */
export function EmptyEquation() {
  return (
    <span className="flex items-center gap-2 text-muted-foreground" data-not-copied>
      <Radical aria-hidden className="size-5" />
      Add a Tex equation
    </span>
  );
}

export function EquationElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="my-1">
      <div className="rounded-sm px-2 py-1 text-center" contentEditable={false}>
        {element.texExpression ? <Formula expression={element.texExpression} /> : <EmptyEquation />}
      </div>
      {children}
    </div>
  );
}

/**
 * Without a source, a small grey box holds the place in the line, where the editable view has a
 * labelled prompt.
 */
export function InlineEquationElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <span {...attributes} className="inline-block max-w-full rounded-sm">
      <span className="max-w-full" contentEditable={false}>
        {element.texExpression ? (
          <Formula expression={element.texExpression} inline />
        ) : (
          <span className="inline-block h-4 w-6 rounded-sm bg-muted align-middle" />
        )}
      </span>
      {children}
    </span>
  );
}
