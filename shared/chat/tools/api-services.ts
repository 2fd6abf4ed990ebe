import { parse } from 'tldts';
import * as v from 'valibot';
import { API_SERVICE_CATALOG, findCatalogApiService } from './api-catalog.ts';

/**
 * Which service a call of a web API means, and whether its key may be sent there. The core decides by this what it calls,
 * and the card by which the user agrees shows it.
 */

export const apiAuthSchema = v.union([
  /** With "basic" the key is "user:password". */
  v.strictObject({ type: v.picklist(['bearer', 'basic']) }),
  v.strictObject({ type: v.picklist(['header', 'query']), name: v.string() }),
]);
/** How a service takes its key. */
export type ApiAuth = v.InferOutput<typeof apiAuthSchema>;

export const newApiServiceSchema = v.strictObject({
  name: v.pipe(v.string(), v.minLength(1), v.maxLength(40)),
  host: v.pipe(
    v.string(),
    v.description('The API host only, such as api.example.com (no https://, no path).'),
  ),
  auth: v.pipe(
    apiAuthSchema,
    v.description(
      'How the service takes the key: bearer token, a named header, basic auth (key is user:password) or a named query parameter.',
    ),
  ),
  keyPageUrl: v.optional(
    v.pipe(
      v.string(),
      v.description("https:// page on the service's own domain where the user makes the key."),
    ),
  ),
});
/** A service that Orvo doesn't know, as a model describes it. */
export type NewApiService = v.InferOutput<typeof newApiServiceSchema>;

export interface ApiServiceDefinition {
  id: string;
  name: string;
  /** Without scheme, port and path. */
  host: string;
  auth: ApiAuth;
  /** Where the user makes a key. */
  keyPageUrl?: string | undefined;
}

/** The known service, the saved one, or the new one if nothing speaks against it. */
export function resolveApiService(
  id: string,
  saved: readonly ApiServiceDefinition[],
  newService?: NewApiService | null,
): ApiServiceDefinition | undefined {
  const wanted = normalized(id);
  const host = newService && normalized(newService.host);
  const known =
    findCatalogApiService(wanted) ??
    saved.find((service) => service.id === wanted) ??
    saved.find((service) => service.host === host);
  if (known || !newService || newApiServiceProblem(id, newService)) return known;
  return described(id, newService);
}

/** What keeps a new service from being called, in words for the model. */
export const newApiServiceProblem = (id: string, newService: NewApiService): string | undefined =>
  apiServiceProblem(described(id, newService)) ?? newServiceProblem(newService);

const normalized = (text: string) => text.trim().toLowerCase();

const described = (id: string, { name, host, auth, keyPageUrl }: NewApiService): ApiServiceDefinition => ({
  id: normalized(id),
  name: name.trim(),
  host: normalized(host),
  auth,
  ...(keyPageUrl !== undefined && { keyPageUrl }),
});

const SERVICE_ID = /^[a-z0-9-]+$/;

export function apiServiceProblem({
  id,
  name,
  host,
  auth,
  keyPageUrl,
}: ApiServiceDefinition): string | undefined {
  if (!SERVICE_ID.test(id)) return 'The service id must be lowercase letters, digits or hyphens.';
  if (name.trim() === '') return 'The service needs a name.';
  if (!isPublicApiHost(host)) {
    return 'The host must be a public domain name such as api.example.com, without https://, a port or a path.';
  }
  if (!isValidAuth(auth)) {
    return 'The key must go in a bearer token, basic auth, a custom header (not a reserved one) or a query parameter.';
  }
  if (keyPageUrl !== undefined && URL.parse(keyPageUrl)?.protocol !== 'https:') {
    return 'The key page must be an https:// address.';
  }
  return undefined;
}

const HOST_NAME = /^[a-z0-9-]+(\.[a-z0-9-]+)+$/;

/** No machine of the user's own network, and nothing that only looks like another name. */
function isPublicApiHost(host: string): boolean {
  if (!HOST_NAME.test(host) || host.endsWith('.arpa')) return false;
  const { isIcann, domain } = parse(host);
  return isIcann === true && domain !== null;
}

const HEADER_NAME = /^[\w!#$%&'*+.^`|~-]+$/;
const QUERY_NAME = /^[\w.~-]+$/;

/** They say what a request is; a key in their place would break it, or be read by others on the way. */
const RESERVED_HEADERS: ReadonlySet<string> = new Set([
  'accept',
  'accept-encoding',
  'connection',
  'content-encoding',
  'content-length',
  'content-type',
  'cookie',
  'date',
  'expect',
  'forwarded',
  'host',
  'keep-alive',
  'origin',
  'referer',
  'set-cookie',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
  'user-agent',
  'via',
]);
const RESERVED_HEADER_PREFIX = /^(proxy|sec|access-control|x-forwarded)-/;

function isValidAuth(auth: ApiAuth): boolean {
  if (!('name' in auth)) return true;
  if (auth.type === 'query') return QUERY_NAME.test(auth.name);
  const name = auth.name.toLowerCase();
  return HEADER_NAME.test(name) && !RESERVED_HEADERS.has(name) && !RESERVED_HEADER_PREFIX.test(name);
}

/** A new service must not pass for one that the user trusts, nor lead them to a page of somebody else. */
function newServiceProblem({ name, host, keyPageUrl }: NewApiService): string | undefined {
  const plainName = normalized(name).replace(/\s/g, '');
  if (API_SERVICE_CATALOG.some((known) => [known.id, known.name.toLowerCase()].includes(plainName))) {
    return `${name} is a service Orvo knows: use its id instead of describing it.`;
  }
  if (keyPageUrl === undefined) return undefined;
  const domain = parentDomain(normalized(host));
  const pageHost = URL.parse(keyPageUrl)?.hostname ?? '';
  return pageHost === domain || pageHost.endsWith(`.${domain}`)
    ? undefined
    : `The key page must be on ${domain}.`;
}

/** Whoever has a place at a host of many users owns that place only: "somebody.github.io". */
const parentDomain = (host: string): string => parse(host, { allowPrivateDomains: true }).domain ?? host;
