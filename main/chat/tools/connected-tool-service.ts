import type { ToolSet } from 'ai';
import type { Stop } from '#shared/emitter.ts';
import { mcpToolNeedsApproval } from '#shared/mcp/tool-approval.ts';
import type { ChatToolContext, ChatToolSource, ChatTurnTools, ConnectedToolMetadata } from './tool-source.ts';

/** A service that the user connects to Orvo through their account. */
export interface ConnectedToolProvider {
  readonly id: string;
  readonly name: string;
  /** What it can give; tools that aren't here ask the user before each call. */
  readonly tools: readonly ConnectedToolMetadata[];
  /** For the model, while it is connected. */
  readonly instructions?: string;
  isConnected(): Promise<boolean>;
  /** For one turn, by the names that stand in `tools`. */
  createTools(context: ChatToolContext): ToolSet | Promise<ToolSet>;
}

const NOTHING: ChatTurnTools = { tools: {}, toolMetadata: [] };

/** Chats get the tools of the connected ones, in the order in which they were registered. */
class ConnectedToolService {
  readonly #providers = new Map<string, ConnectedToolProvider>();

  /** Takes the place of an earlier one with this id. */
  register(provider: ConnectedToolProvider): Stop {
    this.#providers.set(provider.id, provider);
    return () => {
      if (this.#providers.get(provider.id) === provider) this.#providers.delete(provider.id);
    };
  }

  /** One for each, so that one that fails takes no other with it. */
  sources(): ChatToolSource[] {
    return [...this.#providers.values()].map((provider) => ({
      name: provider.name,
      open: (context) => openProvider(provider, context),
    }));
  }
}

export const connectedToolService = new ConnectedToolService();

async function openProvider(
  provider: ConnectedToolProvider,
  context: ChatToolContext,
): Promise<ChatTurnTools> {
  const isConnected = await provider.isConnected().catch((error) => {
    // Most users have never connected it, and the model would tell them that it is missing.
    console.warn(`[Chat] Nobody knows whether ${provider.name} is connected:`, error);
    return false;
  });
  if (!isConnected) return NOTHING;
  const metadata = new Map(provider.tools.map((tool) => [tool.namespacedName, tool]));
  const tools = Object.entries(await provider.createTools(context)).map(([name, tool]) => [
    name,
    { ...tool, needsApproval: mcpToolNeedsApproval(metadata.get(name)) },
  ]);
  return {
    tools: Object.fromEntries(tools),
    toolMetadata: provider.tools,
    instructions: provider.instructions,
  };
}
