/*
 * Turns events from the core and from the windows into text and appends them to a log per note; a
 * second log per note gets the collected lines of an AI run. Both event loggers build a
 * `LogEntry`, whose text is put together only after `append` has accepted the switch and the id.
 * The module remembers the last content per source, note and instance; an entry with a document is
 * compared with it and then takes its place. Hence the diffs depend on the order of the calls.
 */
import { appendFileSync, mkdirSync } from 'node:fs';
import path from 'node:path';
import type { MeetingNotesDebugPayload } from '#bridge/contract/meeting-notes.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import { shorten } from '#shared/rich-text/plain-text.ts';
import { lettersOf, type RichTextElement, type RichTextValue } from '#shared/rich-text/value.ts';

/**
 * Logs of how a note's document came to be what it is, for those who look for a fault in it: what every window and the
 * core did to it, and what each run of the AI read and wrote. They hold the whole note in clear, so they are written only
 * when this variable asks for it.
 */
const SWITCH = 'ORVO_MEETING_NOTES_LOG';

/** Note ids become file names. */
const PLAIN_ID = /^[A-Za-z0-9_-]+$/;

type Snapshot = NonNullable<MeetingNotesDebugPayload['doc']>;
type Details = Record<string, unknown>;

/**
 * `doc`, `selection`, `operations` and `editor` add their lines independently of each other; one
 * that is absent leaves no line behind.
 */
interface LogEntry {
  source: 'main' | 'renderer';
  event: string;
  noteId: string;
  details: Details;
  doc?: Snapshot | undefined;
  selection?: MeetingNotesDebugPayload['selection'];
  operations?: MeetingNotesDebugPayload['operations'];
  /** The text in the core's editor. */
  editor?: RichTextValue | undefined;
}

export function isMeetingNotesLogOn(): boolean {
  return Boolean(process.env[SWITCH]);
}

/** `doc` and `editor` are asked only while the log is on. */
export function logMeetingNotesMainCollabEvent(entry: {
  event: string;
  noteId: string;
  details: Details;
  doc: () => Snapshot;
  editor?: () => RichTextValue;
}): void {
  if (!isMeetingNotesLogOn()) return;
  const { event, noteId, details, doc, editor } = entry;
  writeLogEntry({ source: 'main', event, noteId, details, doc: doc(), editor: editor?.() });
}

export function logMeetingNotesRendererCollabEvent(noteId: string, payload: MeetingNotesDebugPayload): void {
  if (!isMeetingNotesLogOn()) return;
  const { event, doc, selection, operations, details, ...named } = payload;
  const { instanceId, origin, updateBytes, incomingRevision, sendToMain } = named;
  // `details` comes last and wins over a picked field of the same name. Fields of the payload that
  // aren't picked out above don't reach the log.
  const all = { instanceId, origin, updateBytes, incomingRevision, sendToMain, ...details };
  writeLogEntry({ source: 'renderer', event, noteId, details: all, doc, selection, operations });
}

export function writeLogEntry(entry: LogEntry): void {
  append(`meeting-notes-collab-${entry.noteId}.log`, entry.noteId, () => `${entryLines(entry).join('\n')}\n`);
}

/** Collects what one run of the AI did; the log gets it in one piece. */
export class CycleLogBuffer {
  #lines: string[] = [];

  line(text = ''): void {
    // With the switch off the text is dropped at once instead of waiting for `flush`. A switch
    // turned on in the middle of a run therefore gives a log of the later lines alone.
    if (isMeetingNotesLogOn()) this.#lines.push(text);
  }

  block(label: string, body: string): void {
    for (const text of [`── ${label} ──`, body, '']) this.line(text);
  }

  flush(noteId: string): void {
    const lines = this.#lines;
    // Emptied before the write: lines that `append` refuses or fails to write are gone, and don't
    // turn up in the log of the next run.
    this.#lines = [];
    if (lines.length > 0) append(`meeting-notes-${noteId}.log`, noteId, () => `${lines.join('\n')}\n`);
  }
}

/**
 * Paths that the console has already shown in this process, each after its first successful write.
 */
const announced = new Set<string>();

/** A log that can't be written stops nothing. */
function append(name: string, noteId: string, text: () => string): void {
  // The switch is asked again because `flush` comes here without asking. The id is tested, not the
  // finished name, as it is the part that could hold slashes or dots: `../../note` ends here.
  if (!isMeetingNotesLogOn() || !PLAIN_ID.test(noteId)) return;
  try {
    const folder = path.join(getDatabasePaths().storageDir, 'logs');
    const file = path.join(folder, name);
    mkdirSync(folder, { recursive: true });
    // Written synchronously, so that entries stand in the order of the calls. The mode, which lets
    // the owner alone read and write, takes effect when the file is created and doesn't change an
    // existing one.
    appendFileSync(file, text(), { mode: 0o600 });
    if (!announced.has(file)) console.log(`[MeetingNotes] Log: ${file}`);
    announced.add(file);
  } catch {}
}

/** Events after which even a long document is written out in full. */
const FULL_CONTENT_EVENTS = new Set([
  'session_initialized',
  'renderer_connected',
  'renderer_update_received',
  'doc_update',
  'collab_connected',
  'collab_update_received',
  'collab_doc_update',
]);
/**
 * The `collab_` events aren't needed here: an entry that comes from a window is built without an
 * editor.
 */
const FULL_EDITOR_EVENTS = new Set([
  'session_initialized',
  'renderer_connected',
  'renderer_update_received',
  'doc_update',
]);
/**
 * A text of exactly this length is still written out in full, whatever the event.
 */
const SHORT_CONTENT = 400;

function entryLines(entry: LogEntry): string[] {
  const { source, event, noteId, details, doc, selection, operations, editor } = entry;
  const lines = [`[${new Date().toISOString()}] source=${source} event=${event} note=${noteId}`];
  const set = Object.entries(details).filter(([, value]) => value !== undefined);
  if (set.length > 0) lines.push(set.map(([name, value]) => `${name}=${plain(value)}`).join(' '));
  if (doc) {
    const { stateVectorBytes, rootLength, clientIds, preview, content } = doc;
    // The key of the diff includes the instance, so each window is compared with its own last
    // content and not with that of another. Entries without an `instanceId` share one history per
    // source and note.
    lines.push(
      `doc stateVectorBytes=${stateVectorBytes} rootLength=${rootLength} clientIds=[${clientIds.join(', ')}]`,
      `docPreview ${JSON.stringify(preview)}`,
      `docDiff ${summarizeDocDiff(`${source}:${noteId}:${details.instanceId ?? ''}`, content)}`,
    );
    const isDue = content.length <= SHORT_CONTENT || FULL_CONTENT_EVENTS.has(event);
    if (isDue) lines.push('docContent:', content);
  }
  if (selection) lines.push(formatSelectionDebug(selection));
  if (operations) {
    const { changeKind, summaries } = operations;
    lines.push(`operations changeKind=${changeKind} count=${summaries.length}`);
    lines.push(...summaries.map((summary) => `  - ${summary}`));
  }
  if (editor) {
    lines.push('editor:', formatCompactEditorState(editor));
    if (FULL_EDITOR_EVENTS.has(event)) lines.push('editorFull:', formatFullEditorState(editor));
  }
  return lines;
}

/**
 * Quotes show where a string ends, and a line break in it stays escaped, which keeps it on the
 * line of the details.
 */
const plain = (value: unknown) => (typeof value === 'string' ? JSON.stringify(value) : String(value));

function formatSelectionDebug(selection: NonNullable<LogEntry['selection']>): string {
  const { collapsed, anchor, focus, ...texts } = selection;
  const parts = [`selection collapsed=${collapsed}`, `anchor=${anchor}`, `focus=${focus}`];
  for (const name of [
    'activeBlockId',
    'activeBlockType',
    'selectedText',
    'anchorBefore',
    'anchorAfter',
    'activeBlockText',
  ] as const) {
    // An empty string is written as `""`, which keeps it apart from a text that wasn't sent.
    if (texts[name] !== undefined) parts.push(`${name}=${JSON.stringify(texts[name])}`);
  }
  return parts.join(' ');
}

const lastContents = new Map<string, string>();

export function summarizeDocDiff(key: string, next: string): string {
  const last = lastContents.get(key);
  // Replaced before any comparison returns, so the next call is measured against this text and not
  // against the first one.
  lastContents.set(key, next);
  if (last === undefined) return 'initial-snapshot';
  if (last === next) return 'unchanged';
  const shorter = Math.min(last.length, next.length);
  let start = 0;
  while (start < shorter && last[start] === next[start]) start++;
  let end = 0;
  // The common end may not reach back into the common start. From `aa` to `aaa` the start is 2 and
  // leaves nothing for the end, so one `a` counts as added at 2. Without the bound the end would
  // be 2 as well, and the added letter would vanish from the slice.
  while (end < shorter - start && last.at(-1 - end) === next.at(-1 - end)) end++;
  const middle = (text: string) => JSON.stringify(shorten(text.slice(start, text.length - end), 140));
  return `changedAt=${start} removed=${middle(last)} added=${middle(next)}`;
}

const COMPACT_BLOCKS = 8;

export function formatCompactEditorState(blocks: RichTextValue): string {
  const text = (block: RichTextElement) => shorten(lettersOf(block).replaceAll(/\s+/g, ' ').trim(), 120);
  const lines = formatBlocks(blocks.slice(0, COMPACT_BLOCKS), text);
  const more = blocks.length - COMPACT_BLOCKS;
  return more > 0 ? `${lines}\n  … (+${more} more nodes)` : lines;
}

export function formatFullEditorState(blocks: RichTextValue): string {
  return formatBlocks(blocks, lettersOf);
}

/** For the log of a run of the AI. */
export function formatEditorState(blocks: RichTextValue): string {
  return formatBlocks(blocks, lettersOf, true);
}

function formatBlocks(
  blocks: RichTextValue,
  text: (block: RichTextElement) => string,
  withChecked = false,
): string {
  const lines = blocks.map((block, index) => {
    const { type, id, indent, listStyleType, checked } = block;
    const properties = [
      `id=${id ?? '<no-id>'}`,
      ...(indent === undefined ? [] : [`indent=${indent}`]),
      ...(listStyleType === undefined ? [] : [`listStyleType=${listStyleType}`]),
      ...(withChecked && checked !== undefined ? [`checked=${checked}`] : []),
      `text=${JSON.stringify(text(block))}`,
    ];
    return `  [${index}] <${type ?? 'unknown'}> ${properties.join(' ')}`;
  });
  // Each block gives a line that isn't empty, so the joined text is empty only for a document
  // without blocks.
  return lines.join('\n') || '  (empty document)';
}
