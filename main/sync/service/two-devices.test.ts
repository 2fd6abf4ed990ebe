/*
 * Runs two sync services of one account against one cloud and checks that recordings reach the
 * other device in both directions. `record` makes a note with a file, `recordOn` overwrites that
 * file in place, and `playable` reads back which version a device holds. Downloads happen in the
 * background, so the checks on them go through `soon`.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DataStore } from '#main/database/store/data-store.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { refreshFileArtifactsAfterWrite } from '#main/notes/files/file-artifacts.ts';
import { addOtherDevice, createTestDevice, type OtherDevice, type TestDevice } from './test-device.ts';

let device: TestDevice;
let other: OtherDevice;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
  other = await addOtherDevice(device);
});
afterEach(async () => {
  // Before `device.remove`, which stops the cloud that both use.
  await other.service.close();
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Tries again every 20 ms for up to 15 seconds. A failed `expect` counts as not yet, and so does a
 * file that can't be read.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 20 });
/**
 * Repeats the text up to 200,000 bytes, so 'one ' stands there 50,000 times. Texts have four ASCII
 * characters, because `playable` compares the first four bytes; all versions are equally long.
 */
const bytesOf = (text: string) => Buffer.alloc(200_000, text);

async function record(
  { store, storageRoot, run }: Pick<OtherDevice, 'store' | 'storageRoot' | 'run'>,
  id: string,
) {
  await store.execute("INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, ?, '2026-03-02')", [
    id,
    id,
  ]);
  const file = path.join(storageRoot, 'recordings', `${id}.mp3`);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, bytesOf('one '));
  const component = { note_id: id, component_type: 'recording', title: id } as const;
  // The repository is handed no store, so it has to work inside the account's operation.
  await run(() => new NoteComponentsRepository().createNoteComponentWithFile(component, file));
}
async function playable(store: DataStore, note: string): Promise<string | undefined> {
  const row = await store.getOptional<{ file_path: string }>(
    'SELECT file_path FROM note_components JOIN file_metadata ON inode = file_inode WHERE note_id = ?',
    [note],
  );
  // Undefined until both the component and the metadata of its file have a row here.
  return row ? readFileSync(row.file_path).subarray(0, 4).toString() : undefined;
}
/**
 * The note's file must already be on this device; the test waits for `playable` before it
 * overwrites a downloaded one.
 */
async function recordOn({ store, run }: Pick<OtherDevice, 'store' | 'run'>, note: string, text: string) {
  const row = await store.getOptional<{ file_path: string }>(
    'SELECT file_path FROM note_components JOIN file_metadata ON inode = file_inode WHERE note_id = ?',
    [note],
  );
  writeFileSync(String(row?.file_path), bytesOf(text));
  // Writing the file alone tells the database nothing.
  await run(() => refreshFileArtifactsAfterWrite(String(row?.file_path)));
}

test('files of both devices, changed before and after sync was turned on, hold up no download', async () => {
  await record(device, 'here');
  await record(other, 'there');
  expect(await device.service.claimLocalData()).toMatchObject({ ok: true });
  await recordOn(device, 'here', 'two ');
  // Both devices read the same claim. Set back, it lets the other one start as if sync had never
  // been turned on.
  device.setClaim({ status: 'never' });
  expect(await other.service.claimLocalData()).toMatchObject({ ok: true });
  await soon(async () => expect(await playable(device.store, 'there')).toBe('one '));
  // 'two ' and not 'one ': the version written after the claim has to arrive.
  await soon(async () => expect(await playable(other.store, 'here')).toBe('two '));
  // Now each device overwrites the recording that came from the other.
  await recordOn(device, 'there', 'six ');
  await recordOn(other, 'here', 'ten ');
  // The writer is checked as well: its own new version must not give way to the older one.
  for (const { store } of [device, other]) {
    await soon(async () => expect(await playable(store, 'there')).toBe('six '));
    await soon(async () => expect(await playable(store, 'here')).toBe('ten '));
  }
});
