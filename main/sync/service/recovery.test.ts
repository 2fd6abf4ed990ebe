/*
 * Runs a test device through a change of its configured cloud, after which a restart is expected
 * to reject with an error that carries the bundle of copies, or null where none could be made. The
 * tests pass that error on to the recovery, directly or through scripted dialogs, and compare the
 * tables on disk before and after. Two of them also carry out the first steps of a recovery by
 * hand and start again, as if the program had died in between. The device, the recorded dialogs
 * and the queued presses are made anew for each test.
 */
import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getDatabasePaths } from '#main/database/paths.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { keepPersonalNotes } from '../recovery/kept-personal-notes.ts';
import { DesktopSyncRecoveryRequiredError } from '../recovery/recovery-bundle.ts';
import { recoverWithUser } from '../recovery/recovery-dialogs.ts';
import { quarantineDesktopSyncStore } from '../recovery/store-quarantine.ts';
import { readEveryTable } from '../store/fixtures/earlier-notes.ts';
import { ANN, createTestDevice, type TestDevice } from './test-device.ts';

let device: TestDevice;
let asked: { message: string; detail?: string; buttons: string[] }[];
/** The buttons that the user presses, one after the other. */
let presses: string[];
const opened: string[] = [];

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
  [asked, presses] = [[], []];
});
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

const quit = vi.fn();
const shell = {
  program: { locale: () => 'en-US', preferredLanguages: () => [], quit },
  dialogs: {
    async messageBox(box: { message: string; detail?: string; buttons: string[] }) {
      asked.push(box);
      // Answers with the index of the next queued label: 'OK' among ['OK', 'Quit'] gives 0. A
      // label that the box lacks, or an empty queue, gives -1, so presses must match the button
      // texts exactly and in order.
      return box.buttons.indexOf(presses.shift() ?? '');
    },
  },
  openPath: async (folder: string) => void opened.push(folder),
};

/** Orvo is set up for another cloud, and starts. */
async function changeCloud(): Promise<DesktopSyncRecoveryRequiredError> {
  settingsStorage.set('services', 'cloudIdentityUrl', 'https://other.example');
  // The rejection becomes a plain value here. A start that succeeds would yield something else,
  // and the check of the class below fails then.
  const error = await device.restart().catch((error: unknown) => error);
  expect(error).toBeInstanceOf(DesktopSyncRecoveryRequiredError);
  return error as DesktopSyncRecoveryRequiredError;
}

test('notes that are in no cloud outlive a change of clouds, and the old store is kept', async () => {
  device.cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN] });
  // Only the team space is connected. The personal notes added next were never claimed, so the
  // store holds their only copy.
  await device.service.ensureTeamspaceSync();
  for (const id of ['a', 'b']) await device.addNote(id);
  await device.store.execute("INSERT INTO speaker_profiles (id, name) VALUES ('kim', 'Kim')");
  await device.service.close();
  const before = readEveryTable(device.storePath);

  const { bundle } = await changeCloud();
  // A second start must find the copies of the first, not make others.
  expect((await changeCloud()).bundle).toEqual(bundle);
  if (!bundle?.storeDatabaseBackupPath) throw new Error('No copies were made');
  // The program dies before the account has begun anew.
  quarantineDesktopSyncStore(device.storePath, bundle);
  keepPersonalNotes(bundle.storeDatabaseBackupPath, device.storePath);
  const error = await changeCloud();
  expect(error.bundle).toEqual(bundle);
  const folder = error.bundle?.directory ?? '';
  presses = ['Open Backup Folder', 'Back Up & Recover', 'Continue'];
  const recover = () => device.service.recoverBackendMismatch(error);
  expect(await recoverWithUser(shell, error, recover)).toBe(true);
  // Opening the folder doesn't end the dialogs: three presses answer three boxes, and each of them
  // names the folder.
  expect(asked.map(({ detail }) => detail?.includes(folder))).toEqual([true, true, true]);
  expect(opened).toEqual([folder]);

  expect(await device.titles()).toEqual(['a', 'b']);
  expect((await device.service.getStatus()).claim).toMatchObject({ status: 'never', userId: null });
  expect(await device.store.getAll('SELECT * FROM channels')).toEqual([]);
  await device.restart();
  const after = readEveryTable(device.storePath);
  // Compared table by table, since the new store differs elsewhere: its channels are gone.
  for (const table of ['lecture_notes', 'note_components', 'speaker_profiles']) {
    expect(after[table]).toEqual(before[table]);
  }
  expect(readEveryTable(path.join(folder, 'quarantined-original-store', 'powersync-store.db'))).toEqual(
    before,
  );
});

test('what is in the other cloud stays there, and a recovery that was cut short goes on', async () => {
  await device.addNote('a');
  // Claimed, unlike in the test above, so the new store starts without the note and only the copy
  // still has it.
  await device.service.claimLocalData();
  const { bundle } = await changeCloud();
  if (!bundle) throw new Error('No copies were made');
  // The program dies once the notes were moved.
  quarantineDesktopSyncStore(device.storePath, bundle);
  expect(existsSync(device.storePath)).toBe(false);
  const error = await changeCloud();
  expect(error.bundle).toEqual(bundle);
  await device.service.recoverBackendMismatch(error);
  expect(await device.titles()).toEqual([]);
  expect(readEveryTable(bundle.storeDatabaseBackupPath ?? '').lecture_notes).toHaveLength(1);
});

test('without room for copies nothing is touched, and the other notes open', async () => {
  await device.addNote('a');
  await device.service.claimLocalData();
  await device.service.close();
  const backups = path.join(path.dirname(device.storePath), 'backups');
  rmSync(backups, { recursive: true, force: true });
  // A plain file where the folder belongs makes the copying fail, which gives a null bundle and an
  // error text.
  writeFileSync(backups, 'in the way');
  const error = await changeCloud();
  expect(error).toMatchObject({ bundle: null, backupError: expect.any(String) });
  presses = ['OK'];
  const recover = vi.fn();
  expect(await recoverWithUser(shell, error, recover)).toBe(false);
  expect(asked[0]?.buttons).toEqual(['OK', 'Quit']);
  // Without copies, pressing OK must neither recover nor quit.
  expect([recover.mock.calls, quit.mock.calls]).toEqual([[], []]);
  expect(readEveryTable(device.storePath).lecture_notes).toHaveLength(1);
  expect(readdirSync(getDatabasePaths().dbDir).filter((name) => name.includes('recovery'))).toEqual([]);
  rmSync(backups);
});
