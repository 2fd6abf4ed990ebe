/**
 * Services take each refresh token once, and answer with the next one. Two connections that find out at the same time that
 * the user's sign-in has expired would both send it: the second is refused, and the user is signed out.
 */

interface Renewal {
  readonly reply: Promise<StoredReply>;
  /** What the service has given in its place. */
  next?: string;
}

interface StoredReply {
  readonly status: number;
  readonly headers: Headers;
  readonly text: string;
}

/** Who has read the old token before the new one was stored, asks within it. */
const MEMORY_MS = 5 * 60_000;

const renewals = new Map<string, Renewal>();

/** The refresh token that a request asks to renew a sign-in with. */
export function refreshTokenOf({ body }: RequestInit): string | null {
  if (!(body instanceof URLSearchParams) || body.get('grant_type') !== 'refresh_token') return null;
  return body.get('refresh_token');
}

/** Sends the token, unless somebody else has: then the answer is the newest that came of it. */
export async function renewOnce(
  address: string,
  refreshToken: string,
  send: () => Promise<Response>,
): Promise<Response> {
  const keyOf = (token: string) => `${address} ${token}`;
  let renewal = renewals.get(keyOf(refreshToken)) ?? begin(keyOf(refreshToken), refreshToken, send);
  await renewal.reply;
  while (renewal.next !== undefined) {
    const later = renewals.get(keyOf(renewal.next));
    if (!later) break;
    const isGood = await later.reply.then(
      ({ status }) => status < 300,
      () => false,
    );
    if (!isGood) break;
    renewal = later;
  }
  const { status, headers, text } = await renewal.reply;
  return new Response(text, { status, headers });
}

function begin(key: string, refreshToken: string, send: () => Promise<Response>): Renewal {
  const renewal: Renewal = { reply: send().then(readReply) };
  renewals.set(key, renewal);
  const forget = () => renewals.delete(key);
  renewal.reply.then(({ status, text }) => {
    const next = status < 300 ? nextToken(text) : undefined;
    // One that stays valid is sent again when the access has run out again.
    if (next === undefined || next === refreshToken) return void forget();
    renewal.next = next;
    setTimeout(forget, MEMORY_MS).unref();
  }, forget);
  return renewal;
}

async function readReply(reply: Response): Promise<StoredReply> {
  const text = await reply.text();
  const type = reply.headers.get('content-type');
  return { status: reply.status, headers: new Headers(type ? { 'content-type': type } : {}), text };
}

function nextToken(text: string): string | undefined {
  try {
    const { refresh_token: token } = JSON.parse(text);
    return typeof token === 'string' ? token : undefined;
  } catch {
    return undefined;
  }
}
