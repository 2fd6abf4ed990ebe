import { memo } from 'react';
import { NoteView, type NoteViewProps } from './note-view.tsx';

/** The text of a note that may be recorded; it begins with what is said, not with a template. */
export const VoiceNoteView = memo(function VoiceNoteView(props: Omit<NoteViewProps, 'hidesTemplates'>) {
  return <NoteView {...props} hidesTemplates />;
});
