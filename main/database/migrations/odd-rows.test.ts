/*
 * Puts single migrations through rows that an ordinary library wouldn't contain: duplicates,
 * references to nothing, broken JSON, ids of the wrong kind. Each case is plain data, and one test
 * body runs them all: it builds the tables of the version before, adds the odd rows by SQL,
 * applies just the one migration and compares what a query returns with the expected lists. Every
 * case has its own database in memory, so the cases don't depend on each other or on their order.
 */
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { MIGRATIONS } from './catalogue.ts';
import { createTablesOfVersion } from './fixtures/tables-of-version.ts';
import { applyMigration } from './migration-runner.ts';

/**
 * What the SQL leaves unsaid is told by the difference between before and after. In the case of
 * version 22 the memo of note 2 disappears because that note doesn't exist, while the chat of note
 * 99 stays and only loses its note_id.
 */
interface Case {
  readonly what: string;
  /**
   * The version whose migration is tested, counted from 1. For 18 the tables are those of version
   * 17, so the SQL in before may use only columns that exist by then.
   */
  readonly version: number;
  /** Run on the tables as they were before that version, with foreign keys off. */
  readonly before: string;
  /**
   * Sees the tables as this one migration leaves them, not in their latest form. The columns need
   * distinct names, because a row arrives as an object and a repeated name would lose a value.
   * Integers beyond 2^53 - 1 have to be cast to text, as the inode 9007199254740993 is, or reading
   * them throws. Ids generated on the way can't be foretold, so the query of version 26 shows them
   * as 'new'.
   */
  readonly query: string;
  /** Its rows, each as a list of values. */
  readonly after: unknown[][];
}

/**
 * Its folder 1 is never inserted, which works only with foreign keys off. The case of version 22
 * relies on that and expects folder_id to become null.
 */
const NOTE =
  "INSERT INTO lecture_notes (id, title, lecture_date, folder_id) VALUES (1, 'Note', '2024-01-01', 1);";
/**
 * A fixed id, so that the expected rows and JSON texts can name it. In the case of version 22 it
 * was given to note 1 earlier, and the migration has to keep it instead of making another.
 */
const UUID = '018e0000-0000-7000-8000-000000000001';
/**
 * A note that already has its new id, with the map that leads from its old id 7 to it. So 7 can be
 * replaced in a message, as a number, as text or within note-7, while 8 is unknown to the map and
 * stays. Clearing such an unknown id is left to version 24, where note-8 turns into
 * note-deleted-8.
 */
const noteOfVersion23 = `
  INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('${UUID}', 'Note', '2024-01-01');
  CREATE TABLE migrated_entity_ids (entity_type, old_integer_id, new_uuid);
  INSERT INTO migrated_entity_ids VALUES ('lecture_note', 7, '${UUID}');`;

/**
 * Two cases turn on how ties are broken. In version 8, note 1 keeps summary 2, as a display order
 * of 2 goes before none at all; the summaries 4, 5 and 6 of note 2 share order 0, so the title
 * decides for 'a' and the lower id for 5. In version 26, note n keeps transcript b with the latest
 * edit, January 3, while d and e of note o have equal times and e, inserted last, stays.
 */
const CASES: readonly Case[] = [
  {
    what: 'of several summaries the first that is shown stays',
    version: 8,
    before: `${NOTE} INSERT INTO lecture_notes (id, title, lecture_date) VALUES (2, 'Other', '2024-01-01');
      DROP INDEX idx_note_components_unique_summary_per_note;
      INSERT INTO note_components (note_id, component_type, title, display_order) VALUES
        (1, 'summary', 'unordered', NULL), (1, 'summary', 'second', 2), (1, 'memo', 'memo', 3),
        (2, 'summary', 'b', 0), (2, 'summary', 'a', 0), (2, 'summary', 'a', 0);`,
    query: 'SELECT id, title FROM note_components',
    after: [
      [2, 'second'],
      [3, 'memo'],
      [5, 'a'],
    ],
  },
  {
    what: 'a memo without text becomes an empty document',
    version: 9,
    before: `${NOTE} INSERT INTO note_components (note_id, component_type, title) VALUES (1, 'memo', 'Memo');`,
    query: 'SELECT content_text FROM note_components',
    after: [['[{"type":"p","children":[{"text":""}]}]']],
  },
  {
    what: 'messages get a full record, with their attachments as parts',
    version: 17,
    before: `
      INSERT INTO chat_messages (session_id, role, content, is_aborted, attachments, created_at) VALUES
        (1, 'user', 'a', 1, '[]', 'then'), (1, 'user', 'b', 0, '[{"noteId":7},5]', 'then'), (1, 'user', 'c', 0, '{', 'then');`,
    query: 'SELECT message_status, message_json FROM chat_messages',
    after: [
      [
        'aborted',
        '{"id":"1","role":"user","metadata":{"dbId":1,"createdAt":"then","isAborted":true,"isLegacy":true},"parts":[{"type":"text","text":"a"}]}',
      ],
      [
        'legacy',
        '{"id":"2","role":"user","metadata":{"dbId":2,"createdAt":"then","attachments":[{"noteId":7},5],"isLegacy":true},' +
          '"parts":[{"type":"text","text":"b"},{"type":"data-note-attachment","id":"note-7","data":{"noteId":7}},{"type":"data-note-attachment","data":5}]}',
      ],
      [
        'legacy',
        '{"id":"3","role":"user","metadata":{"dbId":3,"createdAt":"then","isLegacy":true},"parts":[{"type":"text","text":"c"}]}',
      ],
    ],
  },
  {
    what: 'voice notes become notes',
    version: 18,
    before: `${NOTE} UPDATE lecture_notes SET type = 'voice_note';`,
    query: 'SELECT type FROM lecture_notes',
    after: [['note']],
  },
  {
    what: 'what refers to rows that are gone lets go, and an id given out earlier stays',
    version: 22,
    before: `${NOTE}
      CREATE TABLE migrated_entity_ids (entity_type, old_integer_id, new_uuid, PRIMARY KEY (entity_type, old_integer_id));
      INSERT INTO migrated_entity_ids VALUES ('lecture_note', 1, '${UUID}');
      INSERT INTO folders (id, name, parent_id, path) VALUES (5, 'Folder', 99, '/Folder');
      INSERT INTO note_components (note_id, component_type, title, metadata) VALUES
        (1, 'slide_memo', 'Kept', '{"slidesComponentId":"99"}'), (2, 'memo', 'Of a deleted note', NULL);
      INSERT INTO chat_sessions (id, note_id, title) VALUES (1, 1, 'Chat'), (2, 99, 'Chat of a deleted note');`,
    query: `
      SELECT id, folder_id, NULL FROM lecture_notes UNION ALL SELECT name, parent_id, NULL FROM folders UNION ALL
      SELECT title, note_id, metadata FROM note_components UNION ALL SELECT title, note_id, NULL FROM chat_sessions`,
    after: [
      [UUID, null, null],
      ['Folder', null, null],
      ['Kept', UUID, '{"slidesComponentId":null}'],
      ['Chat', UUID, null],
      ['Chat of a deleted note', null, null],
    ],
  },
  {
    what: 'digits are old ids too; a list of attachments with one unknown note stays whole',
    version: 27,
    before: `
      INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('42', 'Note', '2024-01-01');
      CREATE TABLE migrated_entity_ids (entity_type, old_integer_id, new_uuid, PRIMARY KEY (entity_type, old_integer_id));
      INSERT INTO migrated_entity_ids VALUES ('lecture_note', 42, '${UUID}');
      INSERT INTO chat_messages (id, session_id, role, content, attachments, message_json) VALUES
        ('a', 's', 'user', '', '[{"noteId":"42"}]', '{"parts":[{"type":"data-note-attachment","id":"p","data":[{"noteId":42}]}]}'),
        ('b', 's', 'user', '', '[{"noteId":42},{"noteId":43}]', '{');`,
    query: 'SELECT attachments, message_json FROM chat_messages',
    after: [
      [
        `[{"noteId":"${UUID}"}]`,
        `{"parts":[{"type":"data-note-attachment","id":"p","data":[{"noteId":"${UUID}"}]}]}`,
      ],
      ['[{"noteId":42},{"noteId":43}]', '{'],
    ],
  },
  {
    what: 'old note ids deep in a message follow their notes',
    version: 23,
    before: `${noteOfVersion23}
      INSERT INTO chat_messages (session_id, role, content, message_json) VALUES
        (1, 'user', '', '{"parts":[{"id":"note-7","output":{"hits":[{"noteId":"7"},{"noteId":8}]}}]}');`,
    query: 'SELECT message_json FROM chat_messages',
    after: [[`{"parts":[{"id":"note-${UUID}","output":{"hits":[{"noteId":"${UUID}"},{"noteId":8}]}}]}`]],
  },
  {
    what: 'note ids that nothing is known of are cleared',
    version: 24,
    before: `
      INSERT INTO chat_messages (session_id, role, content, message_json) VALUES
        (1, 'user', '', '{"parts":[{"id":"note-8","data":{"noteId":8}}]}');`,
    query: 'SELECT message_json FROM chat_messages',
    after: [['{"parts":[{"id":"note-deleted-8","data":{"noteId":null}}]}']],
  },
  {
    what: 'messages of a lost chat get one chat again',
    version: 25,
    before: `
      INSERT INTO chat_sessions (id, title) VALUES (1, 'Chat');
      INSERT INTO chat_messages (session_id, role, content) VALUES
        (1, 'user', 'a'), (5, 'user', 'b'), (5, 'user', 'c'), (6, 'user', 'd');`,
    query: `
      SELECT chat_sessions.title, content FROM chat_messages JOIN chat_sessions ON chat_sessions.id = session_id
      ORDER BY content`,
    after: [
      ['Chat', 'a'],
      ['Recovered Chat 5', 'b'],
      ['Recovered Chat 5', 'c'],
      ['Recovered Chat 6', 'd'],
    ],
  },
  {
    what: 'the transcript edited last stays, of equal ones the last made',
    version: 26,
    before: `
      INSERT INTO note_components (id, note_id, component_type, title, updated_at) VALUES
        ('a', 'n', 'transcript', '', '2024-01-02 00:00:00'), ('b', 'n', 'transcript', '', '2024-01-03 00:00:00'),
        ('c', 'n', 'transcript', '', '2024-01-01T00:00:00.000Z'),
        ('d', 'o', 'transcript', '', '2024-01-01 00:00:00'), ('e', 'o', 'transcript', '', '2024-01-01 00:00:00'),
        (NULL, 'n', 'memo', '', '2024-01-01 00:00:00'), ('', 'n', 'memo', '', '2024-01-01 00:00:00');`,
    query: "SELECT CASE WHEN id GLOB '*-7*' THEN 'new' ELSE id END FROM note_components ORDER BY rowid",
    after: [['b'], ['e'], ['new'], ['new']],
  },
  {
    what: 'components of one file and kind share a reference; rows without a parent stay behind',
    version: 28,
    before: `
      INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('n', 'Note', '2024-01-01');
      INSERT INTO file_metadata (inode, file_path, file_name, file_size, hash_sha256) VALUES (9007199254740993, '/a', 'a', 3, 'hash');
      INSERT INTO note_components (id, note_id, component_type, title, file_inode) VALUES
        ('a', 'n', 'recording', '', 9007199254740993), ('b', 'n', 'recording', '', 9007199254740993),
        ('c', 'n', 'slides', '', 9007199254740993), ('d', 'n', 'slides', '', 1);
      INSERT INTO chat_sessions (id, note_id, title) VALUES ('s', 'gone', 'Chat');`,
    query: `
      SELECT group_concat(component.id), kind, content_hash, r2_key = 'sync-blobs/v1/users/__local__/files/' || ref.id,
        CAST(link.file_inode AS TEXT), (SELECT note_id FROM chat_sessions)
      FROM note_components AS component JOIN file_refs AS ref ON ref.id = file_ref_id
      JOIN file_ref_local_files AS link USING (file_ref_id) GROUP BY ref.id ORDER BY component.id`,
    after: [
      ['a,b', 'recording', 'hash', 1, '9007199254740993', null],
      ['c', 'slides', 'hash', 1, '9007199254740993', null],
      ['d', 'slides', null, 1, '1', null],
    ],
  },
  {
    what: 'the owner of a team space becomes a member with that role',
    version: 34,
    before: `
      ALTER TABLE teamspaces ADD COLUMN owner_user_id TEXT; ALTER TABLE teamspace_members DROP COLUMN role;
      INSERT INTO teamspaces (id, name, owner_user_id) VALUES ('s', 'Space', 'me');
      INSERT INTO teamspace_members (id, space_id, user_id, email) VALUES ('1', 's', 'me', ''), ('2', 's', 'you', '');`,
    query: 'SELECT user_id, role FROM teamspace_members',
    after: [
      ['me', 'owner'],
      ['you', 'member'],
    ],
  },
];

test.each(CASES)('version $version: $what', async ({ version, before, query, after }) => {
  // node:sqlite enforces foreign keys by default. Here they have to be off from the start:
  // rebuildTable refuses to work otherwise, and several cases insert rows whose parent doesn't
  // exist.
  const database = new DatabaseSync(':memory:', { enableForeignKeyConstraints: false });
  createTablesOfVersion(database, version - 1);
  // Has to run between building the tables and migrating, since the odd rows are what the
  // migration is to find.
  database.exec(before);
  // The list starts at index 0 and versions at 1, so version 18 is at index 17. This holds as long
  // as the catalogue is in order and without gaps.
  const migration = MIGRATIONS[version - 1];
  // Awaited first, because applyMigration runs synchronously and can't wait for something to load.
  await migration?.prepare?.();
  if (migration) applyMigration(database, migration);
  // Rows become bare lists of values in the order of the selected columns, so the expected values
  // needn't repeat column names. The order of the rows counts too.
  expect(
    database
      .prepare(query)
      .all()
      .map((row) => Object.values(row)),
  ).toEqual(after);
});
