/*
 * Tests keywords from the merging of plain lists up to restoring them into an account. Work
 * wrapped in `inAccount` reaches the library's database, while the same calls outside it reach the
 * settings, and the last test relies on that difference. Notes a, b and c are added anew before
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { mergeKeywordPrompt } from '#shared/notes/keywords.ts';
import { DatabaseService } from '../database-service.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { contextStore } from './context-store.ts';
import {
  readAncestorFolderKeywords,
  readInheritedFolderKeywords,
  readMergedKeywordPrompt,
} from './keyword-prompt.ts';

let library: TestLibrary;
let account: AccountOperationContext;
const inAccount = <T>(work: () => T) => runWithAccountOperation(account, work);

beforeEach(async () => {
  library = createTestLibrary();
  // `accountId` may be null here: the context store chooses its place by whether a `dataStore` is
  // there.
  account = { accountId: null, dataStore: library.store, storageRoot: library.path(''), auth: null };
  for (const id of ['a', 'b', 'c']) await library.addNote(id);
  settingsStorage.open(library.path('../user'), createSecrets(library.path('../user')));
  // Must bear the name that the context store uses for its settings entries.
  settingsStorage.registerNamespace({ name: 'transcriptionContext', defaults: {} });
});
afterEach(() => library.remove());

// The separator counts: 590 + 2 + 8 = 600 fits, 590 + 2 + 9 = 601 doesn't. Words that differ only
// in case are one, and the first spelling stays.
test.each([
  [['Alpha, beta', 'ALPHA\nGamma', null], 'Alpha, beta, Gamma'],
  [[' , \n', undefined], null],
  // The word that no longer fits ends the list, also for shorter ones.
  [['x'.repeat(590), `${'y'.repeat(9)},z`], 'x'.repeat(590)],
  [['x'.repeat(590), 'y'.repeat(8)], `${'x'.repeat(590)}, ${'y'.repeat(8)}`],
])('keywords of several places become one list: %#', (tiers, merged) => {
  expect(mergeKeywordPrompt(tiers)).toBe(merged);
});

test('a note has keywords of its own, and those of its folders', async () => {
  await inAccount(async () => {
    // With nothing saved yet, reading gives blanks and deleting doesn't fail.
    expect(await contextStore.getContext('a')).toBe('');
    expect(await contextStore.getAllContexts()).toEqual({});
    await contextStore.deleteContext('a');
    expect(await readMergedKeywordPrompt('a')).toBeNull();

    const { folders, lectureNotes } = DatabaseService.getInstance();
    const top = await folders.createFolder({ name: 'Biology' });
    const middle = await folders.createFolder({ name: 'Term 1', parent_id: top.id });
    const inner = await folders.createFolder({ name: 'Cells', parent_id: middle.id });
    // "Term 1" gets no keywords, so it is missing from the lists below, although the walk to
    // "Biology" passes through it.
    await folders.updateFolder(top.id, { keywords: 'Enzyme, thylakoid' });
    await folders.updateFolder(inner.id, { keywords: 'lumen' });
    await lectureNotes.updateLectureNote('a', { folder_id: inner.id });
    await contextStore.saveContext('a', 'Thylakoid, Calvin');
    await contextStore.saveContext('b', 'other');

    // The note's own words come first, then the nearest folder's, then the top one's. "thylakoid"
    // is dropped, as the note has it already. The inherited list runs the other way, from the top
    // down.
    expect(await readMergedKeywordPrompt('a')).toBe('Thylakoid, Calvin, lumen, Enzyme');
    const biology = { folderName: 'Biology', keywords: 'Enzyme, thylakoid' };
    expect(await readInheritedFolderKeywords('a')).toEqual([
      biology,
      { folderName: 'Cells', keywords: 'lumen' },
    ]);
    expect(await readAncestorFolderKeywords(inner.id)).toEqual([biology]);

    // A circle, as two devices can make one.
    await library.store.execute('UPDATE folders SET parent_id = ? WHERE id = ?', [inner.id, top.id]);
    // The walk goes Cells, Term 1, Biology and stops when Cells comes up again; Cells itself is
    // then cut off as the start.
    expect(await readAncestorFolderKeywords(inner.id)).toEqual([biology]);

    // The keywords of b keep their row, but the join with living notes leaves them out.
    await library.store.execute("UPDATE lecture_notes SET deleted_at = 'now' WHERE id = 'b'");
    expect(await contextStore.getAllContexts()).toEqual({ a: 'Thylakoid, Calvin' });
    await expect(contextStore.saveContext('b', 'x')).rejects.toThrow('note_not_found');
    await expect(contextStore.saveContext(' ', 'x')).rejects.toThrow('invalid_note_context');
  });
});

test('keywords from before there were accounts come into one only when the user says so', async () => {
  // Outside `inAccount`, so this goes to the settings.
  await contextStore.saveContext('a', 'b, c, a, b');
  expect(await contextStore.getContext('a')).toBe('b, c, a, b');
  await inAccount(async () => {
    const confirm = vi.fn(async () => false);
    expect(await contextStore.restorePreviousContext('c', confirm)).toEqual({ status: 'missing' });
    expect(confirm).not.toHaveBeenCalled();
    await contextStore.saveContext('a', 'a, b');
    expect(await contextStore.restorePreviousContext('a', confirm)).toEqual({ status: 'cancelled' });
    confirm.mockResolvedValue(true);
    // Only "c" is new to the account's "a, b", and it goes to the end.
    expect(await contextStore.restorePreviousContext('a', confirm)).toEqual({
      status: 'restored',
      context: 'a, b, c',
    });
    expect(await contextStore.getContext('a')).toBe('a, b, c');
  });
  // Restoring copied the text: the settings still hold it with its order and its repeated word.
  expect(await contextStore.getContext('a')).toBe('b, c, a, b');
  await expect(contextStore.restorePreviousContext('a', async () => true)).rejects.toThrow('invalid_note');
});
