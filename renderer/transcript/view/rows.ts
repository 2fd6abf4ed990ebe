import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import {
  getSegmentStartMs,
  getTranscriptSegmentGroups,
  type TranscriptSegmentGroup,
} from '#shared/transcript/text.ts';
import type { TranscriptMatchLocation } from '../search/search-index.ts';

/** What the transcript shows: a row for each run of one speaker, or for a whole entry when nobody is named. */
export interface TranscriptRow {
  key: string;
  section: TranscriptEntry;
  /** The entry's place in the transcript. */
  sectionIndex: number;
  group: TranscriptSegmentGroup | null;
  /** Other rows of speakers show only a part of their entry. */
  canEditGroup: boolean;
}

/** `before` is the last answer: while a recording adds lines, the others keep their rows and aren't drawn again. */
export function buildTranscriptRows(
  entries: readonly TranscriptEntry[],
  before?: readonly TranscriptRow[],
): TranscriptRow[] {
  const kept = before?.findIndex(({ section, sectionIndex }) => entries[sectionIndex] !== section) ?? 0;
  const rows = before ? before.slice(0, kept < 0 ? before.length : kept) : [];
  const last = rows.at(-1);
  for (let index = last ? last.sectionIndex + 1 : 0; index < entries.length; index++) {
    rows.push(...buildRowsOfEntry(entries[index] as TranscriptEntry, index));
  }
  return rows;
}

function buildRowsOfEntry(section: TranscriptEntry, sectionIndex: number): TranscriptRow[] {
  const key = `${section.createdAt}-${sectionIndex}`;
  const groups = getTranscriptSegmentGroups(section);
  if (groups.length === 0) return [{ key, section, sectionIndex, group: null, canEditGroup: false }];
  return groups.map((group, index) => ({
    key: `${key}-${index}`,
    section,
    sectionIndex,
    group,
    canEditGroup: canEditTranscriptGroup(section, groups, group),
  }));
}

export function canEditTranscriptGroup(
  entry: TranscriptEntry,
  groups: readonly TranscriptSegmentGroup[],
  group: TranscriptSegmentGroup,
): boolean {
  const isWhole = group.startSegmentIndex === 0 && group.segments.length === (entry.segments?.length ?? 0);
  return groups.length === 1 && isWhole;
}

export function getTranscriptEntryStartMs({ relativeStart, segments }: TranscriptEntry): number | null {
  const start = relativeStart ?? segments?.[0]?.start;
  return Number.isFinite(start) ? Math.max(0, start as number) : null;
}

export function rowStartMs({ group, section }: TranscriptRow): number | null {
  return group ? group.startTimeMs : getTranscriptEntryStartMs(section);
}

/** -1 when no row shows the match. */
export function findRowIndexForMatch(
  rows: readonly TranscriptRow[],
  { sectionIndex, segmentIndex }: TranscriptMatchLocation,
): number {
  return rows.findIndex(({ sectionIndex: own, group }) => {
    if (own !== sectionIndex) return false;
    if (!group || segmentIndex === null) return true;
    const place = segmentIndex - group.startSegmentIndex;
    return place >= 0 && place < group.segments.length;
  });
}

/** The row that begins in the same second, else the last one that begins before. */
export function findRowIndexAtTime(rows: readonly TranscriptRow[], ms: number): number {
  const second = Math.floor(ms / 1000);
  let last = -1;
  for (const [index, row] of rows.entries()) {
    const start = rowStartMs(row);
    if (start === null) continue;
    if (Math.floor(start / 1000) === second) return index;
    if (start < ms) last = index;
  }
  return last;
}

/** Recognisers begin a new speaker's line with a dash. */
const LEADING_DASHES = /^\p{Dash}+\s*/u;

export function getSegmentDisplayText(segment: TranscriptSegment, showOriginal: boolean): string {
  if (segment.text.trim() === '') return '';
  const text = showOriginal ? segment.text : segment.translatedText || segment.text;
  return text.replace(LEADING_DASHES, '').trim();
}

/** The lines of an entry without segments. */
export function paragraphsOf(text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
}

export function initial(name: string): string {
  const [first] = name.trim();
  return first?.toUpperCase() ?? '?';
}

export function isSegmentAt(segment: TranscriptSegment, ms: number): boolean {
  return getSegmentStartMs(segment) <= ms && ms < segment.end;
}
