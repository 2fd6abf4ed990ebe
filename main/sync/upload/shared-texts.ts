import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { type Blocks, distanceOf, readBlocks } from '#shared/rich-text/block-forms.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { SEEN_BY_ALL_MS, SHARED_TEXTS_KEPT } from '../constants.ts';
import type { SyncUploadOperation } from './sent-hlcs.ts';

/** A text as the cloud had it. */
interface Version {
  readonly text: string;
  /** Read when it is needed. */
  blocks?: Blocks;
  /** When the cloud got another one. */
  replacedAt: number;
}

interface SharedText {
  readonly since: number;
  versions: Version[];
}

/**
 * What the cloud has had lately of the texts that are written on this device. While two people write, each sends texts in
 * which the other's last words are missing: these were never seen there, and not deleted. To join them one has to know
 * from which text the other started.
 */
export class SharedTexts {
  /** By component, the last used at the end. */
  readonly #texts = new Map<string, SharedText>();

  /** Since when all of a text's versions are known, or nothing when this device has sent none. */
  knownSince(componentId: string): number | undefined {
    return this.#texts.get(componentId)?.since;
  }

  /** Called before changes are sent: what stood there when they were begun is what the cloud has. */
  async rememberFirst(store: DataStore, operations: readonly SyncUploadOperation[]): Promise<void> {
    const ids = operations.filter((one) => one.op === 'patch' && textOf(one) !== null).map(({ id }) => id);
    if (ids.length === 0) return;
    const first = await store.writeTransaction((transaction) =>
      readAll<{ component_id: string; text: string | null }>(
        transaction,
        sql`DELETE FROM first_texts WHERE component_id IN (SELECT value FROM json_each(${JSON.stringify(ids)}))
          RETURNING component_id, text`,
      ),
    );
    for (const { component_id: id, text } of first) this.add(id, text ?? '');
    // Of what was written before the last start the engine knows it, unless something newer has come meanwhile.
    const others = JSON.stringify(ids.filter((id) => !this.#texts.has(id)));
    const downloaded = await readAll<{ id: string; text: string | null }>(
      store,
      sql`SELECT row_id AS id, data ->> 'content_text' AS text
        FROM ps_oplog JOIN ps_buckets ON ps_buckets.id = ps_oplog.bucket AND op_id <= last_applied_op
        WHERE row_type = 'note_components' AND row_id IN (SELECT value FROM json_each(${others}))`,
    );
    for (const { id, text } of downloaded) this.add(id, text ?? '');
  }

  addSent(operations: readonly SyncUploadOperation[]): void {
    for (const operation of operations) {
      const text = textOf(operation);
      if (text !== null) this.add(operation.id, text);
    }
  }

  /** The cloud has this one now. */
  add(componentId: string, text: string): void {
    const now = Date.now();
    const { since, versions } = this.#texts.get(componentId) ?? { since: now, versions: [] };
    const last = versions.at(-1);
    if (last?.text !== text) {
      if (last) last.replacedAt = now;
      versions.push({ text, replacedAt: Number.POSITIVE_INFINITY });
    }
    this.forget(componentId);
    this.#texts.set(componentId, { since, versions: versions.filter(mayBeUnseen) });
    const [oldest] = this.#texts.keys();
    if (this.#texts.size > SHARED_TEXTS_KEPT && oldest !== undefined) this.forget(oldest);
  }

  forget(componentId: string): void {
    this.#texts.delete(componentId);
  }

  /**
   * From what another device has made this text: of each block the version that is most like it, since people change
   * little between two saves. Nothing when this device has sent none itself.
   */
  startOf(componentId: string, text: RichTextValue): RichTextValue | undefined {
    const versions = this.#texts.get(componentId)?.versions.filter(mayBeUnseen).reverse().map(blocksOf);
    if (!versions?.[0]) return;
    const theirs = readBlocks(text);
    const ids = new Set([theirs, ...versions].flatMap((blocks) => [...blocks.keys()]));
    return [...ids].flatMap((id) => {
      const form = theirs.get(id)?.form ?? '';
      let nearest = versions[0]?.get(id);
      let distance = distanceOf(nearest?.form ?? '', form);
      for (const blocks of versions) {
        if (distance === 0) break;
        const other = blocks.get(id);
        const otherDistance = distanceOf(other?.form ?? '', form);
        if (otherDistance < distance) [nearest, distance] = [other, otherDistance];
      }
      return nearest ? [nearest.block] : [];
    });
  }
}

function textOf({ table, opData: { content_text: text } }: SyncUploadOperation): string | null {
  return table === 'note_components' && typeof text === 'string' ? text : null;
}

const mayBeUnseen = ({ replacedAt }: Version) => replacedAt > Date.now() - SEEN_BY_ALL_MS;

function blocksOf(version: Version): Blocks {
  version.blocks ??= readBlocks(parseStoredRichText(version.text));
  return version.blocks;
}
