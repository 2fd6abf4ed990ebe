/*
 * Gathers what all sources give for one turn and merges it into a single set of tools, metadata
 * and instructions. The sources open side by side, each against a time limit, and one that fails
 * is reduced to its name, which goes into a text for the model. Whoever opens a turn has to call
 * close afterwards, which passes it on to each source that opened.
 */
import type { ToolSet } from 'ai';
import { hasCloud } from '#main/foundation/settings/services.ts';
import { TOOL_SOURCE_TIMEOUT_MS } from '../constants.ts';
import { automationHandoffTools } from './automation-handoff.ts';
import { connectedToolService } from './connected-tool-service.ts';
import {
  type ChatToolContext,
  type ChatToolSource,
  type ChatTurnTools,
  type ConnectedToolMetadata,
  chatToolSources,
} from './tool-source.ts';

/** Everything that a turn has besides the tools on notes. */
export interface TurnTools {
  readonly tools: ToolSet;
  readonly toolMetadata: readonly ConnectedToolMetadata[];
  readonly alwaysActive: readonly string[];
  /** For the model. */
  readonly instructions: readonly string[];
  close(): Promise<void>;
}

/** Automations are the cloud's: without it there is no button to send the user to. */
function ownTools(): ChatTurnTools {
  const tools = hasCloud() ? automationHandoffTools : {};
  return { tools, toolMetadata: [], alwaysActive: Object.keys(tools) };
}

/** A source that can't be had costs the turn its own tools and nothing else. */
export async function openTurnTools(context: ChatToolContext): Promise<TurnTools> {
  const all = [...chatToolSources(), ...connectedToolService.sources()];
  const opened = await Promise.all(all.map((source) => openSource(source, context)));
  const unavailable = opened.filter((source) => typeof source === 'string');
  // The order matters for the merge below: of two tools with the same name, the one from the later
  // source stays, so Orvo's own give way to any other.
  const sources = [ownTools(), ...opened.filter((source) => typeof source !== 'string')];
  return {
    tools: Object.assign({}, ...sources.map(({ tools }) => tools)),
    toolMetadata: sources.flatMap(({ toolMetadata }) => toolMetadata),
    alwaysActive: sources.flatMap(({ alwaysActive = [] }) => alwaysActive),
    instructions: [
      ...sources.flatMap(({ instructions = [] }) => instructions),
      ...(unavailable.length > 0 ? [unavailableInstructions(unavailable)] : []),
    ],
    async close() {
      await Promise.all(sources.map(closeSource));
    },
  };
}

const unavailableInstructions = (names: readonly string[]) => `UNAVAILABLE SERVICES

These could not be reached for this answer: ${names.join(', ')}. When the user asks for something that needs one of them, say so, and suggest to try again in a while.`;

/** Answers the name of a source that can't be had. */
async function openSource(source: ChatToolSource, context: ChatToolContext): Promise<ChatTurnTools | string> {
  // The async wrapper turns an error thrown directly by open into a rejection, so the catch below
  // gets that, too.
  const opening = (async () => source.open(context))();
  const limit = AbortSignal.any([context.abortSignal, AbortSignal.timeout(TOOL_SOURCE_TIMEOUT_MS)]);
  const givenUp = Promise.withResolvers<never>();
  const giveUp = () => givenUp.reject(limit.reason);
  limit.addEventListener('abort', giveUp);
  try {
    return await Promise.race([opening, givenUp.promise]);
  } catch (error) {
    console.error(`[Chat] The tools of ${source.name} are left out:`, error);
    // Losing the race doesn't stop the opening. A source that arrives late is closed here, as no
    // turn will hold it, and the empty handler keeps a late failure from going unhandled.
    opening.then(closeSource, () => {});
    return source.name;
  } finally {
    limit.removeEventListener('abort', giveUp);
  }
}

async function closeSource(source: ChatTurnTools): Promise<void> {
  // Errors end here, so that one failing source doesn't make the turn's close reject before the
  // others are done.
  try {
    await source.close?.();
  } catch (error) {
    console.error('[Chat] Tools could not be closed:', error);
  }
}
