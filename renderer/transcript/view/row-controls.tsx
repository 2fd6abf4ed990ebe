/*
 * Draws the small buttons at the head of a transcript row and keeps no state of its own. What is
 * offered follows from the props: an absent handler or language takes its button away, except that
 * playing is only disabled. Editing swaps the edit and delete pair for play and done, while the
 * note and translation buttons stay in both states.
 */
import { BookmarkPlus, Check, Languages, Pencil, Play, Trash2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { ToolButton } from '#renderer/kit/tool-button.tsx';

/**
 * className is taken out of the spread so that it joins the sizes here instead of replacing them.
 * An icon with a size class of its own escapes the smaller icon size.
 */
function RowButton({ className, ...props }: ComponentProps<typeof ToolButton>) {
  return <ToolButton {...props} className={cn("size-6 [&_svg:not([class*='size-'])]:size-3.5", className)} />;
}

export function AddToNoteButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation('transcript');
  return (
    <RowButton label={t('addToNote')} onClick={onClick}>
      <BookmarkPlus aria-hidden />
    </RowButton>
  );
}

export interface RowControlsProps {
  onAddToNote: (() => void) | undefined;
  /** Names the language that a press switches to; without a translation there is no such button. */
  otherLanguage: string | undefined;
  onToggleTranslation: () => void;
  /**
   * Held by the parent: onEdit and onEditDone only ask for a change, and the buttons swap once
   * this prop comes back changed.
   */
  isEditing: boolean;
  onEdit: (() => void) | undefined;
  onEditDone: () => void;
  /**
   * Has no effect while isEditing is true, since the delete button is then not drawn.
   */
  onDelete: (() => void) | undefined;
  /** While editing: plays the row from its start. */
  onPlay: (() => void) | undefined;
}

/** What can be done with one row of the transcript. */
export function RowControls(props: RowControlsProps) {
  const { t } = useTranslation('transcript');
  const { isEditing, otherLanguage, onAddToNote, onEdit, onDelete, onPlay } = props;
  return (
    <span className="flex shrink-0 items-center gap-0.5">
      {onAddToNote && <AddToNoteButton onClick={onAddToNote} />}
      {otherLanguage && (
        <Button
          variant="ghost"
          size="sm"
          className="h-6 gap-1 px-1.5 font-normal text-muted-foreground text-xs"
          onClick={props.onToggleTranslation}
        >
          <Languages className="size-3.5" aria-hidden />
          {otherLanguage}
        </Button>
      )}
      {isEditing ? (
        <>
          <RowButton label={t('playSection')} disabled={!onPlay} onClick={() => onPlay?.()}>
            <Play aria-hidden />
          </RowButton>
          <RowButton label={t('doneEditing')} onClick={props.onEditDone} className="text-primary">
            <Check aria-hidden />
          </RowButton>
        </>
      ) : (
        <>
          {onEdit && (
            <RowButton label={t('editTranscript')} onClick={onEdit}>
              <Pencil aria-hidden />
            </RowButton>
          )}
          {onDelete && (
            <RowButton label={t('deleteEntry')} onClick={onDelete}>
              <Trash2 aria-hidden />
            </RowButton>
          )}
        </>
      )}
    </span>
  );
}
