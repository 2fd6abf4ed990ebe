/*
 * Reads, writes and deletes the parts of a note for plugins. Writes to one note go through a
 * queue, then `#write` finds the component that is meant and picks one of two ways. The note's
 * body is merged into a document that the user may have open, based on what the plugin is known to
 * have read or written; other parts are replaced in the database. The known texts come in from the
 * caller, and reading or writing the body updates them, so the same object has to come with each
 * call of one window.
 */
import * as v from 'valibot';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { writeNoteText } from '#main/documents/write-note-text.ts';
import { InOrder } from '#main/foundation/in-order.ts';
import { loadRichTextMarkdown, readMarkdown, storedMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { isNoteBody } from '#main/notes/components/note-body.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { findNoteMemoComponent, NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { withKnownBlocks } from '#shared/rich-text/known-blocks.ts';
import {
  isRichTextComponentType,
  parseStoredRichText,
  serializeStoredRichText,
  tryParseStoredRichText,
} from '#shared/rich-text/stored.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import type { EntityAliases } from './entity-aliases.ts';
import type { KnownTexts } from './known-texts.ts';
import type { PluginNotes } from './notes.ts';
import { alias } from './parameters.ts';
import { type PluginComponentSummary, pluginComponentType, toComponentSummary } from './records.ts';

/**
 * The numbers in these are aliases. They are resolved inside the account in which the call runs.
 */
export const textParameters = {
  markdown: v.object({ noteId: alias, markdown: v.string() }),
  component: v.object({ componentId: alias }),
  upsert: v.object({
    noteId: alias,
    /** The rest of a note's parts come from files and recordings. */
    componentType: v.picklist(['memo', 'summary']),
    title: v.string(),
    /** Markdown, or the text as `getComponent` gives it. */
    contentText: v.string(),
    componentId: v.optional(alias),
    displayOrder: v.optional(v.number()),
  }),
};
type Parameters<Name extends keyof typeof textParameters> = v.InferOutput<(typeof textParameters)[Name]>;

/**
 * A write after parsing: the note still goes by its number, but `componentId` is already the
 * stored id. A title or order left undefined keeps what the component has.
 */
interface NewText {
  readonly noteId: number;
  readonly type: 'memo' | 'summary';
  readonly text: RichTextValue;
  /** The one that stands stays. */
  readonly title?: string;
  readonly displayOrder?: number | undefined;
  readonly componentId?: string | undefined;
}

/** What plugins do with the parts of notes. */
export class PluginNoteTexts {
  readonly #aliases: EntityAliases;
  readonly #notes: PluginNotes;
  readonly #writes = new InOrder();

  constructor(aliases: EntityAliases, notes: PluginNotes) {
    this.#aliases = aliases;
    this.#notes = notes;
  }

  async getMemo(noteId: number, known: KnownTexts): Promise<{ markdown: string }> {
    // Goes through `getContent` with the known texts, so that what the plugin gets to see here
    // counts as read when it writes next.
    return { markdown: (await this.#notes.getContent({ noteId }, known)).memo };
  }

  async setMarkdown(
    type: 'memo' | 'summary',
    { noteId, markdown }: Parameters<'markdown'>,
    known: KnownTexts,
  ): Promise<PluginComponentSummary> {
    // The Markdown is parsed inside the queue. Parsed before it, a short text could be ready
    // sooner and overtake a long one that came first.
    return this.#inOrder(noteId, async () =>
      this.#write({ noteId, type, text: await readMarkdown(markdown) }, known),
    );
  }

  upsert(given: Parameters<'upsert'>, known: KnownTexts): Promise<PluginComponentSummary> {
    return this.#inOrder(given.noteId, () => this.#upsert(given, known));
  }

  /** Of texts that come together each is to take the place of the one before, and has to know it for that. */
  #inOrder<Result>(noteId: number, write: () => Promise<Result>): Promise<Result> {
    // The account is part of the key because the same number names different notes in different
    // accounts: number 1 of `ann` queues under `["ann",1]`, apart from number 1 of another
    // account.
    const accountId = getAccountOperationContext()?.accountId ?? null;
    return this.#writes.run(JSON.stringify([accountId, noteId]), write);
  }

  async #upsert(
    { noteId, componentType: type, title, contentText, componentId, displayOrder }: Parameters<'upsert'>,
    known: KnownTexts,
  ): Promise<PluginComponentSummary> {
    // Text that isn't in the stored form is taken as Markdown, so a plugin can send back what
    // `get` gave it or write plain text.
    const text = tryParseStoredRichText(contentText) ?? (await readMarkdown(contentText));
    const id = componentId && (await this.#aliases.resolve('note_component', componentId));
    return this.#write({ noteId, type, text, title, displayOrder, componentId: id || undefined }, known);
  }

  async #write(next: NewText, known: KnownTexts): Promise<PluginComponentSummary> {
    // Turns the number into the note before anything is looked up or written for it.
    const { id: noteId } = await this.#notes.require(next.noteId);
    const { noteComponents } = DatabaseService.getInstance();
    const components = await noteComponents.getNoteComponentsByNoteId(noteId);
    // Searched only among the parts of this note, so the id of a component in another note finds
    // nothing and is refused below.
    const named = next.componentId && components.find(({ id }) => id === next.componentId);
    // The type has to agree as well: a summary can't be overwritten by a request that calls it a
    // memo.
    if (next.componentId && (!named || pluginComponentType(named.component_type) !== next.type)) {
      throw new Error(`Plugin notes: component ${next.componentId} does not belong to note ${next.noteId}`);
    }
    // Without a component named, the write goes to the memo or summary that the note already has.
    // That is why setting a summary twice leaves one and not two.
    const target =
      named ||
      (next.type === 'memo'
        ? findNoteMemoComponent(components)
        : findDisplayComponentByType(components, next.type));
    const row = target as NoteComponentRow | undefined;
    // Plugins have no network: a picture that loads by itself would carry to its server what the plugin has read.
    markNewPictures(next.text, parseStoredRichText(row?.content_text));
    // A memo that doesn't exist yet is written as the body. A memo component that isn't the body
    // goes the way of a summary, straight to its row.
    const written =
      next.type === 'memo' && (!row || (await isNoteBody(row)))
        ? await this.#writeBody(noteId, next, known)
        : await this.#writeRow(noteId, row, next);
    return toComponentSummary(this.#aliases, written);
  }

  /** The user may be typing in it. */
  async #writeBody(noteId: string, next: NewText, known: KnownTexts): Promise<NoteComponentRow> {
    // The base says which blocks the plugin may replace. If it knows `first` and the note holds
    // `first` and `typed`, writing `second` takes out `first` and leaves `typed`.
    const base = known.of(noteId) ?? (await findCommonBlocks(noteId, next.text));
    const body = await writeNoteText(noteId, next.text, { base });
    // Only after the write has gone through. Remembered earlier, a failed text would be the base
    // of the next write without ever having been in the note.
    known.remember(noteId, next.text);
    const { title, displayOrder } = next;
    // `setMarkdown` gives neither, so the row needs no second write.
    if (title === undefined && displayOrder === undefined) return body;
    // Passes no text: the body has just been written through the document, and this changes only
    // the title and the order.
    return this.#update(body.id, next);
  }

  async #writeRow(
    noteId: string,
    row: NoteComponentRow | undefined,
    next: NewText,
  ): Promise<NoteComponentRow> {
    const content_text = serializeStoredRichText(next.text);
    // Replaces the whole text of the row, with no base and no merge.
    if (row) return this.#update(row.id, next, content_text);
    const { title, displayOrder } = next;
    const created = await DatabaseService.getInstance().noteComponents.createNoteComponent({
      note_id: noteId,
      component_type: next.type === 'memo' ? NOTE_MEMO_COMPONENT_TYPE : next.type,
      title: title ?? (next.type === 'memo' ? NOTE_MEMO_TITLE : 'Summary'),
      content_text,
      display_order: displayOrder ?? 0,
    });
    if (!created) throw new Error('Plugin notes: failed to update component');
    return created;
  }

  /**
   * Fields left undefined aren't sent, so they keep their stored values. The test is against
   * undefined and not for truth, so an order of 0 or an empty title is still written.
   */
  async #update(id: string, { title, displayOrder }: NewText, text?: string): Promise<NoteComponentRow> {
    const updated = await DatabaseService.getInstance().noteComponents.updateNoteComponent(id, {
      ...(title !== undefined && { title }),
      ...(displayOrder !== undefined && { display_order: displayOrder }),
      ...(text !== undefined && { content_text: text }),
    });
    if (!updated) throw new Error('Plugin notes: failed to update component');
    return updated;
  }

  async list(noteId: number): Promise<PluginComponentSummary[]> {
    const { id } = await this.#notes.require(noteId);
    const components = await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(id);
    // Parts whose type has no counterpart for plugins are left out of the list.
    const known = components.filter(({ component_type: type }) => pluginComponentType(type));
    return Promise.all(known.map((component) => toComponentSummary(this.#aliases, component)));
  }

  async get({ componentId }: Parameters<'component'>, known: KnownTexts) {
    const component = await this.require(componentId);
    const { component_type: type, content_text: text } = component;
    // Only the body is written against a base, so only its text is worth remembering. The plugin
    // may replace these blocks from now on, since it has seen them.
    if (await isNoteBody(component)) known.remember(component.note_id, parseStoredRichText(text));
    return {
      ...(await toComponentSummary(this.#aliases, component)),
      contentText: text,
      markdown: isRichTextComponentType(type) ? await storedMarkdown(text) : null,
    };
  }

  /**
   * `service` only changes the wording of the error, so that other plugin services can use this
   * under their own name.
   */
  async require(componentId: number, service = 'notes'): Promise<NoteComponentRow> {
    const id = await this.#aliases.resolve('note_component', componentId);
    const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(id);
    if (!component) throw new Error(`Plugin ${service}: component ${componentId} not found`);
    return component;
  }

  async delete({ componentId }: Parameters<'component'>, service = 'notes'): Promise<void> {
    const { id, note_id: noteId } = await this.require(componentId, service);
    // A recording writes into its parts.
    const release = acquireNoteWork(getAccountOperationContext()?.accountId, [noteId], 'move');
    // The claim on the note is made before the `try`, so a refused claim has nothing to release.
    // Once made, it is given back on success, on a refused delete and on an error alike.
    try {
      const { noteComponents } = DatabaseService.getInstance();
      // The `finally` below still runs on this return.
      if (await noteComponents.deleteNoteComponent(id, { fileDisposition: 'trash' })) return;
      throw new Error(`Plugin ${service}: failed to delete component ${componentId}`);
    } finally {
      release();
    }
  }
}

/**
 * Stands in for what the plugin wrote before its window was opened anew: what it brings once more is the same text, and
 * not a second one.
 */
async function findCommonBlocks(noteId: string, text: RichTextValue): Promise<RichTextValue> {
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  const there = await getMeetingNotesService().getContent(noteId);
  const found = withKnownBlocks(text, there, richTextValueToMarkdown);
  // Compares by identity, so a block counts only if `withKnownBlocks` took that very object over
  // from the note. With `third` and `typed again` in the note and `third` and `fourth` in the new
  // text, the base is `third` alone, and `typed again` is left standing.
  return there.filter((block) => found.includes(block));
}
