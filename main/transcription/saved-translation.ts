/*
 * Finds the entries of a stored transcript that lack a translation into the wanted language, has
 * their segments translated in batches and writes the results back. The batches fill in copies of
 * the segments, held in a map under a key made of the entry's times and text. At the write, that
 * key is looked up again for the entries as they are stored by then, so an edit made in between
 * wins. Errors pass through the inner functions, and `translateNoteTranscript` turns them into an
 * answer.
 */
import type { TranscriptTranslationAnswer } from '#bridge/contract/transcription.ts';
import { isQuotaExceededError } from '#main/models/failures/ai-error.ts';
import { getExistingEntries, updateEntries } from '#main/notes/transcripts/transcript-store.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { getOriginalText } from '#shared/transcript/text.ts';
import { translateSegments } from './segment-translation.ts';

/** Translates a saved transcript, as far as it isn't yet. */

/** A model keeps count of so many sentences, and an answer of that length comes within seconds. */
const BATCH_SEGMENTS = 40;
/**
 * Batches in one round: up to 3 × 40 = 120 segments are out at once.
 */
const CONCURRENCY = 3;

type Translate = (batch: TranscriptSegment[]) => Promise<TranscriptSegment[]>;

/**
 * Gives a copy, so filling in a piece leaves the stored entry alone, and an old translation can't
 * pass for a new one.
 */
const withoutTranslation = ({ translatedText: _, ...segment }: TranscriptSegment): TranscriptSegment =>
  segment;

/**
 * An entry without segments becomes a single piece, whose zero times serve as filler; its
 * translation is read back from index 0.
 */
function piecesOf(entry: TranscriptEntry): TranscriptSegment[] {
  if (entry.segments?.length) return entry.segments.map(withoutTranslation);
  return [{ start: 0, end: 0, text: getOriginalText(entry) }];
}

/** A line that the user edits meanwhile gets another key, and no translation of what it said before. */
function entryKey(entry: TranscriptEntry): string {
  // Translations are left out, so that gaining one doesn't change the key. Entries alike in all of
  // this share one unit.
  return JSON.stringify([
    entry.createdAt,
    entry.relativeStart,
    ...piecesOf(entry).map(({ start, text }) => [start, text]),
  ]);
}

/**
 * Blank text needs nothing, and another target language means the entry is done anew. Within the
 * same language one untranslated segment with text is enough, and then all segments of the entry
 * are sent again.
 */
export function needsTranslation(entry: TranscriptEntry, targetLanguage: string): boolean {
  if (!getOriginalText(entry).trim()) return false;
  if (entry.targetLanguage !== targetLanguage) return true;
  return entry.segments?.length
    ? entry.segments.some(({ text, translatedText }) => text.trim() && !translatedText)
    : !entry.translatedText;
}

export function countEntriesToTranslate(entries: readonly TranscriptEntry[], targetLanguage: string): number {
  return entries.filter((entry) => needsTranslation(entry, targetLanguage)).length;
}

/** Calls `save` with what is done also when it fails midway: a quota that ends doesn't cost what it has paid for. */
async function translateEntries(
  entries: readonly TranscriptEntry[],
  targetLanguage: string,
  translate: Translate,
  save: (units: Map<string, TranscriptSegment[]>) => Promise<void>,
): Promise<number> {
  const units = new Map<string, TranscriptSegment[]>();
  for (const entry of entries) {
    if (needsTranslation(entry, targetLanguage)) units.set(entryKey(entry), piecesOf(entry));
  }
  // These are the same objects as in `units`, so what `run` writes into a piece is there when
  // `save` gets the map.
  const pieces = [...units.values()].flat();
  const batches: TranscriptSegment[][] = [];
  // 100 pieces give batches of 40, 40 and 20. A cut may fall inside an entry, which can then end
  // up translated in part.
  for (let start = 0; start < pieces.length; start += BATCH_SEGMENTS) {
    batches.push(pieces.slice(start, start + BATCH_SEGMENTS));
  }
  const run = async (batch: TranscriptSegment[]) => {
    const translated = await translate(batch);
    for (const [index, piece] of batch.entries()) {
      // Answers are matched by position. One that is missing or empty leaves its piece
      // untranslated, to be picked up by a later run.
      const text = translated[index]?.translatedText;
      if (text) piece.translatedText = text;
    }
  };
  try {
    for (let start = 0; start < batches.length; start += CONCURRENCY) {
      // Waits for the whole round even if one batch fails, so its neighbours have filled in their
      // pieces before the error leads to the save. No further round starts after that.
      const results = await Promise.allSettled(batches.slice(start, start + CONCURRENCY).map(run));
      const failed = results.find((result) => result.status === 'rejected');
      if (failed) throw failed.reason;
    }
  } finally {
    if (pieces.some(({ translatedText }) => translatedText)) await save(units);
  }
  return units.size;
}

/**
 * Works on the entries as stored at the write, not those that were sent. One without a matching
 * unit, or whose unit got no translation, is returned as it is and keeps its old `targetLanguage`.
 */
function applyTranslations(
  entries: readonly TranscriptEntry[],
  targetLanguage: string,
  units: ReadonlyMap<string, TranscriptSegment[]>,
): { entries: TranscriptEntry[]; translated: number } {
  let translated = 0;
  const applied = entries.map((entry) => {
    const pieces = units.get(entryKey(entry));
    if (!pieces?.some(({ translatedText }) => translatedText)) return entry;
    translated++;
    if (!entry.segments?.length) {
      return { ...entry, targetLanguage, translatedText: pieces[0]?.translatedText ?? '' };
    }
    // The segments carry the translation here, so one on the entry itself, perhaps in an earlier
    // language, is dropped.
    const { translatedText: _, ...rest } = entry;
    const segments = entry.segments.map((segment, index) => {
      const text = pieces[index]?.translatedText;
      return { ...withoutTranslation(segment), ...(text && { translatedText: text }) };
    });
    return { ...rest, targetLanguage, segments };
  });
  return { entries: applied, translated };
}

/**
 * `total` counts what needed translating at the start, `translated` the entries that got one at
 * the write. With `countOnly` no model is asked and nothing is written.
 */
export async function translateSavedTranscript(
  noteId: string,
  targetLanguage: string,
  { countOnly = false }: { countOnly?: boolean | undefined } = {},
): Promise<{ total: number; translated: number }> {
  const stored = await getExistingEntries(noteId);
  if (countOnly) return { total: countEntriesToTranslate(stored, targetLanguage), translated: 0 };
  let translated = 0;
  const total = await translateEntries(
    stored,
    targetLanguage,
    (batch) => translateSegments(batch, targetLanguage, noteId),
    async (units) => {
      await updateEntries(noteId, (entries) => {
        const result = applyTranslations(entries, targetLanguage, units);
        // Set rather than added to, so the count is that of the updater's last run.
        translated = result.translated;
        return result.entries;
      });
    },
  );
  return { total, translated };
}

export async function translateNoteTranscript(
  noteId: string,
  targetLanguage: string,
  options?: { countOnly?: boolean | undefined },
): Promise<TranscriptTranslationAnswer> {
  try {
    return { success: true, ...(await translateSavedTranscript(noteId, targetLanguage, options)) };
  } catch (error) {
    if (isQuotaExceededError(error)) return { success: false, errorCode: 'quota_exceeded' };
    return failureAnswer(error);
  }
}
