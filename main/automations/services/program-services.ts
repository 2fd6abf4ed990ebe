import { setTimeout as sleep } from 'node:timers/promises';
import { builtInMarketplaceEntries } from '#main/extensions/mcp/marketplace/built-in-entries.ts';
import { getMcp } from '#main/extensions/mcp/mcp.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { getSlackService } from '#main/sharing/integrations/integrations.ts';
import type { JsonValue, ProgramToolInfo, ToolStep } from '#shared/automations/program.ts';
import {
  isMcpService,
  type McpService,
  NO_SUCH_SERVICE,
  OWN_SERVICE,
  PROGRAM_MCP_SERVICES,
} from '#shared/automations/services.ts';
import type { McpServerView } from '#shared/mcp/servers.ts';
import { coerceMcpToolArgs } from '#shared/mcp/tool-calls.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { SERVICE_TOOLS_TIMEOUT_MS } from '../constants.ts';
import { type NoteAccess, ORVO_TOOLS, runOrvoTool } from '../notes/note-tools.ts';
import { ServiceConnectionError } from './connection-error.ts';
import type { ServiceWork } from './service-work.ts';

const SERVICES = Object.keys(PROGRAM_MCP_SERVICES) as McpService[];

/** Slack is reached through the cloud, the others through the MCP server that the user has added for them. */
const SERVER_HOSTS = { notion: 'notionMcpHost', github: 'githubMcpHost' } as const;
type ServerService = keyof typeof SERVER_HOSTS;

/** What no automation should touch: reading a notification may mark it as seen. */
const UNREACHABLE: Partial<Record<McpService, RegExp>> = { github: /notification/i };

function hostOf(address: string | undefined): string {
  return address && URL.canParse(address) ? new URL(address).host : '';
}

/** One that the user has added by hand serves as well. */
async function findServer(service: ServerService): Promise<McpServerView | undefined> {
  const host = serviceSetting(SERVER_HOSTS[service]);
  const { servers } = await getMcp();
  return servers.listServers().find((server) => host !== '' && hostOf(server.url) === host);
}

/** Opens a connection for one piece of work. Fails with `ServiceConnectionError` when the user has to do something. */
async function withService<Result>(service: McpService, work: ServiceWork<Result>): Promise<Result> {
  if (service === 'slack') {
    const { withSlackTools } = await import('../slack/slack-tools.ts');
    return withSlackTools(getSlackService(), work);
  }
  const server = await findServer(service);
  if (!server?.enabled) throw new ServiceConnectionError(service, 'not_connected');
  const { servers } = await getMcp();
  try {
    return await servers.withToolClient(server.id, work);
  } catch (error) {
    const needsSignIn = (await findServer(service))?.status === 'auth_required';
    if (needsSignIn || (error instanceof Error && error.message.includes('Sign in to '))) {
      throw new ServiceConnectionError(service, 'sign_in');
    }
    throw error;
  }
}

/** Nothing for a service that isn't connected, or can't be reached now. */
async function serviceTools(service: McpService): Promise<ProgramToolInfo[]> {
  if (service !== 'slack' && !(await findServer(service))) return [];
  try {
    return await withService(service, (tools) =>
      tools
        .filter(({ name }) => !UNREACHABLE[service]?.test(name))
        .map(({ name, description, inputSchema, annotations }) => {
          const readOnly = annotations?.readOnlyHint;
          const info = { service, name, description, inputSchema };
          return typeof readOnly === 'boolean' ? { ...info, readOnly } : info;
        }),
    );
  } catch (error) {
    if (!(error instanceof ServiceConnectionError)) {
      console.warn(`Listing ${service} tools for automations failed:`, error);
    }
    return [];
  }
}

/** One that never answers costs its own tools, not the whole answer. */
async function toolsInTime(service: McpService): Promise<ProgramToolInfo[]> {
  const silence = new AbortController();
  const { signal } = silence;
  const givenUp = sleep(SERVICE_TOOLS_TIMEOUT_MS, [], { signal }).then((none) => {
    console.warn(`[Automations] ${service} doesn't say what it can do`);
    return none;
  });
  try {
    return await Promise.race([serviceTools(service), givenUp]);
  } finally {
    givenUp.catch(() => {});
    silence.abort();
  }
}

export async function programTools(): Promise<ProgramToolInfo[]> {
  return [...(await Promise.all(SERVICES.map(toolsInTime))).flat(), ...ORVO_TOOLS];
}

export interface ToolCallContext {
  /** The note that the program works on. */
  readonly noteId: string;
  readonly notes: NoteAccess;
}

/** Answers the tool's reply as a text. */
export async function callProgramTool(
  step: ToolStep,
  args: Record<string, JsonValue>,
  { noteId, notes }: ToolCallContext,
): Promise<string> {
  const { service, tool } = step;
  if (service === OWN_SERVICE) return runOrvoTool(tool, args, noteId, notes);
  if (!isMcpService(service)) throw new Error(`${NO_SUCH_SERVICE}: ${service}`);
  return withService(service, (tools, call) => {
    const schema = tools.find(({ name }) => name === tool)?.inputSchema;
    const properties = isPlainObject(schema) && isPlainObject(schema.properties) ? schema.properties : {};
    // The user has confirmed the step by saving the automation with it.
    const isConfirmed = isHardToUndo(step) && Object.hasOwn(properties, 'user_confirmed');
    const typed = withDeclaredTypes(args, schema);
    return call(tool, isConfirmed ? { ...typed, user_confirmed: true } : typed);
  });
}

/** What a model has written is a text, also where a tool wants a number, say. */
function withDeclaredTypes(args: Record<string, JsonValue>, schema: unknown): Record<string, unknown> {
  const texts = Object.entries(args).filter((one): one is [string, string] => typeof one[1] === 'string');
  return { ...args, ...coerceMcpToolArgs(Object.fromEntries(texts), schema) };
}

const isHardToUndo = ({ tool }: ToolStep) =>
  /(?:^|[-_])(?:delete|remove|trash|archive|merge|close|move)(?:[-_]|$)/i.test(tool);

/** There is no sign-in for Orvo, and a server without the user's token would only be in the way. */
const wantsToken = (service: ServerService): boolean =>
  builtInMarketplaceEntries().some(({ id, remote }) => id === service && remote?.auth?.mode === 'headers');

/** Answers once connecting has begun: the browser does the rest. */
export async function connectService(service: McpService): Promise<void> {
  if (service === 'slack') {
    const answer = await getSlackService().connect();
    if (!answer.success) throw new Error(answer.error || `${service} cannot connect yet`);
    return;
  }
  const { servers, marketplace } = await getMcp();
  const known = await findServer(service);
  if (!known && wantsToken(service)) {
    throw new Error(`${PROGRAM_MCP_SERVICES[service].name} has to be added in the settings, with a token`);
  }
  const server = known ?? (await marketplace.install(service));
  if (!server.enabled) servers.setEnabled(server.id, true);
  // One that the user has given a token has no sign-in.
  await (server.auth?.mode === 'oauth' ? servers.signIn(server.id) : servers.connect(server.id));
}

export async function connectedServices(): Promise<McpService[]> {
  const isConnected = async (service: McpService) => {
    if (service !== 'slack') {
      const server = await findServer(service);
      return Boolean(server?.enabled && server.status === 'connected');
    }
    return Boolean(
      await getSlackService()
        .userConnection()
        .catch(() => null),
    );
  };
  const connected = await Promise.all(SERVICES.map(isConnected));
  return SERVICES.filter((_, place) => connected[place]);
}
