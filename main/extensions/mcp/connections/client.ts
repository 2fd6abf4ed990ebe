/*
 * Opens connections to MCP servers, both programs started on this computer and remote ones.
 * `connect` picks the way by the kind of record. Each way builds a transport from the record and
 * its stored secrets and hands it to `open`, which creates the client and ties it to the abort
 * signal. If opening fails, the error is exchanged for a more telling one where there is one: the
 * program's own failure, or the refusal noted while fetching.
 */
import { createMCPClient, type MCPClient, type MCPTransport, type OAuthTokens } from '@ai-sdk/mcp';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { resolveBundleLaunch } from '../bundles/bundle-launch.ts';
import { CLIENT_NAME, MAX_COMPLAINTS, MAX_NAME_LENGTH } from '../constants.ts';
import {
  isBundle,
  isRemote,
  type ProgramServer,
  type RemoteServer,
  type StoredServer,
  secretId,
  usesOAuth,
} from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { createRenewingProvider } from '../sign-in/renewing-provider.ts';
import { oneLine } from '../tools/one-line.ts';
import { resolveStdioLaunch } from './launch.ts';
import { ProgramTransport } from './program-transport.ts';
import { ServerRefusedError } from './refusals.ts';
import { createServerFetch } from './server-fetch.ts';

/**
 * `close` may be called again without harm. It returns at once and doesn't wait for the client to
 * finish closing.
 */
export interface Connection {
  readonly client: MCPClient;
  close(): void;
}

export interface ConnectOptions {
  /** Ends the connection, at whatever point it is. */
  readonly signal: AbortSignal;
  readonly program: Pick<DesktopProcess, 'paths' | 'version'>;
  /** Of a remote server; they win over those that are stored. */
  readonly extraHeaders?: Readonly<Record<string, string>> | undefined;
}

/** Never opens the browser: a server that wants a sign-in fails with `UnauthorizedError`. */
export async function connect(
  registry: McpRegistry,
  server: StoredServer,
  options: ConnectOptions,
): Promise<Connection> {
  return isRemote(server)
    ? connectRemote(registry, server, options)
    : connectProgram(registry, server, options);
}

async function connectProgram(
  { store }: McpRegistry,
  server: ProgramServer,
  { signal, program }: ConnectOptions,
): Promise<Connection> {
  // The record of an ordinary program holds only the names of its variables; their values are
  // secrets and are joined to them just for the launch.
  const launch = isBundle(server)
    ? await resolveBundleLaunch(store, server, program.paths)
    : await resolveStdioLaunch({
        ...server.stdio,
        env: Object.fromEntries(
          server.stdio.env.map((name) => [name, store.requireSecret(secretId.variable(server.id, name))]),
        ),
      });
  // Putting the launch together takes no notice of the signal, so an abort during that time is
  // caught here, before there is a transport.
  signal.throwIfAborted();
  const transport = new ProgramTransport(launch);
  try {
    return await open(transport, { name: server.name, signal, program });
  } catch (error) {
    // After an abort the caller has ended the attempt itself, so there is no point in waiting for
    // the program's last words.
    if (signal.aborted) throw error;
    // What the program has said at its end tells more than that it has ended.
    await transport.close();
    throw transport.failure ?? error;
  }
}

async function connectRemote(
  registry: McpRegistry,
  server: RemoteServer,
  { signal, program, extraHeaders }: ConnectOptions,
): Promise<Connection> {
  const { id, name, url, transport: type } = server;
  // The secret is found by the header's id, not its name. If two headers have the same name, the
  // later one wins.
  const headers = server.headers.map((header) => [
    header.name,
    registry.store.requireSecret(secretId.header(id, header.id)),
  ]);
  const provider = usesOAuth(server) ? createRenewingProvider(registry, server) : undefined;
  // Passed as a function, so the token is looked up when it is needed and not fixed at this
  // moment.
  const way = createServerFetch(url, () => (provider?.tokens() as OAuthTokens | undefined)?.access_token);
  const transport = {
    type,
    url,
    headers: { ...Object.fromEntries(headers), ...extraHeaders },
    redirect: 'follow' as const,
    fetch: way.fetch,
    ...(provider && { authProvider: provider }),
  };
  try {
    return await open(transport, { name, signal, program });
  } catch (error) {
    // `UnauthorizedError` must get through unchanged, as callers recognise a needed sign-in by it.
    // After an abort the error is also left as it is.
    const isRefused = way.refusal !== undefined && (error as Error).name !== 'UnauthorizedError';
    throw isRefused && !signal.aborted
      ? new ServerRefusedError(way.refusal as number, error as Error)
      : error;
  }
}

type Transport = Parameters<typeof createMCPClient>[0]['transport'] | MCPTransport;

async function open(
  transport: Transport,
  { name, signal, program }: ConnectOptions & { name: string },
): Promise<Connection> {
  const client = await createMCPClient({
    transport,
    clientName: CLIENT_NAME,
    version: program.version,
    initializationOptions: { signal },
    onUncaughtError: complaintLog(name),
  });
  let isClosed = false;
  // Runs on abort or when the holder calls it, whichever is first. The flag is set before the
  // client is closed, so a second call does nothing. A failure to close is dropped, as nobody
  // waits for it.
  const close = () => {
    signal.removeEventListener('abort', close);
    if (isClosed) return;
    isClosed = true;
    client.close().catch(() => {});
  };
  signal.addEventListener('abort', close);
  // A signal that has already aborted sends no further event, so an abort before the listener was
  // added has to be noticed here.
  if (signal.aborted) close();
  return { client, close };
}

/** Servers tell of their work at any time, which nobody has asked for, and some without end. */
function complaintLog(name: string): (error: unknown) => void {
  let left = MAX_COMPLAINTS;
  return (error) => {
    const message = error instanceof Error ? error.message : String(error);
    // The order matters: unsupported messages are skipped before `left` is counted down, so they
    // use up none of the allowance. Once it is used up, this connection logs no more complaints.
    if (message === 'Unsupported message type' || left-- <= 0) return;
    // What follows may be what the user has asked for.
    const [start = ''] = message.split(/: \{/, 1);
    // A message like `Bad reply: {"path":"x"}` is logged as `Bad reply`.
    console.warn(`[MCP] ${oneLine(name, MAX_NAME_LENGTH)} uncaught error:`, oneLine(start, 300));
  };
}
