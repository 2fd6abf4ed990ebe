import type { DatabaseSync } from 'node:sqlite';
import { metadataForNoteComponent } from '#shared/rich-text/component-metadata.ts';
import { isRichTextComponentType } from '#shared/rich-text/stored.ts';
import { columnExists, tableExists } from '../schema/tables.ts';
import { MarkdownWorkers } from './markdown-workers.ts';
import { keepingEditTimes, rewriteTexts, rewriteTextsTogether } from './rewrite-rows.ts';

/** Starting the workers takes as long as converting this many texts here. */
const TEXTS_WORTH_WORKERS = 500;
const TEXTS_AT_ONCE = 200;

let toStoredRichText: (text: string | null) => string;
let workersStopped = Promise.resolve();

/** The markdown parser takes a while to load, and most starts convert nothing. */
export async function loadMarkdown(): Promise<void> {
  // Those of the migration before would still hold their memory.
  await workersStopped;
  ({ toStoredRichText } = await import('./markdown-text.ts'));
}

/** Notes were written in markdown at first; since then the text is the editor's own document. */
export function storeAsRichText(database: DatabaseSync, componentTypes: readonly string[]): void {
  if (!tableExists(database, 'note_components')) return;
  const where = `component_type IN (${componentTypes.map((type) => `'${type}'`).join(', ')})`;
  const target = { table: 'note_components', column: 'content_text', where };
  const count = database.prepare(`SELECT count(*) AS count FROM note_components WHERE ${where}`).get()?.count;

  keepingEditTimes(database, 'note_components', () => {
    if (Number(count) < TEXTS_WORTH_WORKERS) {
      rewriteTexts(database, target, toStoredRichText);
      return;
    }
    const workers = new MarkdownWorkers(toStoredRichText);
    try {
      rewriteTextsTogether(database, target, TEXTS_AT_ONCE, (texts) => workers.convert(texts));
    } finally {
      workersStopped = workers.stop();
    }
  });
}

/** Marks rich-text components with their format, so that a program which doesn't know it leaves them alone. */
export function markRichTextFormat(database: DatabaseSync): void {
  const columns = ['id', 'component_type', 'metadata'];
  if (!columns.every((column) => columnExists(database, 'note_components', column))) return;

  const types = database.prepare('SELECT DISTINCT component_type FROM note_components').all();
  const isLive = columnExists(database, 'note_components', 'deleted_at') ? 'deleted_at IS NULL' : 'TRUE';
  keepingEditTimes(database, 'note_components', () => {
    for (const { component_type } of types) {
      const type = String(component_type);
      if (!isRichTextComponentType(type)) continue;
      const where = `component_type = '${type}' AND ${isLive}`;
      rewriteTexts(database, { table: 'note_components', column: 'metadata', where }, (metadata) =>
        metadataForNoteComponent(type, metadata),
      );
    }
  });
}
