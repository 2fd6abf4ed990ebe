/*
 * Plays the cloud's HubSpot routes on top of the connection pages, so only connected accounts
 * reach them. A note that is sent becomes an entry in `syncs`, and `file` decides whether it ends
 * as done or failed; a retry takes the same path. Tests steer and inspect this through the
 * returned object, while `syncs` itself shows only through the history route.
 */
import { randomUUID } from 'node:crypto';
import type { HubSpotRecord, HubSpotSettings, HubSpotSync } from '#shared/sharing/integrations.ts';
import type { CloudAccounts } from './accounts.ts';
import { addIntegrationPages, type IntegrationConnections } from './integration-pages.ts';
import type { ServiceServer } from './server.ts';

/** What the cloud is sent of a note. */
export interface HubSpotMeeting {
  readonly noteId: string;
  readonly title: string;
  readonly startedAt: string;
  readonly endedAt: string;
  readonly summary?: string;
  readonly transcript?: string;
  readonly decisions: string[];
  readonly actionItems: { title: string; dueAt?: string }[];
  readonly recordSelection: { contactIds: string[]; companyIds: string[]; dealIds: string[] };
}

export interface CloudHubSpot extends IntegrationConnections {
  readonly records: HubSpotRecord[];
  /** One for each request that arrived, whether its answer did or not. */
  readonly meetings: HubSpotMeeting[];
  /** The next ones HubSpot itself refuses: they stay in the history and can be tried again. */
  failures: number;
  settings: Partial<HubSpotSettings>;
}

/** A HubSpot with contacts, companies and deals, and the cloud's way into it. */
export function addHubSpotRoutes(server: ServiceServer, accounts: CloudAccounts): CloudHubSpot {
  const connections = addIntegrationPages(server, accounts, {
    id: 'hubspot',
    name: 'HubSpot',
    place: { portal: '4711' },
    // `hubspot` is declared further down. That works because this runs only when a status request
    // arrives, and it then reports the settings of that moment.
    status: () => ({ portalId: '4711', settings: hubspot.settings }),
  });
  // The id is made of type and label: "Bea Berg" as a contact gives `contact-bea-berg`. Two
  // records of one type with the same label would share an id.
  const record = (objectType: HubSpotRecord['objectType'], label: string, secondaryLabel?: string) => {
    const id = `${objectType}-${label.toLowerCase().replaceAll(' ', '-')}`;
    return {
      ...{ id, objectType, label, url: `${server.url}/hubspot/records/${id}` },
      ...(secondaryLabel && { secondaryLabel }),
    };
  };
  const hubspot: CloudHubSpot = {
    ...connections,
    records: [
      record('contact', 'Bea Berg', 'Bea@example.com'),
      record('contact', 'Carl Curie', 'carl@example.com'),
      record('company', 'Optics Works'),
      record('deal', 'New telescope'),
    ],
    meetings: [],
    failures: 0,
    settings: {},
  };
  const syncs: (HubSpotSync & { readonly meeting: HubSpotMeeting })[] = [];
  const answer = (data: object) => Response.json({ data });
  // Leaves out the meeting, so replies carry only what a `HubSpotSync` has.
  const describe = ({ meeting: _, ...sync }: (typeof syncs)[number]) => sync;

  function file(sync: (typeof syncs)[number]): Response {
    // With `failures` at 1, the first filing gets a 502 and stays as failed; its retry finds 0,
    // records the meeting and turns to done.
    if (hubspot.failures > 0) {
      hubspot.failures--;
      sync.status = 'failed';
      return Response.json({ error: 'hubspot_failed' }, { status: 502 });
    }
    hubspot.meetings.push(sync.meeting);
    sync.status = 'done';
    return answer(describe(sync));
  }

  connections.on('POST', 'search', async (request) => {
    const { emails = [], query = '' } = await request.json();
    const wanted = [...emails, ...(query ? [query] : [])].map((text: string) => text.toLowerCase());
    const found = hubspot.records.filter(({ label, secondaryLabel = '' }) =>
      wanted.some((text) => `${label} ${secondaryLabel}`.toLowerCase().includes(text)),
    );
    const ofType = (type: string) => found.filter(({ objectType }) => objectType === type);
    return answer({ contacts: ofType('contact'), companies: ofType('company'), deals: ofType('deal') });
  });
  connections.on('POST', 'sync', async (request) => {
    const meeting = (await request.json()) as HubSpotMeeting;
    // The id contains a slash, which must be encoded as %2F in the retry address; the retry route
    // decodes it before it compares.
    const sync = {
      id: `${randomUUID()}/1`,
      noteId: meeting.noteId,
      status: 'pending' as const,
      createdAt: new Date().toISOString(),
      meeting,
    };
    // Entered before filing, so refused ones are in the history as well, and at the front, so the
    // newest come first.
    syncs.unshift(sync);
    return file(sync);
  });
  connections.on('POST', 'sync/:id/retry', (_request, _user, { id = '' }) => {
    const sync = syncs.find((one) => one.id === decodeURIComponent(id));
    if (!sync) return Response.json({ error: 'unknown_sync' }, { status: 404 });
    // One that is done is only reported again: it is not filed twice and uses up none of the
    // `failures`.
    return sync.status === 'done' ? answer(describe(sync)) : file(sync);
  });
  connections.on('GET', 'history', (request) => {
    // Without a limit, `Number(null)` is 0 and the history comes back empty.
    const limit = Number(new URL(request.url).searchParams.get('limit'));
    return answer({ syncs: syncs.slice(0, limit).map(describe) });
  });
  connections.on('PATCH', 'settings', async (request) => {
    hubspot.settings = await request.json();
    return answer(hubspot.settings);
  });
  return hubspot;
}
