/*
 * Asks the cloud for the state of a calendar connection, its events and its preferences, and turns
 * the replies into checked values. Each request goes through one function that sends it for the
 * account and sorts refusals into an ended session or an error with its status. Replies whose
 * content matters then pass a schema chosen by the same name as the request. Events are checked
 * one by one afterwards, so a bad one is dropped while the page survives.
 */
import * as v from 'valibot';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import {
  InvalidBackendResponseError,
  isOrvoApiResponse,
  type NetworkFailureContext,
  reportHttpResponseFailure,
} from '#main/telemetry/failure-reports.ts';
import type {
  CalendarEvent,
  CalendarPreferences,
  CalendarSnapshot,
} from '#shared/calendar/calendar-snapshot.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';

/**
 * The user's calendar as the cloud knows it, which alone holds the permission to read it. All requests are those of one
 * account, until `signal` ends them.
 */
export interface CalendarCloud {
  readStatus(): Promise<{ connected: boolean; email?: string | undefined }>;
  /** Null when the user has withdrawn the permission. */
  readEvents(from: Date, until: Date): Promise<CalendarPage | null>;
  /** Answers the page on which the user agrees to the connection. */
  connect(): Promise<string>;
  disconnect(): Promise<void>;
  /**
   * Takes only what changes, but answers the complete preferences as the cloud now has them.
   */
  savePreferences(changes: Partial<CalendarPreferences>): Promise<CalendarPreferences>;
}

type CalendarPage = Pick<CalendarSnapshot, 'events' | 'calendars'> & {
  /** Absent while the user has none there. */
  preferences?: CalendarPreferences | undefined;
};

/** The cloud refused. */
export class CalendarRequestError extends Error {
  override readonly name = 'CalendarRequestError';
  /**
   * Callers decide by it: 410 becomes null in `readEvents`, while other refusals reach them as
   * they are.
   */
  readonly status: number;

  constructor(what: string, status: number) {
    super(`${what} request failed: ${status}`);
    this.status = status;
  }
}

/** There is nobody signed in any more, so there is no calendar either. */
export const isSessionGone = (error: unknown): boolean =>
  hasCode(error, 'not_authenticated', 'session_expired');

/**
 * Missing and null both end as null, so readers have one case to handle.
 */
const text = v.optional(v.nullable(v.string()), null);
const preferences = v.object({
  showEventsWithoutParticipants: v.boolean(),
  visibleCalendarIds: v.nullable(v.array(v.string())),
});
/**
 * Only id, start, end and calendarId must be there. Without a title it becomes '', without
 * `allDay` false, without participants an empty list. That start and end are dates is checked in
 * `readEvent`.
 */
const event = v.object({
  id: v.string(),
  title: v.pipe(
    text,
    v.transform((title) => title ?? ''),
  ),
  start: v.string(),
  end: v.string(),
  allDay: v.nullish(v.boolean(), false),
  calendarId: v.string(),
  meetingUrl: text,
  participants: v.nullish(v.array(v.string()), []),
});
/**
 * The keys are also the last part of the address and of the operation's name. Events stay unknown
 * here because one that doesn't fit would fail the whole page; a calendar that doesn't fit still
 * does.
 */
const replies = {
  status: v.object({ connected: v.boolean(), email: v.nullish(v.string()) }),
  events: v.object({
    events: v.array(v.unknown()),
    calendars: v.array(v.object({ id: v.string(), name: v.string(), color: text })),
    preferences: v.nullish(preferences),
  }),
  connect: v.object({ authUrl: v.string() }),
  preferences: v.object({ preferences }),
};

export function createCalendarCloud(account: AuthService, signal: AbortSignal): CalendarCloud {
  async function ask(
    what: keyof typeof replies | 'disconnect',
    query = '',
    request: { method?: string; body?: string } = {},
  ) {
    const context: NetworkFailureContext = { operation: `calendar.${what}`, service: 'orvo-api' };
    const reply = await account.authenticatedFetch(
      `${account.apiUrl}/api/google/${what}${query}`,
      { ...request, signal },
      { includesBody: true },
    );
    if (reply.ok) return reply;
    reportHttpResponseFailure(context, reply);
    // An access token that could not be renewed for the moment says nothing of the session.
    if (reply.status === 401 && isOrvoApiResponse(reply) && !account.awaitsRenewal()) {
      // Only a 401 from the API itself ends the session. One that something else on the way has
      // answered becomes a `CalendarRequestError` with status 401.
      throw new CodedError('session_expired');
    }
    throw new CalendarRequestError(what, reply.status);
  }

  async function read<What extends keyof typeof replies>(
    what: What,
    reply: Response,
  ): Promise<v.InferOutput<(typeof replies)[What]>> {
    // A reply that isn't JSON, such as a login page sent with status 200, already rejects here,
    // before the schema is asked.
    const body = (await reply.json()) as { data?: unknown } | null;
    // A body of null or without `data` gives undefined, which none of the schemas accepts.
    const result = v.safeParse(replies[what], body?.data);
    if (!result.success) throw new InvalidBackendResponseError(`Invalid response to calendar.${what}`);
    return result.output as v.InferOutput<(typeof replies)[What]>;
  }

  return {
    async readStatus() {
      const { connected, email } = await read('status', await ask('status'));
      return { connected, email: email ?? undefined };
    },
    async readEvents(from, until) {
      // The times go out in UTC. An invalid date throws here, before anything is sent.
      const query = new URLSearchParams({ timeMin: from.toISOString(), timeMax: until.toISOString() });
      try {
        const page = await read('events', await ask('events', `?${query}`));
        return {
          ...page,
          events: page.events.flatMap(readEvent),
          preferences: page.preferences ?? undefined,
        };
      } catch (error) {
        // Only this status means that the permission is gone. Anything else, also a failed
        // connection or an ended session, must stay an error, or it would pass for a calendar that
        // was disconnected.
        if (error instanceof CalendarRequestError && error.status === 410) return null;
        throw error;
      }
    },
    async connect() {
      return (await read('connect', await ask('connect', '', { method: 'POST' }))).authUrl;
    },
    async disconnect() {
      await ask('disconnect', '', { method: 'POST' });
    },
    async savePreferences(changes) {
      // A null in `visibleCalendarIds` is sent, whereas an undefined field is left out by
      // `JSON.stringify` and so changes nothing.
      const request = { method: 'PATCH', body: JSON.stringify(changes) };
      return (await read('preferences', await ask('preferences', '', request))).preferences;
    },
  };
}

/** One that can't be read must not hide the others. */
function readEvent(value: unknown): CalendarEvent[] {
  const result = v.safeParse(event, value);
  // `Date.parse` gives NaN for a text like 'soon', which counts as false. So does 0, the first
  // moment of 1970.
  const isTimed =
    result.success && [result.output.start, result.output.end].every((time) => Date.parse(time));
  return isTimed ? [result.output] : [];
}
