import { setTimeout as sleep } from 'node:timers/promises';
import type { App } from '#main/foundation/app.ts';
import { SLACK_TEAM_WAIT_MS } from './constants.ts';
import { SlackService } from './slack-service.ts';

let opened: { slack: SlackService } | undefined;

/** The services that notes go to, and what brings the browser's answers to them. */
export function openIntegrations(app: Pick<App, 'openExternalHttps' | 'onDeepLink'>): void {
  const slack = new SlackService(app);
  opened = { slack };
  app.onDeepLink((url) => slack.handleConnectCallback(url));
}

export function getSlackService(): SlackService {
  if (!opened) throw new Error('Integrations are not open yet');
  return opened.slack;
}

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
