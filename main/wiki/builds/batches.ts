import { NOTE_BATCH_SEPARATOR, WIKI_INGESTION_BATCH_MAX_CHARS } from '../constants.ts';
import type { IngestedNotes, WikiIngestionJob } from './job-store.ts';
import { type NoteSource, type NoteSources, UnreadableNote } from './note-sources.ts';

/** Notes that the agent gets together. */
export interface WikiBatch {
  readonly markdown: string;
  readonly notes: readonly NoteSource[];
}

export function unprocessedNotes(job: WikiIngestionJob): string[] {
  const processed = new Set([
    ...job.completedNoteIds,
    ...job.skippedNoteIds,
    ...job.failedNotes.map(({ noteId }) => noteId),
  ]);
  return job.queuedNoteIds.filter((id) => !processed.has(id));
}

/**
 * Takes notes until their texts are long enough. Those that are gone, have no text, or are in the wiki as they are get
 * marked as skipped, and those that can't be read as failed. The batch is empty when nothing is left.
 */
export async function buildNextBatch(
  job: WikiIngestionJob,
  sources: NoteSources,
  ingested: IngestedNotes,
  signal: AbortSignal,
): Promise<WikiBatch> {
  let markdown = '';
  const notes: NoteSource[] = [];
  for (const id of unprocessedNotes(job)) {
    signal.throwIfAborted();
    const note = await sources.read(id).catch((error) => {
      if (!(error instanceof UnreadableNote)) throw error;
      console.warn(`[WikiIngestion] The note ${id} can't be read:`, error.cause);
      job.failedNotes.push({ noteId: id, title: error.title, error: error.message });
      return undefined;
    });
    if (note === undefined) continue;
    if (!note?.hasMeaningfulContent || ingested[id]?.text === note.hashes.text) {
      job.skippedNoteIds.push(id);
      continue;
    }
    const longer = markdown === '' ? note.markdown : markdown + NOTE_BATCH_SEPARATOR + note.markdown;
    // The first one always comes along, however long it is.
    if (notes.length > 0 && longer.length > WIKI_INGESTION_BATCH_MAX_CHARS) break;
    markdown = longer;
    notes.push(note);
    if (markdown.length >= WIKI_INGESTION_BATCH_MAX_CHARS) break;
  }
  return { markdown, notes };
}

export function formatBatchTitle(notes: readonly Pick<NoteSource, 'title'>[]): string | null {
  if (notes.length === 0) return null;
  const titles = notes.slice(0, 2).map(({ title }) => title);
  return titles.join(', ') + (notes.length > 2 ? ` +${notes.length - 2}` : '');
}
