/** What the cloud's editors publish for users: release notes, incidents, notices. Windows read the fields they show. */
export type Announcement = Record<string, unknown>;

export type AnnouncementList =
  | { ok: true; docs: Announcement[]; [paging: string]: unknown }
  | { ok: false; reason: 'network_unavailable' };

export interface NotificationsOperations {
  fetch(language: string, platform: string, page?: number, limit?: number): Promise<AnnouncementList>;
  fetchDetail(id: string, language: string): Promise<Announcement | null>;
}

export interface NotificationsEvents {
  published: Announcement;
  /** The connection was made anew: something may have been published meanwhile. */
  reconnected: undefined;
}
