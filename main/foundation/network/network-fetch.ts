import { NETWORK_REQUEST_TIMEOUT_MS } from '../constants.ts';

export class NetworkFetchTimeoutError extends Error {
  override readonly name = 'NetworkFetchTimeoutError';
  readonly timeoutMs: number;

  constructor(timeoutMs: number) {
    super(`The request took longer than ${timeoutMs} ms`);
    this.timeoutMs = timeoutMs;
  }
}

export interface NetworkFetchOptions {
  /** How long the reply may take to begin; 0 waits for as long as it takes. */
  timeoutMs?: number;
  /**
   * The time is for the whole reply. Whoever reads a short body at once sets it: a server that falls silent in the
   * middle would be waited for until the program ends.
   */
  includesBody?: boolean;
}

/** Loaded with the first request: a start has no time for it. */
export async function joinSystemNetwork(): Promise<void> {
  const network = await import('#platform/network/system-network.ts');
  await network.joinSystemNetwork();
}

/**
 * Every request of the core to another machine. It goes through the system's proxy, trusts what the system trusts,
 * and never sends cookies. The caller's signal ends it at any time, while the body is read as well.
 */
export async function networkFetch(
  input: string | URL | Request,
  init: RequestInit = {},
  { timeoutMs = NETWORK_REQUEST_TIMEOUT_MS, includesBody = false }: NetworkFetchOptions = {},
): Promise<Response> {
  const request: RequestInit & { duplex: 'half' } = { ...init, credentials: 'omit', duplex: 'half' };
  if (!(timeoutMs > 0)) {
    await joinSystemNetwork();
    return fetch(input, request);
  }
  const callerSignal = init.signal ?? (input instanceof Request ? input.signal : null);
  const patience = new AbortController();
  request.signal = callerSignal ? AbortSignal.any([callerSignal, patience.signal]) : patience.signal;
  const timer = setTimeout(() => patience.abort(new NetworkFetchTimeoutError(timeoutMs)), timeoutMs);
  let isBodyTimed = false;
  try {
    await joinSystemNetwork();
    const reply = await fetch(input, request);
    isBodyTimed = includesBody;
    return reply;
  } finally {
    // Running out after the body was read changes nothing.
    if (isBodyTimed) timer.unref();
    else clearTimeout(timer);
  }
}
