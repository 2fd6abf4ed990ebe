/*
 * Draws the current conversation above the composer, or the caller's placeholder when no
 * conversation is there. ChatPane takes the conversation from the global chat state and mounts
 * ShownConversation keyed by session, so the refs and state below it start afresh with another
 * chat. There the message list yields three things: the times of each turn, the words announced
 * when an answer ends, and the question that may be taken back. The actions handed to the rows
 * keep one identity across renders and read the model, draft key and callbacks of the latest
 * render through a ref.
 */
import { type ReactNode, type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { News } from '#renderer/kit/news.tsx';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { type ChatUiMessage, isToolPart, waitsForApproval } from '#shared/chat/message.ts';
import { parseSqliteDatetime } from '#shared/texts/dates.ts';
import { AnswerFailure, ChatErrorAlert } from './chat-error-alert.tsx';
import { Composer, useImageDrop } from './composer/composer.tsx';
import { MessageLog } from './messages/message-log.tsx';
import { type MessageActions, MessageRow } from './messages/message-row.tsx';
import { type Conversation, findInterruptedQuestion } from './state/conversation.ts';
import { returnQuestion } from './state/drafts.ts';
import { useGlobalChat } from './state/global-chat.tsx';
import { useConversation, useCurrentConversation } from './state/use-conversation.ts';

/** The chat that is shown, and where its next question is written. */
export function ChatPane({
  empty,
  placeholder,
  fieldRef,
}: {
  /** In place of messages. */
  empty: ReactNode;
  placeholder: string;
  fieldRef: RefObject<HTMLTextAreaElement | null>;
}) {
  const { t } = useTranslation('chat');
  const chat = useGlobalChat();
  const conversation = useCurrentConversation(chat);
  const drop = useImageDrop();
  // Without a session this is false, so a chat that has none yet still gets the composer and takes
  // dropped images.
  const isReadonly = chat.session?.is_readonly === true;
  return (
    <section className="flex size-full min-h-0 flex-col" {...(!chat.isWiki && !isReadonly && drop)}>
      {chat.hasListFailed && (
        <div className="px-4 pt-3">
          <ChatErrorAlert error={t('loadChatsFailed')} onRetry={chat.readListAgain} />
        </div>
      )}
      {conversation ? (
        <ShownConversation
          key={conversation.sessionId}
          conversation={conversation}
          empty={empty}
          onQuestionBack={() => fieldRef.current?.focus()}
        />
      ) : (
        <div className="min-h-0 flex-1">{chat.hasLoadedSessions && empty}</div>
      )}
      <div className="px-4 pb-4">
        <div className="mx-auto w-full max-w-3xl">
          {isReadonly ? (
            <p role="status" className="py-2 text-center text-muted-foreground text-sm">
              {t('legacyChatReadonly')}
            </p>
          ) : (
            <Composer placeholder={placeholder} fieldRef={fieldRef} />
          )}
        </div>
      </div>
    </section>
  );
}

function ShownConversation({
  conversation,
  empty,
  onQuestionBack,
}: {
  conversation: Conversation;
  empty: ReactNode;
  /** A question stands in the composer again. */
  onQuestionBack: () => void;
}) {
  const { t } = useTranslation('chat');
  const { isWiki, session } = useGlobalChat();
  const { phase, failure, hasFailed = false, messages, isAnswering } = useConversation(conversation);
  const actions = useMessageActions(conversation, { isAnswering, onQuestionBack });
  const isReadonly = session?.is_readonly === true;
  const times = useTurnTimes(messages);
  const news = useAnswerNews(messages, { isAnswering, hasFailed });

  // The phase counts only while there are no messages: once some are on hand they stay visible
  // whatever a later load does. The hooks above must stay before this return, as React needs them
  // in the same order on each render.
  if (messages.length === 0) {
    return (
      <div className="min-h-0 flex-1 p-4">
        {phase === 'loading' && <StatusShimmer className="text-sm">{t('loadingConversation')}</StatusShimmer>}
        {phase === 'failed' && (
          <ChatErrorAlert error={t('loadChatFailed')} onRetry={() => void conversation.refresh()} />
        )}
        {phase === 'ready' && empty}
      </div>
    );
  }
  // No row has the index -1, so while an answer is being written, or in a read-only chat, no
  // question can be taken back.
  const interrupted = isAnswering || isReadonly ? -1 : findInterruptedQuestion(messages);
  return (
    <>
      {failure && (
        <div className="px-4 pt-3">
          <AnswerFailure
            failure={failure}
            onDismiss={() => conversation.dismissFailure()}
            onRetry={actions.answerAgain}
          />
        </div>
      )}
      <MessageLog conversation={conversation} messages={messages}>
        {(message, index) => {
          // Answering and failing are told of the conversation as a whole, but only the last row
          // may show them; earlier answers are done.
          const isLast = index === messages.length - 1;
          return (
            <MessageRow
              message={message}
              actions={actions}
              askedAt={times[index]?.askedAt}
              answeredAt={times[index]?.at}
              isLast={isLast}
              isAnswering={isAnswering && isLast}
              hasFailed={hasFailed && isLast}
              canTakeBack={index === interrupted}
              isReadonly={isReadonly}
              isWiki={isWiki}
            />
          );
        }}
      </MessageLog>
      <News>{news}</News>
    </>
  );
}

/** How the answer ended that was written while the chat was shown. A failure tells of itself. */
function useAnswerNews(
  messages: readonly ChatUiMessage[],
  { isAnswering, hasFailed }: { isAnswering: boolean; hasFailed: boolean },
): string {
  const { t } = useTranslation('chat');
  // Remembers that an answer was under way since this chat was mounted. Opening a chat whose last
  // answer ended long ago therefore announces nothing.
  const hasAnswered = useRef(false);
  // Set while rendering, not in an effect, so that the render in which the answering ends already
  // finds it true.
  if (isAnswering) hasAnswered.current = true;
  const last = messages.at(-1);
  // The text is empty again while the next answer runs, so two answers that end alike are still
  // two changes of text.
  if (isAnswering || hasFailed || !hasAnswered.current || last?.role !== 'assistant') return '';
  // The user has just said yes or no, and it goes on at once.
  if (last.parts.some((part) => isToolPart(part) && part.state === 'approval-responded')) return '';
  // Looked at before the approval: a stopped answer is told as stopped even if one of its tools
  // still waits for a yes.
  if (last.metadata?.isAborted) return t('responseStopped');
  return t(waitsForApproval(last) ? 'actionStatusNeedsApproval' : 'answerFinished');
}

/** When each message was written, and when the question before it was; what an answer has waited for the user is left out. */
function useTurnTimes(messages: readonly ChatUiMessage[]) {
  return useMemo(() => {
    // Carries the time of the last question along the list. A question at 10:00:00 and an answer
    // stamped 10:01:00 with a waitedMs of 20000 give the answer an askedAt of 10:00:20, which
    // leaves 40 seconds.
    let askedAt: number | undefined;
    return messages.map(({ role, metadata }) => {
      const at = messageTime(metadata?.createdAt);
      // Built before askedAt moves on, so a question gets the time of the question before it and
      // not its own. Each answer adds only its own wait, and the carried value stays as it was.
      const time = { at, askedAt: askedAt && askedAt + (metadata?.waitedMs ?? 0) };
      // A question without a readable time clears the value, so its answer isn't measured from an
      // older question.
      if (role === 'user') askedAt = at;
      return time;
    });
  }, [messages]);
}

function messageTime(createdAt: string | undefined): number | undefined {
  if (!createdAt) return undefined;
  // A "T" between date and time tells an ISO string from SQLite's form with a space. What can't be
  // parsed becomes undefined, so callers never count with NaN.
  const time = (createdAt.includes('T') ? new Date(createdAt) : parseSqliteDatetime(createdAt)).getTime();
  return Number.isNaN(time) ? undefined : time;
}

/** The same object as long as the chat is shown: a row is drawn again only for what it shows. */
function useMessageActions(
  conversation: Conversation,
  { isAnswering, onQuestionBack }: { isAnswering: boolean; onQuestionBack: () => void },
): MessageActions {
  const { t } = useTranslation('chat');
  const { draftKey, model, maxMode } = useGlobalChat();
  const now = { turn: { modelId: model.selectedModelId ?? '', maxMode }, draftKey, onQuestionBack, t };
  const latest = useRef(now);
  // Renewed on each render, while the memo below depends on neither model, draft key nor
  // callbacks. An action must read them from the ref when it runs; a value captured in the memo
  // would go stale.
  latest.current = now;
  // What comes back is a state setter, whose identity React keeps, so it doesn't make the memo
  // build new actions.
  const carryOn = useCarryOnMessage(
    (text) => conversation.ask({ text, images: [], notes: [] }, latest.current.turn),
    isAnswering,
  );
  return useMemo(
    () => ({
      send: carryOn,
      answerApproval: (id, approved) => conversation.answerApproval(id, approved, latest.current.turn),
      answerAgain: () => conversation.answerAgain(latest.current.turn),
      goOn: () => conversation.goOn(latest.current.turn),
      async takeBack() {
        // Read before the wait: the question returns to the draft that was current at the click,
        // even if another one is current when the promise settles.
        const { draftKey, onQuestionBack, t } = latest.current;
        try {
          const question = await conversation.takeBack();
          // Nothing was taken back, so the draft and the focus stay as they are.
          if (!question) return;
          returnQuestion(draftKey, question);
          onQuestionBack();
        } catch (error) {
          console.error('[Chat] A question could not be taken back:', error);
          showErrorToast(t('updateChatFailed'));
        }
      },
      archive(answer) {
        // An answer without a database id can't be referred to, and the request is dropped
        // silently.
        const answerId = answer.metadata?.dbId;
        if (answerId)
          conversation.archive(latest.current.t('wikiArchiveRequest'), answerId, latest.current.turn);
      },
    }),
    [conversation, carryOn],
  );
}

/** Sends what a card says for the user, once the answer is there. One text waits at most, and only in the chat on screen. */
function useCarryOnMessage(send: (text: string) => void, isAnswering: boolean): (text: string) => void {
  // Undefined means that nothing waits. A second text set before the first is sent replaces it.
  const [waiting, setWaiting] = useState<string>();
  // Lets the effect call the send of the latest render without listing it as a dependency, which
  // would run the effect again on each render.
  const sendNow = useEffectEvent(send);
  useEffect(() => {
    if (isAnswering || waiting === undefined) return;
    // Cleared before sending, so the run that follows this change finds nothing and the text goes
    // out once.
    setWaiting(undefined);
    sendNow(waiting);
  }, [isAnswering, waiting]);
  return setWaiting;
}

/** A few words in the middle of a chat without messages. */
export function EmptyChat({ title, description }: { title?: string; description: string }) {
  return (
    <div className="grid size-full place-content-center gap-1.5 p-6 text-center break-words-whole">
      {title && <h2 className="font-semibold text-xl">{title}</h2>}
      <p className="text-muted-foreground text-sm">{description}</p>
    </div>
  );
}
