/*
 * Defines the input with which a model asks for one request to a web API. The descriptions are
 * instructions to the model, and the ids of the catalog are written into them when the module
 * loads. The schema checks the shape only: which service is meant, and whether a new one is
 * acceptable, is decided by `resolveApiService`.
 */
import * as v from 'valibot';
import { API_SERVICE_CATALOG } from './api-catalog.ts';
import { newApiServiceSchema } from './api-services.ts';

export const CALL_API_TOOL_NAME = 'callApi';

/**
 * Shared by `service` and `path`, so that neither can be empty.
 */
const text = v.pipe(v.string(), v.minLength(1));
/**
 * Follows the order of the catalog, so a service added there is offered to models without a change
 * here.
 */
const ids = API_SERVICE_CATALOG.map(({ id }) => id).join(', ');

/** A call of a web API: models write it, and the card on which the user agrees shows it. */
export const callApiInputSchema = v.strictObject({
  service: v.pipe(
    text,
    v.description(
      `Service id: one of ${ids}, a service the user already saved, or a short lowercase id for a new one.`,
    ),
  ),
  method: v.picklist(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']),
  path: v.pipe(text, v.description('Path on the service host, starting with "/", e.g. /v1/coupons.')),
  query: v.optional(v.record(v.string(), v.string())),
  body: v.optional(
    v.pipe(
      v.record(v.string(), v.unknown()),
      v.description(
        'Request body object, for methods other than GET. Sent as JSON, or form-encoded for services that take forms.',
      ),
    ),
  ),
  summary: v.pipe(
    v.string(),
    v.minLength(1),
    v.maxLength(200),
    v.description(
      "One plain sentence in the user's language saying exactly what this call does, shown to the user before it runs.",
    ),
  ),
  replaceKey: v.optional(
    v.pipe(
      v.boolean(),
      v.description(
        'true only after the service rejected the saved key (401): the user is asked for a new one.',
      ),
    ),
  ),
  useKey: v.optional(
    v.pipe(
      v.boolean(),
      v.description(
        "true only when the user asks to use an API key or the service's API itself. Without it, a service with no saved key that the user can sign in to from Orvo's MCP marketplace shows that sign-in card instead of asking for a key.",
      ),
    ),
  ),
  newService: v.optional(
    v.pipe(
      newApiServiceSchema,
      v.description('Only for a service that is neither in the list nor already saved.'),
    ),
  ),
});
/**
 * The value after validation: `method` is one of five literals, while the members of `body` stay
 * unknown and have to be narrowed before use.
 */
export type CallApiInput = v.InferOutput<typeof callApiInputSchema>;
