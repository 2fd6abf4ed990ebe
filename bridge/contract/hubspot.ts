import * as v from 'valibot';
import type {
  HubSpotRecords,
  HubSpotStatus,
  HubSpotSync,
  IntegrationAnswer,
  IntegrationConnectResult,
} from '#shared/sharing/integrations.ts';
import { accountDomain, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());
const texts = v.array(v.string());
const search = named('search', v.object({ emails: texts, query: v.optional(v.string()) }));
const settings = named('settings', v.object({ includeSummary: v.boolean(), includeTranscript: v.boolean() }));
const options = named(
  'options',
  v.object({
    participantEmails: texts,
    recordSelection: v.object({ contactIds: texts, companyIds: texts, dealIds: texts }),
    decisions: texts,
    actionItems: v.array(v.object({ title: v.string(), dueAt: v.optional(v.string()) })),
    includeSummary: v.optional(v.boolean()),
    includeTranscript: v.optional(v.boolean()),
  }),
);

/** Failures of those that answer `success` are answers: "not_authenticated", "not_connected", "rate_limited", "network_error". */
export const hubspot = accountDomain<HubSpotEvents>().operations({
  /** Fails when the cloud can't say. */
  getStatus: operation([]).answers<HubSpotStatus>(),
  /** Sends the user's browser to where HubSpot is connected. How it went there is told as an event. */
  connect: operation([]).answers<IntegrationAnswer>({ insideOnly: true }),
  disconnect: operation([]).answers<HubSpotStatus>({ insideOnly: true }),
  search: operation([search]).answers<HubSpotRecords & { success: boolean; error?: string }>(),
  /** Files the note as a meeting, one for each call. Also "note_not_found". */
  syncNote: operation([noteId, options]).answers<IntegrationAnswer<Partial<HubSpotSync>>>(),
  /** The latest meetings of all notes, 50 unless told otherwise. */
  getHistory: operation([v.optional(named('limit', v.number()))]).answers<{
    success: boolean;
    syncs: HubSpotSync[];
    error?: string;
  }>(),
  retry: operation([named('syncId', v.string())]).answers<IntegrationAnswer<Partial<HubSpotSync>>>(),
  /** What the next meeting begins with. Fails when the cloud didn't keep it. */
  updateSettings: operation([settings]).answers<HubSpotStatus>(),
});

export interface HubSpotEvents {
  connectResult: IntegrationConnectResult;
}
