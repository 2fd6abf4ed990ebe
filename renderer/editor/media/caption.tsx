import { useEditorReadOnly, useEditorRef, usePluginOption } from 'platejs/react';
import { type ComponentProps, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { focusAtOnce } from '../caret.ts';
import { PAUSE_MS } from '../undo/undo-steps.ts';
import { captionText } from '../views/media-blocks.tsx';
import { MediaPlugin } from './media-plugin.ts';

/** Under a picture that has a caption, or is about to get one. */
export function Caption({ element }: { element: RichTextElement }) {
  const isAskedFor = usePluginOption(MediaPlugin, 'captionId') === element.id;
  if (captionText(element) === '' && !isAskedFor) return null;
  return (
    <figcaption>
      <CaptionTextarea element={element} isNew={isAskedFor} />
    </figcaption>
  );
}

export function CaptionTextarea({ element, isNew = false }: { element: RichTextElement; isNew?: boolean }) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const field = useRef<HTMLTextAreaElement>(null);
  const stored = captionText(element);
  const [value, setValue] = useState(stored);
  // Undo changes it too.
  useEffect(() => setValue(stored), [stored]);
  useEffect(() => {
    if (!isNew || !field.current) return;
    field.current.focus();
    field.current.setSelectionRange(field.current.value.length, field.current.value.length);
  }, [isNew]);
  const lastTyped = useRef(0);
  const write = (text: string) => {
    setValue(text);
    const path = editor.api.findPath(element as never);
    if (!path) return;
    const set = () => editor.tf.setNodes({ caption: [{ text }] }, { at: path });
    // One undo takes back what was typed since the last pause, as in the text.
    if (Date.now() - lastTyped.current < PAUSE_MS) editor.tf.withMerging(set);
    else set();
    lastTyped.current = Date.now();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Keys typed here are none of the editor's, but shortcuts such as that of the search are the window's.
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
    const isDone = event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey);
    if (!isDone || event.nativeEvent.isComposing) return;
    event.preventDefault();
    focusAtOnce(editor);
  };
  return (
    <textarea
      className="field-sizing-content mt-1.5 block w-full resize-none bg-transparent text-center text-muted-foreground text-sm outline-none placeholder:text-muted-foreground focus:placeholder:opacity-0 print:placeholder:opacity-0"
      onBlur={() => editor.setOption(MediaPlugin, 'captionId', null)}
      onChange={({ target }) => write(target.value)}
      onKeyDown={onKeyDown}
      placeholder="Write a caption..."
      readOnly={isReadOnly}
      ref={field}
      rows={1}
      value={value}
    />
  );
}

interface CaptionButtonProps extends ComponentProps<'button'> {
  element: RichTextElement;
}

/** Shows the field of a picture's caption and leads into it. */
export function CaptionButton({ element, ...props }: CaptionButtonProps) {
  const editor = useEditorRef();
  const open = () => {
    editor.setOption(MediaPlugin, 'captionId', null);
    editor.setOption(MediaPlugin, 'captionId', String(element.id));
  };
  return <button {...props} onClick={open} type="button" />;
}
