import { NETWORK_REQUEST_TIMEOUT_MS } from '#main/foundation/constants.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { GOODBYE_TIMEOUT_MS, MAX_MESSAGE_BYTES } from '../constants.ts';
import { isGitHubServer, requestToGitHub } from '../sign-in/github.ts';
import { refreshTokenOf, renewOnce } from '../sign-in/renewals.ts';

export interface ServerFetch {
  readonly fetch: typeof globalThis.fetch;
  /** The status of the server's last refusal. */
  readonly refusal: number | undefined;
}

/** The way to a remote server and to whoever signs its users in. `accessToken` is the one that counts now. */
export function createServerFetch(serverUrl: string, accessToken: () => string | undefined): ServerFetch {
  let refusal: number | undefined;

  async function askServer(address: string, init: RequestInit): Promise<Response> {
    // What a server has to say may take its time, and the connection has a limit of its own.
    const reply = await networkFetch(address, init, {
      timeoutMs: init.method === 'DELETE' ? GOODBYE_TIMEOUT_MS : 0,
    });
    if (reply.ok) return withinLimit(reply);
    refusal = reply.status;
    const sent = new Headers(init.headers).get('authorization');
    const token = accessToken();
    // Another connection has renewed the sign-in meanwhile.
    if (reply.status !== 401 || !token || !sent || sent === `Bearer ${token}`) return reply;
    const headers = new Headers(init.headers);
    headers.set('authorization', `Bearer ${token}`);
    return withinLimit(await networkFetch(address, { ...init, headers }, { timeoutMs: 0 }));
  }

  function askForSignIn(address: string, init: RequestInit): Promise<Response> {
    const send = () =>
      networkFetch(address, init, { timeoutMs: NETWORK_REQUEST_TIMEOUT_MS, includesBody: true });
    const ask = () => (isGitHubServer(serverUrl) && requestToGitHub(address, init, send)) || send();
    const refreshToken = refreshTokenOf(init);
    return refreshToken === null ? ask() : renewOnce(address, refreshToken, ask);
  }

  return {
    async fetch(input, init = {}) {
      const address = String(input instanceof Request ? input.url : input);
      // Whatever has to do with the sign-in may not be led elsewhere.
      return init.redirect === 'follow' ? askServer(address, init) : askForSignIn(address, init);
    },
    get refusal() {
      return refusal;
    },
  };
}

/** Some would send for ever. */
function withinLimit(reply: Response): Response {
  if (!reply.body) return reply;
  let size = 0;
  const counted = reply.body.pipeThrough(
    new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, controller) {
        size += chunk.length;
        if (size > MAX_MESSAGE_BYTES) controller.error(new Error('The server sends too much'));
        else controller.enqueue(chunk);
      },
    }),
  );
  const { status, statusText, headers } = reply;
  return new Response(counted, { status, statusText, headers });
}
