import { createHash } from 'node:crypto';
import { currentAccountId } from '#main/accounts/current-account.ts';
import { VESK_MODEL_ID } from '#shared/models/model-catalog.ts';
import { MAX_TURN_ROUTES, TURN_ROUTE_LIFETIME_MS } from '../constants.ts';
import { fetchOrvoCloudProvider, type ModelFetch, type ModelRequest } from './gateway.ts';

/**
 * The gateway picks a model for "orvo/auto" and "orvo/vesk" and names its choice, the route, in a token. A turn takes
 * several requests when the model uses tools; they all show the token of the first, so that one model answers the turn.
 */
export const ROUTING_TOKEN_HEADER = 'X-Orvo-Routing-Token';

/** What one request says about the turn that it belongs to. */
export interface TurnRequest {
  model: string;
  /** The conversation up to the user's last message: all requests of a turn have it in common. */
  opening: unknown[];
  purpose: unknown;
  isMaxMode: boolean;
  /** Brings nothing but the results of tools to a conversation that the gateway has kept. */
  isContinuation: boolean;
}

interface TurnRoute {
  token: string;
  /** Epoch milliseconds. */
  expires: number;
}

/** By turn, the oldest first. A turn goes on here although its model is asked through another object. */
const routes = new Map<string, TurnRoute>();

/** Null for a request whose route holds for no longer than the object that sends it. */
function readTurnRequest({ body, headers }: ModelRequest): TurnRequest | null {
  if (typeof body !== 'string') return null;
  try {
    const { model, messages, input, metadata, previous_response_id: previous } = JSON.parse(body);
    if (model !== VESK_MODEL_ID) return null;
    const items = messages ?? (typeof input === 'string' ? [{ role: 'user', content: input }] : input);
    if (!Array.isArray(items)) return null;
    const header = new Headers(headers);
    return {
      model,
      opening: items.slice(0, items.findLastIndex(({ role }) => role === 'user') + 1),
      purpose: metadata?.purpose ?? header.get('X-Orvo-Purpose'),
      isMaxMode: String(metadata?.maxMode ?? header.get('X-Orvo-Max-Mode')) === 'true',
      isContinuation:
        typeof previous === 'string' &&
        Array.isArray(input) &&
        input.every(({ type }) => type === 'function_call_output'),
    };
  } catch {
    return null;
  }
}

export function turnKey(
  address: string | URL,
  { model, opening, purpose, isMaxMode }: TurnRequest,
  scope: string,
  contextOnly = false,
): string {
  const turn = [scope, String(address), model, contextOnly ? null : opening, purpose, isMaxMode];
  return createHash('sha256').update(JSON.stringify(turn)).digest('hex');
}

/** `getScope` tells whose turns these are; without one, nothing is shared with other objects. */
export function createRoutingTurnFetch(
  baseFetch: ModelFetch,
  getScope: () => string | undefined,
): ModelFetch {
  let last: { turn: string | undefined; context: string | undefined; token: string | null } | undefined;

  return async (address, request = {}) => {
    const scope = getScope();
    const described = scope === undefined ? null : readTurnRequest(request);
    const turn = described && scope !== undefined ? turnKey(address, described, scope) : undefined;
    const context = described && scope !== undefined ? turnKey(address, described, scope, true) : undefined;
    // Conversations in which the user says nothing look alike, and have nothing to do with each other.
    const isShared = described !== null && described.opening.length > 0;

    const isSameTurn = last?.turn === turn || (described?.isContinuation && last?.context === context);
    const known = turn === undefined ? last?.token : isShared && findRoute(turn);
    const token = (isSameTurn && last?.token) || known;
    const headers = new Headers(request.headers);
    if (token) headers.set(ROUTING_TOKEN_HEADER, token);
    const reply = await baseFetch(address, { ...request, headers });

    if (reply.ok) {
      last = { turn, context, token: reply.headers.get(ROUTING_TOKEN_HEADER) };
      if (turn && isShared && last.token) keepRoute(turn, last.token);
    }
    return reply;
  };
}

function findRoute(turn: string): string | undefined {
  const route = routes.get(turn);
  return route && route.expires > Date.now() ? route.token : undefined;
}

function keepRoute(turn: string, token: string): void {
  routes.delete(turn);
  routes.set(turn, { token, expires: Date.now() + TURN_ROUTE_LIFETIME_MS });
  const [oldest] = routes.keys();
  if (routes.size > MAX_TURN_ROUTES && oldest) routes.delete(oldest);
}

/** For the models that the gateway picks. */
export const createOrvoCloudTurnFetch = (): ModelFetch =>
  createRoutingTurnFetch(fetchOrvoCloudProvider, () => currentAccountId() ?? 'device');
