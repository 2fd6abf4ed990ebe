/*
 * Reads, makes and changes Slack lists and their records. Column ids tie the tools together:
 * reading or making a list returns its columns through `columnOut`, and the record tools need
 * those ids in their cells. Callers deal in plain text, which `richText` wraps on the way in.
 * Every request is a POST, reading included, and fields left undefined drop out of its JSON.
 */
import * as v from 'valibot';
import type { SlackData } from './api.ts';
import {
  cursor,
  fileId,
  idOf,
  limit,
  nextCursor,
  recordId,
  recordOf,
  recordsOf,
  type SlackTool,
  slackTool,
  text,
  trimmed,
} from './tool.ts';

/**
 * `is_primary_column` and `choices` show up only where they apply, so a plain column stays short.
 */
function columnOut({ id, key, name, type, is_primary_column, options }: SlackData) {
  const choices = recordsOf(recordOf(options).choices);
  return {
    id,
    key: idOf(key),
    name: idOf(name),
    type: idOf(type),
    ...(is_primary_column === true && { is_primary_column: true }),
    ...(choices.length > 0 && { choices: choices.map(({ value, label }) => ({ value, label })) }),
  };
}

/**
 * The whole text becomes one unformatted element, so Markdown marks in it stay as typed.
 */
const richText = (written: string) => ({
  type: 'rich_text',
  elements: [{ type: 'rich_text_section', elements: [{ type: 'text', text: written }] }],
});

/** Text columns take rich text; all others a value of their own kind. */
const listCell = v.looseObject({
  column_id: text('From slack_read_list.'),
  text: v.optional(v.pipe(v.string(), v.description('For text columns.'))),
  select: v.optional(v.array(v.string())),
  user: v.optional(v.array(v.string())),
  date: v.optional(v.pipe(v.array(v.string()), v.description('Like ["2026-03-02"].'))),
  number: v.optional(v.array(v.number())),
  checkbox: v.optional(v.boolean()),
});
/**
 * Shared by adding and updating: at least one cell, at most 100.
 */
const cells = v.pipe(v.array(listCell), v.minLength(1), v.maxLength(100));

/**
 * Swaps `text` for `rich_text` and leaves the rest alone: a cell with `text: 'Hi'` goes out with
 * its `column_id` and one rich text block, while one with `number: [3]` goes out unchanged. The
 * test is for undefined, so an empty text is still wrapped. Keys that the loose schema doesn't
 * name pass through to Slack.
 */
const cellIn = ({ text: written, ...cell }: v.InferOutput<typeof listCell>) =>
  written === undefined ? cell : { ...cell, rich_text: [richText(written)] };

/**
 * Loose, so that further settings of a column reach Slack too.
 */
const listColumn = v.looseObject({
  key: text('A name for the column, in lowercase letters.'),
  name: text('As people see it.'),
  type: text('Like text, select, user, date, number or checkbox.'),
  is_primary_column: v.optional(v.boolean()),
});

/**
 * Has three states: true adds the columns, false hides them, and absent sends nothing about them.
 */
const todoMode = v.optional(
  v.pipe(v.boolean(), v.description('Adds columns for done, assignee and due date; false hides them.')),
);
const COLUMN_IDS = 'Column ids come from slack_read_list.';

export const LIST_TOOLS: readonly SlackTool[] = [
  slackTool({
    name: 'slack_read_list',
    description: 'Reads the columns and records of a list that the connected person sees.',
    scope: 'lists:read',
    input: v.object({ list_id: fileId, limit: limit(100, 1000), cursor }),
    async run(slack, args) {
      // Without `include_list` there would be no columns to name the fields by, and no title.
      const reply = await slack.post('slackLists.items.list', { ...args, include_list: true });
      const list = recordOf(reply.list);
      const columns = recordsOf(recordOf(list.list_metadata).schema);
      const names = new Map(columns.map(({ id, name }) => [id, idOf(name)]));
      // Turns fields into pairs for `Object.fromEntries`. The label is the column's name, else the
      // field's key, else the column id; the value is the text, else the raw value, else null.
      // Where two fields end up with one label, the later one stays.
      const fieldsOf = (fields: unknown) =>
        recordsOf(fields).map(({ column_id, key, text: written, value }) => [
          names.get(column_id) ?? idOf(key) ?? column_id,
          idOf(written) ?? value ?? null,
        ]);
      // Records are keyed by column name for reading, so the ids for writing have to come from
      // `columns`.
      return {
        list_id: args.list_id,
        title: idOf(list.title) ?? idOf(list.name),
        columns: columns.map(columnOut),
        records: recordsOf(reply.items).map(({ id, fields }) => ({
          id,
          fields: Object.fromEntries(fieldsOf(fields)),
        })),
        next_cursor: nextCursor(reply),
      };
    },
  }),
  slackTool({
    name: 'slack_create_list',
    description:
      'Makes a list, as the connected person. Without columns it has one for text. Later steps take column ids from the reply or from slack_read_list.',
    scope: 'lists:write',
    writes: true,
    input: v.object({
      name: trimmed(255, 'Its name.'),
      columns: v.optional(v.array(listColumn)),
      todo_mode: todoMode,
    }),
    async run(slack, { name, columns, todo_mode }) {
      const { list_id, list_metadata } = await slack.post('slackLists.create', {
        name,
        schema: columns,
        todo_mode,
      });
      // These are the columns as Slack made them, with the ids that later steps need.
      return { list_id, columns: recordsOf(recordOf(list_metadata).schema).map(columnOut) };
    },
  }),
  slackTool({
    name: 'slack_update_list',
    description: "Changes a list's name, description or to-do columns, as the connected person.",
    scope: 'lists:write',
    writes: true,
    input: v.pipe(
      v.object({
        list_id: fileId,
        name: v.optional(trimmed(255, 'A new name.')),
        description: v.optional(v.pipe(v.string(), v.trim())),
        todo_mode: todoMode,
      }),
      v.check(({ list_id: _, ...changes }) => Object.keys(changes).length > 0, 'Nothing to change'),
    ),
    async run(slack, { list_id, name, description, todo_mode }) {
      // Undefined means that the description stays as it is, so it must not be wrapped; an empty
      // text is still sent.
      const blocks = description === undefined ? undefined : [richText(description)];
      // This method takes the list's id as `id`, unlike the record methods below, which take
      // `list_id`.
      await slack.post('slackLists.update', { id: list_id, name, description_blocks: blocks, todo_mode });
      return { list_id, updated: true };
    },
  }),
  slackTool({
    name: 'slack_add_list_record',
    description: `Adds a record to a list, as the connected person. ${COLUMN_IDS}`,
    scope: 'lists:write',
    writes: true,
    input: v.object({ list_id: fileId, cells }),
    async run(slack, { list_id, cells: given }) {
      const fields = given.map(cellIn);
      const { item } = await slack.post('slackLists.items.create', { list_id, initial_fields: fields });
      // The id returned here is what `slack_update_list_record` takes as `record_id`.
      return { list_id, record_id: recordOf(item).id };
    },
  }),
  slackTool({
    name: 'slack_update_list_record',
    description: `Changes cells of a list's record, as the connected person. ${COLUMN_IDS}`,
    scope: 'lists:write',
    writes: true,
    input: v.object({ list_id: fileId, record_id: recordId, cells }),
    async run(slack, { list_id, record_id, cells: given }) {
      // Slack wants the row on each cell. It is set after the spread, so a `row_id` that came in
      // with a loose cell can't point the change at another record.
      const changed = given.map((cell) => ({ ...cellIn(cell), row_id: record_id }));
      await slack.post('slackLists.items.update', { list_id, cells: changed });
      return { list_id, record_id, updated: true };
    },
  }),
];
