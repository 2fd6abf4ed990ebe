import type { ServiceServer } from './server.ts';

export interface AnalyticsRoutes {
  /** Where the cloud believes the program to be. */
  location: { countryId?: string; regionId?: string };
  /** The click that a ticket stands for; without one the ticket is refused. */
  clicks: Map<string, { fbc: string; fbp?: string; expiresAt: number }>;
}

/** What the app API does for analytics. */
export function addAnalyticsRoutes(server: ServiceServer): AnalyticsRoutes {
  const routes: AnalyticsRoutes = { location: { countryId: 'kr', regionId: '11' }, clicks: new Map() };
  server.on('GET', '/api/analytics/geo', () => Response.json({ data: routes.location }));
  server.on('POST', '/api/analytics/attribution', async (request) => {
    const { ticket } = (await request.json()) as { ticket: string };
    const click = routes.clicks.get(ticket);
    return click ? Response.json({ data: click }) : Response.json({ ok: false }, { status: 410 });
  });
  return routes;
}
