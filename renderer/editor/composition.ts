import type { SlateEditor } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { IS_FOCUSED } from 'slate-dom';

/** What an input method puts together in an editor at this moment: it stands in the page, but not in the text yet. */
const composed = new WeakMap<SlateEditor, string>();

/** Answers what ends this. */
export function watchComposition(editor: PlateEditor, editable: HTMLElement): () => void {
  let release: ReturnType<typeof holdText> = () => {};
  let held: Element | undefined;
  const isInText = ({ target }: Event) => target === editable;
  const onUpdate = (event: CompositionEvent) => {
    if (isInText(event)) composed.set(editor, event.data);
  };
  const onInput = (event: Event) => {
    if (!isInText(event) || !(event as InputEvent).isComposing) return;
    const line = window.getSelection()?.anchorNode?.parentElement?.closest('[data-slate-string]');
    if (!line || line === held) return;
    release();
    held = line;
    release = holdText(line);
    // Nor may the editor place its caret there: that one counts the letters of the new text.
    IS_FOCUSED.delete(editor as never);
  };
  const onEnd = (event: CompositionEvent) => {
    if (!isInText(event)) return;
    held = undefined;
    if (document.activeElement === editable) IS_FOCUSED.set(editor as never, true);
    // What was composed goes into the text in a moment, and is drawn with all the rest.
    release(event.data === '');
    release = () => {};
    // The editor puts it into the text now, unless it is just leaving the page and deaf to events.
    const text = composed.get(editor);
    queueMicrotask(() => {
      if (composed.get(editor) === text) composed.delete(editor);
    });
  };
  editable.addEventListener('compositionupdate', onUpdate);
  editable.addEventListener('input', onInput);
  editable.addEventListener('compositionend', onEnd);
  return () => {
    release();
    editable.removeEventListener('compositionupdate', onUpdate);
    editable.removeEventListener('input', onInput);
    editable.removeEventListener('compositionend', onEnd);
  };
}

/**
 * The editor gives a line its new text when others write in it. Done while a syllable is being composed there, that would
 * break it off, and the next one would begin at the start of the line: the text has to wait for the composition's end.
 */
function holdText(line: Element): (showsNow?: boolean) => void {
  const read = () => Reflect.get(Node.prototype, 'textContent', line) as string;
  let waiting: string | undefined;
  Object.defineProperty(line, 'textContent', {
    configurable: true,
    get: () => waiting ?? read(),
    set: (text: string) => {
      waiting = text;
    },
  });
  return (showsNow = true) => {
    Reflect.deleteProperty(line, 'textContent');
    if (showsNow && waiting !== undefined) line.textContent = waiting;
  };
}

/** Lets the input method hand over what it has. True when there was anything. */
export function endComposition(editor: PlateEditor): boolean {
  if (!composed.has(editor)) return false;
  const editable = editor.api.toDOMNode(editor);
  editable?.blur();
  editable?.focus({ preventScroll: true });
  composed.delete(editor);
  return true;
}

/** The same for an editor that leaves the page, and can't hear of the end any more. */
export function keepComposed(editor: PlateEditor): boolean {
  const text = composed.get(editor);
  composed.delete(editor);
  if (!text) return false;
  editor.tf.insertText(text);
  return true;
}
