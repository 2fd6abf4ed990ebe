import { type Path, PathApi, type PathRef } from 'platejs';
import { useEditorRef } from 'platejs/react';
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import type { TextField } from '../early-field.tsx';

interface EquationInputOptions {
  element: RichTextElement;
  /** Where the formula stands now. */
  findPlace(): Path | undefined;
  isInline: boolean;
  open: boolean;
  onClose(): void;
}

interface EquationInput {
  props: {
    value: string;
    onInput(text: string): void;
    onKeyDown(event: KeyboardEvent, field: TextField): void;
  };
  ref: RefObject<TextField | null>;
  onSubmit(): void;
  onDismiss(): void;
}

/** The field with a formula's source: every letter shows in the formula at once. */
export function useEquationInput({
  element,
  findPlace,
  isInline,
  open,
  onClose,
}: EquationInputOptions): EquationInput {
  const editor = useEditorRef();
  const ref = useRef<TextField>(null);
  const [value, setValue] = useState(element.texExpression ?? '');
  const before = useRef(element.texExpression ?? '');
  const current = useRef(element);
  current.current = element;

  const write = (texExpression: string) => {
    const path = findPlace();
    if (!path) return;
    const set = () => editor.tf.setNodes({ texExpression }, { at: path });
    if (isInline) editor.tf.withMerging(set);
    else set();
  };
  useEffect(() => {
    if (!open) return;
    before.current = current.current.texExpression ?? '';
    setValue(before.current);
    // Of a formula that is typed, the source has the keyboard already.
    if (document.activeElement === ref.current) return;
    const timer = setTimeout(() => ref.current?.select());
    return () => clearTimeout(timer);
  }, [open]);

  const onDismiss = () => {
    if (isInline) write(before.current);
    onClose();
  };
  /** Leaves the formula with the caret on one side of it. */
  const leave = (event: KeyboardEvent, side: 'before' | 'after') => {
    const path = findPlace();
    if (!path) return;
    event.preventDefault();
    const point =
      side === 'after'
        ? editor.api.start(PathApi.next(path))
        : editor.api.end(PathApi.previous(path) ?? path);
    if (point) editor.tf.select(point);
    editor.tf.focus();
  };
  const onKeyDown = (event: KeyboardEvent, { selectionStart, selectionEnd, value: text }: TextField) => {
    // Keys typed here are none of the editor's, but shortcuts such as that of the search are the window's.
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      onClose();
    } else if (event.key === 'Escape') {
      event.preventDefault();
      onDismiss();
    } else if (isInline && event.key === 'ArrowLeft' && selectionStart === 0 && selectionEnd === 0) {
      leave(event, 'before');
    } else if (
      isInline &&
      event.key === 'ArrowRight' &&
      selectionStart === text.length &&
      selectionEnd === text.length
    ) {
      leave(event, 'after');
    }
  };
  const onInput = (text: string) => {
    setValue(text);
    write(text);
  };
  return { props: { value, onInput, onKeyDown }, ref, onSubmit: onClose, onDismiss };
}

/** Every letter of the source makes the formula a new node; its place is followed for as long as it is edited. */
export function useEquationPlace(element: RichTextElement, open: boolean): () => Path | undefined {
  const editor = useEditorRef();
  const place = useRef<PathRef>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the formula as it was when its source opened
  useEffect(() => {
    const path = open ? editor.api.findPath(element as never) : undefined;
    if (!path) return;
    const ref = editor.api.pathRef(path);
    place.current = ref;
    return () => {
      ref.unref();
      place.current = null;
    };
  }, [editor, open]);
  return () => place.current?.current ?? undefined;
}
