/*
 * Decides whether a finished tool call leaves something for the user to go on with, and draws the
 * card for it. `findResultCard` sorts the call into one of four kinds by tool name and by the
 * shape of its input or output, and `ResultCard` picks the component by that kind. Calls that fit
 * no kind give undefined.
 */
import { array, boolean, is, looseObject, nullish, string } from 'valibot';
import {
  automationHandoffSchema,
  OPEN_AUTOMATION_BUILDER_TOOL_NAME,
} from '#shared/chat/automation-handoff.ts';
import { type ChatToolPart, getToolPartName } from '#shared/chat/message.ts';
import { CALL_API_TOOL_NAME } from '#shared/chat/tools/api-call.ts';
import { MCP_MARKETPLACE_SEARCH_TOOL_NAME, type McpSearchResult } from '#shared/mcp/marketplace-search.ts';
import { PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME, type PluginSearchResult } from '#shared/plugins/marketplace.ts';
import { AutomationHandoffCard } from './automation-handoff-card.tsx';
import { type DraftLink, draftLink } from './draft-link.ts';
import { DraftLinkCard } from './draft-link-card.tsx';
import { McpChatInstallCard } from './mcp-install-card.tsx';
import { PluginChatInstallCard } from './plugin-install-card.tsx';

/** What a call has ended in that the user goes on with. */
export type CallResult =
  | { kind: 'draft'; link: DraftLink }
  | { kind: 'automation'; request: string }
  | { kind: 'services'; results: readonly McpSearchResult[] }
  | { kind: 'plugins'; results: readonly PluginSearchResult[] };

/**
 * Checks only the fields named here and lets others pass. A service may lack its description, a
 * plugin may not.
 */
const serviceResults = looseObject({
  results: array(looseObject({ id: string(), name: string(), description: nullish(string()) })),
});
const pluginResults = looseObject({
  results: array(looseObject({ id: string(), name: string(), description: string(), installed: boolean() })),
});

/**
 * Nothing for a call that is only a step. `shownServices` are those that earlier cards of the same answer offer: each is
 * offered once.
 */
export function findResultCard(part: ChatToolPart, shownServices: Set<string>): CallResult | undefined {
  if (part.state !== 'output-available') return undefined;
  const { input, output } = part;
  const name = getToolPartName(part);
  // Drafts and automations are read from the input of the call, as they hold what the user goes on
  // with. The time zone of this computer goes into the calendar address.
  const link = draftLink(name, input, Intl.DateTimeFormat().resolvedOptions().timeZone);
  if (link) return { kind: 'draft', link };
  if (name === OPEN_AUTOMATION_BUILDER_TOOL_NAME && is(automationHandoffSchema, input)) {
    return { kind: 'automation', request: input.request.trim() };
  }
  // A tool of somebody else may be called the same.
  if (part.type === 'dynamic-tool') return undefined;
  // An API call may return services too, so the shape of its output decides.
  const offersServices = name === MCP_MARKETPLACE_SEARCH_TOOL_NAME || name === CALL_API_TOOL_NAME;
  if (offersServices && is(serviceResults, output)) {
    const results = (output.results as unknown as McpSearchResult[]).filter(
      ({ id }) => !shownServices.has(id),
    );
    // Changes the set of the caller. Calls must therefore come in the order of the answer, with a
    // fresh set for each pass. If one search finds a and b and the next b and c, the second card
    // offers only c.
    for (const { id } of results) shownServices.add(id);
    return results.length > 0 ? { kind: 'services', results } : undefined;
  }
  if (
    name === PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME &&
    is(pluginResults, output) &&
    output.results.length > 0
  ) {
    return { kind: 'plugins', results: output.results as unknown as PluginSearchResult[] };
  }
  return undefined;
}

export function ResultCard({
  card,
  onConnected,
}: {
  card: CallResult;
  /** The user has connected a service of this name. */
  onConnected: (name: string) => void;
}) {
  switch (card.kind) {
    case 'draft':
      return <DraftLinkCard link={card.link} />;
    case 'automation':
      return <AutomationHandoffCard request={card.request} />;
    case 'services':
      return <McpChatInstallCard results={card.results} onConnected={onConnected} />;
    case 'plugins':
      return <PluginChatInstallCard results={card.results} />;
  }
}
