/*
 * Puts the chats about the open note beside it. The outer component picks the scope from the note
 * and hands it to the provider; the inner one needs that provider around it, and ties the header,
 * the input field and the draft together.
 */
import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { takeWordsAhead } from '#renderer/kit/words-ahead.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { ChatHeader } from './chat-header.tsx';
import { ChatPane, EmptyChat } from './chat-pane.tsx';
import { useNewChatKeys } from './global-chat-view.tsx';
import { changeDraft, readDraft } from './state/drafts.ts';
import { GlobalChatProvider, useGlobalChat } from './state/global-chat.tsx';

/** The chats beside the note that is open. Those about a personal one are listed with all others of the user. */
export function NoteChatPanel({ noteId, isJustOpened }: { noteId: string; isJustOpened?: boolean }) {
  const { selectedNote } = useNote();
  // Until the selected note is the one asked for, its channel_id would choose the scope for the
  // wrong note.
  if (selectedNote?.id !== noteId) return null;
  const scope = selectedNote.channel_id ? { teamNoteId: noteId } : { contextNoteId: noteId };
  return (
    <GlobalChatProvider key={noteId} {...scope}>
      <NoteChat isJustOpened={isJustOpened} />
    </GlobalChatProvider>
  );
}

function NoteChat({ isJustOpened }: { isJustOpened: boolean | undefined }) {
  const { t } = useTranslation('transcript');
  const { startNewChat, draftKey } = useGlobalChat();
  const field = useNewChatKeys();
  // As an effect event it sees the current draftKey without being a dependency, so a change of
  // chat doesn't run it again. Words typed before the field was there go behind the draft: "ab"
  // and "c" give "abc".
  const begin = useEffectEvent(() => {
    field.current?.focus();
    const words = takeWordsAhead();
    if (words) changeDraft(draftKey, { text: readDraft(draftKey).text + words });
  });
  useEffect(() => {
    if (isJustOpened) begin();
  }, [isJustOpened]);
  return (
    <div className="flex h-full min-h-0 flex-col">
      <ChatHeader
        onNewChat={() => {
          startNewChat();
          field.current?.focus();
        }}
      />
      <ChatPane
        fieldRef={field}
        placeholder={t('chatPlaceholder')}
        empty={<EmptyChat description={t('chatEmptyStateDescription')} />}
      />
    </div>
  );
}
