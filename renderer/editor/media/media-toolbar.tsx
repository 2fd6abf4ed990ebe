/*
 * Floats a small toolbar above the selected picture, to change its address, open its caption or
 * delete it. Whether it shows depends on the selection, on read-only mode and on the preview, not
 * on a state of its own. Editing the address swaps the buttons for a field in the same popover,
 * and what is typed there reaches the note only with Enter.
 */
import { Link, Trash2 } from 'lucide-react';
import { isUrl } from 'platejs';
import { useEditorReadOnly, useEditorRef, useEditorSelector, usePluginOption } from 'platejs/react';
import { Toolbar } from 'radix-ui';
import { type KeyboardEvent, type RefObject, useState } from 'react';
import { buttonVariants } from '#renderer/kit/button.tsx';
import { Popover, PopoverAnchor, PopoverContent } from '#renderer/kit/popover.tsx';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { toolbarKeys } from '../toolbar/reach-toolbar.ts';
import { CaptionButton } from './caption.tsx';
import { MediaPlugin } from './media-plugin.ts';

const BUTTON_CLASSES = buttonVariants({ variant: 'ghost', size: 'sm', className: 'h-7 px-2' });

/**
 * The ref is the anchor of the popover, so the toolbar stands over the figure without being part
 * of it.
 */
interface MediaToolbarProps {
  element: RichTextElement;
  picture: RefObject<HTMLElement | null>;
}

/** Over the picture that has the caret; others need none, and a note may have thousands. */
export function MediaToolbar({ element, picture }: MediaToolbarProps) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  // A selection that stretches over several blocks may take in many pictures, and each would bring
  // up its own toolbar.
  const isCollapsed = useEditorSelector((current) => current.api.isCollapsed(), []);
  const isPreviewed = usePluginOption(MediaPlugin, 'previewId') !== null;
  if (isReadOnly || !isCollapsed || isPreviewed) return null;
  const remove = () => {
    // The path is looked up at the click, since blocks added or removed above the picture change
    // it. Without a path nothing is removed, but the focus still goes back to the text.
    const path = editor.api.findPath(element as never);
    if (path) editor.tf.removeNodes({ at: path });
    editor.tf.focus();
  };
  // Open for as long as it is mounted; it goes away when the component returns null. It takes no
  // focus on opening, so the caret stays where it is and arrow keys or typing still reach the
  // editor.
  return (
    <Popover modal={false} open>
      <PopoverAnchor virtualRef={picture as RefObject<HTMLElement>} />
      <PopoverContent
        className="z-40 w-auto p-1 print:hidden"
        contentEditable={false}
        onOpenAutoFocus={(event) => event.preventDefault()}
        side="top"
      >
        <MediaActions element={element} remove={remove} />
      </PopoverContent>
    </Popover>
  );
}

/**
 * The choice between buttons and field lasts as long as the toolbar is mounted, so a picture that
 * is selected anew starts with the buttons.
 */
function MediaActions({ element, remove }: { element: RichTextElement; remove(): void }) {
  const editor = useEditorRef();
  const [isEditing, setIsEditing] = useState(false);
  if (isEditing) return <AddressField close={() => setIsEditing(false)} element={element} />;
  return (
    <Toolbar.Root {...toolbarKeys(editor)} aria-label="Image" className="flex items-center">
      <Toolbar.Button asChild>
        <button className={BUTTON_CLASSES} onClick={() => setIsEditing(true)} type="button">
          Edit link
        </button>
      </Toolbar.Button>
      <Toolbar.Button asChild>
        <CaptionButton className={BUTTON_CLASSES} element={element}>
          Caption
        </CaptionButton>
      </Toolbar.Button>
      <span className="mx-1 h-5 w-px bg-border" />
      <Toolbar.Button asChild>
        <button aria-label="Delete" className={BUTTON_CLASSES} onClick={remove} type="button">
          <Trash2 aria-hidden />
        </button>
      </Toolbar.Button>
    </Toolbar.Root>
  );
}

/** Enter takes a valid address, Escape leaves the old one. */
function AddressField({ element, close }: { element: RichTextElement; close(): void }) {
  const editor = useEditorRef();
  // A draft of the address, which is dropped on Escape.
  const [url, setUrl] = useState(element.url ?? '');
  const onKeyDown = (event: KeyboardEvent) => {
    // React passes events up through the components, and the editor is above this field: without
    // the stop it would take the typed keys for its own. Combinations with Ctrl or Meta go on, for
    // shortcuts.
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
    // While a word is being composed, Enter and Escape belong to the input method and must not
    // close the field.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Enter') {
      // With an invalid address the field stays open and keeps the text, so that it can be
      // corrected.
      if (!isUrl(url)) return;
      const path = editor.api.findPath(element as never);
      // An unchanged address isn't written, which spares undo an empty step.
      if (path && url !== element.url) editor.tf.setNodes({ url }, { at: path });
    }
    close();
    editor.tf.focus();
  };
  return (
    <div className="flex w-[330px] items-center gap-2 px-2">
      <Link aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <input
        aria-label="Paste the embed link..."
        // biome-ignore lint/a11y/noAutofocus: the field opens because the user asked for it
        autoFocus
        className="h-7 w-full bg-transparent text-sm outline-none placeholder:text-muted-foreground"
        onChange={({ target }) => setUrl(target.value)}
        onKeyDown={onKeyDown}
        placeholder="Paste the embed link..."
        value={url}
      />
    </div>
  );
}
