/*
 * Connects an account to HubSpot through the cloud and files notes there as meetings. Connecting
 * and its callback link go to the IntegrationConnection; the other requests pass through read,
 * which prefixes the path and unwraps the data of the answer. Searching, syncing, history and
 * retrying run inside answerOf and report failure in their result, while status, disconnecting and
 * settings throw. For a sync, the note's content is collected first, then buildHubSpotPayload
 * shapes it together with the chosen options.
 */
import type { App } from '#main/foundation/app.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';
import type {
  HubSpotRecordSelection,
  HubSpotRecords,
  HubSpotSettings,
  HubSpotStatus,
  HubSpotSync,
  IntegrationAnswer,
} from '#shared/sharing/integrations.ts';
import type { ShareNoteData } from '#shared/sharing/share-records.ts';
import { parseSqliteDatetime } from '#shared/texts/dates.ts';
import { pathPart } from '../share-cloud.ts';
import { EXPORT_TIMEOUT_MS } from './constants.ts';
import {
  answerOf,
  askIntegration,
  type CloudRequest,
  type CodeOf,
  isSessionGone,
  RefusedError,
} from './integration-cloud.ts';
import { IntegrationConnection } from './integration-connection.ts';
import { transcriptText } from './transcript-text.ts';

export interface ActionItem {
  title: string;
  /**
   * A bare day in the form YYYY-MM-DD gets a time when the payload is built; other values are sent
   * unchanged.
   */
  dueAt?: string | undefined;
}

export interface HubSpotSyncOptions {
  participantEmails: readonly string[];
  recordSelection: HubSpotRecordSelection;
  decisions: readonly string[];
  actionItems: readonly ActionItem[];
  /** Only an explicit false leaves it out. */
  includeSummary?: boolean | undefined;
  /**
   * Left out unless it is true, the reverse of the summary's default.
   */
  includeTranscript?: boolean | undefined;
}

const DISCONNECTED: HubSpotStatus = { connected: false };
/**
 * Lower limit for a meeting whose end has to be worked out from its recording.
 */
const SHORTEST_MEETING_MS = 60_000;

const CODES: Readonly<Record<number, string>> = { 409: 'not_connected', 429: 'rate_limited' };
/**
 * Known statuses get a name of their own, the rest keep their number: 429 gives rate_limited, 500
 * gives request_failed_500.
 */
const codeOf: CodeOf = (status) => CODES[status] ?? `request_failed_${status}`;

const failureOf =
  (what: string): CodeOf =>
  (status) =>
    `HubSpot ${what} request failed with status ${status}`;

/** HubSpot, through the cloud, for the account whose work is running. Notes are filed there as meetings. */
export class HubSpotService {
  readonly #connection: IntegrationConnection;

  constructor(app: Pick<App, 'openExternalHttps'>) {
    this.#connection = new IntegrationConnection('hubspot', app);
  }

  connect(): Promise<IntegrationAnswer> {
    return this.#connection.connect();
  }

  handleConnectCallback(url: string): void {
    this.#connection.handleLink(url);
  }

  /** Fails when the cloud can't say. */
  async getStatus(): Promise<HubSpotStatus> {
    try {
      return await read<HubSpotStatus>('status', { codeOf: failureOf('status') });
    } catch (error) {
      // Being signed out is an ordinary state and reads as disconnected; other errors go on to the
      // caller, so an outage isn't mistaken for a missing connection.
      if (isSignedOut(error)) return DISCONNECTED;
      throw error;
    }
  }

  /** Fails when the cloud didn't do it. */
  async disconnect(): Promise<HubSpotStatus> {
    // Awaited before answering, so a failed request throws instead of reporting a disconnection
    // that didn't happen.
    await read('disconnect', { method: 'POST', codeOf: failureOf('disconnect') });
    return DISCONNECTED;
  }

  async search(search: {
    emails: readonly string[];
    query?: string | undefined;
  }): Promise<HubSpotRecords & { success: boolean; error?: string }> {
    const found = await answerOf('[HubSpot] Search', () =>
      read<Partial<HubSpotRecords>>('search', { method: 'POST', body: search, codeOf }),
    );
    // The empty lists come first and found overrides them, so callers can go through all three
    // even after a failure.
    return { contacts: [], companies: [], deals: [], ...found };
  }

  /** Files the note as a meeting. Each request files one, so nothing is sent twice by itself. */
  syncNote(noteId: string, options: HubSpotSyncOptions): Promise<IntegrationAnswer<Partial<HubSpotSync>>> {
    return answerOf('[HubSpot] Sync', async () => {
      const { collectNoteData } = await import('../collect-note.ts');
      const data = await collectNoteData(noteId);
      // Read separately because the collected data lacks the calendar and creation times. The note
      // can vanish between the two reads, so both are checked before anything is sent.
      const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
      if (!data || !note) throw new RefusedError('note_not_found');
      return read<Partial<HubSpotSync>>('sync', {
        method: 'POST',
        body: buildHubSpotPayload(note, data, options),
        codeOf,
        timeoutMs: EXPORT_TIMEOUT_MS,
      });
    });
  }

  /** The latest meetings of the account, whatever became of them. */
  async getHistory(limit = 50): Promise<{ success: boolean; syncs: HubSpotSync[]; error?: string }> {
    // The limit is rounded, then held between 1 and 100: 12.6 asks for 13, 0 for 1 and 250 for
    // 100.
    const answer = await answerOf('[HubSpot] History', () =>
      read<{ syncs?: HubSpotSync[] }>(`history?limit=${Math.min(Math.max(Math.round(limit), 1), 100)}`, {
        codeOf,
      }),
    );
    return { syncs: [], ...answer };
  }

  retry(syncId: string): Promise<IntegrationAnswer<Partial<HubSpotSync>>> {
    return answerOf('[HubSpot] Retry', () =>
      read<Partial<HubSpotSync>>(`sync/${pathPart(syncId)}/retry`, {
        method: 'POST',
        codeOf,
        timeoutMs: EXPORT_TIMEOUT_MS,
      }),
    );
  }

  /** What the next meeting begins with. Fails when the cloud didn't keep it. */
  async updateSettings(settings: HubSpotSettings): Promise<HubSpotStatus> {
    const kept = await read<Partial<HubSpotSettings>>('settings', { method: 'PATCH', body: settings });
    // The status is fetched after the change, and the settings the cloud returned replace those in
    // it.
    return { ...(await this.getStatus()), settings: kept };
  }
}

/**
 * An answer that is null or has no data becomes an empty object, which lets the defaults in search
 * and getHistory stand.
 */
const read = async <Data extends object>(path: string, request?: CloudRequest): Promise<Data> =>
  ((await askIntegration(`hubspot/${path}`, request)) as { data?: Data } | null)?.data ?? ({} as Data);

/**
 * Signing out shows up in two ways: as a session that is gone, or as a refusal with the code
 * not_authenticated.
 */
const isSignedOut = (error: unknown) =>
  isSessionGone(error) || (error instanceof RefusedError && error.message === 'not_authenticated');

type NoteTimes = Pick<
  LectureNote,
  'id' | 'title' | 'created_at' | 'calendar_event_start' | 'calendar_event_end'
>;

/**
 * What isn't named in the options parameter collects in chosen, now recordSelection and decisions,
 * and is spread last into the payload. A field added to HubSpotSyncOptions is therefore sent as it
 * is unless it is taken out here.
 */
export function buildHubSpotPayload(
  note: NoteTimes,
  { components }: Pick<ShareNoteData, 'components'>,
  { participantEmails, includeSummary, includeTranscript, actionItems, ...chosen }: HubSpotSyncOptions,
): object {
  const start = parseSqliteDatetime(note.calendar_event_start || note.created_at);
  // Seconds become milliseconds, with a minute as the least: 2700 s gives 2,700,000 ms, while 30 s
  // or no audio gives 60,000 ms. It matters only when the calendar has no end.
  const lastsMs = Math.max((components.audio?.durationSec ?? 0) * 1000, SHORTEST_MEETING_MS);
  const end = note.calendar_event_end
    ? parseSqliteDatetime(note.calendar_event_end)
    : new Date(start.getTime() + lastsMs);
  // An empty text is falsy, as is a part that wasn't chosen, so in either case the spread below
  // adds no field.
  const summary = includeSummary !== false && extractPlainTextFromStoredRichText(components.summary);
  const transcript = includeTranscript && transcriptText(components);
  return {
    noteId: note.id,
    title: note.title?.trim() || 'Orvo meeting',
    startedAt: start.toISOString(),
    endedAt: end.toISOString(),
    participants: participantEmails.map((email) => ({ email })),
    ...(summary && { summary }),
    ...(transcript && { transcript }),
    // A day alone is noon there: at midnight it would be the day before in half of the world.
    actionItems: actionItems.map((item) =>
      /^\d{4}-\d{2}-\d{2}$/.test(item.dueAt ?? '') ? { ...item, dueAt: `${item.dueAt}T12:00:00.000Z` } : item,
    ),
    ...chosen,
  };
}
