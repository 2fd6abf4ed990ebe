/*
 * Turns a tool call into the few texts that the chat shows of it. describeToolCall joins two
 * independent halves: describeCall reads name and input for the service and the label, and
 * describeOutcome reads the state for the status and the reply. Calls of APIs and programs name
 * their service in the input; for other tools it is taken from the name. Input and output are of
 * unknown shape, so each field is checked before use.
 */
import { isMcpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';
import {
  RENDERER_TRUNCATED_TOOL_ERROR_TEXT,
  RENDERER_TRUNCATED_TOOL_OUTPUT,
} from '#shared/chat/cut-tool-output.ts';
import { readableToolError } from '#shared/chat/failed-calls.ts';
import { type ChatToolPart, getToolPartName } from '#shared/chat/message.ts';
import { findCatalogApiService } from '#shared/chat/tools/api-catalog.ts';
import { findCliTool } from '#shared/chat/tools/built-in-programs.ts';
import { MCP_MARKETPLACE_SEARCH_TOOL_NAME } from '#shared/mcp/marketplace-search.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME } from '#shared/plugins/marketplace.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** What the user is told of a call of a tool. */
export interface ToolCallTexts {
  /** The service that it went to. */
  source: string;
  /** For its mark: "orvo", "cli" for a program that Orvo doesn't know, or the service's name in lower case. */
  service: string;
  /**
   * The action and, if the input names one, its target, as in "Search notes: exam room".
   */
  label: string;
  /**
   * A denied call counts as failed, and one that waits for approval as running.
   */
  status: 'running' | 'done' | 'failed';
  /**
   * While the call runs this is its input as JSON, afterwards its result or error.
   */
  reply?: string;
}

/**
 * A full name, server included: the label is looked up by all of it, while the source still comes
 * from the part before "__".
 */
export const SLACK_CHANNELS_TOOL_NAME = 'Slack__list_channels_orvo';
export const SLACK_SHARE_TOOL_NAME = 'Slack__share_note_orvo';
const TOOL_SEARCH_PREFIX = 'orvo_tool_search_';

/** Orvo's own tools, as texts of the chat. */
const LABELS: Readonly<Record<string, string>> = {
  searchNotes: 'chatToolSearchNotes',
  searchNotesFiltered: 'chatToolSearchNotes',
  listNoteTree: 'chatToolListNotes',
  readNote: 'chatToolReadNote',
  [`${TOOL_SEARCH_PREFIX}bm25`]: 'chatToolFindTools',
  [`${TOOL_SEARCH_PREFIX}regex`]: 'chatToolFindTools',
  toolSearch: 'chatToolFindTools',
  [MCP_MARKETPLACE_SEARCH_TOOL_NAME]: 'chatToolFindConnections',
  [PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME]: 'chatToolFindPlugins',
  composeGmail: 'chatToolComposeGmail',
  composeCalendarEvent: 'chatToolComposeCalendarEvent',
  [SLACK_CHANNELS_TOOL_NAME]: 'chatToolSlackListChannels',
  [SLACK_SHARE_TOOL_NAME]: 'chatToolSlackShareNote',
};

/** "Notion__search_pages_1a2b3c4d": the server, its tool, and what tells servers of one name apart. */
const NAMESPACED = /^(.+?)__(.+)/;
/**
 * Cuts any ending of this form, so a tool whose own name ends in an underscore and eight such
 * digits loses them too.
 */
const HASH = /_[0-9a-f]{8}$/;

/** "search_pages", "searchPages" → "Search Pages". */
export function formatDynamicToolName(toolName: string): string {
  // The hash goes first, because its underscore is lost once the name is split. A run of capitals
  // stays whole: "getURLPath" becomes "Get URLPath".
  const words = toolName
    .replace(HASH, '')
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .split(/[_\s]+/)
    .filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ') || toolName;
}

/** `t` reads the chat's texts. */
export function describeToolCall(part: ChatToolPart, t: TextLookup): ToolCallTexts {
  const name = getToolPartName(part);
  // The input may be missing while it is still being written; an empty object lets the lookups
  // below find nothing instead of throwing.
  const input = isPlainObject(part.input) ? part.input : {};
  return { ...describeCall(part, name, input, t), ...describeOutcome(part, t) };
}

function describeCall(
  part: ChatToolPart,
  name: string,
  input: Record<string, unknown>,
  t: TextLookup,
): Pick<ToolCallTexts, 'source' | 'service' | 'label'> {
  if (name === 'callApi' && typeof input.service === 'string') {
    const known = findCatalogApiService(input.service.trim().toLowerCase());
    const described = isPlainObject(input.newService) ? input.newService.name : undefined;
    // The catalog's spelling wins, then the name given for a new service, then the word as the
    // model wrote it.
    const server = known?.name ?? (typeof described === 'string' ? described : input.service);
    return { ...serverOf(server), label: textOf(input.summary) ?? formatDynamicToolName(name) };
  }
  if (name === 'runCli' && typeof input.program === 'string') {
    const known = findCliTool(input.program);
    // A program that isn't known keeps its own name as the source, but shares the mark "cli".
    const place = known ? serverOf(known.name) : { source: input.program, service: 'cli' };
    return { ...place, label: textOf(input.summary) ?? formatDynamicToolName(name) };
  }
  // Without "__" there is no match: `server` stays undefined and `ownName` falls back on the whole
  // name. "a__b__c" gives "a" and "b__c", as the first group is lazy.
  const [, server, ownName = name] = NAMESPACED.exec(name) ?? [];
  const title = part.type === 'dynamic-tool' ? part.title : undefined;
  // `hasOwn` keeps a tool called "constructor" from finding what every object inherits.
  const known = Object.hasOwn(LABELS, name) ? LABELS[name] : undefined;
  // An empty title counts as none. The lookup uses the full name, the formatting only the tool's
  // own part.
  const action = title || (known ? t(known) : formatDynamicToolName(ownName));
  const target = name.startsWith(TOOL_SEARCH_PREFIX) ? undefined : targetOf(input);
  return {
    ...(server ? serverOf(server) : { source: 'Orvo', service: 'orvo' }),
    label: target ? `${action}: ${target}` : action,
  };
}

/**
 * "Team_Docs" gives the source "Team Docs" and the service "team_docs"; only the source has its
 * underscores replaced.
 */
function serverOf(server: string): Pick<ToolCallTexts, 'source' | 'service'> {
  const service = server.toLowerCase();
  const source = isMcpService(service) ? PROGRAM_MCP_SERVICES[service].name : server.replaceAll('_', ' ');
  return { source, service };
}

const textOf = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' ? value.trim() : undefined;

/** Fields that say best what a call is about. */
const TARGET_FIELDS = ['query', 'title', 'subject', 'name', 'q', 'url', 'path'];
const LONGEST_TARGET = 80;

function targetOf(input: Record<string, unknown>): string | undefined {
  // The order of the fields decides, not that of the input: with both a path and a title, the
  // title is taken.
  const text = TARGET_FIELDS.map((field) => textOf(input[field])).find(Boolean);
  const line = text?.replace(/\s+/g, ' ');
  // 80 characters are kept whole; of 81 the first 80 remain, with the ellipsis after them.
  return line && line.length > LONGEST_TARGET ? `${line.slice(0, LONGEST_TARGET)}…` : line;
}

function describeOutcome(part: ChatToolPart, t: TextLookup): Pick<ToolCallTexts, 'status' | 'reply'> {
  if (part.state === 'output-available') {
    return { status: 'done', reply: isCut(part.output) ? t('toolOutputTooLarge') : replyText(part.output) };
  }
  if (part.state === 'output-denied') return { status: 'failed', reply: t('toolDenied') };
  if (part.state === 'output-error') {
    const { errorText } = part;
    // This text is a marker for a cut error, so it is compared and replaced, not shown.
    if (errorText === RENDERER_TRUNCATED_TOOL_ERROR_TEXT)
      return { status: 'failed', reply: t('toolOutputTooLarge') };
    return { status: 'failed', ...(errorText && { reply: readableToolError(errorText) }) };
  }
  // Every state not handled above ends here, also those in which the input is incomplete or
  // approval is awaited.
  return { status: 'running', ...(part.input !== undefined && { reply: toJson(part.input) }) };
}

const isCut = (output: unknown) =>
  isPlainObject(output) && output.__orvoRendererState === RENDERER_TRUNCATED_TOOL_OUTPUT.__orvoRendererState;

/** The texts of an answer in the form of MCP, else all of it. */
export function replyText(output: unknown): string {
  if (typeof output === 'string') return output;
  const content = isPlainObject(output) && Array.isArray(output.content) ? output.content : [];
  // `textOf` only tests for blank pieces; the text itself is kept untrimmed. If no piece has text,
  // the whole output is shown as JSON.
  const texts = content.flatMap((piece) => (isPlainObject(piece) && textOf(piece.text) ? [piece.text] : []));
  return texts.length > 0 ? texts.join('\n') : toJson(output);
}

function toJson(value: unknown): string {
  try {
    // `stringify` returns undefined for undefined and throws on cycles and BigInt; each gives an
    // empty string, so that drawing the chat never fails over it.
    return JSON.stringify(value, null, 2) ?? '';
  } catch {
    return '';
  }
}
