import { applyUpdate, Doc } from 'yjs';
import type { StoredDocument } from './stored-document.ts';

/** Whether the first one holds anything that the second lacks, deletions included. */
export function hasNews(one: StoredDocument, other: StoredDocument): boolean {
  const doc = new Doc();
  try {
    applyUpdate(doc, other.update);
    let isNews = false;
    doc.on('update', () => {
      isNews = true;
    });
    applyUpdate(doc, one.update);
    return isNews;
  } finally {
    doc.destroy();
  }
}
