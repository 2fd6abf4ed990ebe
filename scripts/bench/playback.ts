/*
 * Measures how long a page in a real window waits for the first bytes after it asks for some place
 * in a three-hour recording. The recording is stored with a note in the device's own data store,
 * without an account, and its playback address is written into a script that runs in the window.
 * The script fetches and times on its own and returns the sorted times, from which the middle and
 * the second slowest are printed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { configureRecordingPlayback } from '#main/database/recording-playback.ts';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { registerEditorMediaProtocol } from '#main/notes/media/media-route.ts';
import { createRecordingPlaybackUrl } from '#main/notes/media/recording-playback.ts';
import { mediaAddress } from '#shared/media-address.ts';
import { openWindowAlone } from '../window-alone.ts';
import type { Benchmark } from './benchmark.ts';

/** At 96 kbps. */
const BYTES_OF_THREE_HOURS = 3 * 3600 * 12_000;
/**
 * An odd number, so that the sorted times have one in the middle, at index 50.
 */
const ROUNDS = 101;

/** A player jumps to and fro in a long recording: how long until the first byte is there, in a real window. */
export const measure: Benchmark = async ({ session, print }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-bench-'));
  const { log } = console;
  console.log = () => {};
  const { window, close } = await openWindowAlone(session, registerEditorMediaProtocol);
  try {
    // The folder has to be set before the database is opened and before inDeviceAccount asks for
    // the storage path.
    locateUserData(() => folder);
    await initializeDatabase({ appVersion: 'bench' });
    const address = await inDeviceAccount(addRecording);
    // Multiples of 0.618 without their whole part scatter the jumps without repeating one: rounds
    // 0 to 3 start at 0, 0.618, 0.236 and 0.854 of the file, round 1 thus near byte 80 million of
    // 129.6 million. The range has no end, so the reader is cancelled after its first piece, or
    // the rest would keep streaming into the next round. A status other than 206 means the range
    // was not honoured, and the time would say nothing.
    const times = await window.run<number[]>(
      `(async () => {
        const times = [];
        for (let round = 0; round < ${ROUNDS}; round++) {
          const start = Math.floor((round * 0.618 % 1) * ${BYTES_OF_THREE_HOURS});
          const began = performance.now();
          const response = await fetch('${mediaAddress(address)}', { headers: { range: 'bytes=' + start + '-' } });
          const reader = response.body.getReader();
          await reader.read();
          times.push(performance.now() - began);
          if (response.status !== 206) throw new Error('No range: ' + response.status);
          await reader.cancel();
        }
        return times.sort((a, b) => a - b);
      })()`,
      { timeoutMs: 60_000 },
    );
    // at(-2) leaves out the single slowest jump, so one hiccup doesn't decide the figure.
    print({
      name: 'Jumping in a long recording',
      means: 'Until sound comes from another place of three hours',
      value: times[Math.floor(ROUNDS / 2)] ?? Number.NaN,
      unit: 'ms',
      beside: { what: 'the slowest of a hundred', value: times.at(-2) ?? Number.NaN },
    });
  } finally {
    console.log = log;
    // The window is closed before the database, and the database before its files are removed.
    await close();
    await closeDatabase();
    rmSync(folder, { recursive: true });
  }
};

/**
 * Runs the work without an account, on the device's own data store. Playback is configured with
 * the same context, because the window's requests for the recording arrive later, outside this
 * call, and must find the same store.
 */
function inDeviceAccount<T>(work: () => Promise<T>): Promise<T> {
  const context: AccountOperationContext = {
    accountId: null,
    dataStore: deviceDataStore,
    storageRoot: getStoragePath(''),
    auth: null,
  };
  const run = <R>(task: () => R) => runWithAccountOperation(context, task);
  configureRecordingPlayback({ run: async (task) => run(task), selected: () => null });
  return run(work);
}

async function addRecording(): Promise<string> {
  // The note is written first, since the component refers to it by id.
  await deviceDataStore.exec(
    "INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('note', '', '2026-03-02')",
  );
  const filePath = path.join(getStoragePath('recordings'), 'long.mp3');
  // A file of the full size, so that late ranges exist. Its bytes are no real sound, which is
  // enough because the page only fetches them and never plays them.
  writeFileSync(filePath, Buffer.alloc(BYTES_OF_THREE_HOURS, 1));
  const component = await new NoteComponentsRepository().createNoteComponentWithFile(
    { note_id: 'note', component_type: 'recording', title: '' },
    filePath,
  );
  return createRecordingPlaybackUrl(component?.id ?? '');
}
