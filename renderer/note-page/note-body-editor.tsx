import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isEmptyRichTextValue } from '#shared/rich-text/value.ts';
import { NoteEditor } from '../editor/note-editor.tsx';
import { useAccountId } from '../shell/account-data.ts';
import { openBody, showBody } from './open-bodies.tsx';
import { revisionsRead } from './revisions-read.ts';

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
  const accountId = useAccountId();
  const [body] = useState(() => openBody(accountId, noteId));
  // A text that came from elsewhere makes the editor anew; its own never does.
  const [content, setContent] = useState(() => body.draft && { value: body.draft, version: 0 });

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
    return showBody(accountId, noteId, body);
  }, [body]);
  const { data: revisions } = useQuery(revisionsRead(accountId, noteId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is drawn meanwhile, each change is looked at once
  useEffect(() => {
    if (revisions && body.isOlderThan(revisions)) void read();
  }, [revisions]);

  const isReadEmpty = content && isEmptyRichTextValue(content.value);
  useEffect(() => {
    if (isReadEmpty !== undefined) onEmptyChange?.(isReadEmpty);
  }, [isReadEmpty, onEmptyChange]);

  if (!content) return null;
  return (
    <NoteEditor
      editorId={`note-body:${noteId}`}
      resetKey={`${noteId}:${content.version}`}
      value={content.value}
      placeholder={t('meetingNotesPlaceholder')}
      onChange={(value) => {
        body.change(value);
        onEmptyChange?.(isEmptyRichTextValue(value));
      }}
    />
  );
}
