/*
 * Connects to a server for a moment, asks what it offers, closes the connection and tells which
 * transport worked. A remote server that refuses with certain statuses is tried once more over the
 * other transport.
 */
import type { McpCapabilities } from '#shared/mcp/servers.ts';
import { isRemote, type StoredServer } from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { discoverCapabilities } from '../tools/capabilities.ts';
import { type ConnectOptions, connect } from './client.ts';
import { ServerRefusedError } from './refusals.ts';

export interface Found {
  readonly capabilities: McpCapabilities;
  /** How it speaks, which an address doesn't say. */
  readonly transport: StoredServer['transport'];
}

/** What servers answer who are spoken to in the other way. */
const OTHER_WAY = new Set([400, 404, 405, 406]);

/** Connects and asks what there is. */
export async function lookAtServer(
  registry: McpRegistry,
  server: StoredServer,
  { timeoutMs, ...options }: ConnectOptions & { timeoutMs: number },
): Promise<Found> {
  // Both tries share this limit: of 10,000 ms, a first try that took 7,000 leaves 3,000 for the
  // second.
  const limit = AbortSignal.timeout(timeoutMs);
  const signal = AbortSignal.any([options.signal, limit]);
  const look = async (one: StoredServer): Promise<Found> => {
    const { client, close } = await connect(registry, one, { ...options, signal });
    try {
      return { capabilities: await discoverCapabilities(one, client, signal), transport: one.transport };
    } finally {
      close();
    }
  };
  try {
    return await look(server).catch((error) => {
      const isOtherWay =
        isRemote(server) && error instanceof ServerRefusedError && OTHER_WAY.has(error.status);
      if (!isOtherWay) throw error;
      const transport = server.transport === 'http' ? 'sse' : 'http';
      // When the second try fails as well, the first error is the one thrown, as it concerns the
      // transport that was stored.
      return look({ ...server, transport }).catch(() => {
        throw error;
      });
    });
  } catch (error) {
    // An abort by the caller before the limit passes through unchanged.
    if (!limit.aborted) throw error;
    throw new Error(`${server.name} did not respond within ${timeoutMs / 1000} seconds`, { cause: error });
  }
}
