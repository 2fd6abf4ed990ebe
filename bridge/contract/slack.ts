import * as v from 'valibot';
import type {
  IntegrationAnswer,
  IntegrationConnectResult,
  SlackConnectionStatus,
} from '#shared/sharing/integrations.ts';
import type { SlackChannel } from '#shared/slack/channel.ts';
import { accountDomain, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());
const message = named('message', v.object({ channelId: v.string(), summary: v.string() }));

/** Failures are answers: "not_authenticated", "not_connected", "network_error", and those that an operation names. */
export const slack = accountDomain<SlackEvents>().operations({
  /** Disconnected, too, while nobody can say. */
  getStatus: operation([]).answers<SlackConnectionStatus>(),
  /** Sends the user's browser to where Slack is connected. How it went there is told as an event. */
  connect: operation([]).answers<IntegrationAnswer>({ insideOnly: true }),
  disconnect: operation([]).answers<void>({ insideOnly: true }),
  listChannels: operation([]).answers<{ success: boolean; channels: SlackChannel[]; error?: string }>(),
  /** As Slack describes them. Also "missing_scope": Slack has to be connected again first. */
  listUsers: operation([]).answers<{ success: boolean; users: unknown[]; error?: string }>(),
  /** Also "note_not_found", "no_content", "extra_ai_off", "quota_exceeded", "generation_failed". */
  generateSummary: operation([noteId]).answers<IntegrationAnswer<{ summary: string }>>(),
  /** With the note's link. Also "note_not_found", "share_failed", and what Slack says, such as "not_in_channel". */
  post: operation([noteId, message]).answers<IntegrationAnswer>(),
});

export interface SlackEvents {
  connectResult: IntegrationConnectResult;
}
