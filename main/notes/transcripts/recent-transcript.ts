/*
 * Reads only the tail of a stored transcript, for a view that shows the latest lines. One row
 * supplies both the text and the names and colours beside it. The text is indexed first, so that
 * only the wanted entries are parsed.
 */
import { readFirst, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import type { RecentTranscript } from '#shared/recording/floating-windows.ts';
import { toTranscriptLines } from '#shared/transcript/recent-lines.ts';
import { parseSpeakerColors, parseSpeakerNames } from '#shared/transcript/speaker-settings.ts';
import { tryParseTranscriptEntries } from '#shared/transcript/stored.ts';
import { indexTranscriptText } from '#shared/transcript/text-changes.ts';
import { transcriptOf } from './transcript-store.ts';

/** What a note's transcript ends with. Of a long one only these entries are read. */
export async function readRecentTranscript(noteId: string, mostEntries: number): Promise<RecentTranscript> {
  const row = await readFirst<{ text: string | null; metadata: string | null }>(
    getDataStore(),
    sql`SELECT content_text AS text, metadata FROM note_components WHERE ${transcriptOf(noteId)}`,
  );
  const text = row?.text ?? '';
  const starts = indexTranscriptText(text)?.starts ?? [];
  const first = Math.max(0, starts.length - mostEntries);
  // The slice runs to the text's own closing bracket, so only the opening one is put back. With
  // five entries and `mostEntries` 3, `first` is 2, and the lines are numbered from 2 on.
  const entries = starts.length > 0 ? tryParseTranscriptEntries(`[${text.slice(starts[first])}`) : null;
  return {
    lines: toTranscriptLines(entries ?? [], first),
    speakerNames: parseSpeakerNames(row?.metadata) ?? {},
    speakerColors: parseSpeakerColors(row?.metadata) ?? {},
  };
}
