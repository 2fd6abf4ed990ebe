/*
 * Draws one message of the making conversation, chosen by its role and then by its kind. Questions
 * and connect cards lead back into the BuilderChat: a picked or typed answer is sent as a new user
 * message, while a finished connection has the conversation answered as it stands. The other kinds
 * only show something, or nothing at all.
 */
import { Workflow } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MessageResponse } from '#renderer/chat/markdown/message-response.tsx';
import type { BuilderMessage } from '#shared/automations/builder.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { RunRow } from '../runs/run-row.tsx';
import type { BuilderChat } from './builder-chat.ts';
import { BuilderLookups } from './builder-lookups.tsx';
import type { MessageOf } from './chat-messages.ts';
import { ConnectCard } from './connect-card.tsx';
import { QuestionChips } from './question-chips.tsx';

interface ChatMessageProps {
  message: BuilderMessage;
  chat: BuilderChat;
  /**
   * Decides whether a question or a connect card can still be acted on: any later message closes
   * it.
   */
  isLast: boolean;
  isBusy: boolean;
  /** It proposes what the screen beside it shows. */
  isProposal: boolean;
  /** The run of an earlier try. */
  run: AutomationRun | undefined;
}

export function ChatMessage({ message, chat, isLast, isBusy, isProposal, run }: ChatMessageProps) {
  const { t } = useTranslation('common');
  if (message.role === 'user') {
    return (
      <p className="max-w-[80%] select-text self-end whitespace-pre-wrap rounded-2xl bg-secondary px-3.5 py-2 text-secondary-foreground text-sm leading-relaxed [overflow-wrap:anywhere]">
        {message.text}
      </p>
    );
  }
  switch (message.kind) {
    case 'text':
      return <MessageResponse className="text-sm">{message.text}</MessageResponse>;
    case 'lookups':
      return <BuilderLookups lookups={message.lookups} seconds={message.seconds} />;
    case 'question':
      // Whatever follows a question counts as its answer, even when the user wrote something else
      // instead of picking.
      return <Question message={message} chat={chat} isAnswered={!isLast} isBusy={isBusy} />;
    case 'connect':
      // Connecting adds no message, so the chat is asked for an answer directly. An inactive card
      // doesn't do so, which keeps an old card from starting a turn.
      return (
        <ConnectCard
          service={message.service}
          isActive={isLast && !isBusy}
          onConnected={() => void chat.answer()}
        />
      );
    case 'automation': {
      const { name } = message.automation;
      return isProposal ? (
        <p className="flex items-center gap-2 text-sm">
          <Workflow aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          {t('automationBuilderProposed', { name })}
        </p>
      ) : (
        <p className="text-muted-foreground text-xs line-through">
          {t('automationBuilderProposedEarlier', { name })}
        </p>
      );
    }
    case 'try':
      // Without a run to show, the request for a try leaves no trace in the conversation.
      return run ? <RunRow run={run} noteTitle={run.noteTitle} /> : null;
    case 'register':
      // A request to save is read through whatIsAsked and has nothing to show here.
      return null;
  }
}

function Question({
  message: { question, options, recommended },
  chat,
  isAnswered,
  isBusy,
}: {
  message: MessageOf<'question'>;
  chat: BuilderChat;
  isAnswered: boolean;
  isBusy: boolean;
}) {
  const { t } = useTranslation('common');
  // The place serves as key, so options with equal labels stay apart. The recommended one is found
  // by its label: with labels A and B and B recommended, its key is "1"; a label that matches none
  // recommends nothing.
  const keyed = options.map((option, place) => ({ ...option, key: String(place) }));
  return (
    <QuestionChips
      question={question}
      options={keyed}
      recommended={keyed.find(({ label }) => label === recommended)?.key}
      isAnswered={isAnswered}
      isDisabled={isBusy}
      onPick={({ label, value }) => chat.send(label, { choice: value })}
      onPickAll={({ label, value }) =>
        chat.send(`${label} · ${t('automationBuilderGoRecommended')}`, {
          choice: value,
          recommendedFromHere: true,
        })
      }
      onAnswer={(text) => chat.send(text)}
    />
  );
}
