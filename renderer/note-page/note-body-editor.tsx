import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { isEmptyRichTextValue } from '#shared/rich-text/value.ts';
import { NoteEditor } from '../editor/note-editor.tsx';
import { useWrittenText } from './open-texts.tsx';
import { NOTE_BODY } from './text-kinds.ts';

/** The text of a note, saved as it is typed. Another note needs another instance (`key`). */
export function NoteBodyEditor({
  noteId,
  onEmptyChange,
}: {
  noteId: string;
  /** Hears whether anything is written, first when the text has been read. */
  onEmptyChange?: (isEmpty: boolean) => void;
}) {
  const { t } = useTranslation('slideViewer');
  const { text, shown } = useWrittenText(NOTE_BODY, noteId);

  const value = text.value;
  const isReadEmpty = value && isEmptyRichTextValue(value);
  useEffect(() => {
    if (isReadEmpty !== undefined) onEmptyChange?.(isReadEmpty);
  }, [isReadEmpty, onEmptyChange]);

  if (!shown || !value) return null;
  return (
    <NoteEditor
      editorId={`note-body:${noteId}`}
      resetKey={`${noteId}:${shown.version}`}
      value={value}
      placeholder={t('meetingNotesPlaceholder')}
      onChange={(value) => {
        text.change(value);
        onEmptyChange?.(isEmptyRichTextValue(value));
      }}
    />
  );
}
