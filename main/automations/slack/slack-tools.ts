/*
 * Joins the tools of all areas into one list and lends them out together with a live connection.
 * slackToolList turns the tools that the granted scopes allow into descriptions with a JSON
 * schema. withSlackTools fetches the connection, hands the work those descriptions and a function
 * that runs a tool by name, and translates a missing or revoked connection into a
 * ServiceConnectionError.
 */
import { toJsonSchema } from '@valibot/to-json-schema';
import type { SlackUserConnection } from '#main/sharing/integrations/slack-service.ts';
import { ServiceConnectionError } from '../services/connection-error.ts';
import type { ServiceWork } from '../services/service-work.ts';
import { createSlackApi, SlackTokenRevokedError } from './api.ts';
import { CONVERSATION_TOOLS } from './conversation-tools.ts';
import { CANVAS_TOOLS, FILE_TOOLS } from './file-tools.ts';
import { LIST_TOOLS } from './list-tools.ts';
import { CONVERSATION_READING, MESSAGE_TOOLS } from './message-tools.ts';
import { NAME_SEARCH, PEOPLE_TOOLS } from './people-tools.ts';
import type { SlackTool } from './tool.ts';

/** In the order in which they are offered. */
const SLACK_TOOLS: readonly SlackTool[] = [
  ...MESSAGE_TOOLS,
  ...NAME_SEARCH,
  ...CONVERSATION_READING,
  ...CANVAS_TOOLS,
  ...PEOPLE_TOOLS,
  ...CONVERSATION_TOOLS,
  ...FILE_TOOLS,
  ...LIST_TOOLS,
];

/** Those that the user has allowed Orvo to use. */
export function slackToolList(scopes: readonly string[] = [], search = true) {
  // A tool needs its exact scope among the granted ones; search set to false drops the search
  // tools even then.
  const allowed = SLACK_TOOLS.filter(
    ({ scope }) => scopes.includes(scope) && (search || !scope.startsWith('search:read')),
  );
  return allowed.map(({ name, description, input, writes }) => ({
    name,
    description,
    inputSchema: toJsonSchema(input, { typeMode: 'input', errorMode: 'ignore' }) as Record<string, unknown>,
    annotations: { readOnlyHint: !writes },
  }));
}

/** What automations need of the connection to Slack. */
export interface SlackAccess {
  userConnection(): Promise<SlackUserConnection | null>;
  /**
   * Called after a revoked token, so that the next userConnection can bring a new one.
   */
  forgetUserConnection(): void;
}

export async function withSlackTools<Result>(
  access: SlackAccess,
  work: ServiceWork<Result>,
): Promise<Result> {
  const connection = await access.userConnection();
  if (!connection) throw new ServiceConnectionError('slack', 'not_connected');
  const api = createSlackApi(connection);
  try {
    // The await matters: without it a rejection would leave this function past the catch.
    return await work(slackToolList(connection.scopes, connection.search), async (name, args) => {
      const tool = SLACK_TOOLS.find((one) => one.name === name);
      if (!tool) throw new Error(`Slack has no tool named ${name}`);
      return JSON.stringify(await tool.run(api, args));
    });
  } catch (error) {
    // Only seen if the work lets the error through; one that it catches itself leaves the
    // connection in place.
    if (!(error instanceof SlackTokenRevokedError)) throw error;
    access.forgetUserConnection();
    throw new ServiceConnectionError('slack', 'sign_in');
  }
}
