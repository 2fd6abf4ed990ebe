export interface IntegrationFailure {
  success: false;
  error: string;
}

export type IntegrationAnswer<Answer extends object = object> =
  ({ success: true } & Answer) | IntegrationFailure;

/** How it went in the browser. "denied": the user said no there. */
export type IntegrationConnectResult =
  | { success: true; teamName?: string; workspaceName?: string; portalId?: string }
  | { success: false; reason: string };

export interface SlackConnectionStatus {
  connected: boolean;
  teamId: string | null;
  teamName: string;
}

export interface NotionStatus {
  connected: boolean;
  workspaceName?: string;
}

/** A page that others can be put under. */
export interface NotionTarget {
  id: string;
  /** May be empty. */
  title: string;
}

export interface HubSpotSettings {
  includeSummary: boolean;
  includeTranscript: boolean;
}

export interface HubSpotStatus {
  connected: boolean;
  settings?: Partial<HubSpotSettings>;
}

export interface HubSpotRecord {
  id: string;
  objectType: 'contact' | 'company' | 'deal';
  label: string;
  /** The mail address of a contact. */
  secondaryLabel?: string;
  /** In HubSpot. */
  url?: string;
}

export interface HubSpotRecords {
  contacts: HubSpotRecord[];
  companies: HubSpotRecord[];
  deals: HubSpotRecord[];
}

export interface HubSpotRecordSelection {
  contactIds: string[];
  companyIds: string[];
  dealIds: string[];
}

/** A meeting that was filed, or should have been. */
export interface HubSpotSync {
  id: string;
  noteId: string;
  status: 'done' | 'pending' | 'failed';
  createdAt: string;
}

/** The parts of a note that can go to Notion, in the order in which they stand there. */
export const NOTION_PARTS = [
  'summary',
  'meeting_notes',
  'transcript',
  'memo',
  'slides',
  'slideAnnotations',
] as const;
export type NotionPart = (typeof NOTION_PARTS)[number];

/** Headings in the page. In the last ones, and for speakers without a name, "{{number}}" is filled in. */
export interface NotionSectionLabels {
  summary: string;
  note: string;
  transcript: string;
  memo: string;
  slides: string;
  speaker: string;
  slideFile: string;
  slideMemo: string;
  slideComments: string;
}
