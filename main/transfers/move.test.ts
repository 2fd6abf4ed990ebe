/*
 * Runs moves between the device and the account "ann" on real databases and files, and checks what
 * each place has afterwards. Each test gets a fresh folder with one lecture in it, then calls
 * prepareMove, which writes down the job and holds the rows, and runMove, which copies, verifies
 * and removes the source. Crashes, slow clouds and writes from other devices are imitated by
 * changing the journal, the reservations or the files between those calls. Whether rows are held
 * is mostly found out by writing to them: a held row answers with transfer_in_progress.
 */
import {
  existsSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildSyncBlobR2KeyPrefix, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import { findImageOriginal } from '#main/notes/files/image-originals.ts';
import { GAPS_TABLE } from '#main/notes/transcripts/transcript-gaps.ts';
import { memoryFolder } from '#tests/killed-process.ts';
import { findMovedFiles } from './content/moved-files.ts';
import { readMovedContent } from './content/moved-rows.ts';
import { createTurns } from './content/row-digests.ts';
import { isFinal, openTransferJournal, type TransferJob } from './journal/journal.ts';
import { keepBoth, type MoveNeeds, prepareMove, runMove, takeBackMove } from './move.ts';
import { recoverReservations } from './recovery.ts';
import { addLecture, id, openPlaces, REQUEST, ROOT, type TestPlaces } from './test-places.ts';

let folder: string;
let places: TestPlaces;
beforeEach(async () => {
  folder = mkdtempSync(path.join(memoryFolder(), 'orvo-move-'));
  places = openPlaces(folder);
  await addLecture(places);
});
// Closes whatever places refers to by then, so a test that closes a part of it has to open the
// places again.
afterEach(() => {
  places.close();
  rmSync(folder, { recursive: true, force: true });
});

const rows = (side: 'device' | 'ann', query: string) =>
  places.databases[side]
    .prepare(query)
    .all()
    .map((row) => ({ ...row }));
const livingNotes = (side: 'device' | 'ann') =>
  rows(side, 'SELECT title FROM lecture_notes WHERE deleted_at IS NULL').length;
/**
 * With a confirm that answers false, runMove copies everything and then stops in "verifying" with
 * both places filled. Tests use this to step in between the copy and the removal.
 */
const withCloud = (confirm: MoveNeeds['confirm']): MoveNeeds => ({
  ...places,
  needsCloud: async () => true,
  confirm,
});

test('what names a row or a file names the new one afterwards, and other things stay', async () => {
  const { targetId } = await runMove(places, await prepareMove(places, REQUEST));
  expect(rows('ann', 'SELECT name, path, user_id FROM folders ORDER BY path')).toEqual([
    { name: 'Physics', path: '/Physics', user_id: 'ann' },
    { name: 'Week 1', path: '/Physics/Week 1', user_id: 'ann' },
  ]);
  // The requested folder has no parent in its new place, and targetId is the new id it was given
  // when the move was prepared.
  expect(rows('ann', 'SELECT id FROM folders WHERE parent_id IS NULL')).toEqual([{ id: targetId }]);

  const [note] = rows('ann', 'SELECT id FROM lecture_notes');
  const [chat] = rows('ann', 'SELECT note_id, context_config FROM chat_sessions');
  // The id of the moved note is replaced by its new one, while id(99), which isn't part of the
  // move, stays as it was.
  expect(JSON.parse(String(chat?.context_config))).toEqual({ noteIds: [note?.id, id(99)] });
  // The join finds a row only if the id inside the memo's metadata is that of a component in the
  // new place.
  expect(
    rows(
      'ann',
      `SELECT slides.component_type FROM note_components AS memo
        JOIN note_components AS slides ON slides.id = memo.metadata ->> 'slidesComponentId'`,
    ),
  ).toEqual([{ component_type: 'slides' }]);

  const [slides] = rows('ann', "SELECT id FROM note_components WHERE component_type = 'slides'");
  const [week] = rows('ann', "SELECT id FROM folders WHERE name = 'Week 1'");
  // The history is stored under the new id of the component, and an id inside its text is
  // rewritten as well: here that of the folder "Week 1".
  const history = path.join(places.target.storageRoot, 'note-history', `${slides?.id}.jsonl`);
  expect(JSON.parse(readFileSync(history, 'utf8')).contentText).toBe(week?.id);

  const [text] = rows(
    'ann',
    "SELECT content_text FROM note_components WHERE component_type = 'meeting_notes'",
  );
  const pictures = JSON.parse(String(text?.content_text));
  expect(String(text?.content_text)).not.toContain('localPath');
  // Each picture's address ends in the id of a file reference. Following it to the local file
  // shows that the link leads to a real copy, not merely that it was changed.
  const shown = pictures.map(({ url }: { url: string }) => {
    const [file] = rows(
      'ann',
      `SELECT file_path FROM file_ref_local_files JOIN file_metadata ON inode = file_inode
        WHERE file_ref_id = '${url.slice('orvo-file:///'.length)}'`,
    );
    return String(file?.file_path);
  });
  expect(shown.map((file: string) => readFileSync(file, 'utf8'))).toEqual(['Small picture', 'Old picture']);
  // The large original isn't named by the text; it is found from the small picture's path and
  // reference, so it has to be copied along with it.
  const original = await findImageOriginal(shown[0], pictures[0].fileRefId);
  expect(readFileSync(String(original), 'utf8')).toBe('Large picture');
});

test('a part that is still to be transcribed doesn’t wait for what the former account lacked', async () => {
  places.databases.device.exec(`${GAPS_TABLE};
    INSERT INTO transcript_gaps (id, note_id, component_id, start_ms, end_ms, wait, created_at)
      SELECT 'gap', note_id, id, 1000, 9000, 'quota', 1 FROM note_components LIMIT 1`);
  // The gap keeps its times, but its wait for "quota" is cleared: that was a limit of the place it
  // came from.
  await runMove(places, await prepareMove(places, REQUEST));
  expect(rows('ann', 'SELECT start_ms, wait FROM transcript_gaps')).toEqual([{ start_ms: 1000, wait: null }]);
});

test('files that are missing here hold nothing up but the move, and are named by their notes', async () => {
  // A key for an uploaded file doesn't replace the file: with the slides gone from the disk the
  // move is still refused.
  places.databases.device.exec("UPDATE file_refs SET r2_key = 'uploaded' WHERE kind = 'slides'");
  const slides = path.join(folder, 'data/storage/slides/forces.pdf');
  renameSync(slides, `${folder}/elsewhere`);
  await expect(prepareMove(places, REQUEST)).rejects.toMatchObject({
    code: 'transfer_attachment_missing',
    noteIds: [id(3)],
  });
  // Goes through only because prepareMove threw before it held any rows.
  places.databases.device.exec("UPDATE lecture_notes SET title = 'Free'");
  renameSync(`${folder}/elsewhere`, slides);
  expect(await runMove(places, await prepareMove(places, REQUEST))).toMatchObject({ state: 'completed' });
});

test('what another device of the account has not sent yet holds a move up, and what is gone for good does not', async () => {
  const { ann } = places.databases;
  const user_id = 'ann';
  // Column names come from the keys and values are bound in the same order, so each row names just
  // the columns it needs.
  const insert = (table: string, row: Record<string, string | null>) =>
    ann
      .prepare(`INSERT INTO ${table} (${Object.keys(row)}) VALUES (${Object.keys(row).map(() => '?')})`)
      .run(...Object.values(row));
  insert('folders', { id: ROOT, name: 'Physics', path: '/', user_id });
  // Makes a note and one component in it, whose id is 50 higher: number 10 gives note id(10) and
  // component id(60).
  const component = (number: number, component_type: string, file_ref_id: string | null) => {
    insert('lecture_notes', { id: id(number), title: 'Forces', lecture_date: '2026-03-02', folder_id: ROOT });
    if (file_ref_id) {
      const r2_key = `${buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER)}${file_ref_id}`;
      insert('file_refs', { id: file_ref_id, kind: 'recording', r2_key });
    }
    insert('note_components', {
      id: id(number + 50),
      note_id: id(number),
      component_type,
      title: '',
      file_ref_id,
    });
  };
  // Three cases: note 10 has a reference but no record of a local file, note 11 gets such a record
  // below, and note 12 has no reference at all.
  component(10, 'recording', id(70));
  component(11, 'recording', id(71));
  component(12, 'video', null);
  // Its file was here once.
  insert('file_ref_local_files', { file_ref_id: id(71), file_inode: null });

  const content = await readMovedContent(
    places.target.dataStore,
    { accountId: 'ann', kind: 'folder', id: ROOT },
    createTurns(),
  );
  const { obstacles } = await findMovedFiles(places.target, content, false);
  // Only 10 and 12 hold the move up. Sorted, as the order of the obstacles doesn't matter.
  expect([...obstacles].sort()).toEqual([id(10), id(12)]);
});

test('what somebody else has put into a chat in a channel does not become the account’s own', async () => {
  // Ben's message is in the same chat, id(4), as the account's own message id(5), and differs from
  // it by its user and channel.
  places.databases.device.exec(`INSERT INTO chat_messages (id, session_id, user_id, channel_id, role, content)
    VALUES ('${id(6)}', '${id(4)}', 'ben', 'club', 'assistant', 'Mine')`);
  const root = { accountId: null, kind: 'folder', id: ROOT } as const;
  const { rows } = await readMovedContent(places.source.dataStore, root, createTurns());
  expect(rows.filter(({ kind }) => kind === 'chat_message').map((row) => row.id)).toEqual([id(5)]);
});

test('nothing leaves before the cloud has it, and each way to cancel keeps what it says', async () => {
  const wait = withCloud(async () => false);
  let job: TransferJob = await runMove(wait, await prepareMove(wait, REQUEST));
  expect(job).toMatchObject({ state: 'verifying', lastError: null });
  // The cloud could not be asked for a while.
  job = places.journal.recordError(job, 'network_error');
  expect(await runMove(wait, job)).toMatchObject({ state: 'verifying', lastError: null });
  expect([livingNotes('device'), livingNotes('ann')]).toEqual([1, 1]);
  // The copies are held as well: a change to them would be lost if the move were cancelled.
  expect(() => places.databases.ann.exec("UPDATE lecture_notes SET title = 'Changed'")).toThrow(
    'transfer_in_progress',
  );

  const copies =
    places.journal.files(job)?.map(({ target }) => path.join(places.target.storageRoot, target)) ?? [];
  // Checked before cancelling, as an empty list would pass both checks on the files.
  expect(copies).toHaveLength(6);
  expect(copies.every(existsSync)).toBe(true);
  job = await takeBackMove(wait, job);
  expect(job.state).toBe('cancelled');
  expect([livingNotes('device'), livingNotes('ann')]).toEqual([1, 0]);
  expect(copies.some(existsSync)).toBe(false);

  // Somebody wrote into the source on another device, after the copy.
  job = await runMove(wait, await prepareMove(wait, { ...REQUEST, requestId: 'second' }));
  // Imitates a write that came from elsewhere: the hold would refuse it here, so it is lifted by
  // hand first. The next runMove holds the rows again before it compares them.
  places.databases.device.exec('DELETE FROM account_transfer_reservations');
  places.databases.device.exec("UPDATE lecture_notes SET title = 'Written elsewhere'");
  await expect(
    runMove(
      withCloud(async () => true),
      job,
    ),
  ).rejects.toThrow('transfer_source_changed');
  // runMove threw, so the job has to be read from the journal again. The changed note was noticed
  // before anything was removed, which is why the move can still be cancelled.
  job = places.journal.get(job.id);
  expect(job.state).toBe('verifying');
  // Unlike takeBackMove this leaves the copies where they are, so one living note remains in each
  // place.
  expect(await keepBoth(places.journal, places.source, job)).toMatchObject({ state: 'cancelled' });
  expect([livingNotes('device'), livingNotes('ann')]).toEqual([1, 1]);
});

test('what another device writes during a move stays, and the move can be cancelled, also after a crash', async () => {
  const wait = withCloud(async () => false);
  const sure = withCloud(async () => true);
  const job = await runMove(wait, await prepareMove(wait, REQUEST));
  // The program ended right before it removed the notes.
  places.journal.advance(job, 'removing_source');
  places.databases.device.exec('DELETE FROM account_transfer_reservations');
  places.databases.device.exec("UPDATE lecture_notes SET title = 'Written elsewhere'");
  await expect(runMove(sure, places.journal.get(job.id))).rejects.toThrow('transfer_source_changed');
  // The failed comparison has put the job back from "removing_source" to "verifying".
  expect(places.journal.get(job.id).state).toBe('verifying');
  expect(await takeBackMove(sure, places.journal.get(job.id))).toMatchObject({ state: 'cancelled' });
  // Cancelling removes the copy alone; the text written in the meantime survives in the source.
  expect(rows('device', 'SELECT title FROM lecture_notes WHERE deleted_at IS NULL')).toEqual([
    { title: 'Written elsewhere' },
  ]);
  expect(livingNotes('ann')).toBe(0);
  // A new request id makes this a new job, which reads the notes as they are now, with the changed
  // title.
  const again = { ...REQUEST, requestId: 'again' };
  expect(await runMove(sure, await prepareMove(sure, again))).toMatchObject({ state: 'completed' });
});

test('nobody takes what colleagues wrote out of their channel', async () => {
  const { ann } = places.databases;
  ann.exec(`INSERT INTO channels (id, name) VALUES ('team', 'Team');
    INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('m', 'team', 'ann', '');
    INSERT INTO folders (id, name, path, channel_id, user_id) VALUES ('${id(10)}', 'Ours', '/', 'team', 'ann');
    INSERT INTO lecture_notes (id, title, lecture_date, folder_id, channel_id, user_id) VALUES
      ('${id(11)}', 'Ann’s', '2026-03-02', '${id(10)}', 'team', 'ann'),
      ('${id(12)}', 'Ben’s', '2026-03-02', '${id(10)}', 'team', 'ben')`);
  // Source and target are swapped, as this move goes from the account to the device.
  const back = { ...places, source: places.target, target: places.source };
  const ofAnn = { ...REQUEST, sourceAccountId: 'ann', targetAccountId: null };
  const move = async (sourceKind: 'note' | 'folder', number: number) =>
    runMove(
      back,
      await prepareMove(back, { ...ofAnn, sourceKind, sourceId: id(number), requestId: id(number) }),
    );
  for (const [kind, number] of [
    ['folder', 10],
    ['note', 12],
  ] as const)
    await expect(move(kind, number)).rejects.toThrow('move_contains_others_content');
  // Writes to both notes, which shows that the two refused moves left nothing held.
  ann.exec("UPDATE lecture_notes SET title = title || ', free'");
  expect(await move('note', 11)).toMatchObject({ state: 'completed' });
  expect(rows('ann', 'SELECT title FROM lecture_notes WHERE deleted_at IS NULL')).toEqual([
    { title: 'Ben’s, free' },
  ]);
});

test('a copy that was damaged, or a source that goes on changing, keeps the source', async () => {
  const wait = withCloud(async () => false);
  const job = await runMove(wait, await prepareMove(wait, REQUEST));
  const [copy] = places.journal.files(job) ?? [];
  // The rows of the copy are untouched, so only the comparison of the files themselves can find
  // this.
  writeFileSync(path.join(places.target.storageRoot, String(copy?.target)), 'Damaged');
  const sure = withCloud(async () => true);
  await expect(runMove(sure, job)).rejects.toThrow('transfer_attachment_changed');
  expect(livingNotes('device')).toBe(1);
  // The job stays open: the source is whole, and the user can still cancel.
  expect(isFinal(places.journal.get(job.id))).toBe(false);
});

test('a disk without room for the copies keeps a move from beginning, and nothing is held', async () => {
  // 2 ** 42 bytes are 4 TiB. The file only gets that length, and the room needed is reckoned from
  // it.
  const film = path.join(folder, 'data/storage/videos/forces.mp4');
  // Larger than any disk, without taking room on this one.
  truncateSync(film, 2 ** 42);
  await expect(prepareMove(places, REQUEST)).rejects.toThrow('transfer_no_room');
  places.databases.device.exec("UPDATE lecture_notes SET title = 'Free'");
  // The room is checked before the job is added to the journal, so there is no job to recover or
  // cancel.
  expect(places.journal.involving(null)).toEqual([]);
});

test('a copy that fails leaves no files behind, and the next try takes them as they are by then', async () => {
  const { journal, target } = places;
  const job = await prepareMove(places, REQUEST);
  const film = path.join(folder, 'data/storage/videos/forces.mp4');
  let copies: string[] = [];
  // Taken before the spy is set, as the replacement would otherwise call itself.
  const save = journal.saveFiles.bind(journal);
  // Changes the film exactly between planning the copies and making them. Only the first call is
  // replaced: the later one, which clears the plan after the failure, reaches the real method.
  vi.spyOn(journal, 'saveFiles').mockImplementationOnce((planned, files) => {
    save(planned, files);
    copies = files?.map((file) => path.join(target.storageRoot, file.target)) ?? [];
    writeFileSync(film, 'Longer than when the move looked at it');
  });
  await expect(runMove(places, job)).rejects.toThrow('transfer_attachment_changed');
  expect(copies).toHaveLength(6);
  expect(copies.filter(existsSync)).toEqual([]);
  // With the plan cleared, the files are looked at again and the longer film is copied as it is
  // now.
  expect(await runMove(places, journal.get(job.id))).toMatchObject({ state: 'completed' });
});

test('a note takes part in one move, and a request is made once', async () => {
  const job = await prepareMove(places, REQUEST);
  // The same request finds the job it already has, so asking twice starts nothing new. The same
  // request id with another source is a conflict.
  expect(places.journal.find(REQUEST)).toEqual(job);
  expect(() => places.journal.find({ ...REQUEST, sourceId: id(2) })).toThrow('transfer_request_conflict');
  // This note lies in the folder that is already moving, so its row is held by the first job.
  const ofNote = { ...REQUEST, requestId: 'other', sourceKind: 'note', sourceId: id(3) } as const;
  await expect(prepareMove(places, ofNote)).rejects.toThrow('transfer_source_busy');
  expect(places.journal.involving('ann')).toHaveLength(1);
  // Holding a folder also refuses new rows inside it, which would be missing from the list of what
  // moves.
  expect(() =>
    places.databases.device.exec(
      `INSERT INTO folders (id, name, path, parent_id) VALUES ('x', '', '', '${ROOT}')`,
    ),
  ).toThrow('transfer_in_progress');
});

test('a damaged journal is put aside, and both places keep what they have', async () => {
  const wait = withCloud(async () => false);
  await runMove(wait, await prepareMove(wait, REQUEST));
  // Closed before it is overwritten, so that the open database can't write over the damage.
  places.journal.close();
  const file = path.join(folder, 'data/database/account-transfers.db');
  writeFileSync(file, 'Damaged '.repeat(2000));
  const journal = openTransferJournal(file, 'device');
  // The journal opens empty instead of failing, so no job is left that could go on with the move.
  expect(journal?.involving(null)).toEqual([]);
  for (const { accountId, dataStore } of [places.source, places.target]) {
    // The rows are still held for a job the new journal doesn't know. Recovery has to free them,
    // or the update that follows would throw.
    await recoverReservations(dataStore, journal, accountId, () => true);
    await dataStore.execute("UPDATE lecture_notes SET title = 'Free'");
  }
  // Neither the source nor the finished copy is removed, as nothing tells any longer which of them
  // should go.
  expect([livingNotes('device'), livingNotes('ann')]).toEqual([1, 1]);
  journal?.close();
  // The journal of the former places is closed, so afterEach gets newly opened ones to close.
  places = openPlaces(folder);
});
