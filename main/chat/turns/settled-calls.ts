import {
  type ChatMessagePart,
  type ChatToolPart,
  type ChatUiMessage,
  isToolPart,
} from '#shared/chat/message.ts';

/**
 * A stored call has a result, or waits for the user's yes: models refuse a conversation with a call that hangs in the
 * air.
 */

const FINAL_STATES: ReadonlySet<ChatToolPart['state']> = new Set([
  'output-available',
  'output-error',
  'output-denied',
]);

export const isWaitingForApproval = (part: ChatMessagePart): part is ChatToolPart =>
  isToolPart(part) && part.state === 'approval-requested';

/** As it is once nothing more comes. */
export function settleMessage(message: ChatUiMessage, errorText: string): ChatUiMessage {
  return {
    ...message,
    parts: message.parts.map((part) => {
      if (part.type === 'text' || part.type === 'reasoning') return { ...part, state: 'done' };
      return isToolPart(part) && !isWaitingForApproval(part) ? settleCall(part, errorText) : part;
    }),
  };
}

function settleCall(part: ChatToolPart, errorText: string): ChatToolPart {
  const isFinal = FINAL_STATES.has(part.state) && !('preliminary' in part && part.preliminary === true);
  return isFinal ? part : failedCall(part, errorText);
}

export function failedCall(part: ChatToolPart, errorText: string): ChatToolPart {
  const {
    output: _output,
    preliminary: _preliminary,
    ...call
  } = part as ChatToolPart & { preliminary?: boolean };
  return { ...call, state: 'output-error', errorText } as ChatToolPart;
}

export function deniedCall(part: ChatToolPart): ChatToolPart {
  return {
    ...part,
    state: 'output-denied',
    approval: { ...part.approval, approved: false },
  } as ChatToolPart;
}

/** The user has asked something else in place of answering: that is a no. */
export function denyWaitingCalls(message: ChatUiMessage): ChatUiMessage {
  return {
    ...message,
    parts: message.parts.map((part) => (isWaitingForApproval(part) ? deniedCall(part) : part)),
  };
}
