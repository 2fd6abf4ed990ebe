/*
 * Draws the pictures, videos, recordings, files and embeds of a note. What is loaded gets its
 * address from `useEditorMediaUrl`, what is followed as a link from `safeLinkAddress`; a file asks
 * both. Pictures and videos share a figure that gives them width, alignment and caption. An
 * element's `unreviewed` flag reaches a picture through the `WrittenByOthers` context, while video
 * and audio read both flag and context to choose how much they load beforehand.
 */
import { FileUp, ImageOff } from 'lucide-react';
import { type ComponentProps, type CSSProperties, type ReactNode, useContext, useState } from 'react';
import { Picture, WrittenByOthers } from '#renderer/kit/picture.tsx';
import type { RichTextElement, RichTextNode } from '#shared/rich-text/value.ts';
import { useEditorMediaUrl } from '../media/media-access.ts';
import { useMediaDownload } from '../media/use-media-download.ts';
import { safeLinkAddress } from '../safe-address.ts';
import type { ElementViewProps } from './element-view.ts';

/** Only the first node of a caption holds its text. */
export function captionText(element: RichTextElement): string {
  // The node is either a text itself or an element whose direct children are texts: children 'a'
  // and 'b' give 'ab'. Anything nested deeper counts as empty, and a caption that is no list gives
  // ''.
  const first = Array.isArray(element.caption) ? (element.caption[0] as RichTextNode | undefined) : undefined;
  if (!first) return '';
  if (typeof first.text === 'string') return first.text;
  return Array.isArray(first.children) ? first.children.map((leaf) => leaf.text ?? '').join('') : '';
}

/**
 * A Map finds nothing for a name like `constructor`, where a plain object would return what it
 * inherits. The alignment is stored data and may be any word.
 */
const MARGINS = new Map<string, CSSProperties>([
  ['left', { marginRight: 'auto' }],
  ['start', { marginRight: 'auto' }],
  ['right', { marginLeft: 'auto' }],
  ['end', { marginLeft: 'auto' }],
]);

/**
 * The margin set to `auto` takes the free room, so `left` needs it on the right. A missing or
 * unknown alignment has it on both sides, which centres the block.
 */
export function mediaMargins(align: string | undefined): CSSProperties {
  return MARGINS.get(align ?? '') ?? { marginInline: 'auto' };
}

function MediaFigure({ element, children }: { element: RichTextElement; children: ReactNode }) {
  const caption = captionText(element);
  // A number is taken as pixels and a string as a CSS length. Any other type is dropped, and the
  // figure then fits its content through `w-fit`.
  const width =
    typeof element.width === 'number' || typeof element.width === 'string' ? element.width : undefined;
  return (
    <figure
      contentEditable={false}
      className="my-2 w-fit max-w-full"
      style={{ width, ...mediaMargins(element.align) }}
    >
      {children}
      {caption && (
        <figcaption className="mt-1.5 text-center text-sm text-muted-foreground">{caption}</figcaption>
      )}
    </figure>
  );
}

interface NoteImageProps extends Omit<ComponentProps<'img'>, 'src'> {
  element: RichTextElement;
}

/** The picture itself, or a sign in its place while it can't be had. */
export function NoteImage({ element, className = '', ...props }: NoteImageProps) {
  const address = useEditorMediaUrl(element.url);
  // Keeps the address that failed instead of a mere yes or no: once the element has another
  // address, the comparison below no longer holds, and the new picture is tried without any reset.
  const [failedAddress, setFailedAddress] = useState<string>();
  const caption = captionText(element);
  if (!address || address === failedAddress)
    return (
      <span className="flex justify-center rounded-sm bg-muted px-8 py-5 text-muted-foreground">
        <ImageOff aria-label={caption || 'Image'} className="size-5" />
      </span>
    );
  const picture = (
    <Picture
      {...props}
      alt={caption}
      className={`block w-full rounded-sm ${className}`}
      onError={() => setFailedAddress(address)}
      src={address}
    />
  );
  // Without the flag no provider is added, so that a value set further up in the tree still holds
  // for the picture.
  return element.unreviewed ? <WrittenByOthers value>{picture}</WrittenByOthers> : picture;
}

export function ImageElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes}>
      <MediaFigure element={element}>
        <NoteImage element={element} loading="lazy" />
      </MediaFigure>
      {children}
    </div>
  );
}

/** What others put there is asked of its server only once the user plays it: its address can tell as much as a picture's. */
function usePreload(element: RichTextElement): 'metadata' | 'none' {
  const isOthers = useContext(WrittenByOthers) || element.unreviewed;
  // `element.url` is tested as it is stored, not as the media hook returns it. Only http and
  // https, in any case of letters, wait for the user; other addresses load their metadata at once.
  return isOthers && /^https?:/i.test(String(element.url)) ? 'none' : 'metadata';
}

/**
 * Both hooks are called in the midst of the JSX. They must stay outside any condition there, since
 * React needs the same hooks in the same order at each drawing.
 */
export function VideoElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes}>
      <MediaFigure element={element}>
        {/* biome-ignore lint/a11y/useMediaCaption: a note stores no subtitles */}
        <video
          className="block w-full rounded-sm"
          controls
          preload={usePreload(element)}
          src={useEditorMediaUrl(element.url)}
        />
      </MediaFigure>
      {children}
    </div>
  );
}

export function AudioElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="my-2">
      {/* biome-ignore lint/a11y/useMediaCaption: a note stores no subtitles */}
      <audio
        className="w-full"
        contentEditable={false}
        controls
        preload={usePreload(element)}
        src={useEditorMediaUrl(element.url)}
      />
      {children}
    </div>
  );
}

export function FileElementStatic({ element, attributes, children }: ElementViewProps) {
  const name = typeof element.name === 'string' ? element.name : '';
  const local = useEditorMediaUrl(element.url);
  const download = useMediaDownload();
  // A web address goes before the local one, and the browser follows it by itself. Only when there
  // is none, but a local address is known, does the click start the download instead.
  const web = safeLinkAddress(element.url);
  return (
    <div {...attributes} className="my-1">
      <a
        className="flex items-center gap-2 rounded-sm px-1 py-0.5 hover:bg-muted"
        contentEditable={false}
        download={name}
        href={web ?? local}
        onClick={(event) => {
          // A file of the program's own storage goes where the user wants it.
          if (web || !local) return;
          // Without this the browser would follow the local `href` as well, beside the download.
          event.preventDefault();
          void download(element.url);
        }}
        rel="noopener noreferrer"
        target="_blank"
      >
        <FileUp aria-hidden className="size-5 text-muted-foreground" />
        {name}
      </a>
      {children}
    </div>
  );
}

/** Foreign pages are never drawn inside a note: an embed is a link to its page. */
export function MediaEmbedElement({ element, attributes, children }: ElementViewProps) {
  // When this gives nothing, the tag has no `href` and leads nowhere, yet the stored address is
  // still shown as its text.
  const address = safeLinkAddress(element.url);
  return (
    <div {...attributes} className="my-1">
      <a
        className="text-primary underline underline-offset-4"
        contentEditable={false}
        href={address}
        rel="noopener noreferrer"
        target="_blank"
      >
        {address ?? String(element.url ?? '')}
      </a>
      {children}
    </div>
  );
}
