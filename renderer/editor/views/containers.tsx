/*
 * Draws callouts, columns and toggles around their children. A callout's colour and icon and a
 * column's width are used only if they are strings; otherwise a default takes their place. Icon
 * and arrow can't be edited and stand beside the content, so they don't become part of the text.
 */
import { ChevronRight } from 'lucide-react';
import { blockStyle } from './block-style.ts';
import type { ElementViewProps } from './element-view.ts';

const DEFAULT_CALLOUT_ICON = '💡';

export function CalloutElementStatic({ element, attributes, children }: ElementViewProps) {
  // An empty string is a string too: such an icon leaves its place blank, and only a missing one
  // brings the default.
  const { backgroundColor, icon } = element;
  return (
    <div
      {...attributes}
      className="my-1 flex gap-2 rounded-md bg-muted p-4"
      style={{ backgroundColor: typeof backgroundColor === 'string' ? backgroundColor : undefined }}
    >
      <span
        contentEditable={false}
        // Copied text must not begin with the icon when it is pasted back.
        data-plate-prevent-deserialization
        className="select-none text-lg leading-7"
        style={{ fontFamily: '"Apple Color Emoji", "Segoe UI Emoji", "Noto Color Emoji", sans-serif' }}
      >
        {typeof icon === 'string' ? icon : DEFAULT_CALLOUT_ICON}
      </span>
      <div className="min-w-0 flex-1 leading-7 *:first:pt-0 *:last:pb-0">{children}</div>
    </div>
  );
}

export function ColumnGroupElementStatic({ attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="my-2 flex gap-4">
      {children}
    </div>
  );
}

export function ColumnElementStatic({ element, attributes, children }: ElementViewProps) {
  // Columns without a width each ask for the whole row and shrink alike, so two of them get half
  // each, less the gap.
  const width = typeof element.width === 'string' ? element.width : '100%';
  return (
    <div {...attributes} className="min-w-0 *:first:mt-0" style={{ width }}>
      {children}
    </div>
  );
}

/**
 * The arrow lies in the left padding, placed against this relative div, and moves along when
 * blockStyle indents the block.
 */
export function ToggleElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="relative py-1 pl-6" style={blockStyle(element)}>
      <span className="absolute top-2 left-0.5 text-muted-foreground select-none" contentEditable={false}>
        <ChevronRight aria-hidden className="size-4" />
      </span>
      {children}
    </div>
  );
}
