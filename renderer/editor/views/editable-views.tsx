import { useEditorReadOnly, useEditorRef, useEditorVersion, useFocused, useSelected } from 'platejs/react';
import { createContext, useContext } from 'react';
import { isRichTextLeaf, type RichTextValue } from '#shared/rich-text/value.ts';
import { BlockPlaceholderPlugin } from '../block-kits.ts';
import { CodeBlockElement } from '../code/code-block-element.tsx';
import { EquationElement, InlineEquationElement } from '../equations/equation-element.tsx';
import { ImageElement } from '../media/image-element.tsx';
import { PlaceholderElement } from '../media/placeholder-element.tsx';
import { GfmSlashInputElement } from '../slash/slash-input-element.tsx';
import { GfmTableCellElement, GfmTableCellHeaderElement, GfmTableElement } from '../table/table-element.tsx';
import { ParagraphElementStatic } from './basic-blocks.tsx';
import { List, TodoMarkerStatic } from './block-list.tsx';
import { blockStyle } from './block-style.ts';
import type { ElementView, ElementViewProps } from './element-view.ts';
import { STATIC_ELEMENT_VIEWS } from './element-views.ts';
import { DocumentContext, TocElementStatic } from './table-of-contents.tsx';

/** The hint of the whole editor while it is empty, in place of the one for a single paragraph. */
export const EditorPlaceholderContext = createContext<string | undefined>(undefined);

/** A paragraph looks plain until it is empty: only then does it watch the caret. */
export function ParagraphElement(props: ElementViewProps) {
  const [only] = props.element.children;
  // A paragraph that holds only a link is not empty: Slate keeps an empty text on both sides of
  // it, which makes three children.
  const isEmpty = props.element.children.length === 1 && only && isRichTextLeaf(only) && only.text === '';
  // These are two component types, so React mounts the paragraph anew when its first letter comes
  // or its last one goes. State kept in either would be lost then.
  return isEmpty ? <EmptyParagraph {...props} /> : <ParagraphElementStatic {...props} />;
}

function EmptyParagraph({ element, attributes, children }: ElementViewProps) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const isSelected = useSelected();
  const isFocused = useFocused();
  const editorPlaceholder = useContext(EditorPlaceholderContext);
  const isOnlyBlock = editor.children.length === 1;
  // The hint of the whole editor goes first while this is the only block. The path has one entry
  // for a block at the top, such as [3], but more for one inside a column, such as [2, 0, 1],
  // which gets no hint. Nor does an element without a path, since undefined isn't 1.
  const hasHint =
    isSelected &&
    isFocused &&
    !isReadOnly &&
    !(isOnlyBlock && editorPlaceholder) &&
    editor.api.findPath(element as never)?.length === 1;
  // The hint is drawn by CSS from the attribute and is no text in the page, so it can't be
  // selected or taken for content. It hides while an input method is composing.
  return (
    <div
      {...attributes}
      className="py-1 before:pointer-events-none before:absolute before:text-muted-foreground before:content-[attr(data-hint)] in-data-composing:before:hidden"
      data-hint={hasHint ? editor.getOption(BlockPlaceholderPlugin, 'hint') : undefined}
      style={blockStyle(element)}
    >
      {children}
    </div>
  );
}

export function HrElement({ attributes, children }: ElementViewProps) {
  const isSelected = useSelected();
  const isFocused = useFocused();
  // A rule has no text to show a caret in, so a ring tells that it is selected. False becomes
  // undefined because the style asks only whether the attribute is there.
  return (
    <div {...attributes} className="py-6">
      <div contentEditable={false}>
        <hr
          className="h-0.5 cursor-pointer rounded-sm border-none bg-border bg-clip-content data-selected:ring-2 data-selected:ring-ring data-selected:ring-offset-2 data-selected:ring-offset-background"
          data-selected={(isSelected && isFocused) || undefined}
        />
      </div>
      {children}
    </div>
  );
}

/** The box of a to-do item; ticking it strikes the item through. */
export function TodoMarker({ element }: { element: ElementViewProps['element'] }) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const checked = element.checked === true;
  // This return has to stay below the hooks: React needs them all in the same order when an editor
  // turns read-only or back.
  if (isReadOnly) return <TodoMarkerStatic checked={checked} />;
  // The real checkbox is transparent and lies exactly over the drawn one. It has to come first,
  // because peer styles reach only later siblings. The span makes no box of its own, so both are
  // placed against the list. Preventing the default on mouse down leaves focus and caret in the
  // text; the click still ticks the box.
  return (
    <span className="contents" contentEditable={false} data-not-copied>
      <input
        aria-label="Done"
        checked={checked}
        className="peer absolute top-2 -left-6 size-4 cursor-pointer opacity-0"
        onChange={(event) => {
          // Looked up at the moment of the tick, since blocks above may have come or gone since
          // the last render. An element that is no longer in the document has no path, and nothing
          // is changed.
          const path = editor.api.findPath(element as never);
          if (path) editor.tf.setNodes({ checked: event.target.checked }, { at: path });
        }}
        onMouseDown={(event) => event.preventDefault()}
        type="checkbox"
      />
      <TodoMarkerStatic checked={checked} />
    </span>
  );
}

/** Nothing for a block that is no list item. */
export function BlockList({ element, attributes, children }: ElementViewProps) {
  if (!element.listStyleType) return children;
  return (
    <List
      attributes={attributes}
      element={element}
      marker={element.listStyleType === 'todo' && <TodoMarker element={element} />}
    >
      {children}
    </List>
  );
}

/** Follows the headings while they are written. */
function TocElement(props: ElementViewProps) {
  const editor = useEditorRef();
  // Called for its effect alone: it renders this view again when the document changes. Without it
  // the table would keep the headings it was last drawn with.
  useEditorVersion();
  // The static table is given the editor's present blocks through the context, in place of any
  // document provided further out.
  return (
    <DocumentContext value={{ children: editor.children as RichTextValue }}>
      <TocElementStatic {...props} />
    </DocumentContext>
  );
}

/** How an editor draws each kind of element: like a note that is read, but for those that can be worked on. */
export const EDITABLE_ELEMENT_VIEWS: Readonly<Record<string, ElementView>> = {
  ...STATIC_ELEMENT_VIEWS,
  p: ParagraphElement,
  hr: HrElement,
  toc: TocElement,
  code_block: CodeBlockElement,
  table: GfmTableElement,
  td: GfmTableCellElement,
  th: GfmTableCellHeaderElement,
  equation: EquationElement,
  inline_equation: InlineEquationElement,
  slash_input: GfmSlashInputElement,
  img: ImageElement,
  placeholder: PlaceholderElement,
};
