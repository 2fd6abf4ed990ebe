import * as v from 'valibot';
import { named, operation, programDomain } from './operation.ts';

/** What the cloud's editors publish for users: release notes, incidents, notices. Windows read the fields they show. */
export type Announcement = Record<string, unknown>;

export type AnnouncementList =
  | { ok: true; docs: Announcement[]; [paging: string]: unknown }
  | { ok: false; reason: 'network_unavailable' };

const language = named('language', v.string());
const platform = named('platform', v.string());
const page = named('page', v.number());
const limit = named('limit', v.number());

export const notifications = programDomain<NotificationsEvents>().operations({
  fetch: operation([language, platform, v.optional(page), v.optional(limit)]).answers<AnnouncementList>(),
  fetchDetail: operation([v.string(), language]).answers<Announcement | null>(),
  /** Comes to nothing while the user looks at Orvo. A click brings the window back, and tells it the id. */
  show: operation([v.object({ id: v.string(), title: v.string(), body: v.string() })]).answers<void>({
    windowOnly: true,
    insideOnly: true,
  }),
});

export interface NotificationsEvents {
  published: Announcement;
  /** The connection was made anew: something may have been published meanwhile. */
  reconnected: undefined;
  /** The user has clicked on what the window let the system show. */
  chosen: { id: string };
}
