/*
 * Checks the history functions as plain values: each case builds a history by hand, applies
 * visits, steps or a pruning, and compares the outcome. A table at the end covers when two
 * locations count as the same.
 */
import { expect, test } from 'vitest';
import { type NavigationHistory, pruneNoteEntries, step, visit } from './history.ts';
import { type AccountId, isSameLocation, type NavigationLocation, ROOT_HOME } from './location.ts';

const note = (noteId: string, accountId?: AccountId): NavigationLocation => ({
  section: 'note',
  noteId,
  ...(accountId === undefined ? {} : { accountId }),
});
const at = (index: number, ...entries: NavigationLocation[]): NavigationHistory => ({ entries, index });

test('going somewhere new forgets the way forward, and staying keeps it', () => {
  const history = at(2, ROOT_HOME, note('a'), note('b'));
  // From index 2, two steps reach index 0, where a third changes nothing.
  const back = step(step(history, -1), -1);
  expect(step(back, -1)).toEqual(back);
  // toBe asks for the very same object, not just an equal one.
  expect(visit(back, ROOT_HOME)).toBe(back);
  expect(visit(back, note('c'))).toEqual(at(1, ROOT_HOME, note('c')));
});

test('a place that names no account stays in the current one', () => {
  // Null has to carry over just like a name, since only undefined means that no account is named.
  for (const account of ['anna', null]) {
    const history = at(0, { ...ROOT_HOME, accountId: account });
    expect(visit(history, note('a')).entries[1]).toEqual(note('a', account));
  }
});

test('a note that is gone leaves the closest earlier place, of its own account only', () => {
  const gone = note('x', 'anna');
  const [a, b, other] = [note('a', 'anna'), note('b', 'anna'), note('x', null)];
  // Two entries are kept by the time the current one is dropped, so the index becomes 1. The same
  // note id under account null survives.
  expect(pruneNoteEntries(at(2, a, other, gone, b), 'x', 'anna')).toEqual(at(1, a, other, b));
  // With nothing earlier to fall back on, the later place becomes current.
  expect(pruneNoteEntries(at(0, gone, b), 'x', 'anna')).toEqual(at(0, b));
  expect(pruneNoteEntries(at(1, gone, gone), 'x', 'anna')).toEqual(
    at(0, { ...ROOT_HOME, accountId: 'anna' }),
  );
  // No step from a place to the same place.
  expect(pruneNoteEntries(at(2, a, gone, a, b), 'x', 'anna')).toEqual(at(0, a, b));
});

// An absent account differs from null, while order and repeats of the note ids in a chat's scope
// make no difference.
test.each<[NavigationLocation, NavigationLocation, boolean]>([
  [note('a'), note('a', null), false],
  [{ section: 'study' }, { section: 'study', view: 'history' }, false],
  [{ section: 'plugins' }, { section: 'plugins', destination: { kind: 'marketplace' } }, false],
  [
    { section: 'chat', sourceScope: { kind: 'notes', noteIds: ['b', 'a', 'a'] } },
    { section: 'chat', sourceScope: { kind: 'notes', noteIds: ['a', 'b'] } },
    true,
  ],
])('%j and %j are the same place: %s', (a, b, isSame) => expect(isSameLocation(a, b)).toBe(isSame));
