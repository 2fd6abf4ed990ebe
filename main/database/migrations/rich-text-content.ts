import type { DatabaseSync } from 'node:sqlite';
import { metadataForNoteComponent } from '#shared/rich-text/component-metadata.ts';
import {
  isRichTextComponentType,
  serializeStoredRichText,
  tryParseStoredRichText,
} from '#shared/rich-text/stored.ts';
import { columnExists, tableExists } from '../tables.ts';
import { keepingEditTimes, rewriteTexts } from './rewrite-rows.ts';

let markdownToStoredRichText: (markdown: string) => string;

/** The markdown parser takes a while to load, and most starts convert nothing. */
export async function loadMarkdown(): Promise<void> {
  ({ markdownToStoredRichText } = await import('#shared/rich-text/markdown.ts'));
}

/** Notes were written in markdown at first; since then the text is the editor's own document. */
export function storeAsRichText(database: DatabaseSync, componentTypes: readonly string[]): void {
  if (!tableExists(database, 'note_components')) return;
  const types = componentTypes.map((type) => `'${type}'`).join(', ');
  const target = { table: 'note_components', column: 'content_text', where: `component_type IN (${types})` };
  keepingEditTimes(database, 'note_components', () => {
    rewriteTexts(database, target, (text) => {
      const value = tryParseStoredRichText(text);
      return value ? serializeStoredRichText(value) : markdownToStoredRichText(text ?? '');
    });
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
