import { activeContentRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, write } from '#main/database/store/sql.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { withoutDocument } from '#shared/rich-text/component-metadata.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { lettersOf, type RichTextValue, richTextHasNothingToKeep } from '#shared/rich-text/value.ts';

/**
 * Two people who begin a memo on the same page at the same time make one each, of which only one is ever shown. They become
 * one here. Every device does so, and all come to the same text.
 */
export async function joinDoubledSlideMemos(store: DataStore): Promise<void> {
  const doubled = await readAll<{ ids: string }>(
    store,
    sql`SELECT json_group_array(id) AS ids
      FROM (SELECT id, note_id, json_extract(metadata, '$.slidesComponentId') AS slides,
          json_extract(metadata, '$.slideIndex') AS page
        FROM note_components
        WHERE component_type = 'slide_memo' AND json_valid(metadata) AND ${activeContentRowSql()})
      WHERE slides IS NOT NULL AND page IS NOT NULL
      GROUP BY note_id, slides, page HAVING count(*) > 1`,
  );
  for (const { ids } of doubled) await store.writeTransaction((transaction) => joinMemos(transaction, ids));
}

interface Memo {
  id: string;
  content_text: string | null;
  metadata: string;
}

async function joinMemos(transaction: DataStore, ids: string): Promise<void> {
  const [first, ...others] = await readAll<Memo>(
    transaction,
    sql`SELECT id, content_text, metadata FROM note_components
      WHERE id IN (SELECT value FROM json_each(${ids})) AND ${activeContentRowSql()} ORDER BY created_at, id`,
  );
  if (!first || others.length === 0) return;
  const text = others.reduce(
    (joined, memo) => withMissingBlocks(joined, parseStoredRichText(memo.content_text)),
    parseStoredRichText(first.content_text),
  );
  // The document that it was written in would be another one on each device.
  await write(
    transaction,
    sql`UPDATE note_components SET content_text = ${serializeStoredRichText(text)},
        metadata = ${JSON.stringify({ ...parsePlainObject(withoutDocument(first.metadata)), joinedFrom: others.map(({ id }) => id) })}
      WHERE id = ${first.id}`,
  );
  for (const { id, metadata } of others) {
    const joined = JSON.stringify({ ...parsePlainObject(withoutDocument(metadata)), joinedInto: first.id });
    await write(
      transaction,
      sql`UPDATE note_components SET metadata = ${joined}, ${softDeleteAssignmentsSql()} WHERE id = ${id}`,
    );
  }
}

function withMissingBlocks(text: RichTextValue, other: RichTextValue): RichTextValue {
  if (richTextHasNothingToKeep(other)) return text;
  if (richTextHasNothingToKeep(text)) return other;
  const known = new Map(text.map((block) => [block.id, lettersOf(block)]));
  const missing = other.filter((block) => !block.id || !known.get(block.id)?.includes(lettersOf(block)));
  return [
    ...text,
    ...missing.map(({ id, ...block }) => (known.has(id) ? block : { id, ...block })),
  ] as RichTextValue;
}

/** One that was just made of two, on some device: there may be more of either elsewhere. */
export function isJustJoined(metadata: string | null): boolean {
  const { joinedFrom, document } = parsePlainObject(metadata) ?? {};
  return joinedFrom !== undefined && document === undefined;
}

/** The memo that this one, which is deleted now, has become a part of. */
export function readJoinedInto(metadata: string | null): string | undefined {
  const joinedInto = parsePlainObject(metadata)?.joinedInto;
  return typeof joinedInto === 'string' ? joinedInto : undefined;
}
