/*
 * Takes in analytics, web events and error envelopes, and lets a test read them back. The routes
 * only answer; the readers parse the requests that the server has kept, anew at each call. The one
 * state held here is `flags`, which the test fills and the flags route serves.
 */
import { gunzipSync } from 'node:zlib';
import type { ReceivedRequest, ServiceServer } from './server.ts';

export interface ProductEvent {
  event: string;
  uuid: string;
  distinct_id: string;
  timestamp: string;
  properties: Record<string, unknown>;
}

export interface WebEvents {
  client_id: string;
  user_location?: Record<string, string>;
  events: { name: string; params: Record<string, unknown> }[];
}

interface ErrorEvent {
  exception: { values: { type: string; value: string }[] };
  breadcrumbs?: unknown[];
  [field: string]: unknown;
}

export interface Telemetry {
  productEvents(): ProductEvent[];
  webEvents(): WebEvents[];
  errorEvents(): ErrorEvent[];
  /** What the next evaluation of feature flags answers. */
  flags: Record<string, { value: boolean | string; payload?: string }>;
}

/** The outside services that hear of events and errors: PostHog, the GA4 Measurement Protocol, Sentry. */
export function addTelemetryRoutes(server: ServiceServer): Telemetry {
  // Takes just headers and body, so that a request being answered and one kept by the server are
  // unpacked in the same way.
  const textOf = ({ headers, body }: Pick<ReceivedRequest, 'headers' | 'body'>) =>
    (headers.get('content-encoding') === 'gzip' ? gunzipSync(body) : body).toString();
  const batches = () => server.received('POST', '/posthog/i/v1/analytics/events');
  const eventsOf = (text: string): ProductEvent[] => JSON.parse(text).batch;
  const flags: Telemetry['flags'] = {};

  server.on('POST', '/posthog/i/v1/analytics/events', async (request) => {
    const body = Buffer.from(await request.arrayBuffer());
    const text = textOf({ headers: request.headers, body });
    // Each event is confirmed under its own uuid; events that share one also share the entry.
    return Response.json({
      results: Object.fromEntries(eventsOf(text).map(({ uuid }) => [uuid, { result: 'ok' }])),
    });
  });
  // Flags are read at each request, so a change counts from the next one on. The value "b" gives
  // enabled true and variant "b"; false is still listed, with enabled false.
  server.on('POST', '/posthog/flags/', () =>
    Response.json({
      flags: Object.fromEntries(
        Object.entries(flags).map(([key, { value, payload }]) => [
          key,
          {
            key,
            enabled: value !== false,
            value,
            ...(typeof value === 'string' && { variant: value }),
            metadata: { id: 1, version: 1, payload },
          },
        ]),
      ),
    }),
  );
  server.on('POST', '/web/collect', () => new Response(null, { status: 204 }));
  server.on('POST', '/api/7/envelope/', () => Response.json({}));

  return {
    flags,
    productEvents: () => batches().flatMap((request) => eventsOf(textOf(request))),
    webEvents: () => server.received('POST', '/web/collect').map((request) => request.json()),
    errorEvents: () =>
      server.received('POST', '/api/7/envelope/').flatMap((request) => {
        // A head, then for each item its own head and the item, one a line.
        const [, ...lines] = textOf(request).trim().split('\n');
        // Without the envelope's head the lines run head, item, head, item: at index 1 stands an
        // item whose head is at index 0. Only items of type "event" are parsed, and each must fit
        // on one line.
        return lines.flatMap((line, index) =>
          index % 2 === 1 && JSON.parse(lines[index - 1] ?? '{}').type === 'event' ? [JSON.parse(line)] : [],
        );
      }),
  };
}
