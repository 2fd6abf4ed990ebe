/*
 * Unpacks archives built in memory into a fresh folder per test, and checks both what arrives and
 * what is refused. Damaged archives start as valid ones with one field of the central directory
 * overwritten, so each refusal has a single cause.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { extractZipToDirectory } from './zip.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-zip-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * 5000 bytes, which the size fields of an untouched archive state; the cases below make them lie.
 */
const text = 'word '.repeat(1000);
const archive = (name = 'notes/a.txt', level: 0 | 6 = 6) =>
  Buffer.from(zipSync({ [name]: [strToU8(text), { level }] }));
/** Changes a field of the only entry in the central directory. */
function withField(zip: Buffer, offset: number, value: number, bytes = 2): Buffer {
  // Offsets count from the entry's signature and numbers are little-endian, as the format has
  // them. The buffer is changed in place, so every case needs an archive of its own.
  zip.writeUIntLE(value, zip.indexOf('PK\x01\x02', 0, 'latin1') + offset, bytes);
  return zip;
}

test('files come out as they went in, also before a comment at the end', async () => {
  const zip = zipSync({
    'empty/': new Uint8Array(),
    'notes/deep/a.txt': strToU8(text),
    'notes/../plain.txt': [strToU8('plain'), { level: 0 }],
    '회의.txt': new Uint8Array(),
  });
  // The end record is then no longer the last thing in the file and must be searched for
  // backwards.
  const comment = Buffer.alloc(100, ' ');
  await extractZipToDirectory(Buffer.concat([zip, comment]), path.join(folder, 'new'));
  const files = readdirSync(path.join(folder, 'new'), { recursive: true });
  // `notes/../plain.txt` stays inside the target and comes out as `plain.txt`; the entry `empty/`
  // leaves no folder.
  expect(files.sort()).toEqual(['notes', 'notes/deep', 'notes/deep/a.txt', 'plain.txt', '회의.txt']);
  expect(readFileSync(path.join(folder, 'new/notes/deep/a.txt'), 'utf8')).toBe(text);
  expect(readFileSync(path.join(folder, 'new/plain.txt'), 'utf8')).toBe('plain');
});

test('files whose names are in an old code page don’t replace each other', async () => {
  const zip = Buffer.from(zipSync({ 'AA.csv': strToU8('one'), 'BB.csv': strToU8('two') }));
  // 가 and 나 as Korean Windows writes them.
  const korean = zip.toString('latin1').replaceAll('AA.', '\xb0\xa1.').replaceAll('BB.', '\xb3\xaa.');
  // Two bytes replace two, so all offsets in the archive still hold. Neither name is valid UTF-8:
  // read as such, both would become the same replacement characters, and the second file would
  // overwrite the first.
  await extractZipToDirectory(Buffer.from(korean, 'latin1'), path.join(folder, 'new'));
  expect(readdirSync(path.join(folder, 'new'))).toHaveLength(2);
});

test('a few kilobytes don’t fill the memory and the disk', async () => {
  const large = new Uint8Array(3_000_000);
  const bomb = zipSync(Object.fromEntries([1, 2, 3, 4].map((number) => [`${number}.csv`, large])));
  expect(bomb.length).toBeLessThan(20_000);
  const target = path.join(folder, 'new');
  // No file is too large alone; the sum counts, 4 × 3,000,000 against 10,000,000. The folder stays
  // empty, so the refusal comes before the target is made.
  await expect(extractZipToDirectory(bomb, target, 10_000_000)).rejects.toThrow('would unpack to 12000000');
  expect(readdirSync(folder)).toEqual([]);
  // Files may share their bytes, and so be many times what is there.
  const declared = withField(Buffer.from(archive()), 24, 0xfffffff0, 4);
  await expect(extractZipToDirectory(declared, target)).rejects.toThrow('would unpack to 4294967280');
  // A sum that equals the limit still passes.
  await extractZipToDirectory(bomb, target, 12_000_000);
  expect(readdirSync(target)).toHaveLength(4);
});

// The fields by offset: 0 signature, 8 flags, 10 method, 20 packed size, 24 unpacked size, 42
// place of the local header. The long comment has 65,536 bytes, one more than its 16-bit length
// can state.
test.each<[string, Buffer, string]>([
  ['no archive', Buffer.from('PK'), 'Invalid zip: end of central directory not found'],
  [
    'a comment that is too long',
    Buffer.concat([archive(), Buffer.alloc(0x10000)]),
    'Invalid zip: end of central directory not found',
  ],
  ['a way out', archive('../x.txt'), 'Invalid zip entry path: ../x.txt'],
  ['an absolute path', archive('/tmp/orvo-x.txt'), 'Invalid zip entry path: /tmp/orvo-x.txt'],
  ['encrypted', withField(archive(), 8, 1), 'Encrypted plugin zips are not supported'],
  ['huge', withField(archive(), 24, 0xffffffff, 4), 'Zip64 plugin bundles are not supported'],
  ['method 12', withField(archive(), 10, 12), 'Unsupported zip compression method 12 for notes/a.txt'],
  ['cut off', withField(archive(undefined, 0), 20, 9, 4), 'Invalid zip: size mismatch for notes/a.txt'],
  ['more than it says', withField(archive(), 24, 9, 4), 'Invalid zip: size mismatch for notes/a.txt'],
  ['a wrong place', withField(archive(), 42, 5, 4), 'Invalid zip: local header missing for notes/a.txt'],
  ['a torn list', withField(archive(), 0, 0), 'Invalid zip: central directory entry is corrupt'],
])('refuses %s, and writes nothing of it', async (_what, zip, message) => {
  const target = path.join(folder, 'new');
  await expect(extractZipToDirectory(zip, target)).rejects.toThrow(message);
  // `../x.txt` would land in `folder`, beside the target, so the listing starts there. An empty
  // target folder may remain; files may not.
  expect(readdirSync(folder, { recursive: true })).not.toContain('x.txt');
  expect(readdirSync(folder, { recursive: true }).filter((name) => String(name).endsWith('.txt'))).toEqual(
    [],
  );
});
