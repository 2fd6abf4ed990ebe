/*
 * Checks that a note has one holder at a time, that a refused call locks nothing, and that
 * accounts don't share locks.
 */
import { expect, test } from 'vitest';
import { acquireNoteWork } from './note-work.ts';

test('one kind of work at a time holds a note, per account', () => {
  const release = acquireNoteWork('a', ['n1', 'n1', 'n2'], 'move');
  expect(() => acquireNoteWork('a', ['n3', 'n1'], 'recording')).toThrow('note_work_active');
  acquireNoteWork('a', ['n3'], 'recording')();
  acquireNoteWork(null, ['n1'], 'recording')();
  acquireNoteWork(undefined, ['n1'], 'recording')();

  release();
  const newer = acquireNoteWork('a', ['n1'], 'transcription');
  // Releasing a second time must leave the lock that `newer` now holds.
  release();
  expect(() => acquireNoteWork('a', ['n1'], 'move')).toThrow('note_work_active');
  newer();
  expect(() => acquireNoteWork('a', ['n1', ' '], 'move')).toThrow('note_work_invalid_identity');
  acquireNoteWork('a', ['n1'], 'move')();
});
