import type { ToolSet } from 'ai';
import type { ToolHints } from '#shared/mcp/tool-approval.ts';
import type { ChatScope } from '../access/chat-access.ts';

/** Where tools of a chat come from beside the notes: services, other programs, other servers. */
export interface ChatToolSource {
  /** As the model is told of it when it can't be had: "Slack", "MCP servers". */
  readonly name: string;
  /**
   * Once for each turn, in the account of the chat. One that fails or takes too long is left out of the turn, and the
   * model is told so.
   */
  open(turn: ChatToolContext): ChatTurnTools | Promise<ChatTurnTools>;
}

export interface ChatToolContext extends ChatScope {
  readonly sessionId: string;
  /** The note that the chat is about. */
  readonly noteId: string | null;
  /**
   * How the model finds the tools that aren't in its sight: with `orvo_tool_search_bm25` and `orvo_tool_search_regex`, or
   * with the search of its provider, `toolSearch`.
   */
  readonly toolSearch: 'orvo' | 'openai';
  /** Of this turn. */
  readonly abortSignal: AbortSignal;
  /**
   * Aborts when the answer is over. That may be some turns later: each approval that it waits for ends one. For what a tool
   * has to find as an earlier call has left it.
   */
  readonly answerSignal: AbortSignal;
}

/** What a source gives for one turn. */
export interface ChatTurnTools {
  /** By the names that the model calls. `needsApproval` makes a call wait for the user's yes. */
  readonly tools: ToolSet;
  /** Of tools that belong to a service; tools without an entry are Orvo's own. */
  readonly toolMetadata: readonly ConnectedToolMetadata[];
  /** Added to what the model is told. */
  readonly instructions?: string | undefined;
  /** Tools that the model sees from the start; all others it has to look for. */
  readonly alwaysActive?: readonly string[] | undefined;
  /** After the turn, however it ended. */
  close?(): unknown;
}

/** A tool of a service that the user has connected. */
export interface ConnectedToolMetadata {
  readonly name: string;
  /** Its name in `tools`. */
  readonly namespacedName?: string | undefined;
  readonly description?: string | undefined;
  /** A JSON Schema. */
  readonly inputSchema?: unknown;
  readonly serverName?: string | undefined;
  readonly annotations?: ToolHints | undefined;
}

const sources: ChatToolSource[] = [];

/** From the next turn on. Answers what takes it out again. */
export function addChatToolSource(source: ChatToolSource): () => void {
  sources.push(source);
  return () => void sources.splice(sources.indexOf(source), 1);
}

export const chatToolSources = (): readonly ChatToolSource[] => sources;
