/*
 * Shows a button for each cited note except the one that is already open. A click first reads the
 * note, and only if it still exists is its passage requested and the note opened. Notes found to
 * be gone are remembered here and stay in the row, struck through and disabled.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { requestTranscriptFocus } from '#renderer/transcript/transcript-focus.ts';
import type { NoteSource } from './note-sources.ts';

/** The notes that an answer cites: each opens at the passage. */
export function NoteSources({ notes }: { notes: readonly NoteSource[] }) {
  const { t } = useTranslation(['chat', 'share']);
  const { currentLocation, navigate } = useNavigation();
  const { lectureNotes } = useAccountDataApi();
  // Nothing takes an id out again; the set lasts as long as the component is mounted.
  const [deletedIds, setDeletedIds] = useState<ReadonlySet<string>>(new Set());
  const openId = currentLocation.section === 'note' ? currentLocation.noteId : undefined;
  const others = notes.filter(({ noteId }) => noteId !== openId);
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (others.length === 0) return null;

  const open = async ({ noteId, passageTimeMs }: NoteSource) => {
    try {
      if (!(await lectureNotes.getById(noteId))) {
        // A new set, as React ignores an update with the same object; built from the held one, so
        // that two clicks in flight both count.
        setDeletedIds((held) => new Set(held).add(noteId));
        return;
      }
    } catch (error) {
      // A failed read says nothing about deletion, so the button stays enabled and can be tried
      // again.
      console.error('[Chat] A cited note could not be read:', error);
      showErrorToast(t('share:errorCollectingData'));
      return;
    }
    // Requested before navigating, so that the request is there when the note opens. A passage at
    // 0 ms counts as well.
    if (passageTimeMs !== undefined) requestTranscriptFocus(noteId, passageTimeMs);
    navigate({ section: 'note', noteId });
  };
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      <span className="text-muted-foreground text-xs">{t('chatSources')}</span>
      {others.map((note) => {
        const isDeleted = deletedIds.has(note.noteId);
        return (
          <button
            key={note.noteId}
            type="button"
            title={note.title}
            disabled={isDeleted}
            onClick={() => void open(note)}
            className="flex max-w-56 items-center gap-1.5 rounded-md border px-2 py-1 text-left text-xs outline-none enabled:hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
          >
            <FileText aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
            <span className={cn('line-clamp-2', isDeleted && 'text-muted-foreground line-through')}>
              {note.title}
            </span>
            {isDeleted && <span className="text-muted-foreground">{t('chatSourceDeleted')}</span>}
          </button>
        );
      })}
    </div>
  );
}
