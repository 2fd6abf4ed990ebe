import { trackEvent } from '#main/telemetry/analytics.ts';
import { AGENT_CALL_EVENT_MS } from './constants.ts';

/** Which program calls, and how its calls go. */

/** What programs call themselves, in headers and to MCP servers: the first that fits. */
const CLIENTS: readonly [sign: RegExp, client: string][] = [
  [/claude.?code/i, 'claude-code'],
  [/claude/i, 'claude-desktop'],
  [/codex/i, 'codex'],
  [/cursor/i, 'cursor'],
  [/antigravity/i, 'antigravity'],
];

export function agentClient(header: string | string[] | undefined): string {
  return CLIENTS.find(([sign]) => sign.test(String(header ?? '')))?.[1] ?? 'other';
}

export type CallFailure = 'bad_args' | 'not_callable' | 'outside_rule' | 'app_error';

const lastTold = new Map<string, number>();

/** Never what was called with. */
export function trackAgentCall(name: string, client: string, failure?: CallFailure): void {
  const key = `${client} ${name} ${failure ?? 'ok'}`;
  const now = Date.now();
  if (now - (lastTold.get(key) ?? Number.NEGATIVE_INFINITY) < AGENT_CALL_EVENT_MS) return;
  lastTold.set(key, now);
  trackEvent('agent_call', { channel: name, client, ok: !failure, ...(failure && { failure }) });
}
