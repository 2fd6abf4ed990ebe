import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { NoteEditor } from '../editor/note-editor.tsx';
import { useMeetingNotesCollab } from './use-meeting-notes-collab.ts';

export interface VoiceNoteViewProps {
  noteId: string;
  onEditorEmptyChange?: (isEmpty: boolean) => void;
}

export const VoiceNoteView = memo(function VoiceNoteView({
  noteId,
  onEditorEmptyChange,
}: VoiceNoteViewProps) {
  const { t } = useTranslation('slideViewer');
  const { collab, beginning } = useMeetingNotesCollab(noteId);
  return (
    <NoteEditor
      editorId={`note-body:${noteId}`}
      collab={collab}
      {...(beginning && { value: beginning })}
      placeholder={t('meetingNotesPlaceholder')}
      {...(onEditorEmptyChange && { onEmptyChange: onEditorEmptyChange })}
    />
  );
});
