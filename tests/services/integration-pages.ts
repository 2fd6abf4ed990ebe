import { randomUUID } from 'node:crypto';
import type { CloudAccounts, CloudUser } from './accounts.ts';
import type { ServiceServer } from './server.ts';

type Parameters = Readonly<Record<string, string | undefined>>;

export interface IntegrationConnections {
  /** The addresses of the accounts that let Orvo in. */
  readonly connected: Set<string>;
  /** Without the browser, for tests that are about something else. */
  connect(email: string): void;
  /** A route below `/api/<service>/`, for users who have connected it; others get a 409. */
  on(
    method: string,
    path: string,
    route: (request: Request, user: CloudUser, parameters: Parameters) => Response | Promise<Response>,
  ): void;
}

export interface OutsideService {
  /** As in the routes and in the address that leads back to Orvo: "slack". */
  readonly id: string;
  readonly name: string;
  /** What the way back says of the place that is connected: `{ team: 'Physics' }`. */
  readonly place: Readonly<Record<string, string>>;
  /** What `/status` says of a connected account beside that it is one. */
  readonly status: () => object;
}

/** How the cloud lets Orvo into a service, and the pages in the browser on which one agrees, refuses or goes away. */
export function addIntegrationPages(
  server: ServiceServer,
  accounts: CloudAccounts,
  { id, name, place, status }: OutsideService,
): IntegrationConnections {
  const asked = new Map<string, CloudUser>();
  const connected = new Set<string>();
  const answer = (data: object) => Response.json({ data });
  const page = (body: string) =>
    new Response(`<!doctype html><title>${name}</title><h1>${name}</h1>${body}`, {
      headers: { 'content-type': 'text/html; charset=utf-8' },
    });
  const back = (where: string) =>
    new Response(null, { status: 302, headers: { location: `orvo://${id}/${where}` } });

  server.on(
    'POST',
    `/api/${id}/connect`,
    accounts.asUser((user) => {
      const state = randomUUID();
      asked.set(state, user);
      return answer({ authUrl: `${server.url}/${id}/consent?state=${state}` });
    }),
  );
  server.on(
    'POST',
    `/api/${id}/disconnect`,
    accounts.asUser(({ email }) => {
      connected.delete(email);
      return answer({});
    }),
  );
  server.on(
    'GET',
    `/api/${id}/status`,
    accounts.asUser(({ email }) =>
      answer(connected.has(email) ? { connected: true, ...status() } : { connected: false }),
    ),
  );
  for (const choice of ['consent', 'agree', 'refuse']) {
    server.on('GET', `/${id}/${choice}`, (request) => {
      const { search, searchParams } = new URL(request.url);
      const user = asked.get(searchParams.get('state') ?? '');
      if (!user) return page('<p>This link is no longer valid.</p>');
      if (choice === 'refuse') return back('failed?reason=denied');
      if (choice === 'agree') {
        connected.add(user.email);
        return back(`connected?${new URLSearchParams(place)}`);
      }
      return page(`<p>Orvo wants to reach ${name} for ${user.email}.</p>
        <p><a href="/${id}/agree${search}">Agree</a> <a href="/${id}/refuse${search}">Refuse</a></p>
        <p>You can also just close this page.</p>`);
    });
  }

  return {
    connected,
    connect: (email) => void connected.add(email),
    on: (method, path, route) =>
      server.on(
        method,
        `/api/${id}/${path}`,
        accounts.asUser((user, request, parameters) =>
          connected.has(user.email)
            ? route(request, user, parameters)
            : Response.json({ error: 'not_connected' }, { status: 409 }),
        ),
      ),
  };
}
