/*
 * Pins the hashes of shared notes and folders to fixed values, then checks which changes to the
 * content move a hash and which leave it alone.
 */
import { expect, test } from 'vitest';
import { computeFolderShareContentHash, computeShareContentHash, cyrb53 } from './content-hash.ts';

test('hashes agree with those of links that other versions have made', () => {
  expect(cyrb53('a')).toBe(7929297801672961);
  expect(cyrb53('').toString(16)).toBe('bdcb81aee8d83');
  // Six parts are hashed as null even when absent, the optional ones are left out. A new key
  // written unconditionally would change this value.
  expect(computeShareContentHash({})).toBe('105e37b4682cb9');
});

test('a hash tells what a reader of the page would notice, and nothing else', () => {
  const audio = { fileName: 'a.mp3', sizeBytes: 5, durationSec: 1 };
  const before = { transcript: '[]', speakerNames: { SPEAKER_00: 'Ann', SPEAKER_01: 'Bo' }, audio };
  const hash = computeShareContentHash(before);
  // Names are sorted by key, the duration is dropped and an empty list adds no key, so the hashed
  // JSON is identical.
  const same = {
    ...before,
    speakerNames: { SPEAKER_01: 'Bo', SPEAKER_00: 'Ann' },
    audio: { ...audio, durationSec: 2 },
    images: [],
  };
  expect(computeShareContentHash(same)).toBe(hash);
  expect(computeShareContentHash({ ...before, audio: { ...audio, sizeBytes: 6 } })).not.toBe(hash);

  const nodes = ['b', 'a'].map((folderId) => ({
    folderId,
    name: folderId,
    parentFolderId: null,
    notes: [{ noteId: `${folderId}2` }, { noteId: `${folderId}1` }],
  }));
  const noteHashes = [
    { noteId: 'b1', hash: '1' },
    { noteId: 'a1', hash: '2' },
  ];
  const folder = { structure: { rootFolderId: 'a', nodes }, noteHashes };
  // Both orders sort to a, b before hashing.
  const turned = {
    structure: { rootFolderId: 'a', nodes: nodes.toReversed() },
    noteHashes: noteHashes.toReversed(),
  };
  expect(computeFolderShareContentHash(turned)).toBe(computeFolderShareContentHash(folder));
});
