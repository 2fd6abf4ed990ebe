/*
 * Shows the images of a draft and offers the button that adds more. DraftImages reads them from
 * the draft store and removes them there, while AddImageButton just hands the picked files to its
 * caller, which decides what is taken in. Thumbnail turns the stored url into an address that can
 * be drawn.
 */
import { ImagePlus, X } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useEditorMediaUrl } from '#renderer/editor/media/media-access.ts';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { supportsChatImages } from '#shared/models/model-catalog.ts';
import { ImageLightbox } from '../messages/image-lightbox.tsx';
import { type DraftImage, IMAGE_TYPES, removeImage, useDraftPart } from '../state/drafts.ts';

/** The images that go with the question. */
export function DraftImages({ draftKey, modelId }: { draftKey: string; modelId: string }) {
  const { t } = useTranslation('chat');
  const images = useDraftPart(draftKey, (draft) => draft.images);
  // Returning here also keeps the hint about the model away: it shows only when there are images
  // that the model can't take.
  if (images.length === 0) return null;
  return (
    <>
      {/* In a narrow panel they stand below each other: the field and the chat above keep their places. */}
      <ul className="-m-0.5 flex max-h-32 flex-wrap gap-2 overflow-y-auto p-0.5">
        {images.map((image) => (
          <li key={image.id} className="relative size-28">
            <Thumbnail image={image} />
            <button
              type="button"
              aria-label={t('imageRemove')}
              onClick={() => removeImage(draftKey, image)}
              className="absolute top-1 right-1 grid size-5 place-items-center rounded-full bg-background/90 shadow-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
            >
              <X aria-hidden className="size-3" />
            </button>
          </li>
        ))}
      </ul>
      {!supportsChatImages(modelId) && (
        <p role="status" className="px-1 text-destructive text-xs">
          {t('imagesUnsupportedModel')}
        </p>
      )}
    </>
  );
}

function Thumbnail({ image: { url, filename } }: { image: DraftImage }) {
  // As long as there is no address, a plain box of the same size holds the place, so the list
  // doesn't jump when the image comes.
  const address = useEditorMediaUrl(url);
  if (!address) return <div className="size-full rounded-md bg-muted" />;
  return (
    <ImageLightbox src={address} filename={filename} className="size-full">
      <img src={address} alt={filename ?? ''} className="size-full rounded-md border object-cover" />
    </ImageLightbox>
  );
}

export function AddImageButton({ onAdd }: { onAdd: (files: readonly File[]) => void }) {
  const { t } = useTranslation('common');
  // The input stays hidden and the tool button passes its click on, which opens the system's file
  // dialog.
  const picker = useRef<HTMLInputElement>(null);
  return (
    <>
      <ToolButton label={t('editorMedia.addImage')} onClick={() => picker.current?.click()}>
        <ImagePlus aria-hidden />
      </ToolButton>
      <input
        ref={picker}
        type="file"
        hidden
        multiple
        accept={IMAGE_TYPES.join(',')}
        onChange={({ target }) => {
          // Copied into an array before the value is reset, since the reset empties the input's
          // own list. The accept attribute only guides the dialog, so files of other types can
          // still arrive here.
          onAdd([...(target.files ?? [])]);
          // The same file may be chosen again.
          target.value = '';
        }}
      />
    </>
  );
}
