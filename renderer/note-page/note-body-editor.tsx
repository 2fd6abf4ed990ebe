import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { saveFailureMessage } from '#shared/rich-text/save-failure.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { NoteEditor } from '../editor/note-editor.tsx';
import { registerPendingSave } from '../editor/pending-saves.ts';
import { useAccountDataApi } from '../shell/account-data.ts';
import { useStoreChangeRefetch } from '../shell/use-store-change-refetch.ts';
import { NoteBody } from './note-body.ts';

const WATCHED_TABLES = ['note_components'];

/** The text of a note, saved as it is typed. Another note needs another instance (`key`). */
export function NoteBodyEditor({ noteId }: { noteId: string }) {
  const { t } = useTranslation(['memo', 'slideViewer']);
  const notes = useAccountDataApi();
  const [body] = useState(
    () =>
      new NoteBody(notes, noteId, (error) => {
        console.error(`[NoteBody] Could not save note ${noteId}:`, error);
        showErrorToast(saveFailureMessage(error, t), { id: `note-save-failed:${noteId}` });
      }),
  );
  // A text that came from elsewhere makes the editor anew; its own never does.
  const [content, setContent] = useState<{ value: RichTextValue; version: number }>();

  const read = async () => {
    const value = await body.read();
    if (value) setContent((held) => ({ value, version: (held?.version ?? 0) + 1 }));
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; changes are followed below
  useEffect(() => {
    read().catch((error) => console.error(`[NoteBody] Could not read note ${noteId}:`, error));
    const stop = registerPendingSave(() => body.flush());
    return () => {
      stop();
      void body.close();
    };
  }, [body]);
  useStoreChangeRefetch(WATCHED_TABLES, read);

  if (!content) return null;
  return (
    <NoteEditor
      editorId={`note-body:${noteId}`}
      resetKey={`${noteId}:${content.version}`}
      value={content.value}
      placeholder={t('slideViewer:meetingNotesPlaceholder')}
      onChange={(value) => body.change(value)}
    />
  );
}
