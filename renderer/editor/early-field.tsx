import type { SlateEditor } from 'platejs';
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { IS_FOCUSED } from 'slate-dom';
import { focusAtOnce } from './caret.ts';

const TAGS = { line: 'input', lines: 'textarea' } as const;

export type TextField = HTMLInputElement | HTMLTextAreaElement;

let waiting: TextField | undefined;

/**
 * For what opens a field in the text while somebody types: the next key comes sooner than the field is drawn, and an input
 * method gives plain letters until it finds one, or breaks off a syllable when the keyboard goes elsewhere. So the field is
 * there, and has the keyboard, before anything is drawn around it. Called once the text holds what will show it.
 */
export function openFieldEarly(editor: SlateEditor, kind: keyof typeof TAGS): void {
  const editable = editor.api.toDOMNode(editor);
  if (!editable || document.activeElement !== editable) return;
  const field = document.createElement(TAGS[kind]);
  field.className = 'fixed opacity-0';
  editable.after(field);
  field.focus({ preventScroll: true });
  // While it places its caret, the editor doesn't hear that it has lost the keyboard, and would take it back.
  IS_FOCUSED.delete(editor as never);
  waiting = field;
  // Behind the editor's own news, but before the next key.
  queueMicrotask(() => flushSync(() => editor.api.onChange()));
  setTimeout(() => {
    if (waiting !== field) return;
    // Nothing came to show it: the text was changed by others meanwhile.
    waiting = undefined;
    field.remove();
    focusAtOnce(editor);
  });
}

interface EarlyFieldProps {
  kind: keyof typeof TAGS;
  ref: RefObject<TextField | null>;
  value: string;
  /** Those of the element itself, by their names in HTML. */
  attributes: Record<string, string | undefined>;
  onInput(text: string): void;
  onKeyDown(event: KeyboardEvent, field: TextField): void;
  onBlur?(): void;
}

/** A field that may have been opened early: it moves here with the keyboard, and with a syllable that is being composed. */
export function EarlyField({ kind, ref, value, attributes, onInput, onKeyDown, onBlur }: EarlyFieldProps) {
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const isOpen = waiting?.localName === TAGS[kind];
    const field = isOpen && waiting ? waiting : document.createElement(TAGS[kind]);
    if (isOpen) waiting = undefined;
    if (isOpen && place.current) move(field, place.current);
    else place.current?.append(field);
    ref.current = field;
  }, [kind, ref]);
  useLayoutEffect(() => {
    const field = ref.current;
    if (!field) return;
    if (field.value !== value) field.value = value;
    for (const [name, wanted] of Object.entries(attributes)) {
      if (wanted === undefined) field.removeAttribute(name);
      else if (field.getAttribute(name) !== wanted) field.setAttribute(name, wanted);
    }
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: these are the field's
    <span
      className="contents"
      onBlur={onBlur}
      onInput={({ target }) => onInput((target as TextField).value)}
      onKeyDown={(event) => onKeyDown(event, event.target as TextField)}
      ref={place}
    />
  );
}

/** Taken out and put in again, an element loses the keyboard. */
function move(field: TextField, place: HTMLElement): void {
  if (typeof place.moveBefore === 'function') place.moveBefore(field, null);
  else {
    place.append(field);
    field.focus({ preventScroll: true });
  }
}
