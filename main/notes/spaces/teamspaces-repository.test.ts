/*
 * Moves notes and folders between the personal space and team spaces on a real library database,
 * then reads the tables back to see which rows changed hands and which whole rows wait for upload.
 * Each test starts from a fresh library with the same channels and memberships, seen mostly from
 * the side of `ann`. The set-up helpers insert rows by plain SQL, past the repositories, so a test
 * can also build states that a move has to refuse. `emptyQueue` comes right before a move, so that
 * `queued` shows only what that move added. The queue is read from `ps_crud` where that table
 * exists and otherwise from a `powersync_crud` table made here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { tableExists } from '#main/database/schema/tables.ts';
import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';
import { FoldersRepository } from '../library/folders-repository.ts';
import { LectureNotesRepository } from '../library/lecture-notes-repository.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { TeamspacesRepository } from './teamspaces-repository.ts';

const IMAGE = '0190b0a0-0000-7000-8000-00000000000a';
let library: TestLibrary;
let spaces: TeamspacesRepository;

// The library comes first: it installs its store with `setDataStore`, and the repository built
// without an argument asks `getDataStore` for one.
beforeEach(() => {
  library = createTestLibrary();
  spaces = new TeamspacesRepository();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Each channel stands for one case: `team` has both members, `free` belongs to no workspace,
  // `foreign` is in Ann's workspace without her as a member, `other` is in a workspace she is not
  // in, and `archived` has her as a member but carries an archive date.
  library.database.exec(`
    INSERT INTO workspaces (id) VALUES ('w');
    INSERT INTO workspace_members (id, workspace_id, user_id, status) VALUES ('1', 'w', 'ann', 'active');
    INSERT INTO channels (id, name, workspace_id, archived_at) VALUES ('team', 'b', 'w', NULL),
      ('free', 'A', NULL, NULL), ('foreign', 'c', 'w', NULL), ('archived', 'd', NULL, 'then'), ('other', 'e', 'v', NULL);
    INSERT INTO channel_members (id, channel_id, user_id, email)
      VALUES ('1', 'team', 'ann', ''), ('2', 'team', 'bob', ''), ('3', 'free', 'ann', ''), ('4', 'archived', 'ann', '');
  `);
  if (isSynced()) return;
  // The upload queue as the sync engine has it: a diff against nothing drops the members that are null.
  library.database.exec('CREATE TABLE powersync_crud (op TEXT, id TEXT, type TEXT, data TEXT)');
  library.database.function('powersync_strip_subtype', (value) => value as string);
  // The old row is ignored, so a row `{"title":"x","folder_id":null}` is queued as
  // `{"title":"x"}`.
  library.database.function('powersync_diff', (_old, row) => {
    const members = Object.entries(JSON.parse(String(row))).filter(([, value]) => value !== null);
    return JSON.stringify(Object.fromEntries(members));
  });
});

// Removing the library closes its database and deletes its folder, so no rows pass from one test
// to the next.
afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

/**
 * Asked of the database at each call, because `runTestsOn` can have the same tests run on a store
 * of another kind.
 */
const isSynced = () => tableExists(library.database, 'ps_crud');

/** A note with a component on a file, a chat of its own, one of Bob's, and an image in its text. */
async function addNote(
  id: string,
  { channel = null as string | null, file = id, folder = null as string | null } = {},
) {
  const run = (statement: string, ...values: (string | null)[]) =>
    library.database.prepare(statement).run(...values);
  run(
    'INSERT INTO lecture_notes (id, title, lecture_date, channel_id, folder_id) VALUES (?, ?, ?, ?, ?)',
    id,
    id,
    '',
    channel,
    folder,
  );
  // Two notes may name the same file. The second insert is then ignored, and the file keeps the
  // channel that the first note gave it.
  run(
    "INSERT OR IGNORE INTO file_refs (id, kind, r2_key, channel_id) VALUES (?, 'slides', '', ?)",
    file,
    channel,
  );
  run(
    "INSERT INTO note_components (id, note_id, component_type, title, file_ref_id, channel_id) VALUES (?, ?, 'slides', '', ?, ?)",
    `${id} slides`,
    id,
    file,
    channel,
  );
  // A session and its message share one id, such as `note ann`, in their two tables; that id also
  // serves as the message's `session_id`.
  for (const user of ['ann', 'bob']) {
    run(
      "INSERT INTO chat_sessions (id, user_id, note_id, title, channel_id) VALUES (?, ?, ?, '', ?)",
      `${id} ${user}`,
      user,
      id,
      channel,
    );
    run(
      "INSERT INTO chat_messages (id, user_id, session_id, role, content, channel_id) VALUES (?, ?, ?, 'user', '', ?)",
      `${id} ${user}`,
      user,
      `${id} ${user}`,
      channel,
    );
  }
}

/**
 * Adds only the text that shows the image. The component gets no channel, so it lies in the
 * personal space, and the `file_refs` row of the image has to be inserted by the test itself.
 */
function showImage(noteId: string): void {
  library.database
    .prepare(
      "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, 'summary', '', ?)",
    )
    .run(`${noteId} text`, noteId, `[{"type":"img","url":"orvo-file:///${IMAGE}","children":[{"text":""}]}]`);
}

/** What lies in a space, as `table:id`. */
function contentOf(channel: string | null): string[] {
  // `IS ?` also matches null, so the personal space can be read the same way. The result follows
  // the order of the table names and then of the ids, which the expected lists rely on.
  return DESKTOP_SYNC_TABLE_NAMES.flatMap((table) =>
    library.database
      .prepare(`SELECT id FROM ${table} WHERE channel_id IS ? ORDER BY id`)
      .all(channel)
      .map(({ id }) => `${table}:${id}`),
  );
}

/** The whole rows that wait for their upload. */
const queued = () =>
  library.database
    .prepare(
      isSynced()
        ? "SELECT data ->> 'id' AS id, data ->> 'type' AS type, data -> 'data' AS data FROM ps_crud WHERE data ->> 'op' = 'PUT'"
        : 'SELECT id, type, data FROM powersync_crud',
    )
    .all()
    .map(({ id, type, data }) => ({ row: `${type}:${id}`, data: JSON.parse(String(data)) }));

const emptyQueue = () => library.database.exec(`DELETE FROM ${isSynced() ? 'ps_crud' : 'powersync_crud'}`);

test('a note goes into a team space with all that is its own, and back', async () => {
  await addNote('note');
  library.database.exec(`INSERT INTO file_refs (id, kind, r2_key) VALUES ('${IMAGE}', 'image', '')`);
  showImage('note');
  emptyQueue();
  await spaces.moveNoteToSpace('note', 'team', 'ann');
  // Bob's session and message are missing here on purpose: chats that belong to another member
  // stay where they are and don't block the move.
  const moved = [
    `file_refs:${IMAGE}`,
    'file_refs:note',
    'lecture_notes:note',
    'note_components:note slides',
    'note_components:note text',
    'chat_sessions:note ann',
    'chat_messages:note ann',
  ];
  expect(contentOf('team')).toEqual(moved);
  // Sorted on both sides, since the upload order differs from the table order: the file of a
  // component is queued after its note.
  expect(
    queued()
      .map(({ row }) => row)
      .sort(),
  ).toEqual([...moved].sort());
  // Images shown in texts are queued before everything else, and the uploaded row names its space
  // as `space_id`, whereas the local column is `channel_id`.
  expect(queued()[0]).toEqual({
    row: `file_refs:${IMAGE}`,
    data: expect.objectContaining({ space_id: 'team' }),
  });

  // On the way back no whole row is queued, because puts are made only for a move into a team
  // space.
  emptyQueue();
  await spaces.moveNoteToSpace('note', null, 'ann');
  expect(contentOf('team')).toEqual([]);
  expect(queued()).toEqual([]);
});

test.each([
  ['foreign', 'ann', 'space_member_required'],
  ['other', 'ann', 'workspace_member_required'],
  ['archived', 'ann', 'space_not_found'],
  ['gone', 'ann', 'space_not_found'],
  ['team', null, 'move_account_required'],
])('a move to %s by %s is refused: %s', async (channel, account, code) => {
  await addNote('note');
  await expect(spaces.moveNoteToSpace('note', channel, account)).rejects.toThrow(code);
  expect(contentOf(channel)).toEqual([]);
});

test('a move leaves alone what others made, use or work on', async () => {
  await addNote('note');
  // Both notes now have a component on the file `note`, which can lie in one space only.
  await addNote('neighbour', { file: 'note' });
  await expect(spaces.moveNoteToSpace('note', 'team', 'ann')).rejects.toThrow(
    'move_shared_attachment_requires_copy',
  );
  // With the last argument true, the check for shared files is skipped and the file goes along,
  // although `neighbour` still uses it.
  await spaces.moveNoteToSpace('note', 'team', 'ann', true);

  // The text names an image that has no `file_refs` row yet, which is refused before any question
  // of sharing comes up.
  await addNote('illustrated');
  showImage('illustrated');
  await expect(spaces.moveNoteToSpace('illustrated', 'team', 'ann')).rejects.toThrow(
    'transfer_attachment_reference_missing',
  );
  // The image now exists, but a text of `neighbour`, which stays, shows it too.
  library.database.exec(`INSERT INTO file_refs (id, kind, r2_key) VALUES ('${IMAGE}', 'image', '')`);
  showImage('neighbour');
  await expect(spaces.moveNoteToSpace('illustrated', 'team', 'ann')).rejects.toThrow(
    'move_shared_attachment_requires_copy',
  );

  // Bob's components would leave the team space with the note, so Ann may not move it. Without an
  // author, as `addNote` leaves them, they would pass.
  await addNote('ours', { channel: 'team' });
  library.database.exec("UPDATE note_components SET user_id = 'bob' WHERE note_id = 'ours'");
  await expect(spaces.moveNoteToSpace('ours', null, 'ann')).rejects.toThrow('move_contains_others_content');

  await addNote('recorded');
  // Other work on the note holds it until `release`; the same move then goes through.
  const release = acquireNoteWork('ann', ['recorded'], 'recording');
  await expect(spaces.moveNoteToSpace('recorded', 'team', 'ann')).rejects.toThrow('note_work_active');
  release();
  await spaces.moveNoteToSpace('recorded', 'team', 'ann');
});

test('a folder becomes one of the top level, with the paths below it', async () => {
  const folders = new FoldersRepository();
  const create = (name: string, parent_id?: string) =>
    folders.createFolder({ name, parent_id: parent_id ?? null });
  // `_` and `%` are wildcards in an SQL LIKE pattern, so these names show that paths are compared
  // literally.
  const a = await create('A_', (await create('T')).id);
  const b = await create('B%', a.id);
  const c = await create('C', b.id);
  await addNote('note', { folder: c.id });
  const places = async () =>
    Promise.all(
      [b, c].map(async ({ id }) => {
        const folder = await folders.getFolderById(id);
        return [folder?.path, folder?.parent_id, folder?.channel_id];
      }),
    );

  // Only `B%` and `C` change hands. Their former ancestors `T` and `A_` are neither moved nor
  // queued, hence two folder rows.
  emptyQueue();
  await spaces.moveFolderToSpace(b.id, 'team', 'ann');
  expect(await places()).toEqual([
    ['/B%', null, 'team'],
    ['/B%/C', b.id, 'team'],
  ]);
  expect(contentOf('team')).toContain('lecture_notes:note');
  expect(queued().filter(({ row }) => row.startsWith('folders'))).toHaveLength(2);
  // Unlike a note moved by itself, one that travels with its folder keeps its `folder_id`.
  const note = await new LectureNotesRepository().getLectureNoteById('note');
  expect(note).toMatchObject({ folder_id: c.id, channel_id: 'team' });

  // `C` leaves its parent, which stays in the team space, and takes the note back with it.
  await spaces.moveFolderToSpace(c.id, null, 'ann');
  expect((await places())[1]).toEqual(['/C', null, null]);

  // A note of `free` inside a folder of `team` makes the subtree span two spaces, which is
  // refused. The last line tries to put the note, by now personal, into that team folder and gets
  // null.
  await addNote('stray', { channel: 'free', folder: b.id });
  await expect(spaces.moveFolderToSpace(b.id, null, 'ann')).rejects.toThrow('move_inconsistent_scope');
  expect(await new LectureNotesRepository().moveLectureNote('note', b.id)).toBeNull();
});

test('an account lists the spaces that it may see', async () => {
  // The visible spaces depend on the account of the running operation, so the calls have to be
  // made inside this context.
  const context = { accountId: 'ann', dataStore: library.store, storageRoot: '', auth: null };
  await runWithAccountOperation(context, async () => {
    const listed = await spaces.listTeamspaces();
    expect(listed.map(({ id, members }) => [id, members.length])).toEqual([
      ['free', 1],
      ['team', 2],
    ]);
    // The archive date hides a space from the list, but not from a lookup by id.
    expect(await spaces.getTeamspaceById('archived')).toMatchObject({ name: 'd' });
    expect(await spaces.getTeamspaceById('foreign')).toBeNull();
    const create = (channel_id: string) =>
      new LectureNotesRepository().createLectureNote({ lecture_date: '', channel_id });
    await expect(create('foreign')).rejects.toThrow('space_member_required');
    expect((await create('team')).channel_id).toBe('team');
  });
});
