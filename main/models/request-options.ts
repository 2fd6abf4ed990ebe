import type { JSONObject } from '@ai-sdk/provider';
import type { ModelCatalogGroupId } from '#shared/models/model-catalog.ts';
import { supportsOrvoCloudV2Catalog } from './catalog/stored-catalog.ts';

/** What goes with a request to a model beside its text: what it is for, and how its failure is told. */

export type AiPurpose =
  | 'meeting_notes'
  | 'note_title'
  | 'speaker_summary'
  | 'transcript_summary'
  | 'transcript_summary_detailed'
  | 'slide_summary_detailed'
  | 'chat'
  | 'chat_session_title'
  | 'slack_summary'
  | 'translate'
  | 'automation_plan'
  | 'automation_write'
  | 'extract_from_slides'
  /** Of a window that names none. */
  | 'unregistered';

/** A spent allowance opens a dialog, leaves a notice at its note, or is the caller's own affair. */
export type QuotaHandling = 'dialog' | 'notice' | 'silent';

export interface OrvoRequestContext {
  noteId?: string | undefined;
  purpose?: AiPurpose | undefined;
  /** The user's setting for higher quality. */
  maxMode?: boolean | undefined;
  /** Lets the model search the web. */
  webSearch?: boolean | undefined;
  quotaHandling?: QuotaHandling | undefined;
  /** Marks a call whose options depend on what the cloud's catalogue offers. */
  v2Group?: ModelCatalogGroupId | undefined;
  v2OnlyPurpose?: boolean | undefined;
  v2OnlyMaxMode?: boolean | undefined;
}

/** To be spread into a call of a model. */
export function getOrvoRequestOptions(context: OrvoRequestContext): {
  providerOptions?: Record<string, JSONObject>;
} {
  const { noteId, webSearch, quotaHandling, v2Group } = context;
  const isV2 = !v2Group || supportsOrvoCloudV2Catalog();
  const purpose = context.v2OnlyPurpose && !isV2 ? undefined : context.purpose;
  const maxMode = context.v2OnlyMaxMode && !isV2 ? undefined : context.maxMode;
  const metadata = {
    ...(purpose && { purpose }),
    ...(noteId && { noteId }),
    ...(maxMode !== undefined && { maxMode }),
    ...(webSearch && { webSearch }),
  };
  const providerOptions = {
    ...(Object.keys(metadata).length > 0 && { orvo: { metadata } }),
    ...(quotaHandling && { orvoClient: { quotaHandling } }),
  };
  return Object.keys(providerOptions).length > 0 ? { providerOptions } : {};
}
