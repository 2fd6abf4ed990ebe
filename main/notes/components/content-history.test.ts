/*
 * Runs the history of overwritten texts against a real folder in the system's temporary directory,
 * which the program takes for its user data. Only `Date` is faked, so file operations still finish
 * by themselves while a test decides how much time lies between two saves. The history module
 * remembers files and swept folders by their path, so a new folder for each test also gives it a
 * fresh start.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { appendFile, mkdir, readdir, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { HISTORY_INTERVAL_MS, HISTORY_MAX_SNAPSHOTS, HISTORY_RETENTION_MS } from '../constants.ts';
import { readNoteContentHistory, recordOverwrittenNoteContent } from './content-history.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvo-history-'));
  locateUserData(() => folder);
  vi.useFakeTimers({ toFake: ['Date'] });
});

afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

const overwrite = (content_text: string, next: string, options?: { always?: boolean; type?: string }) =>
  recordOverwrittenNoteContent(
    { id: 'memo-1', note_id: 'note', component_type: options?.type ?? 'meeting_notes', content_text },
    next,
    options,
  );
const kept = async () => (await readNoteContentHistory('memo-1')).map(({ contentText }) => contentText);

test('keeps what was overwritten: at first, after a while, and whenever much is lost', async () => {
  await overwrite('one', 'two');
  await overwrite('two', 'three');
  const long = 'x'.repeat(300);
  await overwrite(long, 'short');
  vi.advanceTimersByTime(HISTORY_INTERVAL_MS);
  await overwrite('four', 'five');
  await overwrite('same', 'same', { always: true });
  // 'two' is missing because it came at the same frozen moment as 'one'. The long text came then
  // too, but going from 300 letters to 5 counts as a loss. 'four' shows that exactly the interval
  // is enough, and 'same' that `always` does not keep a text that did not change.
  expect(await kept()).toEqual(['four', long, 'one']);

  await overwrite('[]', '[1]', { type: 'transcript' });
  // What a crash has left.
  await appendFile(join(folder, 'data/storage/note-history/memo-1.jsonl'), '{"savedAt":"2026-');
  // The new line begins with a line break of its own, so it does not run into the torn one, which
  // reading skips.
  await overwrite('[2]', '[3]', { type: 'transcript', always: true });
  expect((await kept())[0]).toBe('[2]');
});

test('a history stays short and old ones go; ids that are paths are refused', async () => {
  const folderOfHistories = join(folder, 'data/storage/note-history');
  await mkdir(folderOfHistories, { recursive: true });
  const old = join(folderOfHistories, 'old.jsonl');
  await writeFile(old, '{"savedAt":"","contentText":"old"}\n');
  const expired = new Date(Date.now() - HISTORY_RETENTION_MS - 1000);
  await utimes(old, expired, expired);
  await writeFile(join(folderOfHistories, '.clock.json'), JSON.stringify({ trusted: Date.now() - 1000 }));
  // All start at once and are queued in the order of the calls, so the texts 0 to 4 are the five
  // that drop out.
  await Promise.all(
    Array.from({ length: HISTORY_MAX_SNAPSHOTS + 5 }, (_, n) => overwrite(`${n}`, '', { always: true })),
  );
  // The sweep passes over names without the ending of a history, so the clock file stays.
  expect(await readdir(folderOfHistories)).toEqual(['.clock.json', 'memo-1.jsonl']);
  const texts = await kept();
  expect([texts.length, texts[0], texts.at(-1)]).toEqual([
    HISTORY_MAX_SNAPSHOTS,
    `${HISTORY_MAX_SNAPSHOTS + 4}`,
    '5',
  ]);

  const escaping = { id: '../../escaped', note_id: 'n', component_type: 'memo', content_text: 'x' };
  await recordOverwrittenNoteContent(escaping, '', { always: true });
  expect(await readNoteContentHistory('../../escaped')).toEqual([]);
  // Joined to the folder of histories, this id would have led to `data/escaped.jsonl`, beside
  // `storage`.
  expect(await readdir(join(folder, 'data'))).toEqual(['storage']);
});
