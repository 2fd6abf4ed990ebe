/*
 * Offers a model one tool that calls web services with the user's saved keys. Approval and
 * execution are separate steps over the same input: each looks for a sign-in to offer instead,
 * then resolves the service afresh, so a key saved between the two is found by the second.
 * Execution hands the service, input and key to `callService`, which builds the request, sends it
 * and turns the response into a reply with the key taken out. The promise of the login list is the
 * one thing remembered here between calls; saved services and keys are read from the store each
 * time.
 */
import type { ToolSet } from 'ai';
import { NetworkFetchTimeoutError, networkFetch } from '#main/foundation/network/network-fetch.ts';
import { CALL_API_TOOL_NAME, type CallApiInput, callApiInputSchema } from '#shared/chat/tools/api-call.ts';
import { findCatalogApiService } from '#shared/chat/tools/api-catalog.ts';
import {
  type ApiServiceDefinition,
  newApiServiceProblem,
  resolveApiService,
} from '#shared/chat/tools/api-services.ts';
import type { McpSearchResult } from '#shared/mcp/marketplace-search.ts';
import { REQUEST_TIMEOUT_MS } from '../constants.ts';
import { toolInput } from '../tools/tool-input.ts';
import { createKeyRemoval } from './key-removal.ts';
import type { ApiKeyStore } from './key-store.ts';
import { type ApiReply, readApiReply } from './reply.ts';
import { createApiRequest } from './request.ts';

/** For one turn. `listLogins` answers the services that the user could sign in to instead of making a key. */
export function createApiCallTools(
  keys: ApiKeyStore,
  listLogins: () => Promise<readonly McpSearchResult[]>,
): ToolSet {
  const resolve = ({ service, newService }: CallApiInput) =>
    resolveApiService(service, keys.list(), newService);
  const isSaved = (id: string) => keys.list().some((service) => service.id === id);

  // The promise is kept, not its result, so calls that run at once share one listing. A failed
  // listing stays an empty list for as long as these tools live.
  let logins: Promise<readonly McpSearchResult[]> | undefined;
  const signInInstead = async (input: CallApiInput): Promise<McpSearchResult | undefined> => {
    // A service that can't be resolved may still be one to sign in to, so its own text is
    // compared: " Acme Mail " becomes "acme mail" and matches a login of that name.
    const id = resolve(input)?.id ?? input.service.trim().toLowerCase();
    if (input.useKey || isSaved(id)) return undefined;
    // Without the marketplace the key is the only way.
    logins ??= listLogins().catch(() => []);
    return (await logins).find((login) => login.id === id || login.name.trim().toLowerCase() === id);
  };

  return {
    [CALL_API_TOOL_NAME]: {
      description: [
        "Call a web service's HTTP API with the user's own API key. Orvo keeps the key and attaches it; you never see it.",
        'Only a GET to a service Orvo knows, with its key saved, runs directly; every other call first shows the user a card to approve it (and to enter the key when none is saved).',
        savedKeysLine(keys.list()),
      ].join(' '),
      inputSchema: toolInput(callApiInputSchema),
      async needsApproval(input: CallApiInput) {
        // No approval is needed because nothing is sent: `execute` comes to the same login and
        // returns it as its result.
        if (await signInInstead(input)) return false;
        const service = resolve(input);
        // It fails at once then, and the model can mend it.
        if (!service) return false;
        // Replacing a key needs the card, even for a GET. A GET to a catalog service with a saved
        // key gives false below; a POST there, or a GET to a saved service outside the catalog,
        // gives true.
        const onlyReads = input.method === 'GET' && !input.replaceKey;
        return !(onlyReads && findCatalogApiService(service.id) && isSaved(service.id));
      },
      async execute(
        input: CallApiInput,
        { abortSignal, toolCallId }: { abortSignal?: AbortSignal; toolCallId: string },
      ) {
        const login = await signInInstead(input);
        if (login) return { results: [login] };
        const service = resolve(input);
        if (!service) throw new Error(unknownServiceText(input));
        // A service that was saved at approval can still lack a key here: the store forgets an
        // entry that it can't open and returns undefined.
        const key = keys.getKey(service.id);
        if (key === undefined) {
          throw new Error(
            `No ${service.name} API key is saved. The user can enter it when approving a call.`,
          );
        }
        return callService(service, input, { key, toolCallId, abortSignal });
      },
    },
  };
}

const savedKeysLine = (saved: readonly ApiServiceDefinition[]) =>
  saved.length === 0
    ? 'No keys are saved yet.'
    : `Keys are saved for: ${saved.map(({ id, name }) => `${id} (${name})`).join(', ')}.`;

function unknownServiceText({ service, newService }: CallApiInput): string {
  return newService
    ? `${service} can't be set up: ${newApiServiceProblem(service, newService)}`
    : `Unknown API service "${service}". Pass newService with its public API host and how it takes the key.`;
}

interface CallContext {
  key: string;
  toolCallId: string;
  abortSignal: AbortSignal | undefined;
}

/** Whatever goes wrong, no word of it has the key in it, and no error that others might print hangs on to it. */
async function callService(
  service: ApiServiceDefinition,
  input: CallApiInput,
  { key, toolCallId, abortSignal }: CallContext,
): Promise<ApiReply> {
  const { name, host } = service;
  const removeKey = createKeyRemoval(key);
  // Built outside the `try`, so a refused path or body reaches the model as it is, without the
  // advice that the request may have taken effect.
  const request = createApiRequest(service, input, { key, toolCallId });
  let reply: ApiReply | undefined;
  try {
    const response = await networkFetch(
      request,
      { signal: abortSignal ?? null },
      { timeoutMs: REQUEST_TIMEOUT_MS, includesBody: true },
    );
    if (!isRedirect(response)) reply = await readApiReply(response, removeKey);
    else await response.body?.cancel();
  } catch (error) {
    // Comes first so that a cancelled call ends with the signal's own reason and isn't reported as
    // a failure of the service.
    abortSignal?.throwIfAborted();
    const advice =
      input.method === 'GET'
        ? ''
        : ' The request may still have taken effect: check with a GET before sending it again, and tell the user.';
    const message =
      error instanceof NetworkFetchTimeoutError
        ? `${name} did not answer within ${REQUEST_TIMEOUT_MS / 1000} seconds.`
        : removeKey(messageOf(error));
    throw new Error(message + advice);
  }
  // `reply` is unset only after a redirect. Throwing here, not inside the `try`, keeps this
  // message from being caught and reworded above.
  if (reply) return reply;
  throw new Error(
    `${name} answered with a redirect to another address. Orvo does not follow redirects, so the key stays on ${host}; the request did not complete.`,
  );
}

/**
 * 304 lies in the range but sends nobody elsewhere, so it is read like any other reply: 302 gives
 * true, 304 false.
 */
const isRedirect = ({ status }: Response) => status >= 300 && status < 400 && status !== 304;

/** The reason stands below: "fetch failed" tells nobody anything. */
function messageOf(error: unknown): string {
  // The cause carries the useful part: "fetch failed" caused by "connect ECONNREFUSED" becomes
  // "fetch failed: connect ECONNREFUSED."
  const { message = String(error), cause } = error as { message?: string; cause?: { message?: string } };
  return cause?.message ? `${message}: ${cause.message}.` : `${message}.`;
}
