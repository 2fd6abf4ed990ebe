import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { OperationName, OperationResult } from '#bridge/contract/contract.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { configureRecordingPlayback } from '#main/database/recording-playback.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from '#main/notes/test-library.ts';
import type { Desktop, DesktopWindow } from '#platform/desktop/desktop.ts';
import { recordingExportExtension, setupRecordingHandlers } from './recording-file-operations.ts';

let library: TestLibrary;
/** Where the user puts the next copy; what the dialog proposed. */
let chosen: string | null;
let proposed: string | undefined;

// The dialog reads `chosen` at the time of the call, so a test can change the user's answer
// between two exports.
setupRecordingHandlers({
  desktop: {
    dialogs: {
      saveFile: async ({ suggestedPath }: { suggestedPath?: string }) => {
        proposed = suggestedPath;
        return chosen;
      },
    },
  } as unknown as Desktop,
  windowOf: () => null as DesktopWindow | null,
  openDocuments: notesAlone.openDocuments,
});

beforeEach(() => {
  library = createTestLibrary();
  configureRecordingPlayback({ run: inAccount, selected: () => null });
});
afterEach(() => library.remove());

/**
 * The context is built on each call, because `library` is replaced before every test.
 */
async function inAccount<T>(work: () => T): Promise<Awaited<T>> {
  const context = { accountId: null, dataStore: library.store, storageRoot: library.path(''), auth: null };
  return await runWithAccountOperation(context, work);
}

/**
 * Goes by operation name as a window would, so registration and argument passing are tested too.
 * The arguments are `unknown`: a wrong one shows only when the test runs.
 */
function ask<N extends OperationName>(name: N, ...args: unknown[]): Promise<OperationResult<N>> {
  const sender = { id: 1, isDestroyed: () => false, send() {} };
  return inAccount(() => runOperation({ sender }, name, args)) as Promise<OperationResult<N>>;
}

/**
 * The file's content is its own name, so a copy shows which file it was made from.
 */
async function addComponent(name: string, type: 'recording' | 'video' = 'recording'): Promise<string> {
  const path = library.path(`recordings/${name}`);
  writeFileSync(path, name);
  const component = await new NoteComponentsRepository().createNoteComponentWithFile(
    { note_id: 'a/b: c', component_type: type, title: name },
    path,
  );
  return component?.id as string;
}

test('what is asked of a recording that is not here is answered for another one of its note', async () => {
  await library.addNote('a/b: c');
  const [gone, here, video] = [
    await addComponent('gone.mp3'),
    await addComponent('here.mp3'),
    await addComponent('film.mp4', 'video'),
  ];
  // Only the file goes; the component and its stored file metadata stay, which is the case that
  // leads to another recording.
  rmSync(library.path('recordings/gone.mp3'));

  expect(await ask('recording:fileExists', gone)).toBe(false);
  expect(await ask('recording:fileExists', here)).toBe(true);
  const path = library.path('recordings/here.mp3');
  expect(await ask('recording:getFilePath', gone)).toEqual({
    success: true,
    filePath: path,
    fileUrl: expect.stringMatching(/^orvo-media:\/\/recording\//),
  });
  expect(await ask('recording:getMetadata', gone)).toEqual({
    success: true,
    metadata: { duration: 0, fileSize: 8 },
  });

  chosen = library.path('copy.mp3');
  expect(await ask('recording:exportFile', gone)).toEqual({ success: true });
  // The slash and the colon each become a space, and the colon's own following space stays: hence
  // two before the c.
  expect(proposed).toBe('a b  c.mp3');
  expect(readFileSync(chosen, 'utf8')).toBe('here.mp3');
  chosen = null;
  expect(await ask('recording:exportFile', gone)).toEqual({ success: true, canceled: true });

  // Now neither recording has its file, so there is nothing left to fall back on.
  rmSync(path);
  const answers: [OperationName, string, string][] = [
    ['recording:exportFile', gone, 'Recording file not found'],
    ['recording:getMetadata', here, 'Could not retrieve metadata'],
    ['recording:getFilePath', video, 'Component is not a recording'],
    ['recording:getFilePath', 'nothing', 'Component not found'],
  ];
  for (const [name, id, error] of answers) expect(await ask(name, id)).toEqual({ success: false, error });
});

test('an exported recording gets the extension of its sound', () => {
  const cases: [fileName: string, path: string, type: string | null, extension: string | undefined][] = [
    ['lecture.MP3', '/a/lecture', null, '.mp3'],
    ['lecture', '/a/b.m4a', 'audio/mpeg', '.m4a'],
    ['lecture.backup', '/a/lecture', 'Audio/MPEG; rate=16000', '.mp3'],
    ['lecture', '/a/lecture', 'text/plain', undefined],
  ];
  // In order: capitals don't matter, a known extension in the path beats the type, an unknown
  // extension gives way to the type without its parameters, and nothing usable gives undefined.
  for (const [file_name, file_path, mime_type, extension] of cases) {
    expect(recordingExportExtension({ file_name, file_path, mime_type })).toBe(extension);
  }
});
