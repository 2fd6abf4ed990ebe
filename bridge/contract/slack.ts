import type { SlackChannel } from '#shared/slack/channel.ts';
import { accountDomain, operation } from './operation.ts';

export const slack = accountDomain().operations({
  /** Errors: "not_authenticated", "not_connected", "network_error", "unavailable". */
  listChannels: operation([]).answers<{ success: boolean; channels: SlackChannel[]; error?: string }>(),
});
