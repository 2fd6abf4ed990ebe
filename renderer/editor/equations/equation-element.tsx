/*
 * Shows a formula inside the editor as a button, typeset or with a prompt while its source is
 * empty, and a popover in which that source is edited. The block view and the inline view each own
 * the open flag and hand it to EquationPopoverContent. There useEquationPlace follows where the
 * formula stands, and useEquationInput writes what is typed into the document. The changed element
 * then comes back through the props and is typeset anew behind the open popover.
 */
import { CornerDownLeft, Radical } from 'lucide-react';
import { type Path, PathApi } from 'platejs';
import {
  type PlateEditor,
  useEditorReadOnly,
  useEditorRef,
  useEditorSelector,
  useSelected,
} from 'platejs/react';
import { useEffect, useState } from 'react';
import { Button } from '#renderer/kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { EarlyField } from '../early-field.tsx';
import type { ElementViewProps } from '../views/element-view.ts';
import { EmptyEquation } from './equation-views.tsx';
import { Formula } from './formula.tsx';
import { useEquationInput, useEquationPlace } from './use-equation-input.ts';

/**
 * Backslashes are doubled for the template string, so four of them give the two that break a line
 * in TeX. The line breaks are part of the placeholder too.
 */
const BLOCK_PLACEHOLDER = `f(x) = \\begin{cases}
  x^2, &\\quad x > 0 \\\\
  0, &\\quad x = 0 \\\\
  -x^2, &\\quad x < 0
\\end{cases}`;

/** A formula on its own; choosing it opens its source. */
export function EquationElement({ element, attributes, children }: ElementViewProps) {
  const isSelected = useSelected();
  // A formula that was just put in opens at once.
  const [open, setOpen] = useState(isSelected);
  return (
    <div {...attributes} className="my-1">
      <Popover modal={false} onOpenChange={setOpen} open={open}>
        <PopoverTrigger asChild>
          <button
            className="flow-root w-full rounded-sm px-2 py-1 text-center outline-none select-none hover:bg-primary/10 focus-visible:ring-2 focus-visible:ring-ring data-selected:bg-primary/10"
            aria-label={element.texExpression || undefined}
            contentEditable={false}
            data-selected={isSelected || undefined}
            type="button"
          >
            {element.texExpression ? <Formula expression={element.texExpression} /> : <EmptyEquation />}
          </button>
        </PopoverTrigger>
        <EquationPopoverContent
          element={element}
          isInline={false}
          open={open}
          placeholder={BLOCK_PLACEHOLDER}
          setOpen={setOpen}
        />
      </Popover>
      {children}
    </div>
  );
}

/** A formula in a line of text; its source opens as soon as the caret comes upon it. */
export function InlineEquationElement({ element, attributes, children }: ElementViewProps) {
  const isSelected = useSelected();
  // Asked in one question: two answers that change one after the other would open the source of every formula that a
  // selection has just left.
  const hasCaret = useEditorSelector((editor) => isCaretIn(editor, element), [element]);
  const [open, setOpen] = useState(hasCaret);
  // This only ever opens. When the caret moves on, hasCaret turns false and the source stays open
  // until the popover or its field closes it.
  useEffect(() => {
    if (hasCaret) setOpen(true);
  }, [hasCaret]);
  // May be an empty string or false. Below, both become undefined, because an attribute with the
  // value "false" would still match the data-highlighted style.
  const isHighlighted = isSelected || (open && element.texExpression);
  return (
    <span {...attributes} className="inline-block max-w-full rounded-sm">
      <Popover modal={false} onOpenChange={setOpen} open={open}>
        <PopoverTrigger asChild>
          <button
            className="max-w-full rounded-sm px-0.5 outline-none select-none hover:bg-primary/10 focus-visible:ring-2 focus-visible:ring-ring data-highlighted:bg-primary/10"
            aria-label={element.texExpression || undefined}
            contentEditable={false}
            data-highlighted={isHighlighted || undefined}
            type="button"
          >
            {element.texExpression ? (
              <Formula expression={element.texExpression} inline />
            ) : (
              <span className="inline-flex items-center gap-1 text-muted-foreground" data-not-copied>
                <Radical aria-hidden className="size-4" />
                New equation
              </span>
            )}
          </button>
        </PopoverTrigger>
        <EquationPopoverContent
          element={element}
          isInline
          open={open}
          placeholder="E = mc^2"
          setOpen={setOpen}
        />
      </Popover>
      {children}
    </span>
  );
}

/**
 * Only a collapsed selection counts, so a range drawn across a formula doesn't open it. With the
 * formula at [0, 1], a caret in its text at [0, 1, 0] gives true and one at [0, 2] gives false.
 */
function isCaretIn(editor: PlateEditor, element: ElementViewProps['element']): boolean {
  const caret = editor.api.isCollapsed() ? editor.selection?.anchor.path : undefined;
  const path = caret && editor.api.findPath(element as never);
  return path !== undefined && PathApi.isAncestor(path, caret as Path);
}

interface EquationPopoverContentProps {
  element: ElementViewProps['element'];
  /**
   * Decides where the caret goes on closing, and in useEquationInput whether letters are merged in
   * the undo history, Escape brings back the old source and arrow keys lead out of the field.
   */
  isInline: boolean;
  open: boolean;
  setOpen(open: boolean): void;
  placeholder: string;
}

/**
 * Rendered while closed as well, so its hooks stay mounted with the formula, and the open flag
 * tells them when to follow the place and take over the source.
 */
export function EquationPopoverContent({
  element,
  isInline,
  open,
  setOpen,
  placeholder,
}: EquationPopoverContentProps) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const findPlace = useEquationPlace(element, open);
  // The place is read first, since useEquationPlace gives it up once the popover is closed. If the
  // formula is gone there is no path, and selection and focus are left alone.
  const onClose = () => {
    const path = findPlace();
    setOpen(false);
    if (!path) return;
    // After an inline formula writing goes on; a formula on its own stays chosen, so that a key can delete it.
    const point = isInline ? pointAfter(path) : editor.api.start(path);
    if (point) editor.tf.select(point);
    editor.tf.focus();
  };
  // For an inline formula at [0, 1] this is the start of [0, 2]. A block formula at [3] gets the
  // start of [3] itself instead.
  const pointAfter = (path: Path) => editor.api.start(PathApi.next(path));
  const { props, ref, onSubmit } = useEquationInput({ element, findPlace, isInline, open, onClose });
  // Stands below the hooks, which have to run in the same order on each render.
  if (isReadOnly) return null;
  // The popover's own answers to Escape and focus are held back: the field's key handler deals
  // with Escape, useEquationInput selects the field on opening, and onClose gives the focus to the
  // editor rather than the button.
  return (
    <PopoverContent
      className="flex w-auto gap-2 p-2"
      contentEditable={false}
      onEscapeKeyDown={(event) => event.preventDefault()}
      onOpenAutoFocus={(event) => event.preventDefault()}
      onCloseAutoFocus={(event) => event.preventDefault()}
    >
      <EarlyField
        {...props}
        attributes={{
          'aria-label': 'TeX source',
          class:
            'field-sizing-content max-h-[50vh] min-w-48 resize-none bg-transparent px-2 py-1 font-mono text-sm outline-none placeholder:text-muted-foreground',
          placeholder,
        }}
        kind="lines"
        ref={ref}
      />
      <Button className="self-start" onClick={onSubmit} size="sm">
        Done
        <CornerDownLeft aria-hidden className="size-3.5" />
      </Button>
    </PopoverContent>
  );
}
