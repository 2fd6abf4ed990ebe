/** The services that automations reach beside the notes, in the order in which they are offered. */
export const PROGRAM_MCP_SERVICES = {
  slack: { name: 'Slack' },
  notion: { name: 'Notion' },
  github: { name: 'GitHub' },
} as const satisfies Record<string, { name: string }>;

export type McpService = keyof typeof PROGRAM_MCP_SERVICES;

export const isMcpService = (service: string): service is McpService =>
  Object.hasOwn(PROGRAM_MCP_SERVICES, service);

/** Orvo's own tools for notes, beside these services. */
export const OWN_SERVICE = 'orvo';

/** Begins the message of a step for a service that only a later version knows. */
export const NO_SUCH_SERVICE = 'No such service';
