import type { ToolSet } from 'ai';
import type { ConnectedToolMetadata } from './tool-source.ts';

/**
 * The tools as OpenAI's own search takes them: the model sees those on notes, and loads what else there is when its search
 * finds it, a service as a whole.
 */

export interface ToolNamespace {
  readonly name: string;
  readonly description: string;
}

/** By the names that models call. Two services may come down to the same letters. */
export function mcpToolNamespaces(
  toolMetadata: readonly ConnectedToolMetadata[],
): Map<string, ToolNamespace> {
  const ofServers = new Map<string, ToolNamespace>();
  const ofTools = new Map<string, ToolNamespace>();
  for (const { serverName, namespacedName } of toolMetadata) {
    if (!serverName || !namespacedName) continue;
    let namespace = ofServers.get(serverName);
    if (!namespace) {
      const taken = new Set([...ofServers.values()].map(({ name }) => name));
      const base = serverName.replace(/[^A-Za-z0-9_-]+/g, '_').replace(/^_+|(?<!_)_+$/g, '') || 'mcp';
      let name = base;
      for (let number = 2; taken.has(name); number++) name = `${base}_${number}`;
      namespace = { name, description: `Tools of ${serverName}, a service the user connected to Orvo.` };
      ofServers.set(serverName, namespace);
    }
    ofTools.set(namespacedName, namespace);
  }
  return ofTools;
}

export function withOpenAiDeferredToolOptions(
  tools: ToolSet,
  alwaysActiveToolNames: ReadonlySet<string>,
  namespaces: ReadonlyMap<string, ToolNamespace>,
): ToolSet {
  return Object.fromEntries(
    Object.entries(tools).map(([name, tool]) => {
      if (alwaysActiveToolNames.has(name)) return [name, tool];
      const namespace = namespaces.get(name);
      const openai = {
        ...tool.providerOptions?.openai,
        deferLoading: true,
        ...(namespace && { namespace: { ...namespace } }),
      };
      return [name, { ...tool, providerOptions: { ...tool.providerOptions, openai } }];
    }),
  );
}

export interface NativeTools {
  noteTools: ToolSet;
  /** All others. One of the same name as a tool on notes takes its place. */
  externalTools: ToolSet;
  alwaysActiveToolNames: ReadonlySet<string>;
  toolMetadata: readonly ConnectedToolMetadata[];
}

export async function createNativeOpenAiToolSet(input: NativeTools): Promise<ToolSet> {
  const { noteTools, externalTools, alwaysActiveToolNames, toolMetadata } = input;
  const namespaces = mcpToolNamespaces(toolMetadata);
  const others = withOpenAiDeferredToolOptions(externalTools, alwaysActiveToolNames, namespaces);
  const isSearchable = Object.keys(others).some((name) => !alwaysActiveToolNames.has(name));
  const { openai } = await import('@ai-sdk/openai');
  return { ...(isSearchable && { toolSearch: openai.tools.toolSearch() }), ...noteTools, ...others };
}
