import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { saveFailureMessage } from '#shared/rich-text/save-failure.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { NoteEditor } from '../editor/note-editor.tsx';
import { registerPendingSave } from '../editor/pending-saves.ts';
import { useAccountDataApi, useAccountId } from '../shell/account-data.ts';
import { NoteBody } from './note-body.ts';
import { keepRevision, revisionsRead } from './revisions-read.ts';

/** The text of a note, saved as it is typed. Another note needs another instance (`key`). */
export function NoteBodyEditor({ noteId }: { noteId: string }) {
  const { t } = useTranslation(['memo', 'slideViewer']);
  const notes = useAccountDataApi();
  const accountId = useAccountId();
  const [body] = useState(
    () =>
      new NoteBody(notes, noteId, {
        onFailure(error) {
          console.error(`[NoteBody] Could not save note ${noteId}:`, error);
          showErrorToast(saveFailureMessage(error, t), { id: `note-save-failed:${noteId}` });
        },
        onSaved: (revision) => keepRevision(accountId, noteId, revision),
      }),
  );
  // A text that came from elsewhere makes the editor anew; its own never does.
  const [content, setContent] = useState<{ value: RichTextValue; version: number }>();

  const read = async () => {
    try {
      const value = await body.read();
      if (value) setContent((held) => ({ value, version: (held?.version ?? 0) + 1 }));
    } catch (error) {
      console.error(`[NoteBody] Could not read note ${noteId}:`, error);
    }
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; changes are followed below
  useEffect(() => {
    void read();
    const stop = registerPendingSave(() => body.flush());
    return () => {
      stop();
      void body.close();
    };
  }, [body]);
  const { data: revisions } = useQuery(revisionsRead(accountId, noteId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is drawn meanwhile, each change is looked at once
  useEffect(() => {
    if (revisions && body.isOlderThan(revisions)) void read();
  }, [revisions]);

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
