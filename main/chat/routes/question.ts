import { type ChatUiMessage, getMessageAttachments, getMessageText } from '#shared/chat/message.ts';
import type { DocumentSpace } from '../context/documents.ts';
import { buildNoteContext } from '../context/note-context.ts';
import type { ChatTurn } from './route.ts';

/** The one that is being answered. */
export function questionOf(messages: readonly ChatUiMessage[]): ChatUiMessage {
  const question = messages.findLast(({ role }) => role === 'user');
  if (!question) throw new Error('The chat has no question');
  return question;
}

/**
 * The notes that stand in front of the question: the one that the chat is about, and those that were added to the
 * question. A model that can't open notes gets those of earlier questions, too.
 */
export function contextOfQuestion(
  { session, scope, messages }: Pick<ChatTurn, 'session' | 'scope' | 'messages'>,
  space: DocumentSpace,
): Promise<string> {
  const question = questionOf(messages);
  const sources = space.hasNoteTools ? [question] : messages.toReversed();
  const attachments = new Map(
    sources
      .flatMap(getMessageAttachments)
      .toReversed()
      .map((attachment) => [attachment.noteId, attachment]),
  );
  return buildNoteContext({
    noteId: session.note_id,
    attachments: [...attachments.values()].toReversed(),
    scope,
    space,
    question: getMessageText(question),
  });
}
