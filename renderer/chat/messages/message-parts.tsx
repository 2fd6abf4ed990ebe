/*
 * Draws an answer by cutting its parts at the last tool call. Texts after that call are the answer
 * proper; everything up to it goes through sortSteps, which yields grouped steps, approval cards
 * and result cards. Reasoning is gathered from the whole message, wherever it stands. An answer
 * without a call needs no sorting and shows just reasoning and words. Cited notes come last, once
 * the turn is over.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { retriedFailures } from '#shared/chat/failed-calls.ts';
import {
  type ChatMessagePart,
  type ChatToolPart,
  type ChatUiMessage,
  getToolPartName,
  isToolPart,
} from '#shared/chat/message.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { ApprovalCard } from '../cards/approval-card.tsx';
import { findResultCard, ResultCard } from '../cards/result-card.tsx';
import { MessageResponse } from '../markdown/message-response.tsx';
import { Reasoning } from '../steps/reasoning.tsx';
import { ToolGroup } from '../steps/tool-group.tsx';
import { type TurnTime, useTurnSeconds } from '../steps/use-turn-seconds.ts';
import { WorkedFor } from '../steps/worked-for.tsx';
import { callIcon } from './call-icon.tsx';
import { findNoteSources } from './note-sources.ts';
import { NoteSources } from './note-sources-strip.tsx';
import { describeToolCall } from './tool-call.ts';

interface MessagePartsProps {
  message: ChatUiMessage;
  turn: TurnTime | undefined;
  /** Sends a text as the user's next question. */
  onSendMessage: (text: string) => void;
  onToolApprovalResponse: (approvalId: string, approved: boolean) => void;
}

/** An answer: what was done for it, what waits for the user, and what it says. */
export function MessageParts({ message, turn, onSendMessage, onToolApprovalResponse }: MessagePartsProps) {
  const { t } = useTranslation('chat');
  const lookup = useTextLookup('chat');
  const seconds = useTurnSeconds(turn);
  // A missing turn counts as finished; work goes on only while there is a turn without
  // `answeredAt`.
  const isWorking = turn !== undefined && turn.answeredAt === undefined;
  const { parts } = message;
  // With no call this is -1, so the slice below starts at 0 and takes all parts. For text, call,
  // text it is 1, and only the last text is the answer.
  const lastCall = parts.findLastIndex(isToolPart);
  const answer = parts.slice(lastCall + 1).filter(isWords);
  const reasoning = drawReasoning(parts);
  const words = answer.map((part, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: texts only ever come at the end
    <MessageResponse key={place} isAnimating={isWorking && part === answer.at(-1)}>
      {part.text}
    </MessageResponse>
  ));
  if (lastCall < 0) {
    return (
      <>
        {reasoning}
        {words}
      </>
    );
  }

  const onConnected = (name: string) => onSendMessage(t('actionContinueAfterConnect', { name }));
  const calls = parts.filter(isToolPart);
  const isWaiting = calls.some(({ state }) => state === 'approval-requested');
  const { steps, approvals, results, isCalling } = sortSteps(parts.slice(0, lastCall + 1), {
    t: lookup,
    isMoving: isWorking || isWaiting,
  });
  // Looked for only in the finished answer, since a half-written title could match the wrong note
  // or none.
  const cited = isWorking ? [] : findNoteSources(calls, answer.map(({ text }) => text).join('\n'));
  return (
    <>
      {(reasoning || steps.length > 0) && (
        <WorkedFor seconds={seconds} working={isWorking} waiting={isWaiting} thinking={!isCalling}>
          {reasoning}
          {steps}
        </WorkedFor>
      )}
      {approvals.map((part) => (
        <ApprovalCard
          key={part.toolCallId}
          part={part}
          parts={parts}
          onResponse={(approved) => part.approval && onToolApprovalResponse(part.approval.id, approved)}
        />
      ))}
      {results.map(({ key, card }) => (
        <ResultCard key={key} card={card} onConnected={onConnected} />
      ))}
      {words}
      {cited.length > 0 && <NoteSources notes={cited} />}
    </>
  );
}

type TextPart = Extract<ChatMessagePart, { type: 'text' }>;
/**
 * Blank texts count as nothing: they are neither drawn nor split a group of calls.
 */
const isWords = (part: ChatMessagePart): part is TextPart => part.type === 'text' && part.text.trim() !== '';

function drawReasoning(parts: readonly ChatMessagePart[]): ReactNode {
  const thoughts = parts.filter((part) => part.type === 'reasoning');
  const text = thoughts.map((part) => part.text).join('\n\n');
  // Null rather than an empty element, because MessageParts tests the result to decide whether
  // WorkedFor has anything to hold.
  if (text.trim() === '') return null;
  return <Reasoning text={text.trim()} isStreaming={thoughts.some(({ state }) => state === 'streaming')} />;
}

/** Calls that follow each other make a group; a call that ends in something to act on is a card instead. */
function sortSteps(parts: readonly ChatMessagePart[], { t, isMoving }: { t: TextLookup; isMoving: boolean }) {
  // Holds places in `parts`, which is why the loop below counts every part and not just the calls.
  const retried = retriedFailures(
    parts,
    (part) => (isToolPart(part) ? { tool: getToolPartName(part), args: part.input } : undefined),
    (part) => isToolPart(part) && part.state === 'output-error',
  );
  const steps: ReactNode[] = [];
  const approvals: ChatToolPart[] = [];
  const results: { key: string; card: NonNullable<ReturnType<typeof findResultCard>> }[] = [];
  const shownServices = new Set<string>();
  let group: ChatToolPart[] = [];
  let isCalling = false;
  // Does nothing for an empty group, so it can be called at each text and at the end without a
  // check.
  const closeGroup = () => {
    const [first] = group;
    if (!first) return;
    const calls = group.map((part) => {
      const { source, service, label, status, reply } = describeToolCall(part, t);
      return { source, icon: callIcon(service), label, status, reply };
    });
    isCalling ||= calls.some(({ status }) => status === 'running');
    // The first call's id stays the same while calls are added to the group, so React keeps the
    // element and its state.
    steps.push(
      <ToolGroup
        key={first.toolCallId}
        name={first.toolCallId}
        icon={calls[0]?.icon}
        names={calls.map(({ source }) => source)}
        calls={calls}
        working={isMoving}
      />,
    );
    group = [];
  };
  for (const [place, part] of parts.entries()) {
    if (isToolPart(part)) {
      // A failure that was tried again leaves no trace and doesn't end the group: a failed call,
      // its retry and another call make one group of two.
      if (retried.has(place)) continue;
      const card = findResultCard(part, shownServices);
      // A card doesn't close the group either, so the calls before and after it stay together.
      if (card) results.push({ key: part.toolCallId, card });
      else {
        group.push(part);
        // Asks for the approval itself, not for the state that waits for it, so a call that still
        // carries one after the response is passed on too.
        if (part.approval) approvals.push(part);
      }
    } else if (isWords(part)) {
      closeGroup();
      // The prefix keeps these keys apart from the call ids that the groups in the same array use.
      steps.push(<MessageResponse key={`words ${place}`}>{part.text}</MessageResponse>);
    }
  }
  // The parts given here end with a call, so no text follows to close the last group; without this
  // it would be lost.
  closeGroup();
  return { steps, approvals, results, isCalling };
}
