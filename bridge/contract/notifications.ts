import * as v from 'valibot';
import { operation, programDomain } from './operation.ts';

/** What the cloud's editors publish for users: release notes, incidents, notices. Windows read the fields they show. */
export type Announcement = Record<string, unknown>;

export type AnnouncementList =
  | { ok: true; docs: Announcement[]; [paging: string]: unknown }
  | { ok: false; reason: 'network_unavailable' };

const language = v.string();
const platform = v.string();
const page = v.number();
const limit = v.number();

export const notifications = programDomain<NotificationsEvents>().operations({
  fetch: operation([language, platform, v.optional(page), v.optional(limit)]).answers<AnnouncementList>(),
  fetchDetail: operation([v.string(), language]).answers<Announcement | null>(),
});

export interface NotificationsEvents {
  published: Announcement;
  /** The connection was made anew: something may have been published meanwhile. */
  reconnected: undefined;
}
