import { type ChatToolPart, getToolPartName } from '#shared/chat/message.ts';
import { isPlainObject } from '#shared/plain-object.ts';

/** A note that an answer cites. */
export interface NoteSource {
  noteId: string;
  title: string;
  /** Where in its recording the passage was said. */
  passageTimeMs?: number;
}

/** The notes that the model has read and that its answer names, in the order in which it does. */
export function findNoteSources(calls: readonly ChatToolPart[], answer: string): NoteSource[] {
  const found = new Map<string, NoteSource>();
  const read = new Set<string>();
  for (const call of calls) {
    if (call.state !== 'output-available') continue;
    const name = getToolPartName(call);
    const { output } = call;
    if (name === 'searchNotes' || name === 'searchNotesFiltered') {
      const results = isPlainObject(output) && Array.isArray(output.results) ? output.results : [];
      for (const source of results.map(toSource)) if (source) found.set(source.noteId, source);
    } else if (name === 'readNote') {
      const source = toSource(output);
      const noteId = source?.noteId ?? (isPlainObject(call.input) ? call.input.noteId : undefined);
      if (typeof noteId !== 'string') continue;
      if (source) found.set(noteId, { ...found.get(noteId), ...source });
      read.add(noteId);
    }
  }
  const named = [...read].flatMap((noteId) => {
    const source = found.get(noteId);
    const place = source ? findTitle(answer, source.title) : -1;
    return source && place >= 0 ? [{ source, place }] : [];
  });
  return named.sort((one, other) => one.place - other.place).map(({ source }) => source);
}

function toSource(value: unknown): NoteSource | undefined {
  if (!isPlainObject(value)) return undefined;
  const { noteId, title, passageTimeMs } = value;
  if (typeof noteId !== 'string' || typeof title !== 'string') return undefined;
  return { noteId, title, ...(typeof passageTimeMs === 'number' && { passageTimeMs }) };
}

const folded = (text: string) =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[*_`\\]/g, '')
    .replace(/\s+/g, ' ');

/** Where the answer names it as words of its own: "Plan" isn't named by "Planning". In Korean a particle may follow. */
function findTitle(answer: string, title: string): number {
  const wanted = folded(title).trim();
  if (wanted === '') return -1;
  const text = folded(answer);
  const isLetter = (letter: string | undefined) => letter !== undefined && /[\p{L}\p{N}]/u.test(letter);
  const isHangul = (letter: string | undefined) => letter !== undefined && /\p{Script=Hangul}/u.test(letter);
  for (let place = text.indexOf(wanted); place >= 0; place = text.indexOf(wanted, place + 1)) {
    const [before, after] = [text[place - 1], text[place + wanted.length]];
    const begins = !(isLetter(before) && isLetter(wanted[0]));
    const ends = !(isLetter(after) && isLetter(wanted.at(-1))) || isHangul(after);
    if (begins && ends) return place;
  }
  return -1;
}
