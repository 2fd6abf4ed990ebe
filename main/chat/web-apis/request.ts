/*
 * Turns the input of one call into a `Request` that carries the service's key, without sending it.
 * The path is checked and joined to the host first, then the headers and body format follow from
 * what the catalog knows of the service. The key goes in last, so that no query value or catalog
 * header can take its place.
 */
import type { CallApiInput } from '#shared/chat/tools/api-call.ts';
import { type CatalogApiService, findCatalogApiService } from '#shared/chat/tools/api-catalog.ts';
import type { ApiServiceDefinition } from '#shared/chat/tools/api-services.ts';
import { isPlainObject } from '#shared/plain-object.ts';

/** What is sent to a service. Fails in words for the model, and never with the key in them. */
export function createApiRequest(
  service: ApiServiceDefinition,
  { method, path, query, body }: CallApiInput,
  { key, toolCallId }: { key: string; toolCallId: string },
): Request {
  if (method === 'GET' && body) {
    throw new Error('A GET request has no body: put those values in query.');
  }
  // A service outside the catalog gets an empty object here, and with it a JSON body, no extra
  // headers and no idempotency header.
  const known: Partial<CatalogApiService> = findCatalogApiService(service.id) ?? {};
  const url = requestUrl(service.host, path, query);
  const headers = new Headers({ 'User-Agent': 'Orvo', ...known.headers });
  const isForm = known.bodyFormat === 'form';
  if (body) {
    headers.set('Content-Type', isForm ? 'application/x-www-form-urlencoded' : 'application/json');
  }
  // The id belongs to the tool call, so the same call sent twice carries the same value and a
  // service can recognise the repeat.
  if (known.idempotencyHeader && method !== 'GET') headers.set(known.idempotencyHeader, toolCallId);
  addKey(service, key, url, headers);
  return new Request(url, {
    method,
    headers,
    ...(body && { body: isForm ? encodeForm(body) : JSON.stringify(body) }),
    // It would take the key elsewhere.
    redirect: 'manual',
  });
}

/** Signs that aren't seen, or mean something else than what they look like. */
const MISLEADING = /[\p{C}\p{Z}\\#]/u;
/** They lead to another place than the one that the user has read. */
const STEP_UP = /\/(\.|%2e){1,2}(?=[/?]|$)/i;

function requestUrl(host: string, path: string, query: CallApiInput['query']): URL {
  // A path such as "//other.example/x" would be parsed as a new host, hence the check for a second
  // slash.
  const isPlain = path.startsWith('/') && !path.startsWith('//') && !MISLEADING.test(path);
  if (!isPlain) {
    throw new Error('The path must start with a single "/" and contain no spaces, backslashes or "#".');
  }
  const origin = `https://${host}`;
  const url = new URL(path, origin);
  // The raw path is tested because the URL has already folded such steps: "/v1/../admin" is
  // "/admin" in it. Dots after the "?" lead nowhere and pass.
  if (url.origin !== origin || STEP_UP.test(path.split('?', 1)[0] ?? '')) {
    throw new Error(`The path must stay on ${host}, without "." or ".." in it.`);
  }
  for (const [name, value] of Object.entries(query ?? {})) url.searchParams.append(name, value);
  return url;
}

/**
 * `set` replaces a parameter or header of the same name that the call brought along. For Basic the
 * key is encoded whole, so it must already hold both user and password, as in "user:password".
 */
function addKey({ auth }: ApiServiceDefinition, key: string, url: URL, headers: Headers) {
  if (auth.type === 'bearer') headers.set('Authorization', `Bearer ${key}`);
  else if (auth.type === 'header') headers.set(auth.name, key);
  else if (auth.type === 'query') url.searchParams.set(auth.name, key);
  else headers.set('Authorization', `Basic ${Buffer.from(key).toString('base64')}`);
}

/** Members of members get their names in brackets: `items[0][price]`. */
function encodeForm(body: Readonly<Record<string, unknown>>): string {
  const form = new URLSearchParams();
  const add = (name: string, value: unknown): void => {
    // Arrays give their indexes as names, so `{ items: [{ price: 5 }] }` ends as
    // `items[0][price]=5`.
    const members = isPlainObject(value) || Array.isArray(value) ? Object.entries(value) : [];
    for (const [member, one] of members) add(`${name}[${member}]`, one);
    // Null and undefined are left out altogether, while an empty array or object goes on to the
    // next line and is sent as an empty value.
    if (members.length > 0 || value === null || value === undefined) return;
    form.append(name, typeof value === 'object' ? '' : String(value));
  };
  for (const [name, value] of Object.entries(body)) add(name, value);
  return form.toString();
}
