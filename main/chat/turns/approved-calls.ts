import type { Tool } from 'ai';
import { type ChatToolPart, type ChatUiMessage, getToolPartName, isToolPart } from '#shared/chat/message.ts';
import type { WriteChunk } from '../routes/route.ts';
import type { TurnTools } from '../tools/turn-tools.ts';
import { deniedCall, failedCall, isWaitingForApproval } from './settled-calls.ts';

/** Calls that have waited for the user's yes or no, perhaps since before a restart. */

/**
 * What is stored while they run, and when the user stops them: a call that the end of the program has cut off must never
 * run again.
 */
const INTERRUPTED =
  'This was cut off while it ran. It may have taken effect: check before doing it again, and tell the user.';

export interface AnsweredCalls {
  /** With the user's answers in it. */
  readonly message: ChatUiMessage;
  readonly approvedIds: ReadonlySet<string>;
}

/** Takes the answers from the message as the window has it. Undefined when nothing waits for one. */
export function answerCalls(
  stored: ChatUiMessage | undefined,
  shown: ChatUiMessage,
): AnsweredCalls | undefined {
  if (stored?.role !== 'assistant' || !stored.parts.some(isWaitingForApproval)) return undefined;
  const answers = new Map(
    shown.parts.filter(isToolPart).map(({ approval }) => [approval?.id, approval?.approved === true]),
  );
  const approvedIds = new Set<string>();
  const parts = stored.parts.map((part) => {
    if (!isWaitingForApproval(part)) return part;
    const approved = answers.get(part.approval?.id) === true;
    if (approved) approvedIds.add(part.toolCallId);
    return { ...part, state: 'approval-responded', approval: { ...part.approval, approved } } as ChatToolPart;
  });
  return { message: { ...stored, parts }, approvedIds };
}

/** As the message has to stand in the store before the first of its calls runs. */
export function withoutOutcome({ message, approvedIds }: AnsweredCalls): ChatUiMessage {
  return mapAnswered(message, (part) =>
    approvedIds.has(part.toolCallId) ? failedCall(part, INTERRUPTED) : deniedCall(part),
  );
}

interface CallRun {
  readonly signal: AbortSignal;
  readonly write: WriteChunk;
  /** Gets the message after each call, as it has to stand in the store while the answer goes on. */
  readonly keep: (message: ChatUiMessage) => Promise<unknown>;
}

/** Runs them one after the other, just as they were stored. Answers the message with what came of them. */
export async function runApprovedCalls(
  { message, approvedIds }: AnsweredCalls,
  { tools }: TurnTools,
  { signal, write, keep }: CallRun,
): Promise<ChatUiMessage> {
  const outcomes = new Map<string, ChatToolPart>();
  const withOutcomes = () => mapAnswered(message, (part) => outcomes.get(part.toolCallId) ?? part);
  for (const part of message.parts) {
    if (!isToolPart(part) || part.state !== 'approval-responded') continue;
    const { toolCallId } = part;
    if (!approvedIds.has(toolCallId)) {
      write({ type: 'tool-output-denied', toolCallId });
      outcomes.set(toolCallId, deniedCall(part));
      continue;
    }
    signal.throwIfAborted();
    try {
      const output = await runTool(tools[getToolPartName(part)], part, signal);
      write({ type: 'tool-output-available', toolCallId, output });
      outcomes.set(toolCallId, { ...part, state: 'output-available', output } as ChatToolPart);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const errorText = signal.aborted ? INTERRUPTED : reason;
      write({ type: 'tool-output-error', toolCallId, errorText });
      outcomes.set(toolCallId, failedCall(part, errorText));
    }
    // The rest of the answer may take minutes: after a crash what was done would pass for cut off, and be done again.
    await keep(withoutOutcome({ message: withOutcomes(), approvedIds }));
  }
  return withOutcomes();
}

async function runTool(
  tool: Tool | undefined,
  part: ChatToolPart,
  abortSignal: AbortSignal,
): Promise<unknown> {
  if (!tool?.execute) throw new Error(`${getToolPartName(part)} is not available now.`);
  const { asSchema } = await import('ai');
  const checked = await asSchema(tool.inputSchema).validate?.(part.input);
  if (checked && !checked.success)
    throw new Error(`The call no longer fits its tool: ${checked.error.message}`);
  const { toolCallId } = part;
  const result: unknown = await tool.execute(part.input as never, { toolCallId, messages: [], abortSignal });
  if (typeof result !== 'object' || result === null || !(Symbol.asyncIterator in result))
    return result ?? null;
  let last: unknown = null;
  for await (const output of result as AsyncIterable<unknown>) last = output;
  return last;
}

const mapAnswered = (
  message: ChatUiMessage,
  change: (part: ChatToolPart) => ChatToolPart,
): ChatUiMessage => ({
  ...message,
  parts: message.parts.map((part) =>
    isToolPart(part) && part.state === 'approval-responded' ? change(part) : part,
  ),
});
