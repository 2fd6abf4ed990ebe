import type { AgentChoice } from '#shared/agent-apps.ts';
import { operation, programDomain, unchecked } from './operation.ts';

/** How programs that know the Model Context Protocol start a server. */
export interface McpServerEntry {
  command: string;
  args: string[];
}

export interface AgentConnection {
  choice: AgentChoice;
  /** One of its programs is there. */
  installed: boolean;
  allowed: boolean;
  /** One of its programs has been told how to use Orvo. */
  connected: boolean;
  /** Epoch milliseconds. */
  lastUsed?: { at: number };
}

export interface AgentConnectionsStatus {
  /** A profile for development, which leaves other programs alone. */
  devBuild: boolean;
  /** Orvo runs from a place that won't last, and so wouldn't the entries. */
  temporaryLocation: boolean;
  /** In the order of the choices. */
  apps: AgentConnection[];
  /** For programs that the user connects by hand. */
  mcpServer: McpServerEntry;
}

/** Which agents of other programs may use Orvo. */
export const agentConnections = programDomain({ insideOnly: true }).operations({
  getStatus: operation([]).answers<AgentConnectionsStatus>(),
  /** Writes into the settings of those programs, or takes away what was written. */
  setAllowed: operation([unchecked<AgentChoice>(), unchecked<boolean>()]).answers<AgentConnectionsStatus>(),
});
