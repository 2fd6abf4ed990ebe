/*
 * Draws one question of the user at the right edge: its notes as chips, then its images, then its
 * words in a bubble. All three are read from the message on each draw, with no state kept here.
 * Every image goes through MessageImage, which turns the stored reference into an address before
 * the lightbox gets it.
 */
import { FileText, Pencil, Play } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useEditorMediaUrl } from '#renderer/editor/media/media-access.ts';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import {
  type ChatImage,
  type ChatUiMessage,
  getMessageAttachments,
  getMessageText,
} from '#shared/chat/message.ts';
import { parseEditorMediaReference } from '#shared/notes/editor-media.ts';
import { noteLabel } from '../composer/draft-notes.tsx';
import { ImageLightbox } from './image-lightbox.tsx';

/** A question, with its images and notes. `onTakeBack` is there for one whose answer was stopped. */
export function UserMessage({
  message,
  onTakeBack,
}: {
  message: ChatUiMessage;
  /**
   * Not optional, so a caller has to pass undefined on purpose; the pencil is then left out.
   */
  onTakeBack: (() => void) | undefined;
}) {
  const { t } = useTranslation(['common', 'transcript']);
  const text = getMessageText(message);
  // goOn in Conversation sends a fixed English prompt as the user and sets this field. The bubble
  // then shows a translated label in place of that prompt.
  const isContinuation = message.metadata?.resumeOfMessageId !== undefined;
  const images = message.parts.flatMap((part) => (part.type === 'data-image' ? part.data : []));
  const notes = getMessageAttachments(message);
  // A question of images or notes alone has no text and gets no bubble. The pencil is faded out
  // rather than removed, so the keyboard still reaches it, and focus makes it visible.
  return (
    <div className="group/question flex flex-col items-end gap-1.5">
      <h3 className="sr-only">{t('transcript:speakerRenameMeBadge')}</h3>
      {notes.length > 0 && (
        <ul className="flex max-h-40 max-w-full flex-wrap justify-end gap-1 overflow-y-auto">
          {notes.map((note) => (
            <li
              key={note.noteId}
              className="flex max-w-full items-center gap-1.5 rounded-md border px-2 py-1 text-muted-foreground text-xs"
            >
              <FileText aria-hidden className="size-3.5 shrink-0" />
              <span className="truncate">{noteLabel(note)}</span>
            </li>
          ))}
        </ul>
      )}
      {images.length > 0 && (
        <div className="flex flex-wrap justify-end gap-2">
          {images.map((image) => (
            <MessageImage key={image.url} image={image} />
          ))}
        </div>
      )}
      <div className="flex max-w-[85%] items-start gap-1">
        {onTakeBack && (
          <IconButton
            label={t('transcript:editMessage')}
            onClick={onTakeBack}
            className="opacity-0 transition-opacity duration-150 focus-visible:opacity-100 group-focus-within/question:opacity-100 group-hover/question:opacity-100"
          >
            <Pencil aria-hidden />
          </IconButton>
        )}
        {(text || isContinuation) && (
          <div className="min-w-0 select-text whitespace-pre-wrap rounded-2xl bg-secondary px-3.5 py-2 text-secondary-foreground text-sm leading-relaxed [overflow-wrap:anywhere]">
            {isContinuation ? (
              <span className="flex items-center gap-2 text-muted-foreground">
                <Play aria-hidden className="size-3.5" />
                {t('continueResponse')}
              </span>
            ) : (
              text
            )}
          </div>
        )}
      </div>
    </div>
  );
}

/**
 * The parsed reference is only a gate: the hook gets the url as it is, or the parser's falsy
 * result. It is called either way, since hooks must run in the same order on each draw.
 */
function MessageImage({ image: { url, filename } }: { image: ChatImage }) {
  // A question holds stored images alone: whoever else wrote into the chat could have an address asked for.
  const address = useEditorMediaUrl(parseEditorMediaReference(url) && url);
  if (!address) return <div className="size-40 rounded-md bg-muted" />;
  return (
    <ImageLightbox src={address} filename={filename}>
      <img
        src={address}
        alt={filename ?? ''}
        className="max-h-80 max-w-[min(28rem,100%)] rounded-md border object-contain"
      />
    </ImageLightbox>
  );
}
