import { MAX_RESPONSE_BYTES, MAX_RESPONSE_CHARS } from '../constants.ts';

/** What a model gets of a service's reply. */
export interface ApiReply {
  status: number;
  ok: boolean;
  body: unknown;
  /** The body is only its beginning, as text. */
  truncated?: true;
}

const READABLE = /json|text|xml|graphql/i;

export async function readApiReply(
  response: Response,
  removeKey: (text: string) => string,
): Promise<ApiReply> {
  const { status, ok } = response;
  const type = response.headers.get('content-type') ?? '';
  if (!READABLE.test(type) && response.body) {
    await response.body.cancel();
    const length = response.headers.get('content-length');
    const size = length ? `, ${length} bytes` : '';
    return { status, ok, body: removeKey(`(${type || 'unknown'} content${size}, not read)`) };
  }
  const { bytes, isCut } = await readBeginning(response);
  let text = removeKey(new TextDecoder().decode(bytes));
  // A key that was cut in two isn't found: where keys were taken out before it, its half is close to the beginning.
  if (isCut) text = text.slice(0, -MAX_KEY_LENGTH);
  if (isCut || text.length > MAX_RESPONSE_CHARS) {
    return { status, ok, body: text.slice(0, MAX_RESPONSE_CHARS).toWellFormed(), truncated: true };
  }
  return { status, ok, body: /json/i.test(type) ? parsed(text) : text };
}

/** In whatever form it was escaped. */
const MAX_KEY_LENGTH = 10_000;

async function readBeginning({ body }: Response): Promise<{ bytes: Buffer; isCut: boolean }> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop ends the reply.
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    if (size >= MAX_RESPONSE_BYTES) break;
  }
  const isCut = size >= MAX_RESPONSE_BYTES;
  return { bytes: Buffer.concat(chunks).subarray(0, MAX_RESPONSE_BYTES), isCut };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
