import type { DataStore } from '#main/database/store/data-store.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import { foldSearchText } from '#shared/texts/folded-text.ts';
import {
  type NoteComponentInFolder,
  readComponentIdsInFolders,
  readComponentsInFolders,
} from './component-rows.ts';

/** Texts are read in pieces of this many components, so that other work gets its turn in between. */
const SEARCHED_AT_ONCE = 200;

/** The components whose title or readable text holds the query, whatever the case of its letters. */
export async function searchComponents(store: DataStore, query: string): Promise<NoteComponentInFolder[]> {
  const wanted = foldSearchText(query.trim());
  if (!wanted) return [];
  const matches = (text: string) => foldSearchText(text).includes(wanted);

  const found: NoteComponentInFolder[] = [];
  const ids = await readComponentIdsInFolders(store);
  for (let start = 0; start < ids.length; start += SEARCHED_AT_ONCE) {
    const components = await readComponentsInFolders(store, ids.slice(start, start + SEARCHED_AT_ONCE));
    for (const component of components) {
      if (matches(component.title) || matches(getNoteComponentPlainText(component))) found.push(component);
    }
    await new Promise((resolve) => setImmediate(resolve));
  }
  return found;
}
