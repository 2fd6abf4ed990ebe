/*
 * Makes a note from each row of a CSV table. `parseCsv` splits the text into cells,
 * `mapGranolaHeaders` finds out from the first row which column holds what, and `parseGranolaCsv`
 * reads the other rows through that map. A transcript cell goes on to `readTranscriptText`, which
 * makes timed segments of it where it can.
 */
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { clockMs, estimateSpeechMs, type MigratedNoteInput, withoutByteOrderMark } from './migrated-note.ts';

/** Reads the tables that Granola exports, a meeting in each row. */

const HEADERS = {
  title: /^((meeting|note|document)[ _])?(title|name)$|^subject$/,
  date: /(^|[ _])(date|time|(created|started?)([ _](at|on|time))?)$/,
  notes: /^((my|user|private|raw)[ _])?notes?([ _](markdown|content|text))?$/,
  summary: /summary|overview|(ai|enhanced|generated)[ _]notes?/,
  transcript: /transcript/,
};
type Field = keyof typeof HEADERS;

export function parseCsv(text: string): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let isQuoted = false;
  const endRow = () => {
    rows.push([...row, cell]);
    row = [];
    cell = '';
  };
  for (let place = 0; place < text.length; place++) {
    const character = text[place];
    const next = text[place + 1];
    if (character === '"') {
      // Inside quotes a doubled quote is one literal quote, so `"a ""b"""` reads as `a "b"`; the
      // second one is skipped lest it end the quoting.
      if (isQuoted && next === '"') {
        cell += '"';
        place++;
      } else {
        isQuoted = !isQuoted;
      }
    } else if (isQuoted) {
      cell += character;
    } else if (character === ',') {
      row.push(cell);
      cell = '';
    } else if (character === '\n' || character === '\r') {
      if (character === '\r' && next === '\n') place++;
      endRow();
    } else {
      cell += character;
    }
  }
  // The last row may lack a line break. If it has one, this adds an empty row, which the filter
  // drops.
  endRow();
  return rows.filter((cells) => cells.some((one) => one.trim() !== ''));
}

export function mapGranolaHeaders(headers: readonly string[]): Partial<Record<Field, number>> {
  const columns: Partial<Record<Field, number>> = {};
  for (const [index, header] of headers.entries()) {
    const name = header.trim().toLowerCase();
    const fields = Object.keys(HEADERS) as Field[];
    // The first column that fits a field keeps it, and a column fills one field at most. "Enhanced
    // notes" fails the stricter `notes` pattern and so lands in `summary`.
    const field = fields.find((one) => columns[one] === undefined && HEADERS[one].test(name));
    if (field) columns[field] = index;
  }
  return columns;
}

/** Null for any other table. */
export function parseGranolaCsv(text: string): MigratedNoteInput[] | null {
  const [headers = [], ...rows] = parseCsv(withoutByteOrderMark(text));
  const columns = mapGranolaHeaders(headers);
  if (rows.length === 0 || columns.title === undefined) return null;
  return rows.map((row) => {
    // A missing column looks up index -1, which gives an empty text, as does a row that is too
    // short.
    const cellOf = (field: Field) => row[columns[field] ?? -1] ?? '';
    const transcript = cellOf('transcript');
    return {
      title: cellOf('title'),
      dateMs: readDate(cellOf('date').trim()),
      noteMarkdown: cellOf('notes'),
      summaryMarkdown: cellOf('summary'),
      ...(transcript.trim() && { segments: readTranscriptText(transcript) }),
    };
  });
}

function readDate(text: string): number | null {
  // A day without a time is the day where the user is.
  const time = Date.parse(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00` : text);
  return Number.isNaN(time) ? null : time;
}

const TIMED_LINE = /^\[?(?:(\d{1,2}):)?(\d{1,2}):(\d{2})(?:\.\d+)?\]?[\s:–-]+(.+)$/;

/** A segment for each line, or from one time to the next where lines begin with times. */
export function readTranscriptText(text: string): TranscriptSegment[] {
  const lines = text
    .split(/\r\n?|\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  const segments: TranscriptSegment[] = [];
  let isTimed = false;
  for (const line of lines) {
    const [, hours, minutes, seconds, said = ''] = TIMED_LINE.exec(line) ?? [];
    const last = segments.at(-1);
    if (said) {
      const start = clockMs([hours, minutes, seconds]);
      // The next time replaces the estimated end: after "00:05 Hi", a line at 00:09 makes it 5000
      // to 9000. Times that run backwards can't put an end before its start.
      if (last) last.end = Math.max(last.start, start);
      segments.push({ start, end: start + estimateSpeechMs(said.length), text: said });
      isTimed = true;
    } else if (isTimed && last) {
      // Once times have begun, a line without one continues what was said before it.
      last.text += `\n${line}`;
    } else {
      // Without a time so far, the line stands at 0 with no length.
      segments.push({ start: 0, end: 0, text: line });
    }
  }
  return segments;
}
