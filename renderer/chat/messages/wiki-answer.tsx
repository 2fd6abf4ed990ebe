/*
 * Shows an answer from the wiki and lets the user have it kept. The markdown is read twice: once
 * for the articles it links to, which become buttons that open their wiki page, and once for the
 * text, without the links that a chat can't follow. The archive button works from the message's
 * metadata alone and leaves the sending to its caller.
 */
import { Archive, Check, FileText } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import type { ChatUiMessage } from '#shared/chat/message.ts';
import { MessageResponse } from '../markdown/message-response.tsx';
import { extractWikiCitations, stripNonWebLinks, stripTrailingWikiCitations } from './wiki-citations.ts';

/** An answer out of the wiki, with the articles that it comes from. */
export function WikiAnswer({ markdown, isAnimating }: { markdown: string; isAnimating: boolean }) {
  const { navigate } = useNavigation();
  const citations = extractWikiCitations(markdown);
  // The list at the end has to go first: stripNonWebLinks turns article links into plain words,
  // which the other function no longer recognises. "Room 4. [Exams](topics/exams.md)" becomes
  // "Room 4." with one button; the other way round it would end in "Room 4. Exams".
  return (
    <>
      <MessageResponse isAnimating={isAnimating}>
        {stripNonWebLinks(stripTrailingWikiCitations(markdown))}
      </MessageResponse>
      {citations.length > 0 && (
        <div className="flex flex-wrap gap-1.5">
          {citations.map(({ path, title }) => (
            <button
              key={path}
              type="button"
              title={title}
              onClick={() => navigate({ section: 'wiki', page: path })}
              className="flex max-w-64 items-center gap-1.5 rounded-full border px-2.5 py-1 text-xs outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
            >
              <FileText aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
              <span className="truncate">{title}</span>
            </button>
          ))}
        </div>
      )}
    </>
  );
}

/** Has the wiki keep an answer, once. */
export function ArchiveAnswerButton({
  message,
  isAnswering,
  onArchive,
}: {
  message: ChatUiMessage;
  /**
   * Conversation drops an archive request without a word while an answer is being written, so the
   * button is disabled for that time.
   */
  isAnswering: boolean;
  onArchive: (answer: ChatUiMessage) => void;
}) {
  const { t } = useTranslation('chat');
  const { dbId, wikiAction, wikiArchived } = message.metadata ?? {};
  if (wikiArchived) {
    return (
      <span role="status" className="flex items-center gap-1 px-1.5 text-muted-foreground text-xs">
        <Check aria-hidden className="size-3.5" />
        {t('wikiArchived')}
      </span>
    );
  }
  // Without a dbId there is no stored id to name the answer by, and one with a wikiAction belongs
  // to a wiki request itself.
  if (!dbId || wikiAction) return null;
  return (
    <IconButton
      label={t('wikiArchive')}
      disabled={isAnswering}
      className="size-7 text-muted-foreground"
      onClick={() => onArchive(message)}
    >
      <Archive aria-hidden />
    </IconButton>
  );
}
