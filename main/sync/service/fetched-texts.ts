import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import type { StoredText } from '#main/documents/stored-document.ts';
import { showFetchedText } from '#main/documents/write-note-text.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';

interface FetchedText extends StoredText {
  readonly noteId: string;
  /** As text: numbers of the engine may be larger than ours. */
  readonly operation: string;
}

/**
 * The engine shows nothing that it has fetched while anything waits to be sent, which is so for as long as somebody types
 * over a slow line. What others write into the notes that are open here is taken from what it keeps for later.
 *
 * Answers what is called whenever something was fetched.
 */
export function joinFetchedTextsInTime(run: <T>(work: () => Promise<T>) => Promise<T>): () => void {
  const joined = new Map<string, string>();
  let isRunning = false;
  let isMissed = false;
  const join = async () => {
    isMissed = isRunning;
    if (isRunning) return;
    isRunning = true;
    try {
      do {
        isMissed = false;
        await run(() => joinFetchedTexts(joined));
      } while (isMissed);
    } catch (error) {
      // They come once more when all is sent.
      console.warn('[DesktopSync] Texts of other devices have to wait:', error);
    } finally {
      isRunning = false;
    }
  };
  return () => void join();
}

async function joinFetchedTexts(joined: Map<string, string>): Promise<void> {
  const store = getAccountOperationContext()?.dataStore;
  const open = JSON.stringify([...getMeetingNotesService().sessions.keys()]);
  if (!store || open === '[]') return;
  const texts = await readAll<FetchedText>(
    store,
    sql`SELECT body.note_id AS noteId, data ->> 'content_text' AS text, data ->> 'metadata' AS metadata,
        CAST(op_id AS TEXT) AS operation
      FROM note_components AS body
        JOIN ps_oplog ON row_type = 'note_components' AND row_id = body.id
        JOIN ps_buckets ON ps_buckets.id = bucket AND op_id > last_applied_op
      WHERE body.note_id IN (SELECT value FROM json_each(${open}))
        AND body.component_type = ${NOTE_MEMO_COMPONENT_TYPE}`,
  );
  for (const { noteId, operation, ...text } of texts) {
    if (joined.get(noteId) === operation) continue;
    joined.set(noteId, operation);
    await showFetchedText(noteId, text);
  }
}
