/*
 * Draws an image of the note while it is edited: the picture in a frame that can be resized, its
 * caption below, and a toolbar while the image is selected. Double click and dragging change
 * nothing in the note itself. They put the element's id into options of MediaPlugin, from which
 * the preview dialog and the drop handler take it up.
 */
import { useEditorRef, useFocused, usePluginOption, useSelected } from 'platejs/react';
import { useRef } from 'react';
import type { ElementViewProps } from '../views/element-view.ts';
import { mediaMargins, NoteImage } from '../views/media-blocks.tsx';
import { Caption } from './caption.tsx';
import { MediaPlugin } from './media-plugin.ts';
import { MediaToolbar } from './media-toolbar.tsx';
import { Resizable } from './resizable.tsx';

/** A picture to work on: it can be made wider, named, moved by dragging it, and looked at in the whole window. */
export function ImageElement({ element, attributes, children }: ElementViewProps) {
  const editor = useEditorRef();
  // The outline needs selection and focus, the toolbar selection alone: it stays when the focus
  // moves from the text into its own address field.
  const isSelected = useSelected();
  const isFocused = useFocused();
  // One option serves all pictures, so each compares it with its own id and only the dragged one
  // fades.
  const isDragged = usePluginOption(MediaPlugin, 'draggedId') === element.id;
  const figure = useRef<HTMLElement>(null);
  return (
    <div {...attributes}>
      <figure
        className={`group/media relative my-2 w-fit max-w-full ${isDragged ? 'opacity-50' : ''}`}
        contentEditable={false}
        ref={figure}
        style={mediaMargins(element.align)}
      >
        <Resizable element={element}>
          <NoteImage
            className="data-selected:outline-2 data-selected:outline-ring data-selected:outline-offset-2"
            data-selected={(isSelected && isFocused) || undefined}
            draggable
            element={element}
            onDoubleClick={() => editor.setOption(MediaPlugin, 'previewId', String(element.id))}
            onDragEnd={() => editor.setOption(MediaPlugin, 'draggedId', null)}
            onDragStart={() => editor.setOption(MediaPlugin, 'draggedId', String(element.id))}
          />
        </Resizable>
        <Caption element={element} />
      </figure>
      {isSelected && <MediaToolbar element={element} picture={figure} />}
      {children}
    </div>
  );
}
