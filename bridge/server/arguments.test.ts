/*
 * Puts stub handlers behind the real registry and looks at which arguments get through to them.
 * Every stub stores its arguments in one shared variable, so after a call that variable holds what
 * the schemas let through. It keeps the value of the last successful call, which is why the
 * refusal test empties it before each case.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import type { OperationName } from '#bridge/contract/contract.ts';
import { windowlessEvent } from './caller.ts';
import { createIpcHandler, runOperation } from './registry.ts';

/** What the core's own code got to see. */
let received: unknown[] = [];

beforeAll(() => {
  const names: OperationName[] = [
    'codex:setEnabled',
    'contextMenu:showNoteOptionsMenu',
    'folders:nameExists',
    'lectureNotes:create',
    'lectureNotes:update',
    'noteComponents:deleteAll',
    'noteComponents:saveAudioFile',
    'noteComponents:writeMarkdown',
    'storage:set',
  ];
  for (const name of names) {
    createIpcHandler(name, (_caller, ...args: unknown[]) => {
      received = args;
      return undefined as never;
    });
  }
});

const call = (name: string, ...args: unknown[]) => runOperation(windowlessEvent(name), name, args);

test('calls that would store something odd are refused, whoever makes them and on whatever way', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const secret = 'what the user wrote';
  // Each row holds a name, its arguments and a part of the expected message. The message counts
  // arguments from 1 and appends the path inside them, so a wrong field of the first one reads
  // `argument 1.lecture_date`.
  const refusals: [string, unknown[], string][] = [
    [
      'lectureNotes:create',
      [{ title: 'y', lecture_date: 12 }],
      'argument 1.lecture_date must be string, not number',
    ],
    ['lectureNotes:create', [{ title: 'y' }], 'argument 1.lecture_date is missing'],
    ['lectureNotes:create', [{ lecture_date: secret }], 'argument 1.lecture_date must be'],
    ['lectureNotes:update', ['n1', { status: secret }], 'argument 2.status must be ("draft" | '],
    ['lectureNotes:update', ['n1'], 'argument 2 is missing'],
    [
      'noteComponents:saveAudioFile',
      [{ fileName: 'a.mp3', fileData: [1, 2] }],
      'must be Uint8Array, not a list',
    ],
    ['contextMenu:showNoteOptionsMenu', [{}], "contextMenu:showNoteOptionsMenu works only in Orvo's window"],
    ['noteComponents:deleteAll', ['n1'], "noteComponents:deleteAll works only in Orvo's window"],
    ['codex:setEnabled', [true], "codex:setEnabled works only in Orvo's window"],
  ];
  for (const [name, args, message] of refusals) {
    received = [];
    // A call that gets through resolves to the stub's undefined, and `toContain` then fails on it.
    const failure = await call(name, ...args).catch((error: Error) => error.message);
    expect(failure).toContain(message);
    expect(failure).not.toContain(secret);
    // The same call inside the account envelope may fail for another reason, so only the error's
    // name is matched.
    expect(await call('accounts:invoke', null, name, args).catch((error) => error.name)).toMatch(/Error/);
    expect(received).toEqual([]);
  }
});

test('what the core judges itself gets through, and bytes are not copied', async () => {
  const data = new Uint8Array(1e7);
  const passing: [string, unknown[]][] = [
    // Unknown columns are refused by name where the row is written.
    ['lectureNotes:update', ['n1', { title: null, user_id: 'other' }]],
    ['noteComponents:writeMarkdown', ['c1', 5, null]],
    ['folders:nameExists', ['Physics', null, undefined]],
    ['storage:set', ['settings', 'transcription', { deep: [data] }]],
  ];
  for (const [name, args] of passing) {
    await call(name, ...args);
    expect(received).toEqual(args);
  }
  await call('noteComponents:saveAudioFile', { fileName: 'a.mp3', fileData: data, more: 1 });
  const [file] = received as [{ fileData: Uint8Array }];
  // `toBe` compares identity: an equal copy of the ten million bytes would fail here.
  expect(file.fileData).toBe(data);
  expect(file).not.toHaveProperty('more');
});
