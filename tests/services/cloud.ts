import type { ServiceSettings } from '#main/foundation/settings/services.ts';
import { ORVO_API_HEADER } from '#main/telemetry/failure-reports.ts';
import { addAccountRoutes, type CloudAccounts } from './accounts.ts';
import { type AnalyticsRoutes, addAnalyticsRoutes } from './analytics.ts';
import { type Announcements, addAnnouncementRoutes } from './announcements.ts';
import { addCalendarRoutes, type CloudCalendar } from './calendar.ts';
import { addHubSpotRoutes, type CloudHubSpot } from './hubspot.ts';
import { addModelRoutes, type CloudModels } from './language-models.ts';
import { addMcpRoutes, type CloudMcp } from './mcp-marketplace.ts';
import { addMediaSiteRoutes, type MediaSites } from './media-sites.ts';
import { addNotionRoutes, type CloudNotion } from './notion.ts';
import { type ObjectStore, type ObjectStoreOptions, startObjectStore } from './object-store.ts';
import { addPluginRoutes, type CloudPlugins } from './plugins.ts';
import { type ServiceServer, startServiceServer } from './server.ts';
import { addShareRoutes, type CloudShares } from './shares.ts';
import { addSlackRoutes, type CloudSlack } from './slack.ts';
import { addStudyRoutes, type CloudStudy } from './study.ts';
import { addSupportRoutes, type ReceivedLogs } from './support.ts';
import { addSyncRoutes, type CloudSync } from './sync.ts';
import { addTelemetryRoutes, type Telemetry } from './telemetry.ts';
import { addTranscriptionRoutes, type CloudTranscription } from './transcription.ts';
import { addWorkspaceRoutes, type CloudWorkspaces } from './workspaces.ts';

/**
 * The Tolva cloud, as far as Orvo speaks to it, and the outside services that hear of events and errors. Each group
 * of routes has a file of its own beside this one; a new group gets its line here.
 */
export interface Cloud extends ServiceServer {
  /** Settings that lead a program to this cloud: `storage-services.json` in its user data. */
  readonly settings: Partial<ServiceSettings>;
  /** Who is signed in, and the mails with their codes. Routes for signed-in users begin with `accounts.asUser`. */
  readonly accounts: CloudAccounts;
  readonly analytics: AnalyticsRoutes;
  readonly announcements: Announcements;
  /** Servers for chats and automations. */
  readonly mcp: CloudMcp;
  /** The catalogue of plugins, and those that are sent in. */
  readonly plugins: CloudPlugins;
  /** The meetings of everybody who has connected a calendar. */
  readonly calendar: CloudCalendar;
  /** The sites that notes are made from, and yt-dlp. */
  readonly mediaSites: MediaSites;
  /** Acts as every language model of the cloud: `cloud.models.answer = ({ prompt }) => …`. */
  readonly models: CloudModels;
  /** Holds the files of accounts, and whatever else the cloud has in files. */
  readonly objects: ObjectStore;
  /** Shows notes and folders to whoever has their links. */
  readonly shares: CloudShares;
  /** Contacts, companies and deals, and the meetings that were filed with them. */
  readonly hubspot: CloudHubSpot;
  /** Pages. */
  readonly notion: CloudNotion;
  /** A workspace with channels, people and messages. */
  readonly slack: CloudSlack;
  /** Makes quizzes of what notes say. */
  readonly study: CloudStudy;
  readonly supportLogs: readonly ReceivedLogs[];
  /** The notes that accounts have in the cloud, and what streams them to the devices. */
  readonly sync: CloudSync;
  readonly telemetry: Telemetry;
  readonly transcription: CloudTranscription;
  /** Who works together, and the feed that tells of it. */
  readonly workspaces: CloudWorkspaces;
}

export async function startCloud(port?: number, files?: ObjectStoreOptions): Promise<Cloud> {
  const server = await startServiceServer({ '/api/*': { [ORVO_API_HEADER]: '1' } }, port);
  const objects = await startObjectStore(files);
  const accounts = addAccountRoutes(server);
  const sync = addSyncRoutes(server, accounts, objects);
  return {
    ...server,
    settings: {
      apiUrl: server.url,
      cloudIdentityUrl: server.url,
      aiUrl: `${server.url}/ai`,
      llmApiUrl: server.url,
      chatGptTranscriptionUrl: `${server.url}/chatgpt/transcribe`,
      announcementsUrl: `${server.url}/content/announcements`,
      announcementsSocketUrl: `ws://127.0.0.1:${server.port}/content/live`,
      downloadPageUrl: `${server.url}/download`,
      youtubeUrl: `${server.url}/youtube`,
      instagramUrl: `${server.url}/instagram`,
      ytDlpReleasesUrl: `${server.url}/yt-dlp/releases`,
      posthogUrl: `${server.url}/posthog`,
      sentryUrl: `${server.url}/7`,
      webAnalyticsUrl: `${server.url}/web/collect`,
      webAnalyticsId: 'G-TEST',
      webAnalyticsSecret: 'web-secret',
    },
    accounts,
    analytics: addAnalyticsRoutes(server),
    announcements: addAnnouncementRoutes(server),
    mcp: addMcpRoutes(server, accounts),
    plugins: addPluginRoutes(server, accounts),
    calendar: addCalendarRoutes(server, accounts),
    mediaSites: addMediaSiteRoutes(server),
    models: addModelRoutes(server, accounts),
    objects,
    shares: addShareRoutes(server, accounts, objects),
    hubspot: addHubSpotRoutes(server, accounts),
    notion: addNotionRoutes(server, accounts),
    slack: addSlackRoutes(server, accounts),
    study: addStudyRoutes(server, accounts),
    supportLogs: addSupportRoutes(server),
    sync,
    telemetry: addTelemetryRoutes(server),
    transcription: addTranscriptionRoutes(server, accounts),
    workspaces: addWorkspaceRoutes(server, accounts, sync.teams),
    async stop() {
      await Promise.all([server.stop(), objects.stop()]);
    },
  };
}

/** For `disturb`: the app API itself refuses. */
export function apiRefusal(status: number, body: { error?: string; code?: string } = {}): () => Response {
  return () => Response.json(body, { status, headers: { [ORVO_API_HEADER]: '1' } });
}

/** For `disturb`: something between here and the cloud answers in its place, as the login page of a hotel does. */
export function hotelLoginPage(status = 200): () => Response {
  const headers = { 'content-type': 'text/html', server: 'hotel' };
  return () => new Response('<!doctype html><title>Welcome! Your room number?</title>', { status, headers });
}
