/*
 * Shows one picture of the note over the whole window, with buttons to go through the others,
 * zoom, download and close. The previewId option of MediaPlugin decides what is seen: an id opens
 * the dialog, another id moves it on, and null closes it. The list of pictures is taken from the
 * editor at each drawing and not kept. Only the zoom and the number being typed are local state,
 * and they start afresh with each picture.
 */
import { ArrowLeft, ArrowRight, Download, Minus, Plus, X } from 'lucide-react';
import type { TElement } from 'platejs';
import { useEditorRef, usePluginOption } from 'platejs/react';
import { Dialog } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { focusAtOnce } from '../caret.ts';
import { captionText } from '../views/media-blocks.tsx';
import { useEditorMediaUrl } from './media-access.ts';
import { MediaPlugin } from './media-plugin.ts';
import { useMediaDownload } from './use-media-download.ts';

const ZOOM_STEPS = [0.5, 1, 1.5, 2];
/**
 * The bounds hold for the buttons and for a typed percentage alike, and match the ends of
 * ZOOM_STEPS.
 */
const [SMALLEST, LARGEST] = [0.5, 2];

/** A picture of the note over the whole window, and the way to its neighbours. */
export function MediaPreviewDialog() {
  const editor = useEditorRef();
  const previewId = usePluginOption(MediaPlugin, 'previewId');
  if (previewId === null) return null;
  // Others wait for a click in the text.
  const isDrawn = (image: TElement) => editor.api.toDOMNode(image)?.querySelector('img');
  // In the order of the document, which is also the order of Previous and Next. Images that aren't
  // drawn are left out, so they count neither as neighbours nor in the number shown.
  const images = [...editor.api.nodes<TElement>({ at: [], match: { type: 'img' } })].flatMap(([image]) =>
    isDrawn(image) ? [image as RichTextElement] : [],
  );
  const close = () => editor.setOption(MediaPlugin, 'previewId', null);
  // For an id that is not among the drawn images this is -1; images[-1] is then undefined and no
  // dialog appears.
  const index = images.findIndex(({ id }) => id === previewId);
  const image = images[index];
  if (!image) return null;
  // Only the id changes here. The buttons get this function only where a neighbour exists, so that
  // no id is made from undefined.
  const show = (next: RichTextElement | undefined) =>
    editor.setOption(MediaPlugin, 'previewId', String(next?.id));
  return (
    <Dialog.Root onOpenChange={close} open>
      <Dialog.Portal>
        <Dialog.Overlay className="fixed inset-0 z-50 bg-black/70" />
        <Dialog.Content
          aria-describedby={undefined}
          className="fixed inset-0 z-50 overflow-auto outline-none"
          contentEditable={false}
          onClick={close}
          onCloseAutoFocus={(event) => {
            // The dialog would choose for itself where the focus goes on closing; this sends it
            // back into the text.
            event.preventDefault();
            focusAtOnce(editor);
          }}
          onContextMenu={(event) => event.stopPropagation()}
        >
          <Dialog.Title className="sr-only">{captionText(image) || 'Image'}</Dialog.Title>
          <Preview
            close={close}
            image={image}
            key={image.id}
            next={index < images.length - 1 ? () => show(images[index + 1]) : undefined}
            number={index + 1}
            previous={index > 0 ? () => show(images[index - 1]) : undefined}
          />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/**
 * At either end of the list previous or next is absent, which disables its button. The number
 * counts from 1.
 */
interface PreviewProps {
  image: RichTextElement;
  number: number;
  previous?: () => void;
  next?: () => void;
  close(): void;
}

/**
 * Its key is the image's id, so going to a neighbour mounts it anew and the scale is 1 again. A
 * click on the picture or beside it rises to the dialog's content and closes it; the bar of
 * buttons stops its own clicks from getting there.
 */
function Preview({ image, number, previous, next, close }: PreviewProps) {
  // Undefined while the address isn't known: the bar is then there already, without a picture
  // above it.
  const address = useEditorMediaUrl(image.url);
  const [scale, setScale] = useState(1);
  const download = useMediaDownload();
  // Makes the handler for a button. The steps are searched from the present scale, which may lie
  // between two of them: from a typed 1.3, zooming in leads to 1.5 and zooming out to 1. Without a
  // step the scale stays.
  const zoom = (step: number | undefined) => () => setScale(step ?? scale);
  return (
    <>
      <div className="grid min-h-full w-fit min-w-full place-items-center p-8">
        {address && (
          <img
            alt={captionText(image)}
            className="max-h-[calc(100vh-4rem)] max-w-[calc(100vw-4rem)]"
            src={address}
            style={{ zoom: scale }}
          />
        )}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a click between its buttons closes nothing */}
      <div
        className="fixed bottom-6 left-1/2 flex -translate-x-1/2 items-center gap-1 rounded-lg bg-black/70 p-1.5 text-sm text-white tabular-nums"
        onClick={(event) => event.stopPropagation()}
      >
        <PreviewButton label="Previous" onClick={previous}>
          <ArrowLeft aria-hidden />
        </PreviewButton>
        <span className="min-w-5 text-center">{number}</span>
        <PreviewButton label="Next" onClick={next}>
          <ArrowRight aria-hidden />
        </PreviewButton>
        <PreviewButton
          label="Zoom out"
          onClick={scale > SMALLEST ? zoom(ZOOM_STEPS.findLast((step) => step < scale)) : undefined}
        >
          <Minus aria-hidden />
        </PreviewButton>
        <ScaleField scale={scale} setScale={setScale} />
        <PreviewButton
          label="Zoom in"
          onClick={scale < LARGEST ? zoom(ZOOM_STEPS.find((step) => step > scale)) : undefined}
        >
          <Plus aria-hidden />
        </PreviewButton>
        <PreviewButton label="Download" onClick={() => void download(image.url)}>
          <Download aria-hidden />
        </PreviewButton>
        <PreviewButton label="Close" onClick={close}>
          <X aria-hidden />
        </PreviewButton>
      </div>
    </>
  );
}

/**
 * The icons inside are hidden from screen readers, so the label is the only name the button has
 * for them.
 */
function PreviewButton({
  label,
  onClick,
  children,
}: {
  label: string;
  /** Absent, the button can't be pressed. */
  onClick?: () => void;
  children: ReactNode;
}) {
  return (
    <button
      aria-label={label}
      className="grid size-8 place-items-center rounded-md outline-none hover:bg-white/15 focus-visible:ring-2 focus-visible:ring-white disabled:pointer-events-none disabled:opacity-40 [&_svg]:size-4"
      disabled={!onClick}
      onClick={onClick}
      type="button"
    >
      {children}
    </button>
  );
}

/** A click turns the percentage into a number to write. */
function ScaleField({ scale, setScale }: { scale: number; setScale(scale: number): void }) {
  // Undefined means that the percentage is shown as a button. Any string, even an empty one, means
  // that the field is open.
  const [text, setText] = useState<string>();
  if (text === undefined)
    return (
      <button
        className="min-w-12 rounded-md px-1 py-1 outline-none hover:bg-white/15 focus-visible:ring-2 focus-visible:ring-white"
        onClick={() => setText(String(Math.round(scale * 100)))}
        type="button"
      >
        {Math.round(scale * 100)}%
      </button>
    );
  // Enter and leaving the field both end here.
  const finish = () => {
    const wished = Number(text) / 100;
    // '150' gives 1.5, '900' is cut to 2 and '10' raised to 0.5. An empty field counts as 0 and
    // letters as NaN; neither is above 0, so the old scale stays.
    if (wished > 0) setScale(Math.min(Math.max(wished, SMALLEST), LARGEST));
    setText(undefined);
  };
  return (
    <span>
      <input
        aria-label="Zoom"
        // biome-ignore lint/a11y/noAutofocus: the field opens because the user asked for it
        autoFocus
        className="w-9 bg-transparent text-right outline-none"
        inputMode="numeric"
        onBlur={finish}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => event.key === 'Enter' && finish()}
        value={text}
      />
      %
    </span>
  );
}
