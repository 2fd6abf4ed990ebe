/*
 * Decides what one row of the chat shows: the user's message, an answer, or a line that stands in
 * for an answer not yet there. A question that is last also carries the state of its missing
 * answer, either pending or stopped or failed. Once an answer message exists, the pending line
 * stays until it has something visible. Answer then derives from the same few flags which buttons
 * are offered.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { TextBoundary } from '#renderer/kit/text-boundary.tsx';
import { type ChatUiMessage, getMessageText, isToolPart, waitsForApproval } from '#shared/chat/message.ts';
import type { TurnTime } from '../steps/use-turn-seconds.ts';
import { ContinueResponseButton, CopyAnswerButton, RegenerateAnswerButton } from './answer-buttons.tsx';
import { MessageParts } from './message-parts.tsx';
import { UserMessage } from './user-message.tsx';
import { ArchiveAnswerButton, WikiAnswer } from './wiki-answer.tsx';

/** What can be done with the messages of a chat. The object stays the same. */
export interface MessageActions {
  send(text: string): void;
  answerApproval(approvalId: string, approved: boolean): void;
  /**
   * Serves both a question that got no answer and the last answer when it is finished.
   */
  answerAgain(): void;
  goOn(): void;
  takeBack(): void;
  /** Has the wiki keep an answer. */
  archive(answer: ChatUiMessage): void;
}

interface MessageRowProps {
  message: ChatUiMessage;
  actions: MessageActions;
  /** When the question was asked, in epoch milliseconds. */
  askedAt: number | undefined;
  /**
   * May be missing for a finished answer, too; Answer then falls back on `askedAt`.
   */
  answeredAt: number | undefined;
  isLast: boolean;
  /** An answer is being written into the chat, this one if it is the last. */
  isAnswering: boolean;
  /** Nobody has stopped the answer. */
  hasFailed: boolean;
  canTakeBack: boolean;
  /** The chat can only be read. */
  isReadonly: boolean;
  isWiki: boolean;
}

/**
 * Drawn again only when a prop is another value or object than before. A message that changes must
 * therefore come as a new object, and `actions` must keep its identity or every row is redrawn
 * with each change.
 */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, isLast, isAnswering } = props;
  return (
    <TextBoundary letters={() => getMessageText(message)} version={isLast && isAnswering}>
      <Message {...props} />
    </TextBoundary>
  );
});

function Message(props: MessageRowProps) {
  const { message, actions, isLast, isAnswering, canTakeBack } = props;
  // Only the last question can lack its answer here; for an earlier one nothing is added.
  if (message.role === 'user') {
    return (
      <div className="flex flex-col gap-6">
        <UserMessage message={message} onTakeBack={canTakeBack ? actions.takeBack : undefined} />
        {isLast && (isAnswering ? <PendingAnswer isWiki={props.isWiki} /> : <NoAnswer {...props} />)}
      </div>
    );
  }
  // The answer's message can exist before its first word, for example with a single blank text.
  // Without this test the pending line would give way to an empty answer.
  const isHidden = isLast && isAnswering && !hasSomethingToShow(message);
  return isHidden ? <PendingAnswer isWiki={props.isWiki} /> : <Answer {...props} />;
}

/**
 * A tool call counts in any state, while text and reasoning need more than white space.
 */
const hasSomethingToShow = ({ parts }: ChatUiMessage) =>
  parts.some(
    (part) =>
      isToolPart(part) || ((part.type === 'text' || part.type === 'reasoning') && part.text.trim() !== ''),
  );

function PendingAnswer({ isWiki }: { isWiki: boolean }) {
  const { t } = useTranslation('chat');
  return <StatusShimmer className="text-sm">{t(isWiki ? 'wikiSearching' : 'thinking')}</StatusShimmer>;
}

/** It was stopped, or failed, before its first word. */
function NoAnswer({ message, actions, isReadonly, ...props }: MessageRowProps) {
  const { t } = useTranslation('chat');
  // The message here is the question, so its own metadata can tell of the failure even when the
  // prop doesn't.
  const hasFailed = props.hasFailed || message.metadata?.hasFailed === true;
  return (
    <div className="flex items-center gap-1 text-muted-foreground text-sm">
      {t(hasFailed ? 'responseFailed' : 'responseStopped')}
      {!isReadonly && <RegenerateAnswerButton onClick={actions.answerAgain} />}
    </div>
  );
}

function Answer({
  message,
  actions,
  askedAt,
  answeredAt,
  isLast,
  isAnswering,
  isReadonly,
  isWiki,
}: MessageRowProps) {
  const text = getMessageText(message);
  const isBeingWritten = isLast && isAnswering;
  const isAborted = message.metadata?.isAborted === true && !isBeingWritten;
  // MessageParts takes a turn without `answeredAt` for one still at work, so a finished one must
  // have it. Asked at 1000 with no known end gives 1000 for both, and while writing there is just
  // `askedAt: 1000`.
  const turn: TurnTime | undefined =
    askedAt === undefined
      ? undefined
      : { askedAt, ...(!isBeingWritten && { answeredAt: answeredAt ?? askedAt }) };
  // Going on and answering again are for the last answer alone; earlier ones keep the copy button.
  const canGoOn = isLast && !isAnswering && !isReadonly;
  // An answer that waits for approval isn't complete, so the row of buttons below is held back
  // until the user has decided.
  const isWaiting = waitsForApproval(message);
  return (
    <div className="flex flex-col gap-3 text-sm leading-relaxed">
      {/* Screen readers go from one to the next by headings. */}
      <h3 className="sr-only">Orvo</h3>
      {isWiki ? (
        <WikiAnswer markdown={text} isAnimating={isBeingWritten} />
      ) : (
        <MessageParts
          message={message}
          turn={turn}
          onSendMessage={actions.send}
          onToolApprovalResponse={actions.answerApproval}
        />
      )}
      {isAborted && canGoOn && <ContinueResponseButton onClick={actions.goOn} />}
      {!isAborted && !isBeingWritten && !isWaiting && text.trim() !== '' && (
        <div className="-ml-1.5 flex items-center">
          <CopyAnswerButton content={text} />
          {canGoOn && <RegenerateAnswerButton onClick={actions.answerAgain} />}
          {isWiki && (
            <ArchiveAnswerButton message={message} isAnswering={isAnswering} onArchive={actions.archive} />
          )}
        </div>
      )}
    </div>
  );
}
