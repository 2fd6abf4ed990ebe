import * as v from 'valibot';
import type {
  IntegrationAnswer,
  IntegrationConnectResult,
  NotionPart,
  NotionSectionLabels,
  NotionStatus,
  NotionTarget,
} from '#shared/sharing/integrations.ts';
import { accountDomain, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());
const search = named('search', v.object({ query: v.optional(v.string()), pageSize: v.optional(v.number()) }));
const label = v.optional(v.string());
const part = v.optional(v.boolean());
const options = named(
  'options',
  v.object({
    parentPageId: v.string(),
    useTabs: v.optional(v.boolean()),
    sectionLabels: v.optional(
      v.object({
        summary: label,
        note: label,
        transcript: label,
        memo: label,
        slides: label,
        speaker: label,
        slideFile: label,
        slideMemo: label,
        slideComments: label,
      } satisfies Record<keyof NotionSectionLabels, unknown>),
    ),
    selectedComponents: v.optional(
      v.object({
        summary: part,
        meeting_notes: part,
        transcript: part,
        memo: part,
        slides: part,
        slideAnnotations: part,
      } satisfies Record<NotionPart, unknown>),
    ),
  }),
);

/** Failures are answers: "not_authenticated", "not_connected", "network_error", and those that an operation names. */
export const notion = accountDomain<NotionEvents>().operations({
  /** Disconnected, too, while nobody can say. */
  getStatus: operation([]).answers<NotionStatus>(),
  /** Sends the user's browser to where Notion is connected. How it went there is told as an event. */
  connect: operation([]).answers<IntegrationAnswer>({ insideOnly: true }),
  disconnect: operation([]).answers<NotionStatus>({ insideOnly: true }),
  /** Pages that a note can be put under. */
  searchTargets: operation([search]).answers<{
    success: boolean;
    targets: NotionTarget[];
    error?: string;
  }>(),
  /** As a new page. Also "note_not_found", "no_content", "invalid_request", "rate_limited". */
  exportNote: operation([noteId, options]).answers<IntegrationAnswer<{ id?: string; url?: string }>>(),
});

export interface NotionEvents {
  connectResult: IntegrationConnectResult;
}
