import { setTimeout as sleep } from 'node:timers/promises';
import type { App } from '#main/foundation/app.ts';
import { SLACK_TEAM_WAIT_MS } from './constants.ts';
import { HubSpotService } from './hubspot-service.ts';
import { NotionService } from './notion/notion-service.ts';
import { SlackService } from './slack-service.ts';

interface Integrations {
  readonly slack: SlackService;
  readonly notion: NotionService;
  readonly hubspot: HubSpotService;
}

let opened: Integrations | undefined;

/** The services that notes go to, and what brings the browser's answers to them. */
export function openIntegrations(app: Pick<App, 'openExternalHttps' | 'onDeepLink'>): void {
  opened = { slack: new SlackService(app), notion: new NotionService(app), hubspot: new HubSpotService(app) };
  const all = Object.values(opened);
  app.onDeepLink((url) => {
    for (const service of all) service.handleConnectCallback(url);
  });
}

export function integrations(): Integrations {
  if (!opened) throw new Error('Integrations are not open yet');
  return opened;
}

export const getSlackService = (): SlackService => integrations().slack;

/** From the next question on. */
export async function offerSlackToChats(): Promise<void> {
  const [{ connectedToolService }, { createSlackToolProvider }] = await Promise.all([
    import('#main/chat/tools/connected-tool-service.ts'),
    import('./slack-chat-tools.ts'),
  ]);
  connectedToolService.register(createSlackToolProvider(getSlackService()));
}

/** For links to messages. Whoever clicked one waits, and it opens in the browser as well. */
export async function findSlackTeam(): Promise<string | null> {
  const connection = await Promise.race([
    getSlackService().userConnection(),
    sleep(SLACK_TEAM_WAIT_MS, null),
  ]);
  return connection?.team_id ?? null;
}
