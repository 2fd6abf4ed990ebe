import { FileText, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { NoteAttachment } from '#shared/chat/message.ts';
import { toggleNote, useDraftPart } from '../state/drafts.ts';

/** The notes that go with the question. */
export function DraftNotes({ draftKey }: { draftKey: string }) {
  const { t } = useTranslation('chat');
  const notes = useDraftPart(draftKey, (draft) => draft.notes);
  if (notes.length === 0) return null;
  return (
    // A whole folder may be added: the field and the chat above keep their places.
    <ul className="flex max-h-28 flex-wrap gap-1 overflow-y-auto">
      {notes.map((note) => (
        <li
          key={note.noteId}
          className="flex h-7 max-w-full items-center gap-1.5 rounded-md border bg-muted/40 pr-1 pl-2 text-xs"
        >
          <FileText aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
          <span className="truncate">{noteLabel(note)}</span>
          <button
            type="button"
            aria-label={`${t('attachRemove')}: ${note.title}`}
            onClick={() => toggleNote(draftKey, note)}
            className="grid size-5 shrink-0 place-items-center rounded-sm text-muted-foreground outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </li>
      ))}
    </ul>
  );
}

/** Where the note lies, and its title. */
export const noteLabel = ({ path, title }: NoteAttachment): string => (path ? `${path}/${title}` : title);
