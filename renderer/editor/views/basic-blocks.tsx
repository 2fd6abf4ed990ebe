/*
 * Draws paragraphs, headings, quotes and rules from an element alone, without state or handlers.
 * Each view spreads the attributes on its outermost tag and keeps the children inside it; all but
 * the rule also ask blockStyle for indent, alignment and line height. One component draws all six
 * heading levels.
 */
import { blockStyle } from './block-style.ts';
import type { ElementView, ElementViewProps } from './element-view.ts';

export function ParagraphElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="py-1" style={blockStyle(element)}>
      {children}
    </div>
  );
}

/**
 * The space above is in em and so follows the font size: 30px over an h1, 16px over an h6.
 */
const HEADING_CLASSES = {
  h1: 'mt-[1em] pb-1 font-heading text-[30px] leading-tight font-bold',
  h2: 'mt-[1em] pb-px font-heading text-[24px] leading-tight font-bold',
  h3: 'mt-[1em] pb-px font-heading text-[18px] leading-snug font-bold',
  h4: 'mt-[1em] font-heading text-[16px] leading-snug font-semibold',
  h5: 'mt-[1em] text-[16px] leading-snug font-semibold',
  h6: 'mt-[1em] text-[16px] leading-snug font-semibold',
} as const;

/**
 * Taken from the keys of the table, so that no level can be used without its classes.
 */
type HeadingLevel = keyof typeof HEADING_CLASSES;

/**
 * The level is renamed to Level because JSX reads a lower-case name as a literal tag; with the
 * capital, the value 'h2' renders an h2.
 */
export function HeadingElementStatic({
  level: Level,
  element,
  attributes,
  children,
}: ElementViewProps & { level: HeadingLevel }) {
  return (
    // The id is where an entry of the table of contents leads.
    <Level {...attributes} className={HEADING_CLASSES[Level]} id={element.id} style={blockStyle(element)}>
      {children}
    </Level>
  );
}

/**
 * Called once for each level while the module loads. Called during a render, it would make a new
 * component type each time, and React would mount the heading afresh.
 */
const createHeading =
  (level: HeadingLevel): ElementView =>
  (props) => <HeadingElementStatic {...props} level={level} />;

export const H1ElementStatic = createHeading('h1');
export const H2ElementStatic = createHeading('h2');
export const H3ElementStatic = createHeading('h3');
export const H4ElementStatic = createHeading('h4');
export const H5ElementStatic = createHeading('h5');
export const H6ElementStatic = createHeading('h6');

export function BlockquoteElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <blockquote
      {...attributes}
      className="my-1 border-l-2 border-border pl-6 italic"
      style={blockStyle(element)}
    >
      {children}
    </blockquote>
  );
}

/**
 * The children stand outside the part that can't be edited: Slate needs them in the page even
 * where they show nothing.
 */
export function HrElementStatic({ attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="py-6">
      <div contentEditable={false}>
        <hr className="h-0.5 rounded-sm border-none bg-border" />
      </div>
      {children}
    </div>
  );
}

// In an editor they look the same, and have nothing to work on but their text.
export {
  BlockquoteElementStatic as BlockquoteElement,
  H1ElementStatic as H1Element,
  H2ElementStatic as H2Element,
  H3ElementStatic as H3Element,
  H4ElementStatic as H4Element,
  H5ElementStatic as H5Element,
  H6ElementStatic as H6Element,
  HeadingElementStatic as HeadingElement,
};
