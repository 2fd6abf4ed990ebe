import { lazy, Suspense } from 'react';
import { useTranslation } from 'react-i18next';
import { WordsAhead } from '#renderer/kit/words-ahead.tsx';
import type { TabViewProps } from './desk/desk-tabs.tsx';

const NoteChatPanel = lazy(async () => ({
  default: (await import('#renderer/chat/note-chat-panel.tsx')).NoteChatPanel,
}));

/** Loaded when it is first looked at. A press on its button leaves the caret in the note, and the question may begin at once. */
export function NoteChat(props: TabViewProps) {
  const { t } = useTranslation('transcript');
  return (
    <Suspense fallback={props.isJustOpened && <WordsAhead label={t('chatPlaceholder')} />}>
      <NoteChatPanel {...props} />
    </Suspense>
  );
}
