/*
 * Collects what a program can refer to in a note: its texts, its date, folder and channel, and the
 * current day. programBase puts these together from a note that the caller has read already, and
 * loads texts and facts side by side. Whatever a note lacks becomes an empty text or is left out,
 * so a missing summary or folder doesn't stop a program.
 */
import { loadRichTextMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { getInFlightAutoTitles } from '#main/note-ai/titles/auto-title.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { ProgramScope } from '#shared/automations/references.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { tryParseStoredRichText } from '#shared/rich-text/stored.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { getOriginalText } from '#shared/transcript/text.ts';
import { TITLE_WAIT_MS } from '../constants.ts';
import { orHalted } from '../program/halting.ts';
import { userLanguage } from './user-language.ts';

/** What programs know of a note. */

export async function noteTexts(noteId: string): Promise<{ summary: string; transcript: string }> {
  const { noteComponents } = DatabaseService.getInstance();
  const summaries = await noteComponents.getNoteComponentsByType(noteId, 'summary');
  const stored = findDisplayComponentByType(summaries, 'summary')?.content_text ?? '';
  // Entries without text are dropped, so they leave no blank lines in the transcript.
  const lines = (await getExistingEntries(noteId)).map(getOriginalText).filter(Boolean);
  return { summary: await asMarkdown(stored), transcript: lines.join('\n') };
}

async function asMarkdown(stored: string): Promise<string> {
  // Text that doesn't parse as stored rich text is taken as it is, and the converter is loaded
  // only when there is something to convert.
  const value = tryParseStoredRichText(stored);
  const markdown = value ? (await loadRichTextMarkdown()).richTextValueToMarkdown(value) : stored;
  // An empty line is written with it.
  return markdown.replaceAll('\u200B', '').trim();
}

export type Day = NonNullable<ProgramScope['now']>;

/**
 * The label follows the user's language: a Tuesday, 5 March, reads 'Tue, March 5' in English.
 */
export function dayOf(at: Date): Day {
  const names = { month: 'long', day: 'numeric', weekday: 'short' } as const;
  return {
    date: getLocalDateString(at),
    dateLabel: new Intl.DateTimeFormat(userLanguage(), names).format(at),
  };
}

type Facts = Partial<Record<'date' | 'dateLabel' | 'folder' | 'channel', string>>;

/** Only those that the note has. */
export async function noteFacts({ lecture_date, folder_id, channel_id }: LectureNote): Promise<Facts> {
  const { folders, teamspaces } = DatabaseService.getInstance();
  // Only the leading year, month and day count, and a time after them is ignored. Without a match
  // all three are undefined, and the date is left out below.
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(String(lecture_date ?? '')) ?? [];
  // A lookup that fails counts as no folder, and likewise for the channel below. These facts are
  // extras that shouldn't end a run.
  const path = folder_id ? await folders.getFolderPath(folder_id).catch(() => []) : [];
  const folder = path.map(({ name }) => name).join(' / ');
  const space = channel_id ? await teamspaces.getTeamspaceById(channel_id).catch(() => null) : null;
  return {
    ...(day && dayOf(new Date(Number(year), Number(month) - 1, Number(day)))),
    ...(folder && { folder }),
    ...(space?.name && { channel: space.name }),
  };
}

export const readNote = (noteId: string): Promise<LectureNote | null> =>
  DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);

/** A note that was just recorded is being named while its automations begin. */
export async function awaitTitle(noteId: string, signal: AbortSignal): Promise<void> {
  // Returns nothing of the title, so a caller has to read the note after this to see the new name.
  // The wait ends with the title, the signal or the time limit, whichever comes first.
  const title = getInFlightAutoTitles().get(noteId);
  if (!title) return;
  const named = orHalted(signal, () => title);
  await settleWithTimeout(named, TITLE_WAIT_MS);
}

/** What a program's references to its note and the day stand for. */
export async function programBase(note: LectureNote): Promise<Omit<ProgramScope, 'steps' | 'item'>> {
  const known = { id: note.id, title: note.title ?? '' };
  const [texts, facts] = await Promise.all([noteTexts(note.id), noteFacts(note)]);
  // `now` is the day on which the program runs, while the note's own date comes from its facts. A
  // live session calls this for each batch, so both stay current.
  return { note: { ...known, ...texts, ...facts }, now: dayOf(new Date()) };
}
