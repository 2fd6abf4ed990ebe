/*
 * Runs a store over real in-memory SQLite databases and checks how its writes queue, roll back and
 * are announced. A fresh database and store are made before each test, and the listener set there
 * collects the table names of each committed change. Several tests start writes without awaiting
 * them, because the order in which those are asked for is what decides the result.
 */
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, expect, test } from 'vitest';
import { SqliteDataStore } from './sqlite-data-store.ts';
import { onLocalStoreWrite, onStoreChange } from './store-changes.ts';

let store: SqliteDataStore;
let announced: string[][];

beforeEach(() => {
  const database = new DatabaseSync(':memory:');
  database.exec(
    'CREATE TABLE notes (id TEXT PRIMARY KEY, inode INTEGER); CREATE TABLE folders (id TEXT PRIMARY KEY)',
  );
  store = new SqliteDataStore(() => database);
  announced = [];
  // Takes the place of the listener from the test before, so `announced` hears through one
  // listener at a time.
  onLocalStoreWrite(({ tables }) => announced.push([...tables]));
});

const add = (id: string) => store.execute('INSERT INTO notes (id) VALUES (?)', [id]);
/**
 * By rowid, the ids come in the order in which they were inserted.
 */
const ids = async () =>
  (await store.getAll<{ id: string }>('SELECT id FROM notes ORDER BY rowid')).map(({ id }) => id);

test('a write of another flow survives the rollback of the open transaction', async () => {
  const failing = store.writeTransaction(async () => {
    await add('undone');
    // Keeps the transaction open while the two writes below are asked for; they must queue behind
    // it instead of joining it.
    await sleep(5);
    throw new Error('changed my mind');
  });
  const other = add('kept');
  const otherTransaction = store.writeTransaction(async () => {
    await add('kept too');
    await store.writeTransaction(() => add('joined'));
  });

  await expect(failing).rejects.toThrow('changed my mind');
  await Promise.all([other, otherTransaction]);
  expect(await ids()).toEqual(['kept', 'kept too', 'joined']);
  // One entry for `kept` and one for the whole second transaction: its two writes name the same
  // table, and the nested call joins it.
  expect(announced).toEqual([['notes'], ['notes']]);
});

test('a nested failure that leaves the outer function undoes everything', async () => {
  const outer = store.writeTransaction(async (transaction) => {
    await add('outer');
    // The nested call opens no savepoint: its error passes through the outer function, and the one
    // rollback there undoes both rows.
    await transaction.writeTransaction(async () => {
      await add('inner');
      throw new Error('inner');
    });
  });
  await expect(outer).rejects.toThrow('inner');
  expect(await ids()).toEqual([]);
  expect(announced).toEqual([]);
});

test('work left running by a transaction writes on its own afterwards', async () => {
  let late: Promise<unknown> = Promise.resolve();
  await store.writeTransaction(() => {
    // The braces leave the promise unreturned, so the transaction commits without waiting for it.
    // The write still carries that transaction's context, but finds it closed and queues.
    late = sleep(2).then(() => add('late'));
  });
  const failing = store.writeTransaction(async () => {
    // Longer than the 2 ms above, so the late write is asked for while this transaction is open.
    await sleep(10);
    throw new Error('undone');
  });
  await expect(failing).rejects.toThrow('undone');
  await late;
  expect(await ids()).toEqual(['late']);
});

test('a failed write stops none of those behind it', async () => {
  const results = await Promise.allSettled([add('a'), add('a'), add('b')]);
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(await ids()).toEqual(['a', 'b']);
});

test('a listener that fails leaves the write reported as done, and the others are told', async () => {
  const failing = () => {
    throw new Error('listener');
  };
  const heard: string[] = [];
  const stops = [failing, () => heard.push('one'), () => heard.push('two')].map(onStoreChange);
  // Never heard, since the next line replaces it.
  onLocalStoreWrite(() => heard.push('replaced'));
  onLocalStoreWrite(() => heard.push('last'));
  await expect(add('a')).resolves.toEqual({ rowsAffected: 1 });
  for (const stop of stops) stop();
  await add('b');
  expect(heard).toEqual(['one', 'two', 'last', 'last']);
});

// The third changes no row in an empty table. The fourth does insert one, but begins with `WITH`,
// so no table is recognised.
test.each([
  ['INSERT OR REPLACE INTO "folders" (id) VALUES (1)', ['folders']],
  ['replace\n into [folders] (id) values (1)', ['folders']],
  ['UPDATE OR IGNORE notes SET id = 2', null],
  ['WITH x AS (SELECT 1) INSERT INTO folders (id) SELECT 5', null],
])('%s announces %j', async (sql, tables) => {
  await store.execute(sql);
  expect(announced).toEqual(tables ? [tables] : []);
});

test('inodes above 2^53 come back whole', async () => {
  // This is 2^53 + 1, which a number can't hold. The rows are then read again as bigints, and
  // those that fit, 7 and 1, are turned back into numbers.
  await store.execute("INSERT INTO notes (id, inode) VALUES ('big', ?), ('small', 7)", [9007199254740993n]);
  const rows = await store.getAll('SELECT id, inode, 1 AS one FROM notes');
  expect(rows).toEqual([
    { id: 'big', inode: 9007199254740993n, one: 1 },
    { id: 'small', inode: 7, one: 1 },
  ]);
});

test('a write tells which notes it was about, and one that was undone tells nothing', async () => {
  const database = new DatabaseSync(':memory:');
  database.exec(`CREATE TABLE lecture_notes (id TEXT, title TEXT);
    CREATE TABLE note_components (id TEXT, note_id TEXT);
    INSERT INTO lecture_notes (id) VALUES ('a'), ('b'), ('c');
    INSERT INTO note_components VALUES ('text', 'b')`);
  const notes: string[][] = [];
  onLocalStoreWrite(({ noteIds }) => notes.push([...noteIds].sort()));
  const library = new SqliteDataStore(() => database);
  const undone = library.writeTransaction(async (transaction) => {
    await transaction.execute("UPDATE lecture_notes SET title = 'x'");
    throw new Error('changed my mind');
  });
  await expect(undone).rejects.toThrow();
  await library.execute("UPDATE lecture_notes SET title = 'x' WHERE id < 'c'");
  await library.writeTransaction(async (transaction) => {
    // An update reports the note before and after, here b and c; the delete adds a.
    await transaction.execute("UPDATE note_components SET note_id = 'c'");
    await transaction.execute("DELETE FROM lecture_notes WHERE id = 'a'");
  });
  expect(notes).toEqual([
    ['a', 'b'],
    ['a', 'b', 'c'],
  ]);
});
