import { ImageOff } from 'lucide-react';
import { useEditorRef, useFocused, useSelected } from 'platejs/react';
import { useState } from 'react';
import type { ElementViewProps } from '../views/element-view.ts';
import { captionText, mediaMargins } from '../views/media-blocks.tsx';
import { Caption } from './caption.tsx';
import { useEditorMediaUrl } from './media-access.ts';
import { MediaPlugin } from './media-plugin.ts';
import { MediaToolbar } from './media-toolbar.tsx';
import { Resizable } from './resizable.tsx';

/** A picture to work on: it can be made wider, named, moved by dragging it, and looked at in the whole window. */
export function ImageElement({ element, attributes, children }: ElementViewProps) {
  const editor = useEditorRef();
  const address = useEditorMediaUrl(element.url);
  const isSelected = useSelected();
  const isFocused = useFocused();
  const [failedAddress, setFailedAddress] = useState<string>();
  const [isDragged, setIsDragged] = useState(false);
  const caption = captionText(element);
  return (
    <div {...attributes}>
      <MediaToolbar element={element}>
        <figure
          className={`group/media relative my-2 w-fit max-w-full ${isDragged ? 'opacity-50' : ''}`}
          contentEditable={false}
          style={mediaMargins(element.align)}
        >
          <Resizable element={element}>
            {address && address !== failedAddress ? (
              <img
                alt={caption}
                className="block w-full rounded-sm data-selected:outline-2 data-selected:outline-ring data-selected:outline-offset-2"
                data-selected={(isSelected && isFocused) || undefined}
                draggable
                onDoubleClick={() => editor.setOption(MediaPlugin, 'previewId', String(element.id))}
                onDragEnd={() => setIsDragged(false)}
                onDragStart={() => setIsDragged(true)}
                onError={() => setFailedAddress(address)}
                referrerPolicy="no-referrer"
                src={address}
              />
            ) : (
              <span className="flex justify-center rounded-sm bg-muted px-8 py-5 text-muted-foreground">
                <ImageOff aria-label={caption || 'Image'} className="size-5" />
              </span>
            )}
          </Resizable>
          <Caption element={element} />
        </figure>
      </MediaToolbar>
      {children}
    </div>
  );
}
