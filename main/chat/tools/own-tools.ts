import { hasCloud } from '#main/foundation/settings/services.ts';
import { API_SERVICE_CATALOG } from '#shared/chat/tools/api-catalog.ts';
import { draftTools } from '../drafts/draft-tools.ts';
import {
  createMarketplaceTools,
  listMcpLogins,
  type Marketplaces,
} from '../marketplace/marketplace-tools.ts';
import { createCliTools } from '../programs/run-cli.ts';
import { TOOL_SEARCH_TOOL_NAMES } from '../tool-search/tool-search.ts';
import { createApiCallTools } from '../web-apis/call-api.ts';
import type { ApiKeyStore } from '../web-apis/key-store.ts';
import type { ChatToolContext, ChatTurnTools } from './tool-source.ts';

/** What a chat can do beyond the notes without any service of the user's. The model looks for these tools, too. */
export function openOwnTools(
  { toolSearch, abortSignal }: ChatToolContext,
  { keys, marketplaces }: { keys: ApiKeyStore; marketplaces: Marketplaces },
): ChatTurnTools {
  // The marketplace of plugins is the cloud's.
  const hasPlugins = hasCloud();
  return {
    tools: {
      ...createApiCallTools(keys, () => listMcpLogins(marketplaces)),
      ...createCliTools(abortSignal),
      ...draftTools,
      ...createMarketplaceTools(marketplaces, { hasPlugins }),
    },
    toolMetadata: [],
    instructions: describeTools(SEARCHES[toolSearch], hasPlugins),
  };
}

/** Which keys are saved stands in the tool itself: these texts stay the same from one question to the next. */
const describeTools = (search: string, hasPlugins: boolean) => `MORE TOOLS

Most of what you can do beyond the notes is out of your sight until you look for it with ${search}. Search in English, for the service or for what has to be done. Look before you say that you can't do something. Besides the tools of services that the user has connected there are:
- callApi: any web service's HTTP API, with the user's own key
- runCli: programs on the user's computer, such as gh
- composeGmail, composeCalendarEvent: an email or an event, for the user to send or save
${
  hasPlugins
    ? '- searchMcpMarketplace, searchPluginMarketplace: services to connect, and plugins'
    : '- searchMcpMarketplace: services to connect'
}

For callApi:
${API_SERVICE_CATALOG.map(({ id, guide }) => `- ${id}: ${guide}`).join('\n')}`;

const SEARCHES: Record<ChatToolContext['toolSearch'], string> = {
  orvo: TOOL_SEARCH_TOOL_NAMES.join(' or '),
  openai: 'toolSearch',
};
