/** What a running turn reports to whoever started it. */
export type CodexTurnEvent =
  | { type: 'text-start'; itemId: string; phase?: string }
  | { type: 'text-delta'; itemId: string; delta: string }
  /** `text` is the whole text of the item. */
  | { type: 'text-end'; itemId: string; text: string; phase?: string }
  | { type: 'tool-start'; callId: string; toolName: string; input: unknown }
  | { type: 'tool-end'; callId: string; output: unknown; isError: boolean }
  | { type: 'reasoning-delta'; delta: string };

/** A piece of a turn, as the app-server describes it; which fields it has depends on its type. */
export interface CodexItem {
  id: string;
  type: string;
  phase?: string | null;
  text?: string;
  command?: string;
  cwd?: string;
  exitCode?: number | null;
  status?: string;
  aggregatedOutput?: string | null;
  processId?: string | null;
  tool?: string;
  arguments?: unknown;
  result?: unknown;
  error?: unknown;
  contentItems?: unknown;
  success?: boolean | null;
  changes?: unknown[];
}

/**
 * One row of the table below. An item's start reads `name` and `input`; its completion reads
 * `output` and `hasWorked`, so these two may rely on fields that come only with the result.
 */
interface ToolItem {
  name(item: CodexItem): string;
  input(item: CodexItem): unknown;
  output(item: CodexItem): unknown;
  hasWorked(item: CodexItem): boolean;
}

const nameOfTool = ({ tool }: CodexItem) => tool || 'tool';
/**
 * Only null or undefined becomes {}; other falsy arguments, such as false or 0, pass as they are.
 */
const argumentsOfTool = (item: CodexItem) => item.arguments ?? {};
const isCompleted = ({ status }: CodexItem) => status === 'completed';

const TOOL_ITEMS: Readonly<Record<string, ToolItem>> = {
  commandExecution: {
    name: () => 'shell',
    input: ({ command, cwd }) => ({ command: command ?? '', cwd: cwd ?? '' }),
    // Defaults in a pattern stand in for undefined alone, so an `exitCode` of null stays null,
    // while a null `aggregatedOutput` needs the ?? to become ''.
    output: ({ exitCode = null, status = 'completed', aggregatedOutput }) => ({
      exitCode,
      status,
      output: aggregatedOutput ?? '',
    }),
    hasWorked: isCompleted,
  },
  mcpToolCall: {
    name: nameOfTool,
    input: argumentsOfTool,
    output: ({ result, error }) => result ?? error ?? null,
    hasWorked: isCompleted,
  },
  dynamicToolCall: {
    name: nameOfTool,
    input: argumentsOfTool,
    output: ({ contentItems }) => contentItems ?? null,
    // Null or a missing `success` counts as failure, and the event gets isError: true.
    hasWorked: ({ success }) => success === true,
  },
  fileChange: {
    name: () => 'apply_patch',
    input: ({ changes = [] }) => ({ changes }),
    output: ({ changes = [], status = 'completed' }) => ({ changes, status }),
    hasWorked: isCompleted,
  },
};

/**
 * A plain lookup would also find what objects inherit: a type of "constructor" would yield a
 * function instead of undefined, and the call of `name` on it would throw.
 */
const toolItemOf = ({ type }: CodexItem) => (Object.hasOwn(TOOL_ITEMS, type) ? TOOL_ITEMS[type] : undefined);
/**
 * Spread into an event, {} leaves the key out altogether, so listeners never see a `phase` of null
 * or ''.
 */
const phaseOf = ({ phase }: CodexItem) => (phase ? { phase } : {});

/** Undefined for what callers don't hear of, such as the plans that the agent makes. */
export function eventOfStartedItem(item: CodexItem): CodexTurnEvent | undefined {
  if (item.type === 'agentMessage') return { type: 'text-start', itemId: item.id, ...phaseOf(item) };
  const tool = toolItemOf(item);
  return tool && { type: 'tool-start', callId: item.id, toolName: tool.name(item), input: tool.input(item) };
}

/**
 * The item's id becomes `itemId` or `callId` here just as at its start, which is how a listener
 * pairs the two events. Types without a row give undefined in both functions.
 */
export function eventOfCompletedItem(item: CodexItem): CodexTurnEvent | undefined {
  if (item.type === 'agentMessage') {
    return { type: 'text-end', itemId: item.id, text: item.text ?? '', ...phaseOf(item) };
  }
  const tool = toolItemOf(item);
  return (
    tool && { type: 'tool-end', callId: item.id, output: tool.output(item), isError: !tool.hasWorked(item) }
  );
}
