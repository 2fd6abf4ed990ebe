/*
 * Draws a list item as a whole ol or ul that holds a single li. BlockListStatic lets blocks
 * without a list style through unchanged and gives the others to List, with a drawn checkbox if
 * they are to-dos. List chooses the tag, the number and the indentation, and takes the marker from
 * its caller, so that an editor can pass one that works.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { INDENT_WIDTH } from './block-style.ts';
import type { ElementViewProps } from './element-view.ts';

const UNORDERED_STYLES = new Set([
  'disc',
  'circle',
  'square',
  'disclosure-open',
  'disclosure-closed',
  'todo',
]);

/**
 * Whatever is not in the set counts as ordered: 'decimal' gives an ol, and so does a style nobody
 * has heard of.
 */
export function isOrderedStyle(listStyleType: string): boolean {
  return !UNORDERED_STYLES.has(listStyleType);
}

interface ListProps extends ElementViewProps {
  /** The checkbox of a to-do item. */
  marker?: ReactNode;
}

/** Draws a block as the only item of a list of its own; its level and number are the block's properties. */
export function List({ element, attributes, children, marker }: ListProps) {
  // Callers make sure that there is a style. Without one the block would pass for an ordered item.
  const listStyleType = element.listStyleType as string;
  const Wrapper = isOrderedStyle(listStyleType) ? 'ol' : 'ul';
  const isTodo = listStyleType === 'todo';
  // No list goes on from the one before, so listStart has to carry the number. A missing indent
  // counts as one level: the margin is then 24 pixels, and 72 with an indent of 3.
  return (
    <Wrapper
      {...attributes}
      className="relative m-0 flow-root p-0"
      start={Wrapper === 'ol' ? element.listStart : undefined}
      style={{
        listStyleType: isTodo ? 'none' : listStyleType,
        marginLeft: (element.indent ?? 1) * INDENT_WIDTH,
      }}
    >
      {marker}
      {isTodo ? <TodoLi checked={element.checked === true}>{children}</TodoLi> : <li>{children}</li>}
    </Wrapper>
  );
}

export function TodoLi({ checked, children }: { checked: boolean; children: ReactNode }) {
  return (
    <li className={checked ? 'list-none text-muted-foreground line-through' : 'list-none'}>{children}</li>
  );
}

export function TodoMarkerStatic({ checked }: { checked: boolean }) {
  // It hangs in the margin that List leaves on the left. The peer classes answer to an input
  // placed before it, and do nothing where there is none. data-checked is left out when false,
  // since the styles ask only whether the attribute is there.
  return (
    <span
      aria-hidden
      contentEditable={false}
      className="pointer-events-none absolute top-1 -left-6 grid size-4 translate-y-1 place-items-center rounded border border-muted-foreground/60 select-none peer-focus-visible:ring-2 peer-focus-visible:ring-ring data-checked:border-primary data-checked:bg-primary data-checked:text-primary-foreground"
      data-checked={checked || undefined}
    >
      {checked && <Check className="size-3" strokeWidth={3} />}
    </span>
  );
}

/** Nothing for a block that is no list item. */
export function BlockListStatic({ element, children }: { element: RichTextElement; children: ReactNode }) {
  if (!element.listStyleType) return children;
  // For other styles this is false, which React draws as nothing.
  const marker = element.listStyleType === 'todo' && <TodoMarkerStatic checked={element.checked === true} />;
  return (
    <List element={element} marker={marker}>
      {children}
    </List>
  );
}

export { TodoLi as TodoLiStatic };
