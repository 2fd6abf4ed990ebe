import { setImmediate as letOthersWork } from 'node:timers/promises';
import type { DataStore } from '#main/database/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/sql.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import { SEARCHED_TEXTS_KEPT_MS, SEARCHED_TEXTS_LENGTH } from '../constants.ts';

/**
 * What the components of notes say, in lower case. Getting a text out of its stored form takes longest in a search, and
 * who types a word searches with every letter; so the texts are kept for a while.
 */
export interface SearchedComponent {
  readonly id: string;
  readonly updated_hlc: string;
  /** Of the stored text, in bytes. */
  readonly length: number | null;
}

const kept = new Map<string, { revision: string; text: string }>();
let keptLength = 0;
let forgetting: NodeJS.Timeout | undefined;

export function keptTextOf({ id, updated_hlc }: SearchedComponent): string | undefined {
  const entry = kept.get(id);
  return entry?.revision === updated_hlc ? entry.text : undefined;
}

function keep({ id, updated_hlc }: SearchedComponent, text: string): void {
  keptLength -= kept.get(id)?.text.length ?? 0;
  kept.delete(id);
  if (keptLength + text.length > SEARCHED_TEXTS_LENGTH) return;
  kept.set(id, { revision: updated_hlc, text });
  keptLength += text.length;
}

function forgetLater(): void {
  clearTimeout(forgetting);
  forgetting = setTimeout(() => {
    kept.clear();
    keptLength = 0;
  }, SEARCHED_TEXTS_KEPT_MS).unref();
}

/** So many bytes at once: the long texts of many notes don't fit into memory, and others want their turn. */
const BATCH_BYTES = 2_000_000;

export async function* readTexts<Component extends SearchedComponent>(
  store: DataStore,
  components: readonly Component[],
): AsyncGenerator<{ component: Component; text: string }> {
  forgetLater();
  for (let start = 0; start < components.length; ) {
    const batch = new Map<string, Component>();
    for (let bytes = 0; start < components.length && bytes < BATCH_BYTES; start++) {
      const component = components[start] as Component;
      batch.set(component.id, component);
      bytes += component.length ?? 0;
    }
    const rows = await readAll<{ id: string; component_type: string; content_text: string | null }>(
      store,
      sql`SELECT id, component_type, content_text FROM note_components WHERE id IN ${valuesSql(batch.keys())}`,
    );
    for (const row of rows) {
      const component = batch.get(row.id) as Component;
      const text = getNoteComponentPlainText(row).toLowerCase();
      keep(component, text);
      yield { component, text };
    }
    await letOthersWork();
  }
}
